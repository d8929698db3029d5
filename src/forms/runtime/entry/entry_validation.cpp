#include "forms/runtime/entry/entry_validation.h"

#include "data/records/auto_relations.h"
#include "data/records/current_record.h"
#include "data/records/field_index.h"
#include "data/records/relations.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "forms/model/runtime/form_context.h"
#include "toolbox/controls/text/filtered_text_edit.h"
#include "toolbox/core/hooks.h"

namespace zv {
namespace {

std::string TypedCharacters(VFormObject& object, uint8_t type) {
  VText typed;
  // Dates and times are read with the fixed characters of their template.
  auto* editor = dynamic_cast<VFilteredTextEdit*>(object.GetEditFrame());
  if (editor && type != kZvDate && type != kZvTime) {
    editor->GetInputCharacters(typed);
  } else {
    object.GetEditText(typed);
  }
  std::string characters(static_cast<size_t>(typed.GetLength()), '\0');
  const Counted<VIntlMgr> converter = object.RetainTextConverter();
  VMacText inScript;
  inScript.SetConverter(converter ? converter->GetScript() : int16_t{0});
  inScript.FromString(typed);
  characters.resize(static_cast<size_t>(inScript.ToBlock(characters, kMacCharSet)));
  return characters;
}

// Looks for another record with the value, where the field allows only one.
bool IsUniqueEntry(VFormObject& object, const TypedValue& value) {
  const VFormObject::FieldInfo info = object.GetFieldInfo();
  if (!info.definition.HasField(info.field)) return true;
  const FieldRecord& field = info.definition.Field(info.field);
  const int16_t table = info.definition->number;
  const int16_t index = GetFieldIndexRef(info.definition, info.field);
  if (!(field.attributes & kFieldUnique) || field.IsSubtable() || index < 0 || table <= 0)
    return true;
  OwnedValue key = OwnedValue::CopyOf(value);
  const int32_t found = FindRecordByKey(key, index, table);
  const TableState* state = StateOfTable(table);
  if (found < 0 || (state && found == state->record)) return true;

  constexpr EntryMessage kDuplicate{24, 4};
  return RefuseEntry(kDuplicate, field.name);
}

}  // namespace

bool CommitEntryText(VFormObject& object, EntryMessages messages) {
  TypedValue current;
  object.GetValue(current);
  OwnedValue value = OwnedValue::CopyOf(current);
  // Fields are read as texts and reals, but hold their own type.
  const VFormObject::FieldInfo info = object.GetFieldInfo();
  if (info.definition.HasField(info.field)) {
    ClearValue(value);
    value.type = GetValueTypeOfField(info.definition.Field(info.field).type);
  }
  const std::string typed = TypedCharacters(object, value.type);
  if (!ConvertEntryToValue(typed, value, object.GetOrCreateEditHandle(false), messages))
    return false;
  if (messages == EntryMessages::kShown && !IsUniqueEntry(object, value)) return false;
  object.SetValue(value, true);
  return true;
}

bool FollowRelationAfterEntry(VFormObject& object) {
  const VFormObject::FieldInfo info = object.GetFieldInfo();
  if (!info.buffer || !info.definition.HasField(info.field)) return true;
  const FieldRecord& field = info.definition.Field(info.field);
  if (!IsIndexableType(field.type) || !field.HasRelation() ||
      !IsFieldFlagged(info.definition, info.field))
    return true;

  const int16_t related = field.related.table;
  const TypedValue* typed = nullptr;
  TypedValue value;
  OwnedValue before;
  GetRecordFieldValue(info.definition, info.buffer, info.field, value);
  const std::string_view text = ValueText(value);
  const bool isPartial = field.type == kAlphaField && field.relationChoice != 0 && !text.empty() &&
                         text.back() != gSettings.wildcard &&
                         static_cast<int32_t>(text.size()) < field.length;
  if (isPartial) {
    before = OwnedValue::CopyOf(value);
    OwnedValue pattern;
    pattern.type = value.type;
    if (!ConvertEntryToValue(std::string(text) + gSettings.wildcard, pattern, nullptr,
                             EntryMessages::kNone))
      return true;
    SetRecordFieldValue(info.definition, *info.buffer, info.field, pattern);
    typed = &before;
  }
  LoadRelatedRecords(FindOwningTable(info.definition)->number, {.manyToOne = true}, info.definition,
                     info.buffer, info.field);
  const TableState* state = StateOfTable(related);
  const bool isFound = state && state->isLoaded;
  if (typed && !isFound) SetRecordFieldValue(info.definition, *info.buffer, info.field, *typed);
  return isFound;
}

}  // namespace zv
