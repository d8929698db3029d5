/*
 * Answers whether the relation of a field is followed automatically, and lets a process override
 * what the structure says. The answers combine a process-wide switch, the mode in the field's form
 * settings and the flags in the structure. A change goes into the settings first, with an undo
 * registered for the end of the run, and then to the server, so that both sides follow the same
 * relations. Whether a field is the target of such a relation takes a search through the tables,
 * so that answer is cached in the target's settings and refreshed on every change.
 */
#include "data/records/auto_relations.h"

#include <algorithm>
#include <tuple>

#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/structure/relation_paths.h"
#include "data/structure/tables.h"
#include "net/link/request_link.h"
#include "platform/base/bytes.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

// Fields count from 1: with 12 of them, 0 and 13 give null, as does a table without settings.
FieldSettings* SettingsOf(TableDefinition definition, int16_t field) {
  TableFormSettings* settings = GetTableStructureRecord(definition);
  const bool exists = settings && field > 0 && field <= std::ssize(settings->fields);
  return exists ? &settings->Field(field) : nullptr;
}

// The switch beats even a field set to manual. The structure's flag counts only while the mode is
// kOfStructure.
bool IsAutomatic(bool all, RelationMode mode, uint8_t flags, RelationFlag flag) {
  if (all) return true;
  return mode == RelationMode::kOfStructure ? flags & flag : mode == RelationMode::kAutomatic;
}

// A change is a mode plus one, which leaves 0 free for "as it is": kAutomatic, 3, is stored as
// mode 2.
void SetMode(RelationMode& mode, RelationChange change) {
  if (change != RelationChange::kNone) {
    mode = static_cast<RelationMode>(static_cast<uint8_t>(change) - 1);
  }
}

// False: the field relates to nothing.
bool Apply(TableDefinition definition, int16_t field, RelationChange manyToOne,
           RelationChange oneToMany) {
  FieldSettings* settings = SettingsOf(definition, field);
  const FieldRecord& record = definition.Field(field);
  if (!settings || !record.HasRelation() || record.type == kPictureField) return false;
  // The inverse of SetMode. It never yields kNone, so the undo really writes both modes back.
  const auto before = [](RelationMode mode) {
    return static_cast<RelationChange>(static_cast<uint8_t>(mode) + 1);
  };
  // Has to come before the modes are set, because it captures the old ones. The undo runs through
  // SetFieldAutoRelations, so the server hears of it too.
  PutBackAfterRun(&settings->manyToOne,
                  [=, one = before(settings->manyToOne), many = before(settings->oneToMany)] {
                    std::ignore = SetFieldAutoRelations(definition, field, one, many);
                  });
  SetMode(settings->manyToOne, manyToOne);
  SetMode(settings->oneToMany, oneToMany);
  // An automatic relation settles that its far end is a target. After another change a different
  // field may still lead there, so the next question has to search again.
  FieldSettings* target = SettingsOf(GetTable(record.related.table), record.related.field);
  if (target && oneToMany != RelationChange::kNone) {
    target->oneToManyTarget =
        oneToMany == RelationChange::kAutomatic ? FieldSettings::kYes : FieldSettings::kUnknown;
  }
  return true;
}

// Field number 0 stands for the whole table. On an error the settings here stay changed.
void TellServer(const ZvFieldReference& field, RelationChange manyToOne, RelationChange oneToMany) {
  ByteWriter body(ServerByteOrder());
  body.U16(static_cast<uint16_t>(manyToOne));
  body.U16(static_cast<uint16_t>(oneToMany));
  body.U16(static_cast<uint16_t>(field.table));
  body.U16(static_cast<uint16_t>(field.field));
  body.U16(static_cast<uint16_t>(field.depth));
  for (const int16_t step : field.path) body.U16(static_cast<uint16_t>(step));
  const int16_t error = sendxrequest(req_autolien, body.View()).Error();
  if (error != 0) FailRecord(kSelectionNotMade, error, field.table);
}

}  // namespace

bool IsFieldFlagged(TableDefinition definition, int16_t field) {
  const FieldSettings* settings = SettingsOf(definition, field);
  return settings && IsAutomatic(gRecordHost.Current().allManyToOneAutomatic, settings->manyToOne,
                                 definition.Field(field).relationFlags, kRelationAutoManyToOne);
}

bool IsOneToManyAutomatic(TableDefinition definition, int16_t field) {
  const FieldSettings* settings = SettingsOf(definition, field);
  return settings && IsAutomatic(gRecordHost.Current().allOneToManyAutomatic, settings->oneToMany,
                                 definition.Field(field).relationFlags, kRelationAutoOneToMany);
}

bool IsOneToManyTarget(int16_t table, int16_t field) {
  const TableDefinition definition = GetTable(table);
  FieldSettings* settings = SettingsOf(definition, field);
  if (!settings || !(definition.Field(field).relationFlags & kRelationTarget)) return false;
  // Comes before the cache, so that a yes owed to the switch isn't stored and can't outlast it.
  if (gRecordHost.Current().allOneToManyAutomatic) return true;
  if (settings->oneToManyTarget == FieldSettings::kUnknown) {
    bool isTarget = false;
    for (int16_t other = 1; other <= CountTables() && !isTarget; ++other) {
      isTarget = static_cast<bool>(FindAutoOneToManyIn(table, field, GetTable(other)));
    }
    settings->oneToManyTarget = isTarget ? FieldSettings::kYes : FieldSettings::kNo;
  }
  return settings->oneToManyTarget == FieldSettings::kYes;
}

// Goes depth first in field order. A hit inside a subtable returns the subtable's definition, in
// which the field number counts.
RelationSource FindAutoOneToManyIn(int16_t table, int16_t field, TableDefinition definition) {
  for (int16_t i = 1; i <= definition.FieldCount(); ++i) {
    const FieldRecord& candidate = definition.Field(i);
    if (candidate.IsSubtable()) {
      const RelationSource inner = FindAutoOneToManyIn(table, field, definition.Subtable(i));
      if (inner) return inner;
    } else if (candidate.related.table == table && candidate.related.field == field &&
               IsOneToManyAutomatic(definition, i)) {
      return {definition, i};
    }
  }
  return {};
}

bool LeadsToRecordOf(int16_t from, int16_t to) {
  const std::vector<TableField> way = FindRelationPath(from, to);
  // The naming fields stand at the odd places: a path of four entries is tested at 1 and 3. One
  // manual step is enough for false.
  for (size_t naming = 1; naming < way.size(); naming += 2)
    if (!IsFieldFlagged(GetTable(way[naming].table), way[naming].field)) return false;
  return !way.empty();
}

bool SetFieldAutoRelations(TableDefinition definition, int16_t field, RelationChange manyToOne,
                           RelationChange oneToMany) {
  // Apply reads the field's record before it tests anything, so the number must be checked first.
  if (!definition.HasField(field) || !Apply(definition, field, manyToOne, oneToMany)) return false;
  TellServer(MakeFieldReference(definition, field), manyToOne, oneToMany);
  return true;
}

void SetTableAutoRelations(TableDefinition definition, RelationChange manyToOne,
                           RelationChange oneToMany) {
  bool hasRelations = false;
  for (int16_t field = 1; field <= definition.FieldCount(); ++field) {
    // Unlike ||, this calls Apply for each field, even after the first success. The server then
    // gets one message for all of them.
    hasRelations |= Apply(definition, field, manyToOne, oneToMany);
  }
  if (hasRelations) TellServer(MakeFieldReference(definition, 0), manyToOne, oneToMany);
}

}  // namespace zv
