#include "forms/runtime/entry/entry_validation.h"

#include <optional>

#include "data/records/auto_relations.h"
#include "data/records/current_record.h"
#include "data/records/field_index.h"
#include "data/records/past_open_records.h"
#include "data/records/record_host.h"
#include "data/records/relations.h"
#include "data/records/row_records.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "forms/model/runtime/form_context.h"
#include "forms/runtime/entry/browser_host.h"
#include "net/link/process_status.h"
#include "resources/forms/entry.h"
#include "toolbox/controls/spelling/spelling.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

// Looks for another record with the value, where the field allows only one.
bool CheckUniqueField(VFormObject& object, const TypedValue& value) {
  const VFormObject::FieldInfo info = object.GetFieldInfo();
  if (!info.definition.HasField(info.field)) return true;
  const FieldRecord& field = info.definition.Field(info.field);
  const int16_t table = info.definition->number;
  const int16_t index = GetFieldIndexRef(info.definition, info.field);
  if (!(field.attributes & kFieldUnique) || field.IsSubtable() || index < 0 || table <= 0)
    return true;
  OwnedValue key = OwnedValue::CopyOf(value);
  // When nobody knows, saving the record will tell.
  const int32_t found = FindRecordByKey(key, index, table).value_or(kNoRecord);
  const TableState* state = StateOfTable(table);
  if (found < 0 || (state && found == state->record)) return true;

  if (info.buffer) info.buffer->changedForForms.reset(info.field);
  return RefuseEntry(kValueIsNotUniqueText, field.name);
}

// A text that was chosen or dropped may be longer than one that can be typed.
bool CheckRoom(const VFormObject::FieldInfo& info, std::string_view text) {
  if (!info.definition.HasField(info.field)) return true;
  const FieldRecord& field = info.definition.Field(info.field);
  return field.type != kAlphaField || std::ssize(text) <= field.length ||
         RefuseEntry(kTextTooLongText, std::to_string(field.length));
}

TypedValue AlphaOf(std::string_view text) {
  TypedValue value{};
  value.type = kZvAlpha;
  PBuffer(value.alpha).Assign(text);
  return value;
}

// Answers what was typed, without a wildcard, when the field now holds that and one.
std::optional<PStr<80>> AppendWildcard(const VFormObject::FieldInfo& info) {
  const FieldRecord& field = info.definition.Field(info.field);
  if (field.type != kAlphaField || !field.RelatesByWildcard()) return std::nullopt;
  TypedValue value;
  GetRecordFieldValue(info.definition, info.buffer, info.field, value);
  std::string typed(ValueText(value));
  while (!typed.empty() && typed.back() == gSettings.wildcard) typed.pop_back();
  if (typed.empty() || std::ssize(typed) >= field.length) return std::nullopt;
  SetRecordFieldValue(info.definition, *info.buffer, info.field,
                      AlphaOf(typed + gSettings.wildcard));
  return PStr<80>(typed);
}

// A wildcard never stays: the field gets the whole value that it found, or what was typed.
void ReplaceWildcard(const VFormObject::FieldInfo& info, PView typed) {
  const RelatedField related = info.definition.Field(info.field).related;
  const TableDefinition table = GetTable(related.table);
  TypedValue value = AlphaOf(typed);
  RecordBuffer* found = GetCurrentRecordBuffer(table);
  if (found && table.Field(related.field).type == kAlphaField)
    GetRecordFieldValue(table, found, related.field, value);
  SetRecordFieldValue(info.definition, *info.buffer, info.field, value);
}

// Together with the user at the screen, who may correct it. Methods may close the form meanwhile.
void CheckTypedSpelling(VFormObject& object) {
  const ControlRecord* control = AsControlRecord(&object.GetRecord());
  VFrameTextEdit* frame = object.GetEditFrame();
  if (!control || !control->checksSpelling || !frame || gBrowserHost.ShowsForms()) return;
  TypedValue value;
  object.GetValue(value);
  if (value.type == kZvAlpha || value.type == kZvText || value.type == kZvString)
    CheckSpelling(*frame, control->script);
}

}  // namespace

bool CommitEntryText(VFormObject& object, EntryMessages messages) {
  const ObjectGuard guard(&object);
  if (messages == EntryMessages::kShown) CheckTypedSpelling(object);
  if (!guard) return false;
  TypedValue current;
  object.GetValue(current);
  OwnedValue value = OwnedValue::CopyOf(current);
  // Fields are read as texts and reals, but hold their own type. A date tells the century.
  const VFormObject::FieldInfo info = object.GetFieldInfo();
  if (info.definition.HasField(info.field)) {
    const uint8_t type = GetValueTypeOfField(info.definition.Field(info.field).type);
    if (type != kZvDate || value.type != kZvDate) ClearValue(value);
    value.type = type;
  }
  const std::string typed = GetTypedCharacters(object, value.type);
  if (messages == EntryMessages::kShown && !CheckRoom(info, typed)) return false;
  if (!ConvertEntryToValue(typed, value, object.GetOrCreateEditHandle(false), messages))
    return false;
  if (messages == EntryMessages::kShown && !CheckUniqueField(object, value)) return false;
  object.SetValue(value, true);
  return true;
}

std::optional<bool> FollowRelationAfterEntry(VFormObject& object) {
  const VFormObject::FieldInfo info = object.GetFieldInfo();
  if (!info.buffer || !info.definition.HasField(info.field)) return true;
  const FieldRecord& field = info.definition.Field(info.field);
  if (!IsIndexableType(field.type)) return true;
  const int16_t table = FindOwningTable(info.definition)->number;
  const FollowRelations follow{
      .manyToOne = field.HasRelation() && IsFieldFlagged(info.definition, info.field),
      .oneToMany = info.definition->number > 0 && IsOneToManyTarget(table, info.field)};
  if (!follow.manyToOne && !follow.oneToMany) return true;

  const int16_t related = field.related.table;
  // The record that is being entered stays, so that it is none that the relation has found.
  const bool mayFind =
      follow.manyToOne && related != table && !gRecordHost.Current().tablesLeftAlone.Has(related);
  const auto typed = mayFind ? AppendWildcard(info) : std::nullopt;
  ProcessOK() = 1;  // until the user cancels the choice between several
  const auto load = [&](FollowRelations which) {
    return LoadRelatedRecords(table, which, info.definition, info.buffer, info.field);
  };
  bool isKnown = load({.manyToOne = follow.manyToOne});
  if (follow.manyToOne) GoBackToOpenOnes(table);
  if (isKnown && follow.oneToMany) {
    // Those of the form's own record stay, which leads to this one.
    const TableDefinition form = object.GetContext().GetTable();
    const RelatedRecordsStay formsOwn(info.definition == form ? TableDefinition() : form);
    isKnown = load({.oneToMany = true});
  }
  if (typed) ReplaceWildcard(info, *typed);
  if (!isKnown || !ProcessOK()) return {};
  return !mayFind || GetCurrentRecordBuffer(GetTable(related));
}

}  // namespace zv
