/*
 * Carries out what compiled code asks for by an operator number: field access, comparison,
 * arithmetic, repeated text, raised errors and single bytes of blobs. ApplyOperatorOfCode builds
 * an Operation for one call, and Apply picks the method by the number. An operand is an address in
 * the window, which passes through Source before it is read, or else a plain number. Results go
 * back into the window, and errors are left pending or shown. CallCommandOfCode calls ActOnError
 * right afterwards, so nothing here ends the run itself.
 */
#include "lang/compiled/compiled_operators.h"

#include "data/records/record_buffer.h"
#include "data/structure/tables.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/error_method.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/run/binary_operators.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/values/field_value.h"
#include "net/link/process_status.h"
#include "net/link/user_host.h"

namespace zv {
namespace {

// Compiled code holds these numbers, so they can't be moved. Those outside kFirstOperator to
// kLastOperatorOfCode would be run as commands. 2063 is in the range but has no entry: Apply then
// leaves the result as it was.
enum OperatorOfCode : int32_t {
  kReadField = 2049,
  kWriteField = 2050,
  kCompareTwoTexts = 2051,
  kCompareDates = 2052,
  kCompareTwoStrings = 2053,
  kCompareStringWithText = 2054,
  kCompareTextWithString = 2055,
  kRepeatText = 2056,
  kDaysBetween = 2057,
  kDateLess = 2058,
  kDatePlus = 2059,
  kCombine = 2060,
  kRaiseError = 2061,
  kBelongsToGroup = 2062,
  kReadByte = 2064,
  kWriteByte = 2065,
};

// Lives for one call. The operands are a view of the caller's block in the window, not a copy.
class Operation {
 public:
  Operation(CompiledRun& run, WindowAddress result, std::span<const beu32> operands)
      : fRun(run), fResult(result), fOperands(operands) {}

  void Apply(int32_t number) {
    switch (number) {
      case kReadField: return ReadField();
      case kWriteField: return WriteFieldOfCode(fRun, Field(), Operand(1));
      case kCompareTwoTexts:
      case kCompareTwoStrings:
      case kCompareStringWithText:
      // The four differ only in how their operands are stored, and TextOf gets the characters of
      // each.
      case kCompareTextWithString: return PutOrder(OrderOfTexts(TextOf(0), TextOf(1)));
      case kCompareDates: return CompareTwoDates();
      case kRepeatText: return Repeat();
      case kDaysBetween: return CombineInto(kSubtract, Operand(0), Operand(1));
      case kDateLess: return CombineInto(kSubtract, Operand(0), Operand(1));
      case kDatePlus: return CombineInto(kAdd, Operand(0), Operand(1));
      // The third operand is the code of the operator itself, not an address.
      case kCombine: return Combine(static_cast<uint8_t>(Plain(2)), ValueOf(0), ValueOf(1));
      case kRaiseError: return Raise(static_cast<int16_t>(Plain(0)));
      case kBelongsToGroup:
        return PutBoolean(gUserHost.BelongsToGroup(static_cast<int16_t>(Plain(0))));
      case kReadByte:
      case kWriteByte: return AccessByte(number == kWriteByte);
      default: return;
    }
  }

 private:
  // Some operands are numbers in place of an address.
  uint32_t Plain(size_t index) const {
    // An operand that was not given counts as 0, so that a short block is never read past its end.
    return index < fOperands.size() ? uint32_t{fOperands[index]} : 0;
  }
  OwnedValue Operand(size_t index) const { return fRun.Values().Read(fRun.Source(Plain(index))); }
  ZvFieldReference Field() const { return fRun.Values().FieldAt(fRun.Source(Plain(0))); }
  // Of a field its value in the current record.
  OwnedValue ValueOf(size_t index) const {
    OwnedValue value = Operand(index);
    if (value.type != kZvField) return value;
    OwnedValue read;
    ReadFieldForCode(value.field, read, fRun.Context().Table());
    return read;
  }
  std::string_view TextOf(size_t index) const {
    return fRun.Values().Characters(fRun.Source(Plain(index)));
  }

  void Put(WindowAddress target, const TypedValue& value) const {
    if (!fRun.Values().Assign(fRun.Target(target), value)) fRun.Report(kUnexpectedType);
  }
  // Compiled code takes the order as a bare 16-bit number, so it is stored directly and not as a
  // typed value through Put.
  void PutOrder(int order) const {
    fRun.Code().Memory().Touch(fResult, 2, true);
    fRun.Code().Memory().Store(fResult, static_cast<int16_t>(order));
  }
  void PutBoolean(bool boolean) const {
    OwnedValue value;
    value.type = kZvBoolean;
    value.boolean = boolean;
    Put(fResult, value);
  }

  void CombineInto(uint8_t code, const TypedValue& left, const TypedValue& right) const {
    OwnedValue result;
    // After an error the result keeps what it held before.
    if (const int16_t error = ApplyBinaryOperator(left, right, code, result); error != 0)
      return ShowRuntimeError(error);
    Put(fResult, result);
  }

  // Nothing times a value begins an expression with that value.
  void Combine(uint8_t code, const TypedValue& left, const TypedValue& right) const {
    const bool begins = left.type == kZvUndefined && code == kMultiply;
    begins ? Put(fResult, right) : CombineInto(code, left, right);
  }

  void CompareTwoDates() const {
    const OwnedValue a = Operand(0), b = Operand(1);
    const auto key = [](const ZvDate& date) {
      // Months stay below 16 and days below 32, so the parts can't run into each other: 2 March
      // 2024 gives (2024 * 16 + 3) * 32 + 2 = 1036386, and 28 February 1036380.
      return (date.year * 16 + date.month) * 32 + date.day;
    };
    PutOrder((key(a.date) > key(b.date)) - (key(a.date) < key(b.date)));
  }

  // Whole copies only. The text may be the result itself.
  void Repeat() const {
    constexpr size_t kMostCharacters = 32766;
    // The count may stand on either side. If only the first operand has no characters, it is the
    // count and the second is the text.
    const bool countsFirst = TextOf(0).empty() && !TextOf(1).empty();
    // Copied before the target is touched, as the characters would otherwise change under the
    // loop.
    const std::string text(TextOf(countsFirst));
    const auto count = static_cast<size_t>(std::max(ValueToLongint(Operand(!countsFirst)), 0));
    const WindowAddress target = fRun.Target(fResult);
    const WindowValue* const value = fRun.Values().At(target);
    if (!value) return;
    const bool isString = value->type == kZvString;
    const auto room = isString ? static_cast<size_t>(std::max<int16_t>(value->string.capacity, 0))
                               : kMostCharacters;
    std::string repeated;
    // With room for 10 characters, "abc" taken 5 times stops at 10 / 3 = 3 copies. The test for an
    // empty text has to come first, or the division would be by 0.
    for (size_t i = 0; !text.empty() && i < std::min(count, room / text.size()); ++i)
      repeated += text;
    // A target of another type is made an empty text first, so that SetCharacters finds a text to
    // fill.
    if (!isString && value->type != kZvText) {
      OwnedValue empty;
      SetValueFromText({}, empty);
      fRun.Values().Write(target, empty);
    }
    fRun.Values().SetCharacters(target, repeated);
  }

  // The error doesn't stay: the method goes on.
  void Raise(int16_t code) const {
    const int16_t before = PendingRuntimeError();
    if (code <= 0) {
      ReportError(0, code);
    } else if (!HasErrorMethod()) {
      ShowRuntimeError(code);
    }
    // ActOnError then sees only what was pending before the call.
    PendingRuntimeError() = before;
  }

  void ReadField() const {
    // The second operand is also the target. Its present value is read first because kKeepType
    // needs a type to keep.
    OwnedValue value = Operand(1);
    const int16_t error =
        ReadFieldForCode(Field(), value, fRun.Context().Table(), FieldRead::kKeepType);
    if (error != 0) PendingRuntimeError() = error;
    Put(Plain(1), value);
  }

  void AccessByte(bool isWritten) const {
    const ZvFieldReference field = Field();
    const TableDefinition table = fRun.Context().Table();
    OwnedValue byte;
    byte.type = kZvLongint;
    byte.longint = 0;
    if (!ResolveFieldReference(field, table)) {
      if (!isWritten) Put(Plain(1), byte);
      return;
    }
    OwnedValue blob;
    ReadFieldReference(field, blob, table);
    const int32_t position = ValueToLongint(Operand(2));
    // Positions count from 0, so the last one is size - 1.
    const bool isThere =
        blob.type == kZvBlob && blob.bytes.data && position >= 0 && position < blob.bytes.size;
    if (isWritten) {
      // Only the low 8 bits are kept: 300 is stored as 44.
      if (isThere) (*blob.bytes.data)[position] = static_cast<char>(ValueToLongint(Operand(1)));
      AssignFieldReference(field, blob, table);
    } else if (isThere) {
      // Read without a sign: a byte of 0xFF gives 255, not -1.
      byte.longint = static_cast<uint8_t>((*blob.bytes.data)[position]);
      Put(Plain(1), byte);
    }
  }

  CompiledRun& fRun;
  const WindowAddress fResult;
  const std::span<const beu32> fOperands;
};

}  // namespace

// Serves the operator and pointers to fields alike. A field that can't be resolved, or an
// undefined value, changes nothing and is no error. The type is tested before the assignment, so
// that a refused value leaves the field as it was.
void WriteFieldOfCode(CompiledRun& run, const ZvFieldReference& field, const TypedValue& value) {
  const TableDefinition table = run.Context().Table();
  const FieldPlace place = ResolveFieldToken(field, table);
  if (!place || value.type == kZvUndefined) return;
  if (CanBecomeFieldValue(value.type, place.definition.Field(place.field).type))
    AssignFieldReference(field, value, table);
  else
    ShowRuntimeError(kFieldTypeError);
}

void ApplyOperatorOfCode(CompiledRun& run, int32_t number, WindowAddress result,
                         std::span<const beu32> operands) {
  Operation(run, result, operands).Apply(number);
}

}  // namespace zv
