// Fields that must not be empty when a record is accepted: by the structure, or by the form.
#include "data/records/record_buffer.h"
#include "data/structure/tables.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/values/value_ops.h"
#include "toolbox/core/alerts.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

// Choices and subtables are never empty.
bool RecordFieldIsEmpty(TableDefinition definition, RecordBuffer* buffer, int16_t field) {
  TypedValue value;
  GetRecordFieldValue(definition, buffer, field, value);
  switch (definition.Field(field).type) {
    case kAlphaField:
    case kTextField: return ValueText(value).empty();
    case kPictureField: return value.bytes.size == 0;
    case kDateField: return value.date == DateRecord{};
    case kRealField:
    case kIntegerField:
    case kLongintField:
    case kTimeField: return ValueToReal(value) == 0;
    default: return false;
  }
}

// "The field X of the table Y must not be empty."
bool ReportMissing(PView field, PView table) {
  constexpr int16_t kTexts = 146;
  const auto part = [](int16_t item) { return std::string(GetIndexedString(kTexts, item).View()); };
  std::string message = part(1);
  message.append(field).append(part(2)).append(part(3)).append(table).append(part(5));
  Alert(PStr<255>(message));
  return true;
}

bool IsFieldMissing(TableDefinition definition, RecordBuffer* buffer, PView table) {
  for (int16_t n = 1; n <= definition->fieldCount; ++n) {
    const FieldRecord& field = definition.Field(n);
    if (field.IsSubtable()) {
      const Subrecords* subrecords = GetSubrecordOfField(definition, buffer, n);
      if (!subrecords) continue;
      for (const auto& subrecord : subrecords->all)
        if (IsFieldMissing(definition.Subtable(n), subrecord.get(), field.name)) return true;
    } else if (field.attributes & kFieldMandatory && RecordFieldIsEmpty(definition, buffer, n)) {
      return ReportMissing(field.name, table);
    }
  }
  return false;
}

}  // namespace

bool saisierec::IsMandatoryValueMissing() {
  VDBTableContext* records = fDialog ? nullptr : GetTableContext();
  RecordBuffer* buffer = records ? records->GetRecordBuffer() : nullptr;
  if (!buffer || !options.checksMandatory || !options.runsEvents || IsListForm()) return false;
  if (IsFieldMissing(GetTable(), buffer, GetTableName(GetTableNumber()))) return true;

  bool isMissing = false;
  ForEachObject([&](VFormObject& object) {
    const FieldObjectRecord* field = AsFieldRecord(&object.GetRecord());
    if (!field || !field->entry || !field->entry->isMandatory || !object.IsEnterable())
      return false;
    const VFormObject::FieldInfo info = object.GetFieldInfo();
    if (!info.definition.HasField(info.field) || !info.buffer ||
        !RecordFieldIsEmpty(info.definition, info.buffer, info.field))
      return false;
    isMissing = ReportMissing(info.definition.Field(info.field).name,
                              GetTableName(info.definition->number));
    return true;
  });
  return isMissing;
}

}  // namespace zv
