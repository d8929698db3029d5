/*
 * Reads fields of current records into values that own their memory, and converts values back into
 * what a field can store. Reading and assigning both resolve the reference first; reading then
 * ends in GetFieldValueAsValue, assigning in StoreValueInField, which takes only a value of the
 * field's own type. A read may follow the type that the target variable already has, so the
 * caller's value is input as well as output. The import and export delimiters live in two process
 * variables and are read and written here with their type respected.
 */
#include "lang/interp/values/field_value.h"

#include <cmath>

#include "data/records/current_record.h"
#include "data/records/form_settings.h"
#include "data/records/record_errors.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "lang/interp/process/variable_table.h"
#include "lang/values/value_kinds.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

// Into a number of the type that the variable has.
void ReadNumber(const TypedValue& number, uint8_t wanted, TypedValue& value) {
  // A whole type that is wanted wins. Otherwise the result is a real, except for a 64-bit number
  // that no real holds exactly: it stays kZvInteger64 unless a real was asked for.
  const bool isWhole = wanted == kZvInteger || wanted == kZvLongint || wanted == kZvInteger64;
  const bool isLong = number.type == kZvInteger64 && !int64::FitsReal(number.integer64);
  value.type = isWhole                       ? wanted
               : isLong && wanted != kZvReal ? uint8_t{kZvInteger64}
                                             : uint8_t{kZvReal};
  TypedValue source;
  CopyValue(number, source);
  // Cut toward zero before the conversion, so 3.7 becomes 3 and -3.7 becomes -3. The work is done
  // on a copy because `number` belongs to the caller.
  if (isWhole && number.type == kZvReal) source.real = std::trunc(number.real);
  ConvertValue(source, value, BooleanNumbers::kKeptApart);
}

// Null both when the process has no variables and when it has none of this name; callers treat the
// two alike.
VariableEntry* FindDelimiter(PView name) {
  VZvVariables* variables = GetVariablesOfScope(kProcessScope);
  return variables ? variables->FindVariableEntry(name) : nullptr;
}

// The first character of a text counts, or else the number as a character code: ";" and the
// longint 59 give the same delimiter. An empty text, a kZvInteger or a value of another type gives
// `usual`.
uint8_t ReadDelimiter(PView name, uint8_t usual) {
  const VariableEntry* entry = FindDelimiter(name);
  if (!entry) return usual;
  const std::string_view text = ValueText(entry->value);
  if (!text.empty()) return static_cast<uint8_t>(text[0]);
  const bool isNumber = IsPureNumber(entry->value.type) && entry->value.type != kZvInteger;
  return isNumber ? static_cast<uint8_t>(ValueToLongint(entry->value)) : usual;
}

// Keeps the type of an existing text or number variable, so that the method's own use of it goes
// on working. Without a variable a longint is made. A type that ReadDelimiter wouldn't read back,
// such as kZvInteger, is replaced by a string.
void WriteDelimiter(PView name, uint8_t code) {
  constexpr int16_t kCapacity = 80;
  const VariableEntry* entry = FindDelimiter(name);
  OwnedValue value;
  const uint8_t type = entry ? entry->value.type : uint8_t{kZvUndefined};
  if (type == kZvUndefined || (IsPureNumber(type) && type != kZvInteger)) {
    TypedValue number;
    number.type = kZvLongint;
    number.longint = code;
    value.type = type == kZvUndefined ? uint8_t{kZvLongint} : type;
    ConvertValue(number, value, BooleanNumbers::kKeptApart);
  } else {
    if (type != kZvText) {
      value.type = kZvString;
      // An existing string keeps its declared capacity; kCapacity is for variables that had
      // another type.
      value.string = {type == kZvString ? entry->value.string.capacity : kCapacity, {}};
    }
    const char character = static_cast<char>(code);
    SetValueFromText({&character, 1}, value);
  }
  SetVariableByName(kProcessScope, name, std::move(value));
}

constexpr const char* kFieldDelimiter = "FLDdelimit";
constexpr const char* kRecordDelimiter = "RECdelimit";

}  // namespace

// Tests types only, not whether the number fits. Integer fields take booleans as well as pure
// numbers, and types without a case of their own must match the field exactly.
bool CanBecomeFieldValue(uint8_t valueType, uint8_t fieldType) {
  switch (fieldType) {
    case kAlphaField:
    case kTextField: return valueType == kZvText || valueType == kZvString || valueType == kZvAlpha;
    case kIntegerField: return IsPureNumber(valueType) || valueType == kZvBoolean;
    case kRealField:
    case kLongintField:
    case kTimeField:
    case kInteger64Field: return IsAnyNumber(valueType);
    default: return valueType == GetValueTypeOfField(fieldType);
  }
}

// The buffer is asked for only when the reference leads to a field, and all parts are filled
// together, so a true RecordField has a buffer too.
RecordField ResolveFieldReference(const ZvFieldReference& reference, TableDefinition defaultTable) {
  const FieldPlace place = ResolveFieldToken(reference, defaultTable);
  RecordBuffer* buffer = place ? GetCurrentRecordBuffer(place.definition) : nullptr;
  return buffer ? RecordField{place.definition, buffer, place.field} : RecordField();
}

int16_t GetFieldValueAsValue(TableDefinition definition, RecordBuffer* buffer, int16_t field,
                             OwnedValue& value, FieldRead how) {
  // Type and capacity must be taken before ClearValue, which wipes the value they are read from.
  const uint8_t wanted = how == FieldRead::kKeepType ? value.type : uint8_t{kZvUndefined};
  const int16_t capacity = wanted == kZvString ? value.string.capacity : int16_t{0};
  ClearValue(value);
  if (!definition.HasField(field)) return 0;

  TypedValue stored;  // what it owns is the buffer's
  GetRecordFieldValue(definition, buffer, field, stored);
  // Reset here so that the result tells of the copying below and not of an error left by earlier
  // work.
  LastError = 0;
  switch (stored.type) {
    case kZvAlpha:
    case kZvText:
      // A string needs its capacity set before the conversion. An alpha is kept only if the field
      // is one too: a text field read into an alpha variable comes out as a text.
      if (wanted == kZvString) {
        value.type = kZvString;
        value.string = {capacity, {}};
      } else if (wanted == kZvAlpha && stored.type == kZvAlpha) {
        value.type = kZvAlpha;
      } else {
        value.type = kZvText;
        value.text = {0, nullptr};
      }
      ConvertValue(stored, value, BooleanNumbers::kKeptApart);
      break;
    case kZvReal:
    case kZvInteger:
    case kZvLongint:
    case kZvInteger64: ReadNumber(stored, wanted, value); break;
    // Other types have no choice of form; the copy gives the caller memory apart from the record
    // buffer.
    default: DuplicateValue(stored, value);
  }
  return LastError;
}

// Doesn't use ResolveFieldReference, since that gives up without a loaded record, while a read
// still has to give the field's empty value.
int16_t ReadFieldReference(const ZvFieldReference& reference, OwnedValue& value,
                           TableDefinition defaultTable, FieldRead how) {
  const FieldPlace place = ResolveFieldToken(reference, defaultTable);
  return GetFieldValueAsValue(place.definition, GetCurrentRecordBuffer(place.definition),
                              place.field, value, how);
}

int16_t ReadFieldForCode(const ZvFieldReference& reference, OwnedValue& value,
                         TableDefinition defaultTable, FieldRead how) {
  const int16_t usual = defaultTable ? defaultTable->number : int16_t{0};
  const int16_t table = reference.table != 0 ? reference.table : usual;
  // Reported before the read, with table 0 already replaced by the default table's number.
  TellIfWithheld(table);
  return ReadFieldReference(reference, value, defaultTable, how);
}

void AssignFieldReference(const ZvFieldReference& reference, const TypedValue& value,
                          TableDefinition defaultTable) {
  const RecordField place = ResolveFieldReference(reference, defaultTable);
  if (!place) return;
  // Comes before the type test, because a value that doesn't fit still counts as a change of the
  // record.
  BeginRecordChange(place.definition);
  const uint8_t type = place.definition.Field(place.field).type;
  if (!CanBecomeFieldValue(value.type, type)) return MarkFieldChanged(*place.buffer, place.field);

  OwnedValue converted;
  converted.type = GetValueTypeOfField(type);
  // The target starts with length 0 and no handle, so the conversion doesn't take anything for
  // existing contents.
  if (converted.type == kZvText) converted.text = {0, nullptr};
  if (converted.type == kZvPicture || converted.type == kZvBlob) converted.bytes = {0, nullptr};
  // kConverted, unlike the reads, because CanBecomeFieldValue lets booleans into integer fields.
  ConvertValue(value, converted, BooleanNumbers::kConverted);
  StoreValueInField(place.definition, place.buffer, place.field, converted);
}

// Converts nothing: a value of another type is refused and the record stays as it was.
// AssignFieldReference converts beforehand.
bool StoreValueInField(TableDefinition definition, RecordBuffer* buffer, int16_t field,
                       const TypedValue& value) {
  if (!buffer || !definition.HasField(field)) return false;
  const FieldRecord& record = definition.Field(field);
  if (value.type != GetValueTypeOfField(record.type)) return false;
  if (record.type != kAlphaField) {
    SetRecordFieldValue(definition, *buffer, field, value);
    return true;
  }
  // The cut is made in a copy, as `value` is the caller's. With a field length of 20, an alpha of
  // 25 characters is stored as its first 20, and the result is still true.
  PStr<255> text(value.alpha);
  TruncatePString(text, std::min<int32_t>(record.length, kMaxAlphaLength));
  TypedValue cut;
  cut.type = kZvAlpha;
  PBuffer(cut.alpha).Assign(text);
  SetRecordFieldValue(definition, *buffer, field, cut);
  return true;
}

// Each delimiter falls back by itself, so a process may set one variable and keep the usual
// character for the other.
Delimiters GetDelimiterParameters() {
  const Delimiters usual;
  return {ReadDelimiter(kFieldDelimiter, usual.field),
          ReadDelimiter(kRecordDelimiter, usual.record)};
}

void SetDelimiterParameters(const Delimiters& delimiters) {
  WriteDelimiter(kFieldDelimiter, delimiters.field);
  WriteDelimiter(kRecordDelimiter, delimiters.record);
}

}  // namespace zv
