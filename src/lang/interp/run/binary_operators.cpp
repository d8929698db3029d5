/*
 * Works out a binary operator on two typed values. ApplyBinaryOperator empties the result and
 * hands both operands to Combine, which picks a helper by the pair of types; the helper then picks
 * the calculation by operator code. Helpers write the result's type and its matching member
 * together and return 0, or return an error code when operator and types don't go together.
 * Running out of memory is no such error: it is reported on the way, and the answer is an empty
 * text with code 0. The negation, text order and pointer equality at the end work on their own,
 * though pointer operators share the last one.
 */
#include "lang/interp/run/binary_operators.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <utility>

#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/picture_operators.h"
#include "lang/interp/run/text_operators.h"
#include "platform/base/numbers.h"
#include "toolbox/core/calendar.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

int16_t Answer(TypedValue& result, double real) {
  result.type = kZvReal;
  result.real = real;
  return 0;
}
// A time is written through the longint member as well, with only the type telling them apart.
int16_t AnswerLong(TypedValue& result, int32_t number, uint8_t type = kZvLongint) {
  result.type = type;
  result.longint = number;
  return 0;
}
int16_t AnswerBoolean(TypedValue& result, bool boolean) {
  result.type = kZvBoolean;
  result.boolean = boolean;
  return 0;
}

// Callers that already hold an order of -1, 0 or 1 pass it as left with 0 as right, so "less"
// becomes -1 < 0.
template <class Number>
int16_t AnswerOrder(TypedValue& result, Number left, Number right, uint8_t code) {
  return AnswerBoolean(result, CompareExactly(left, right, code));
}

// The range test relies on the codes from kShiftRight to kTestBit staying in one unbroken run that
// holds just the shifts and the single-bit operators.
constexpr bool IsBitOperator(uint8_t code) {
  return code == kAnd || code == kOr || code == kExclusiveOr ||
         (code >= kShiftRight && code <= kTestBit);
}

int16_t CombineReals(double left, double right, uint8_t code, TypedValue& result) {
  if (IsComparison(code)) return AnswerBoolean(result, CompareReals(left, right, code));
  if (IsCalculation(code)) return Answer(result, CalculateReals(left, right, code));
  if (code == kPower) return Answer(result, std::pow(left, right));
  return kNoNumberOperator;
}

// A mask with the bit; none beyond the 32 that there are.
uint32_t BitOf(int32_t number) { return static_cast<uint32_t>(ShiftLong(1, number & 63)); }

int16_t CombineLongints(int32_t left, int32_t right, uint8_t code, TypedValue& result) {
  if (IsComparison(code)) return AnswerOrder(result, left, right, code);
  // These two leave whole numbers, so 7 divided by 2 answers the real 3.5. The test has to come
  // before the general calculation below, which stays in 32 bits.
  if (code == kDivide || code == kPower) return CombineReals(left, right, code, result);
  if (IsCalculation(code)) return AnswerLong(result, CalculateLongints(left, right, code));
  switch (code) {
    case kAnd: return AnswerLong(result, left & right);
    case kOr: return AnswerLong(result, left | right);
    case kExclusiveOr: return AnswerLong(result, left ^ right);
    case kShiftRight: return AnswerLong(result, ShiftLongRight(left, right));
    case kShiftLeft: return AnswerLong(result, ShiftLong(left, right));
    // Bit numbers wrap at 64, so 64 means bit 0 again. From 32 to 63 the mask is empty: setting
    // and clearing then leave the number as it is, and testing answers false. With bit 1, 5
    // becomes 5 | 2 = 7.
    case kSetBit: return AnswerLong(result, static_cast<int32_t>(left | BitOf(right)));
    case kClearBit: return AnswerLong(result, static_cast<int32_t>(left & ~BitOf(right)));
    case kTestBit: return AnswerBoolean(result, (left & BitOf(right)) != 0);
    default: return kNoNumberOperator;
  }
}

// At least one operand was an 8-byte integer and neither was a real. Unlike with longints, both
// kinds of division answer a whole number here; only a power goes over to reals. Operators on bits
// are refused.
int16_t CombineIntegers64(int64_t left, int64_t right, uint8_t code, TypedValue& result) {
  if (IsComparison(code)) return AnswerOrder<int>(result, int64::Compare(left, right), 0, code);
  const auto answer = [&result](int64_t number) {
    result.type = kZvInteger64;
    result.integer64 = number;
    return int16_t{0};
  };
  switch (code) {
    case kAdd: return answer(int64::Add(left, right));
    case kSubtract: return answer(int64::Subtract(left, right));
    case kMultiply: return answer(int64::Multiply(left, right));
    case kDivide:
    case kIntegerDivide: return answer(int64::Divide(left, right));
    case kModulo: return answer(int64::Modulo(left, right));
    case kPower: return Answer(result, std::pow(int64::ToReal(left), int64::ToReal(right)));
    default: return kNoNumberOperator;
  }
}

int16_t CombineTimes(int32_t left, int32_t right, uint8_t code, TypedValue& result) {
  if (IsComparison(code)) return AnswerOrder(result, left, right, code);
  if (code == kDivide || code == kPower) return CombineReals(left, right, code, result);
  if (!IsCalculation(code)) return kNoNumberOperator;
  const int32_t seconds = CalculateLongints(left, right, code);
  // A product of two times is a plain number, while sums, differences and the other whole
  // calculations remain times. Quotients and powers have already left as reals above.
  return code == kMultiply ? Answer(result, seconds) : AnswerLong(result, seconds, kZvTime);
}

// Times and numbers are ordered exactly, but nearly equal ones are equal.
int16_t ApplyTimeNumberOperator(double left, double right, uint8_t code, TypedValue& result) {
  if (IsComparison(code) && code != kEqualTo && code != kNotEqualTo)
    return AnswerOrder(result, left, right, code);
  // Calculations end here too, so a time plus a number answers a real and not a time.
  return CombineReals(left, right, code, result);
}

int16_t CombineBooleans(bool left, bool right, uint8_t code, TypedValue& result) {
  switch (code) {
    case kEqualTo: return AnswerBoolean(result, left == right);
    case kNotEqualTo: return AnswerBoolean(result, left != right);
    case kAnd:
    case kOr: return AnswerBoolean(result, CalculateBooleans(left, right, code));
    default: return kNoBooleanOperator;
  }
}

int16_t CombineDates(const DateRecord& left, const DateRecord& right, uint8_t code,
                     TypedValue& result) {
  if (IsComparison(code)) {
    // The second DateLess yields 1 or 0, which makes the order -1, 1 or 0 from a single "less"
    // test.
    const int order = DateLess(left, right) ? -1 : DateLess(right, left);
    return AnswerOrder(result, order, 0, code);
  }
  // The difference is a count of days, as a real: the 10th minus the 1st of one month gives 9.
  if (code == kSubtract) return Answer(result, DateRecordToDays(left) - DateRecordToDays(right));
  return kNoDateOperator;
}

// The number is rounded to whole days first. As the operands arrive here in a fixed order, a
// number minus a date also counts back from the date.
int16_t ApplyDateNumberOperator(const DateRecord& date, double number, uint8_t code,
                                TypedValue& result) {
  if (code != kAdd && code != kSubtract) return kTypesDontCombine;
  const int32_t days = code == kAdd ? rinttol(number) : -rinttol(number);
  result.type = kZvDate;
  // An empty date stays empty whatever is added, as it has no day to count from.
  result.date = date == DateRecord{} ? date : DaysToDateRecord(DateRecordToDays(date) + days);
  return 0;
}

// Null: there is no memory, which has been reported.
OwnedHandle NewCharacters(int32_t length) {
  constexpr int16_t kNoRoomForVariable = 53;
  OwnedHandle characters = NewHandleErr(length);
  if (!characters) ReportError(kNoRoomForVariable, kMemoryFull);
  return characters;
}

// The first text has precedence: the second gets only the room left below kMaxCombinedText, and
// what goes beyond is dropped without an error. That limit must fit into 16 bits, since the length
// is stored so.
void AnswerText(TypedValue& result, std::string_view first, std::string_view second) {
  result.type = kZvText;
  // Set before memory is requested, so that an early return leaves a valid empty text.
  result.text = {0, nullptr};
  first = first.substr(0, kMaxCombinedText);
  second = second.substr(0, kMaxCombinedText - first.size());
  const auto length = static_cast<Size>(first.size() + second.size());
  if (length == 0) return;
  OwnedHandle characters = NewCharacters(length);
  if (!characters) return;
  std::ranges::copy(second, std::ranges::copy(first, *characters).out);
  // From here on the result owns the characters.
  result.text = {static_cast<int16_t>(length), characters.release()};
}

int16_t CombineTexts(std::string_view left, std::string_view right, uint8_t code,
                     TypedValue& result) {
  if (IsComparison(code)) return AnswerBoolean(result, CompareTextsBy(code, left, right));
  if (code != kAdd) return kNoTextOperator;
  AnswerText(result, left, right);
  return 0;
}

// Together they stay a string while they fit into one.
int16_t ApplyStringStringOperator(PView left, PView right, uint8_t code, TypedValue& result) {
  // Lengths of 200 and 55 make 255 and still answer a string; 200 and 56 answer a text.
  // Comparisons take the text route at any length.
  const size_t length = left.size() + right.size();
  if (code != kAdd || length > 255) return CombineTexts(left, right, code, result);
  result.type = kZvString;
  result.string.capacity = static_cast<int16_t>(length);
  AppendPascalString(result.string.text, left, right);
  return 0;
}

// Multiplying repeats the text: "ab" times 3 is "ababab". A count that rounds to zero or less
// gives an empty text.
int16_t ApplyTextNumberOperator(std::string_view text, double number, uint8_t code,
                                TypedValue& result) {
  if (code != kMultiply) return kTypesDontCombine;
  result.type = kZvText;
  result.text = {0, nullptr};
  const auto length = static_cast<int32_t>(text.size());
  // Must precede the division by length below.
  if (length == 0) return 0;
  // Only whole copies are made. Were the limit 10, a text of 3 characters would repeat at most 3
  // times, giving 9. The cap also keeps count * length from overflowing.
  const int32_t count = std::min(rinttol(number), kMaxCombinedText / length);
  if (count <= 0) return 0;
  OwnedHandle characters = NewCharacters(count * length);
  if (!characters) return 0;
  for (int32_t i = 0; i < count; ++i) std::memcpy(*characters + i * length, text.data(), length);
  result.text = {static_cast<int16_t>(count * length), characters.release()};
  return 0;
}

int16_t CombinePointers(const TypedValue& left, const TypedValue& right, uint8_t code,
                        TypedValue& result) {
  if (code != kEqualTo && code != kNotEqualTo) return kTypesDontCombine;
  // Stands in for a pointer value without a record, so that it equals a record that points at
  // nothing. It has to outlive the references that recordOf hands out.
  const ZvPointer nothing{};
  const auto recordOf = [&nothing](const TypedValue& value) -> const ZvPointer& {
    return value.pointer ? *HPtr<ZvPointer>(value.pointer) : nothing;
  };
  return AnswerBoolean(result,
                       EqualPointerValues(recordOf(left), recordOf(right)) == (code == kEqualTo));
}

bool IsPlainNumber(uint8_t type) {
  return type == kZvReal || type == kZvLongint || type == kZvInteger64;
}

// Literals are reals, and so is most of what is worked out. With an 8-byte integer beside them they
// go together as whole numbers where reals would lose digits.
std::optional<int64_t> WholeNumber(const TypedValue& value) {
  if (value.type == kZvInteger64) return value.integer64;
  const int64_t whole = int64::FromReal(value.real);
  // Converting back shows whether anything was lost: 3.0 returns as 3 and counts as whole, 2.5
  // can't return unchanged and gives none.
  const bool isWhole = int64::FitsReal(whole) && int64::ToReal(whole) == value.real;
  return isWhole ? std::optional(whole) : std::nullopt;
}
// False means that the caller should go on with reals: on overflow, for operators not handled
// here, and for comparisons where both numbers fit a real. A result that fits becomes a real
// again, otherwise it stays an 8-byte integer: 2^53 plus 1.0 keeps its last digit, which a real
// would round away.
bool CombineWholeNumbers(int64_t left, int64_t right, uint8_t code, TypedValue& result) {
  int64_t number = 0;
  switch (code) {
    case kAdd:
      if (__builtin_add_overflow(left, right, &number)) return false;
      break;
    case kSubtract:
      if (__builtin_sub_overflow(left, right, &number)) return false;
      break;
    case kModulo: number = int64::Modulo(left, right); break;
    default:
      if (!IsComparison(code) || (int64::FitsReal(left) && int64::FitsReal(right))) return false;
      AnswerOrder(result, left, right, code);
      return true;
  }
  if (int64::FitsReal(number)) {
    Answer(result, int64::ToReal(number));
  } else {
    result.type = kZvInteger64;
    result.integer64 = number;
  }
  return true;
}

// The lowest 32 bits, also of longer numbers.
int32_t BitsOfNumber(const TypedValue& value) {
  // Going through 64 bits lets a real above the longint range keep its bit pattern: 4294967295.0
  // becomes -1, with all 32 bits set.
  return value.type == kZvReal ? static_cast<int32_t>(int64::FromReal(value.real)) : value.longint;
}

int16_t CombineNumbers(const TypedValue& left, const TypedValue& right, uint8_t code,
                       TypedValue& result) {
  if (left.type == kZvLongint && right.type == kZvLongint)
    return CombineLongints(left.longint, right.longint, code, result);
  // A real beside a longint counts as one for operators on bits.
  if (IsBitOperator(code) && (left.type == kZvReal || right.type == kZvReal) &&
      left.type != kZvInteger64 && right.type != kZvInteger64)
    return CombineLongints(BitsOfNumber(left), BitsOfNumber(right), code, result);
  if (left.type == kZvReal || right.type == kZvReal) {
    if (left.type == kZvInteger64 || right.type == kZvInteger64) {
      const auto a = WholeNumber(left), b = WholeNumber(right);
      if (a && b && CombineWholeNumbers(*a, *b, code, result)) return 0;
    }
    // Also reached by an 8-byte integer beside a real with a fraction, and whenever
    // CombineWholeNumbers declines.
    return CombineReals(ValueToReal(left), ValueToReal(right), code, result);
  }
  const auto wide = [](const TypedValue& value) {
    return value.type == kZvInteger64 ? value.integer64 : int64_t{value.longint};
  };
  return CombineIntegers64(wide(left), wide(right), code, result);
}

int16_t CombineWithPicture(const TypedValue& left, const TypedValue& right, uint8_t code,
                           TypedValue& result) {
  const bool isPictureLeft = left.type == kZvPicture;
  if (isPictureLeft && right.type == kZvPicture)
    return ApplyPicturePictureOperator(left, right, code, result);
  // Either side may be the picture, and the operator gets it first in both cases, so it can't tell
  // which order was written.
  const TypedValue &picture = isPictureLeft ? left : right, &number = isPictureLeft ? right : left;
  if (!IsPlainNumber(number.type)) return kTypesDontCombine;
  ApplyPictureNumberOperator(picture, ValueToReal(number), code, result);
  return 0;
}

// Number and date, time or text go together in either order, but for the sign of differences.
int16_t Combine(const TypedValue& left, const TypedValue& right, uint8_t code, TypedValue& result) {
  const uint8_t a = left.type, b = right.type;
  if (IsPlainNumber(a) && IsPlainNumber(b)) return CombineNumbers(left, right, code, result);
  // Has to come before the general text case, which would accept two strings as well but answer a
  // text.
  if (a == kZvString && b == kZvString) {
    return ApplyStringStringOperator(PView(left.string.text), PView(right.string.text), code,
                                     result);
  }
  if (IsTextType(a) && IsTextType(b))
    return CombineTexts(ValueText(left), ValueText(right), code, result);
  if (IsTextType(a) && IsPlainNumber(b))
    return ApplyTextNumberOperator(ValueText(left), ValueToReal(right), code, result);
  if (IsPlainNumber(a) && IsTextType(b))
    return ApplyTextNumberOperator(ValueText(right), ValueToReal(left), code, result);
  if (a == kZvDate && IsPlainNumber(b))
    return ApplyDateNumberOperator(left.date, ValueToReal(right), code, result);
  if (IsPlainNumber(a) && b == kZvDate)
    return ApplyDateNumberOperator(right.date, ValueToReal(left), code, result);
  if (a == kZvTime && b == kZvTime) return CombineTimes(left.time, right.time, code, result);
  if ((a == kZvTime && IsPlainNumber(b)) || (IsPlainNumber(a) && b == kZvTime))
    return ApplyTimeNumberOperator(ValueToReal(left), ValueToReal(right), code, result);
  if (a == kZvPicture || b == kZvPicture) return CombineWithPicture(left, right, code, result);
  // The mixed pairs that are allowed have been dealt with above, so what differs here, such as a
  // date beside a time, is refused.
  if (a != b) return kTypesDontCombine;
  switch (a) {
    case kZvDate: return CombineDates(left.date, right.date, code, result);
    case kZvBoolean: return CombineBooleans(left.boolean, right.boolean, code, result);
    case kZvPointer: return CombinePointers(left, right, code, result);
    default: return kTypesDontCombine;
  }
}

// A variable counts as nothing when its name is empty, a field only when table and field are both
// 0. Table 3 with field 0 still points at something.
bool PointsAtNothing(const ZvPointer& pointer) {
  return pointer.isVariable ? pointer.name[0] == 0
                            : pointer.field.table == 0 && pointer.field.field == 0;
}

}  // namespace

int16_t ApplyBinaryOperator(const TypedValue& left, const TypedValue& right, uint8_t code,
                            OwnedValue& result) {
  // The helpers overwrite type and members without looking at what was there, so an earlier value
  // has to go first. The operands must therefore not be the result object itself.
  if (result.type != kZvUndefined) result = {};
  return Combine(left, right, code, result);
}

int OrderOfTexts(std::string_view left, std::string_view right) {
  const TextOrder order = CompareTextRuns(left, right);
  return order == kTextsEqual ? 0 : order == kFirstTextAfter ? 1 : -1;
}

// Values of other types stay unchanged, and no error is reported.
void NegateValue(TypedValue& value) {
  switch (value.type) {
    case kZvReal: value.real = -value.real; break;
    case kZvLongint: value.longint = -value.longint; break;
    case kZvInteger64: value.integer64 = int64::Subtract(0, value.integer64); break;
    default: break;
  }
}

bool EqualPointerValues(const ZvPointer& first, const ZvPointer& second) {
  const bool isNothing = PointsAtNothing(first);
  // Two pointers at nothing are equal even if one is marked as a variable and the other as a
  // field; one at nothing never equals one at something.
  if (isNothing || PointsAtNothing(second)) return isNothing && PointsAtNothing(second);
  // Negating both compares the flags as true or false, whatever nonzero value they hold.
  if (!first.isVariable != !second.isVariable) return false;
  if (first.isVariable) {
    return first.scope == second.scope && first.element == second.element &&
           CompareKeyStringsNumeric(first.name, second.name) == kTextsEqual;
  }
  const ZvFieldReference &a = first.field, &b = second.field;
  // Keeps the comparison within the path array even if the stored depth is out of range. Entries
  // beyond the depth are leftovers and don't count; b's path is read only once both depths are
  // known to be equal.
  const int16_t depth = std::clamp<int16_t>(a.depth, 0, kMaxFieldPath);
  return a.field == b.field && a.table == b.table && a.depth == b.depth &&
         std::equal(a.path, a.path + depth, b.path);
}

}  // namespace zv
