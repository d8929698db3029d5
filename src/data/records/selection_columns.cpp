#include "data/records/selection_columns.h"

#include <algorithm>

#include "data/records/current_record.h"
#include "data/records/field_conversion.h"
#include "data/records/record_buffer.h"
#include "data/structure/tables.h"
#include "lang/values/array_type.h"
#include "lang/values/array_value.h"

namespace zv {
namespace {

constexpr int32_t kRowsAtOnce = 4096;

// 8-byte integers would come as reals.
bool HasExactArray(uint8_t fieldType) {
  return fieldType == kTextField || (IsIndexableType(fieldType) && fieldType != kInteger64Field);
}

// A text stays the array's.
void ReadElement(const TypedValue& array, int32_t index, uint8_t fieldType, TypedValue& value) {
  MakeEmptyFieldValue(fieldType, value);
  switch (fieldType) {
    case kAlphaField: GetTextArrayElement(array, index, PBuffer(value.alpha)); break;
    case kTextField:
      if (array.type == kZvTextArray && index <= array.array.count)
        value.text = ElementAt<ZvText>(array, index);
      break;
    case kRealField: value.real = GetArrayElementAsReal(array, index); break;
    case kDateField: GetDateArrayElement(array, index, value.date); break;
    case kBooleanField: value.boolean = GetBooleanArrayElement(array, index); break;
    case kIntegerField: value.integer = GetIntegerArrayElement(array, index); break;
    default: value.longint = GetArrayElementAsLong(array, index);
  }
}

}  // namespace

bool SelectionColumns::CanRead(int16_t table, const std::vector<int16_t>& fields) {
  const TableDefinition definition = GetTable(table);
  const auto isExact = [&](int16_t field) {
    return definition.HasField(field) && HasExactArray(definition.Field(field).type);
  };
  return MayAccessRecords(table, RecordAccess::kLoad) && std::ranges::all_of(fields, isExact);
}

bool SelectionColumns::MakeCurrent(int32_t position, int32_t record) {
  const bool isThere = fFields.empty() || (position >= fFirst && position - fFirst < fCount);
  if (!isThere && !Fetch(position)) return false;
  RecordBuffer& buffer = StandIn();
  fState.record = record;
  const TableDefinition definition = GetTable(fState.table);
  for (int32_t i = 0; i < std::ssize(fFields); ++i) {
    const int16_t field = fFields[i];
    if (!definition.HasField(field)) continue;
    TypedValue value;
    ReadElement(*fColumns->GetEntryValue(i), position - fFirst + 1, definition.Field(field).type,
                value);
    SetRecordFieldValue(definition, buffer, field, value);
  }
  fState.isModified = false;
  return true;
}

bool SelectionColumns::Fetch(int32_t first) {
  fColumns.emplace(fState.table, ACVCritArray::kOnlyReads);
  for (const int16_t field : fFields) fColumns->AddValueEntry({}, 0, field);
  fFirst = first;
  fCount = fColumns->SelectionToArrays(first, first + kRowsAtOnce - 1);
  return fCount > 0;
}

// One serves for all records, unless a window has loaded another one meanwhile.
RecordBuffer& SelectionColumns::StandIn() {
  if (fState.buffer && fState.buffer->serial == fSerial) return *fState.buffer;
  UnloadCurrentRecord(fState.table);
  fState.buffer = NewRecordBuffer({});
  fState.isLoaded = fState.withoutLock = true;
  fSerial = fState.buffer->serial;
  return *fState.buffer;
}

}  // namespace zv
