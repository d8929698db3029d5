/*
 * Looks up the definition of a field or table and writes its properties into the arguments that
 * the caller passed for them. A field can be given by a pointer or by two numbers, so
 * ResolveFieldDesignation also tells where those arguments begin. Each one is written only if it
 * is present, but its position counts either way. Only the question whether the database is locked
 * goes to the server.
 */
#include "lang/commands/structure_commands.h"

#include <optional>

#include "data/lists/choice_lists.h"
#include "data/structure/tables.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "net/link/request_link.h"
#include "resources/lang/structure_commands.h"

namespace zv {
namespace {

// A pointer, or the numbers of a table and a field; what is asked for comes behind.
struct FieldDesignation {
  // Empty when the designation leads to no field; the commands then leave all their arguments as
  // they were.
  std::optional<FieldRecord> field;
  // The first argument to be filled in: 2 after a pointer, 3 after two numbers.
  int next = 2;
};

FieldDesignation ResolveFieldDesignation(const CommandParams& params) {
  ZvFieldReference reference{};
  int next = 2;
  if (const TypedValue& first = ArgValue(params, 1); first.type != kZvPointer) {
    // Reads the field from argument 2 and moves `next` on to 3. The table comes from argument 1.
    reference = {.field = static_cast<int16_t>(ValueToLongint(GetArgumentValue(params, next++))),
                 .table = ArgInteger(params, 1)};
  } else if (first.pointer && !HPtr<ZvPointer>(first.pointer)->isVariable) {
    reference = HPtr<ZvPointer>(first.pointer)->field;
  }
  // A null pointer, or one to a variable, leaves the reference at table 0, which ends here without
  // a lookup.
  const FieldPlace place = reference.table ? ResolveFieldToken(reference) : FieldPlace();
  if (!place) return {std::nullopt, next};
  return {place.definition.Field(place.field), next};
}

// Subtables and pictures can have neither a choice list nor a relation.
bool HoldsPlainValue(const FieldRecord& field) {
  return !field.IsSubtable() && field.type != kPictureField;
}

void FieldEntryProperties(CommandParams& params) {
  const auto [field, first] = ResolveFieldDesignation(params);
  if (!field) return;
  const bool hasList =
      HoldsPlainValue(*field) && field->attributes & kFieldHasChoiceList && field->choiceList > 0;
  const PStr<80> list =
      hasList ? GetChoiceListName(FindChoiceListById(field->choiceList)) : PStr<80>();
  // Without a list the argument gets an empty string, so no older content is mistaken for a name.
  if (HasArg(params, first)) SetVariableArgumentString(params, first, list.View());
  // For a subtable, only the argument of the list name is written.
  if (field->IsSubtable()) return;
  int n = first + 1;
  // Mandatory is passed on as it is stored, but the other two are reversed: the flags say that a
  // field can be entered or modified, the answers that it can't. After a pointer they go to
  // arguments 3, 4 and 5.
  for (const bool property :
       {(field->attributes & kFieldMandatory) != 0, !(field->attributes & kFieldEnterable),
        !(field->attributes & kFieldModifiable)}) {
    // `n` moves on even past an argument that is left out, as the meaning depends on the position.
    if (HasArg(params, n)) SetArgumentBoolean(params, n, property);
    ++n;
  }
}

void RelationProperties(CommandParams& params) {
  const auto [field, first] = ResolveFieldDesignation(params);
  if (!field) return;
  // Blobs are excluded here but not for choice lists. For a field that can't relate, the arguments
  // are still written, with zeros and false.
  const bool relates = HoldsPlainValue(*field) && field->type != kBlobField;
  const int32_t numbers[] = {relates ? field->related.table : 0, relates ? field->related.field : 0,
                             relates ? field->relationChoice : 0};
  int n = first;
  for (const int32_t number : numbers) {
    if (HasArg(params, n)) SetArgumentLongint(params, n, number);
    ++n;
  }
  for (const RelationFlag flag : {kRelationAutoManyToOne, kRelationAutoOneToMany}) {
    if (HasArg(params, n)) SetArgumentBoolean(params, n, relates && field->relationFlags & flag);
    ++n;
  }
}

void TableProperties(CommandParams& params) {
  const TypedValue& first = ArgValue(params, 1);
  int32_t number = ArgLongint(params, 1);
  // For a pointer, the table number inside it replaces the number read above.
  if (first.type == kZvPointer && first.pointer)
    number = HPtr<ZvPointer>(first.pointer)->field.table;
  // The range is checked on the 32-bit value, before the cast to 16 bits could turn a large number
  // into that of another table.
  const TableDefinition table = number > 0 && number <= CountTables()
                                    ? GetTable(static_cast<int16_t>(number))
                                    : TableDefinition();
  if (!table) return;
  const uint8_t(&triggers)[4] = table->triggers;
  // Argument 2 gets the visibility and 3 to 6 the four triggers, in the order in which they are
  // stored.
  const bool properties[] = {IsTableInvisible(static_cast<int16_t>(number)), triggers[0] != 0,
                             triggers[1] != 0, triggers[2] != 0, triggers[3] != 0};
  int n = 2;
  for (const bool property : properties) {
    if (HasArg(params, n)) SetArgumentBoolean(params, n, property);
    ++n;
  }
}

void IsDatabaseLocked(CommandParams& params) {
  const ServerReply reply = sendxrequest(req_isdatabaselocked);
  SetResultBoolean(params, reply.Reader().U8() != 0);
}

}  // namespace

void InstallStructureCommands() {
  RegisterCommand(kFieldEntryPropertiesCommand, FieldEntryProperties);
  RegisterCommand(kRelationPropertiesCommand, RelationProperties);
  RegisterCommand(kTablePropertiesCommand, TableProperties);
  RegisterCommand(kIsDatabaseLockedCommand, IsDatabaseLocked);
}

}  // namespace zv
