/*
 * Converts values between field types through small helpers, each of which reads a value of
 * whatever type as one target type and answers zero or empty where it knows no conversion.
 * ConvertFieldValue picks the helper by the type of the field. ValueForField converts there and
 * back and accepts the result only when nothing was lost. HaveSameValue and SetRelatedValue build
 * on that check.
 */
#include "data/records/field_conversion.h"

#include "data/records/record_buffer.h"
#include "platform/base/numbers.h"
#include "toolbox/core/calendar.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/real_math.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

using Text = PStr<kMaxAlphaLength>;

constexpr int32_t kShortestTime = 1;  // hours without a leading zero

bool IsText(const TypedValue& value) { return value.type == kZvAlpha || value.type == kZvText; }

Text TextOf(const TypedValue& value) {
  Text text;
  switch (value.type) {
    case kZvAlpha: return PView(value.alpha);
    case kZvText:
      if (!value.text.characters) return text;
      return std::string_view(*value.text.characters, static_cast<size_t>(value.text.length));
    case kZvReal: FormatReal(value.real, text); break;
    case kZvDate: FormatDate(value.date, text, kNumericDate); break;
    case kZvBoolean: BooleanToText(value.boolean, text); break;
    case kZvInteger: NumToPString(value.integer, text); break;
    case kZvLongint: NumToPString(value.longint, text); break;
    case kZvTime: FormatTime(value.time, text, kShortestTime); break;
    case kZvInteger64: return int64::ToText(value.integer64);
    default: break;
  }
  return text;
}

double RealOf(const TypedValue& value) {
  switch (value.type) {
    case kZvAlpha:
    case kZvText: return ParseReal(TextOf(value));
    case kZvReal: return value.real;
    case kZvBoolean: return value.boolean;
    case kZvInteger: return value.integer;
    case kZvLongint: return value.longint;
    case kZvTime: return value.time;
    case kZvInteger64: return int64::ToReal(value.integer64);
    default: return 0;
  }
}

// Whole numbers don't go through RealOf, since a double holds all of them exactly only up to 2^53:
// 9007199254740993 would come back as 9007199254740992.
int64_t Integer64Of(const TypedValue& value) {
  switch (value.type) {
    case kZvAlpha:
    case kZvText: return int64::FromText(TextOf(value));
    case kZvReal: return int64::FromReal(value.real);
    case kZvBoolean: return value.boolean;
    case kZvInteger: return value.integer;
    case kZvLongint: return value.longint;
    case kZvTime: return value.time;
    case kZvInteger64: return value.integer64;
    default: return 0;
  }
}

int32_t LongintOf(const TypedValue& value) {
  if (IsText(value)) return PStringToLong(TextOf(value));
  if (value.type == kZvReal) return rinttol(value.real);
  return int64::ToLong(Integer64Of(value));
}

// Longer whole numbers that don't fit count as nothing.
int16_t IntegerOf(const TypedValue& value) {
  // The range is symmetric: a longint of 32767 stays, while -32768 and 40000 both give 0.
  const int32_t number = LongintOf(value);
  const bool isLonger = value.type == kZvLongint || value.type == kZvTime;
  return isLonger && (number < -INT16_MAX || number > INT16_MAX) ? int16_t{0}
                                                                 : static_cast<int16_t>(number);
}

// A boolean gives 0 seconds here, where LongintOf would make true 1.
int32_t TimeOf(const TypedValue& value) {
  int32_t seconds = 0;
  if (IsText(value)) {
    ParseTime(TextOf(value), seconds);
  } else if (value.type != kZvBoolean) {
    seconds = LongintOf(value);
  }
  return seconds;
}

// Values of different types are never equal, so callers convert first. Texts, pictures and blobs
// have no case and don't even equal themselves.
bool AreEqual(const TypedValue& a, const TypedValue& b) {
  if (a.type != b.type) return false;
  switch (a.type) {
    case kZvAlpha: return AreTextsEqual(PView(a.alpha), PView(b.alpha));
    case kZvReal: return RealsNearlyEqual(a.real, b.real);
    case kZvDate: return EqualDates(a.date, b.date);
    case kZvBoolean: return a.boolean == b.boolean;
    case kZvInteger: return a.integer == b.integer;
    case kZvLongint:
    case kZvTime: return a.longint == b.longint;
    case kZvInteger64: return a.integer64 == b.integer64;
    default: return false;
  }
}

}  // namespace

void MakeEmptyFieldValue(uint8_t fieldType, TypedValue& value) {
  value.type = GetValueTypeOfField(fieldType);
  value.flags = 0;
  switch (value.type) {
    case kZvAlpha: value.alpha[0] = 0; break;
    case kZvReal: value.real = 0; break;
    case kZvText: value.text = {}; break;
    case kZvDate: value.date = {}; break;
    case kZvBoolean: value.boolean = 0; break;
    case kZvSubtable: value.subtable = nullptr; break;
    case kZvInteger: value.integer = 0; break;
    case kZvLongint:
    case kZvTime: value.longint = 0; break;
    case kZvInteger64: value.integer64 = 0; break;
    case kZvPicture:
    case kZvBlob: value.bytes = {}; break;
    default: value.type = kZvUndefined; break;
  }
}

// stored and value must be different objects, as value is emptied before stored is read. Field
// types without a case keep the empty value.
void ConvertFieldValue(const TypedValue& stored, uint8_t fieldType, TypedValue& value) {
  MakeEmptyFieldValue(fieldType, value);
  switch (fieldType) {
    // A text field gets an alpha, so its value has another type than MakeEmptyFieldValue gave it.
    case kTextField: value.type = kZvAlpha; [[fallthrough]];
    case kAlphaField: PBuffer(value.alpha).Assign(TextOf(stored)); break;
    case kRealField: value.real = RealOf(stored); break;
    case kDateField:
      if (IsText(stored)) value.date = ParseDate(TextOf(stored));
      break;
    case kBooleanField:
      // Through RealOf, so that 0.5 is true; rounded to a whole number first, it would be false.
      value.boolean = IsText(stored) ? ParseBooleanText(TextOf(stored)) : RealOf(stored) != 0;
      break;
    case kIntegerField: value.integer = IntegerOf(stored); break;
    case kLongintField: value.longint = LongintOf(stored); break;
    case kTimeField: value.time = TimeOf(stored); break;
    case kInteger64Field: value.integer64 = Integer64Of(stored); break;
    default: break;
  }
}

// A value of the right type passes unchecked. Others must survive the way back: a longint 40000
// for an integer field becomes 0, which comes back as 0 and differs, so there is no answer; 300
// comes back as 300 and is accepted.
std::optional<TypedValue> ValueForField(const TypedValue& value, uint8_t fieldType) {
  if (value.type == GetValueTypeOfField(fieldType)) return value;
  TypedValue converted, back;
  ConvertFieldValue(value, fieldType, converted);
  ConvertFieldValue(converted, value.type, back);
  return AreEqual(value, back) ? std::optional(converted) : std::nullopt;
}

// Only a is converted, to the type of b: an integer 7 and a longint 7 are the same; a real 2.5 and
// a longint 2 aren't, as 2.5 has no longint.
bool HaveSameValue(const TypedValue& a, const TypedValue& b) {
  const uint8_t fieldType = b.type;  // fields count the types that are compared here like values
  const std::optional<TypedValue> same = ValueForField(a, fieldType);
  return same && AreEqual(*same, b);
}

// The conversion comes before any writing, so the buffer is untouched when it fails. field must be
// one of the definition.
bool SetRelatedValue(TableDefinition definition, RecordBuffer& buffer, int16_t field,
                     const TypedValue& value) {
  const auto own = ValueForField(value, definition.Field(field).type);
  if (own) SetRecordFieldValue(definition, buffer, field, *own);
  return own.has_value();
}

}  // namespace zv
