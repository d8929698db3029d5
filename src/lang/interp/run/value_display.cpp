/*
 * Turns values into text for display and reads typed text back into them.
 * FormatValueKindForDisplay and ParseValueText are the two ways in, and both choose by the element
 * index: from 0 on it means an element or a byte, kCurrent the current element number of an array,
 * and other negative numbers the value as a whole. Rows of two-dimensional arrays go through the
 * same two functions again, with the second index as the first. Reading answers false when the
 * text doesn't fit, and then leaves the value as it was.
 */
#include "lang/interp/run/value_display.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <optional>

#include "data/structure/tables.h"
#include "lang/interp/process/array_element.h"
#include "lang/tokens/token_text.h"
#include "lang/tokens/vocabulary.h"
#include "lang/values/value_kinds.h"
#include "resources/design/debugger/debugger.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/typed_values.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

std::string SymbolOf(int16_t symbol) { return std::string(SymbolText(symbol)); }

// Lends a Pascal string to a formatter that writes into a buffer; the result has at most 255
// characters.
template <class Write>
std::string Written(const Write& write) {
  PStr<255> text;
  write(text);
  return std::string(text.View());
}

// Hexadecimal works on the low 32 bits, so -1 is written as the unsigned number 4294967295 would
// be.
std::string WholeNumber(int64_t number, bool isHexadecimal) {
  if (!isHexadecimal) return std::to_string(number);
  return Written(
      [&](PBuffer text) { LongToHexPString(static_cast<uint32_t>(number), text, true); });
}

std::string Quoted(std::string_view text, DisplayFlags how) {
  const std::string quote = how.quotesTexts ? SymbolOf(kTextSymbol) : std::string();
  return quote + std::string(text) + quote;
}

std::string FormatPlain(const TypedValue& value, DisplayFlags how) {
  switch (value.type) {
    case kZvReal: return Written([&](PBuffer text) { FormatReal(value.real, text); });
    case kZvAlpha:
    case kZvText:
    case kZvString: return Quoted(ValueText(value), how);
    case kZvDate:
      return Written([&](PBuffer text) { FormatDate(value.date, text, kNumericFullYear); });
    case kZvUndefined: return TextOf(kUndefinedValueText);
    case kZvBoolean: return TextOf(value.boolean ? kTrueValueText : kFalseValueText);
    case kZvInteger: return WholeNumber(value.integer, how.isHexadecimal);
    case kZvLongint: return WholeNumber(value.longint, how.isHexadecimal);
    // Stays decimal even when hexadecimal is asked for, as WholeNumber would cut it to 32 bits
    // there.
    case kZvInteger64: return std::to_string(value.integer64);
    case kZvTime:
      return Written([&](PBuffer text) { FormatTime(value.time, text, kHoursMinutesSeconds); });
    case kZvPicture:
    // Pictures and BLOBs are shown by their size, not their content.
    case kZvBlob: return FormatByteSize(value.bytes.size);
    case kZvPointer:
      return FormatPointerValue(value.pointer ? HPtr<PointerRecord>(value.pointer) : nullptr);
    default: return {};
  }
}

std::string FormatArray(const TypedValue& array, DisplayFlags how) {
  const std::string count = std::to_string(array.array.count) + TextOf(kElementsOfArrayText);
  if (!how.showsCurrent) return count;
  // With 5 elements of which the second is current, this starts with 2 and puts the count of 5 in
  // parentheses behind it.
  return std::to_string(array.array.current) + " " + SymbolOf(kOpenParenthesisSymbol) + count +
         SymbolOf(kCloseParenthesisSymbol);
}

// Arrays have an element 0 beside 1 to count, so the count itself is a valid index. Bytes run from
// 0 to size - 1: with size 4, byte 3 exists and byte 4 doesn't.
bool HasElement(const TypedValue& value, ElementOf element) {
  if (element.index < 0) return false;
  if (!IsArrayType(value.type))
    return (value.type == kZvBlob || value.type == kZvPicture) && element.index < value.bytes.size;
  if (element.index > value.array.count) return false;
  if (value.type != kZvArray2D) return true;
  const TypedValue& row = RowAt(value, element.index);
  // A negative second index means the row itself, or its current element, and needs no further
  // check.
  return element.second < 0 || (IsArrayType(row.type) && element.second <= row.array.count);
}

std::string FormatElement(const TypedValue& value, ElementOf element, DisplayFlags how) {
  if (!HasElement(value, element)) return {};
  if (!IsArrayType(value.type))
    return WholeNumber(static_cast<uint8_t>((*value.bytes.data)[element.index]), how.isHexadecimal);
  if (value.type == kZvArray2D && element.second < 0)
    return FormatValueKindForDisplay(RowAt(value, element.index), {element.second}, how);
  TypedValue copy;
  GetArrayElementValue(value, element.index, element.second, copy);
  std::string text = FormatPlain(copy, how);
  // The copy must be released after its text is made, not before, as the formatting still reads
  // it.
  ReleaseElementValue(copy);
  return text;
}

// In decimal, or hexadecimal behind "0x". None: it is no number, or not within the limits.
std::optional<int32_t> ParseWholeNumber(PView text, int32_t smallest = INT32_MIN,
                                        int32_t largest = INT32_MAX) {
  // Setting bit 0x20 makes "X" count as "x". At least one digit has to follow the prefix; a bare
  // "0x" is tried as a decimal number.
  const bool isHexadecimal = text.size() > 2 && text[0] == '0' && (text[1] | 0x20) == 'x';
  if (isHexadecimal) {
    const PView digits = text.substr(2);
    const bool areAll =
        std::ranges::all_of(digits, [](uint8_t c) { return std::isxdigit(c) != 0; });
    return areAll ? std::optional(PStringToHexLong(digits)) : std::nullopt;
  }
  const std::optional<double> number = ReadTypedNumber(text);
  // Written as a negated range so that a number that compares false with everything is refused
  // too. The limits apply before rounding: 32767.4 is too large for an integer.
  if (!number || !(*number >= smallest && *number <= largest)) return std::nullopt;
  // In the usual rounding mode halves go to the even neighbour: 2.5 gives 2, and 3.5 gives 4.
  return static_cast<int32_t>(std::nearbyint(*number));
}

// None: the text is no such value, or there are none of this type that can be typed.
std::optional<OwnedValue> ParseAs(uint8_t type, std::string_view text) {
  // Enough for numbers, dates and times. Texts are taken from the full text below.
  const PView start = text.substr(0, 255);
  OwnedValue value;
  // Sets the type together with the value, so a type that is still undefined at the end tells that
  // reading failed.
  const auto take = [&](uint8_t made, auto& place, const auto& typed) {
    if (!typed) return;
    value.type = made;
    place = *typed;
  };
  switch (type) {
    case kZvReal: take(type, value.real, ReadTypedNumber(start)); break;
    case kZvInteger:
      // An integer is read within -32768 to 32767 but handed over as a longint; ParseValueText
      // narrows it again.
      take(kZvLongint, value.longint, ParseWholeNumber(start, INT16_MIN, INT16_MAX));
      break;
    case kZvLongint: take(type, value.longint, ParseWholeNumber(start)); break;
    case kZvInteger64: take(type, value.integer64, ReadTypedInteger64(start)); break;
    case kZvDate: take(type, value.date, ReadTypedDate(start, {})); break;
    // This gives a value for whatever text is typed, so a boolean can't fail here.
    case kZvBoolean: take(type, value.boolean, std::optional(ParseBooleanText(start))); break;
    case kZvTime: take(type, value.time, ReadTypedTime(start)); break;
    case kZvAlpha:
    case kZvText:
    case kZvString: SetValueFromText(text, value); break;
    default: break;
  }
  if (value.type == kZvUndefined) return std::nullopt;
  return value;
}

bool ParseElement(std::string_view text, TypedValue& value, ElementOf element) {
  if (!HasElement(value, element)) return false;
  if (!IsArrayType(value.type)) {
    const std::optional<int32_t> byte = ParseWholeNumber(text.substr(0, 255));
    // A byte is replaced where it lies, so just 0 to 255 will do and the size stays the same.
    if (!byte || *byte < 0 || *byte > 255) return false;
    (*value.bytes.data)[element.index] = static_cast<char>(*byte);
    return true;
  }
  if (value.type == kZvArray2D)
    return ParseValueText(text, RowAt(value, element.index), {element.second});
  const std::optional<OwnedValue> typed = ParseAs(ElementTypeOf(value.type), text);
  return typed && SetArrayElementValue(value, element.index, kNoElement, *typed);
}

}  // namespace

std::string FormatValueKindForDisplay(const TypedValue& value, ElementOf element,
                                      DisplayFlags how) {
  std::string text;
  if (element.index == ElementOf::kCurrent) {
    // Something that is no array has no current element, and its text stays empty.
    if (IsArrayType(value.type)) text = std::to_string(value.array.current);
  } else if (element.index >= 0) {
    text = FormatElement(value, element, how);
  } else {
    text = IsArrayType(value.type) ? FormatArray(value, how) : FormatPlain(value, how);
  }
  if (!how.showsKind) return text;
  // Just strings have a declared length to show; with 0 the name comes without parentheses.
  const int32_t length = value.type == kZvString ? value.string.capacity : 0;
  return GetValueKindName(value.type, length) + TextOf(kBetweenKindAndValueText) + text;
}

bool ParseValueText(std::string_view text, TypedValue& value, ElementOf element) {
  if (element.index >= 0) return ParseElement(text, value, element);
  if (element.index == ElementOf::kCurrent) {
    if (!IsArrayType(value.type)) return false;
    const std::optional<int32_t> current = ParseWholeNumber(text.substr(0, 255));
    // 0 is allowed and so is the count: an array of 5 elements takes 0 to 5.
    if (!current || *current < 0 || *current > value.array.count) return false;
    value.array.current = *current;
    return true;
  }
  // Reads into a value of its own first, so that a text that doesn't fit leaves the old content
  // untouched.
  std::optional<OwnedValue> typed = ParseAs(value.type, text);
  if (!typed) return false;
  // Set in the existing value, up to 255 characters, and not replaced by the value from ParseAs,
  // which doesn't know the declared string.
  if (value.type == kZvString) {
    SetValueFromPString(text.substr(0, 255), value);
    return true;
  }
  // ParseAs made a longint of it; giving that to the value would change its type, so just the
  // number is taken. It is within 16 bits if typed in decimal.
  if (value.type == kZvInteger) {
    value.integer = static_cast<int16_t>(typed->longint);
    return true;
  }
  ClearValue(value);
  typed->GiveTo(value);
  return true;
}

uint8_t ElementTypeOf(uint8_t arrayType) {
  const ArrayTypeInfo* type = GetArrayType(arrayType);
  return type ? type->element : uint8_t{kZvUndefined};
}

// An array is named after its elements, with the array text behind the name of their kind.
// Two-dimensional arrays and unknown types have an empty name. A length above 0 follows in
// parentheses, such as 80 for a string of that capacity.
std::string GetValueKindName(uint8_t type, int32_t length) {
  const auto name = [&]() -> std::string {
    switch (type) {
      case kZvAlpha:
      case kZvString: return TextOf(kKindAlphaText);
      case kZvReal: return TextOf(kKindRealText);
      case kZvText: return TextOf(kKindTextText);
      case kZvPicture: return TextOf(kKindPictureText);
      case kZvDate: return TextOf(kKindDateText);
      case kZvBoolean: return TextOf(kKindBooleanText);
      case kZvSubtable: return TextOf(kKindSubtableText);
      case kZvInteger: return TextOf(kKindIntegerText);
      case kZvLongint: return TextOf(kKindLongintText);
      case kZvTime: return TextOf(kKindTimeText);
      case kZvInteger64: return TextOf(kKindInteger64Text);
      case kZvBlob: return TextOf(kKindBlobText);
      case kZvPointer: return TextOf(kKindPointerText);
      default:
        return IsArrayType(type) && type != kZvArray2D
                   ? GetValueKindName(ElementTypeOf(type)) + TextOf(kKindArrayText)
                   : std::string();
    }
  };
  if (length <= 0) return name();
  return name() + SymbolOf(kOpenParenthesisSymbol) + std::to_string(length) +
         SymbolOf(kCloseParenthesisSymbol);
}

std::string FormatPointerValue(const PointerRecord* pointer) {
  // A pointer that is no variable and has table 0 and field 0 points to nothing, just like a
  // missing record.
  if (!pointer || (!pointer->isVariable && pointer->field.table == 0 && pointer->field.field == 0))
    return "Nil";
  const std::string head = SymbolOf(kDereferenceSymbol);
  if (!pointer->isVariable) {
    const ZvFieldReference& field = pointer->field;
    // Field 0 with a table means the table itself.
    if (field.field == 0)
      return head + SymbolOf(kOpenTableSymbol) +
             std::string(gStructure.TableName(field.table).View()) + SymbolOf(kCloseTableSymbol);
    // A token made up for the field lets the token display write its name as it does in code.
    TokenRecord token;
    token.kind = kFieldToken;
    token.field = field;
    return head + FormatValueForDisplay({}, token).text;
  }
  // Process variables carry no sign in front of their name.
  const std::string scope = pointer->scope == kInterprocessScope ? SymbolOf(kInterprocessSymbol)
                            : pointer->scope == kLocalScope      ? SymbolOf(kLocalSymbol)
                                                                 : std::string();
  // The name is a Pascal string: its first byte is the length, which is capped at 31 so that a
  // larger one doesn't read further.
  const std::string name(reinterpret_cast<const char*>(pointer->name + 1),
                         std::min<size_t>(pointer->name[0], 31));
  if (pointer->element == kNoElement) return head + scope + name;
  return head + scope + name + SymbolOf(kOpenBraceSymbol) + std::to_string(pointer->element) +
         SymbolOf(kCloseBraceSymbol);
}

std::string FormatByteSize(int64_t bytes) {
  constexpr int64_t kFewBytes = 10240, kKilobyte = 1024;
  // 10239 is still shown in bytes; 10240 becomes 10 kilobytes. The division drops the rest, so
  // 11263 is shown as 10 too.
  const bool isFew = bytes < kFewBytes;
  PStr<255> text(std::to_string(isFew ? bytes : bytes / kKilobyte));
  FormatWithPattern(text, GetIndexedString(isFew ? kBytesPatternText : kKilobytesPatternText));
  return std::string(text.View());
}

}  // namespace zv
