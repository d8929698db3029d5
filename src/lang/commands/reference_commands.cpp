/*
 * Turns numbers of tables and fields into pointers and pointers back into numbers, and answers
 * counts, names and properties from the structure. The commands read their first argument through
 * the Arg helpers. Those that take numbers raise the errors themselves and then give table 0 or an
 * empty reference, so a command that gets one back stops without a second report. Commands that
 * look up counts, names or properties poll the server before they touch their arguments. A command
 * that returns early leaves its result, or the variables passed to it, as they were.
 */
#include "lang/commands/reference_commands.h"

#include "data/structure/tables.h"
#include "lang/commands/table_args.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "net/link/keep_alive.h"
#include "resources/lang/reference_commands.h"

namespace zv {
namespace {

constexpr int16_t kNoSuchTableOfPointerError = 17;

bool HasPointer(const CommandParams& params) { return ArgValue(params, 1).type == kZvPointer; }

// What the pointer in the first argument leads to. Table 0: it is nil, or leads to a variable.
ZvFieldReference ArgFieldPointer(const CommandParams& params) {
  const Handle pointer = HasPointer(params) ? ArgValue(params, 1).pointer : nullptr;
  // The handle is tested before it is dereferenced, so a nil pointer ends here.
  if (!pointer || HPtr<ZvPointer>(pointer)->isVariable) return {};
  return HPtr<ZvPointer>(pointer)->field;
}

// Takes the number in full width: 65537 is turned down here, while a cast to int16_t beforehand
// would make it table 1.
bool IsTable(int32_t table) { return table >= 1 && table <= CountTables(); }

// The table that the first argument names by its number or a pointer; 0: none, which has been
// reported, unless the pointer leads elsewhere.
int16_t ArgTableNumber(const CommandParams& params) {
  const int32_t table = HasPointer(params) ? ArgFieldPointer(params).table : ArgLongint(params, 1);
  if (IsTable(table)) return static_cast<int16_t>(table);
  // With 5 tables, the numbers 0 and 6 raise kIndexError, a pointer to table 6 raises
  // kNoSuchTableOfPointerError, and a nil pointer raises nothing.
  if (!HasPointer(params))
    RaiseError(params, kIndexError);
  else if (table != 0)
    RaiseError(params, kNoSuchTableOfPointerError);
  return 0;
}

// The field that numbers name: of a table, and perhaps one of its subtable. None: there is no such
// field, which has been reported.
ZvFieldReference ArgFieldNumbers(const CommandParams& params) {
  const TableDefinition table =
      IsTable(ArgLongint(params, 1)) ? GetTable(ArgInteger(params, 1)) : TableDefinition();
  ZvFieldReference field{.field = ArgInteger(params, 2), .table = ArgInteger(params, 1)};
  bool exists = table && table.HasField(field.field);
  if (exists && HasArg(params, 3)) {
    // The arguments 3, 5, 2 become table 3, field 5, depth 1 and path[0] 2: field 2 of the
    // subtable that is field 5.
    field.depth = 1;
    field.path[0] = ArgInteger(params, 3);
    exists = table.Subtable(field.field).HasField(field.path[0]);
  }
  if (exists) return field;
  RaiseError(params, kIndexError);
  return {};
}

void SetResultPointer(CommandParams& params, const ZvFieldReference& field) {
  ZvPointer pointer{};
  pointer.element = kNoElement;
  pointer.field = field;
  params.result = PointerValue(pointer);
}

// Works both ways: the number 2 gives a pointer to table 2, and a pointer to any field of table 2
// gives 2.
void TablePointer(CommandParams& params) {
  const int16_t table = ArgTableNumber(params);
  if (table == 0) return;
  if (HasPointer(params)) return SetResultNumber(params, table);
  SetResultPointer(params, {.table = table});
}

void FieldPointer(CommandParams& params) {
  if (HasPointer(params)) {
    const ZvFieldReference field = ArgFieldPointer(params);
    // A nil pointer or one to a variable answers empty text, not the number 0.
    if (field.table == 0) return SetResultText(params, {});
    return SetResultNumber(params, field.field);
  }
  const ZvFieldReference field = ArgFieldNumbers(params);
  if (field.field) SetResultPointer(params, field);
}

// Counts and names. What other clients changed is loaded first.

void TableCount(CommandParams& params) {
  PollServer();
  SetResultNumber(params, CountTables());
}

void FieldCount(CommandParams& params) {
  // Polled before the argument is checked, or a table that another client has just added would
  // fail the range check.
  PollServer();
  if (const int16_t table = ArgTableNumber(params))
    SetResultNumber(params, GetTable(table).FieldCount());
}

void TableName(CommandParams& params) {
  PollServer();
  if (const int16_t table = ArgTableNumber(params))
    SetResultText(params, GetTableName(table).View());
}

void FieldName(CommandParams& params) {
  PollServer();
  ZvFieldReference reference =
      HasPointer(params) ? ArgFieldPointer(params) : ArgFieldNumbers(params);
  // A pointer into a subtable gives the name of the subtable field itself. Numbers keep their
  // depth and give the name of the inner field.
  if (HasPointer(params)) reference.depth = 0;
  const FieldPlace place = ResolveFieldToken(reference);
  if (place) return SetResultText(params, place.definition.Field(place.field).name.View());
  if (HasPointer(params)) SetResultText(params, {});
}

void FieldProperties(CommandParams& params) {
  PollServer();
  ZvFieldReference named = ArgFieldPointer(params);
  // The outputs follow the reference: from argument 2 after a pointer, from argument 3 after two
  // numbers.
  int next = 2;
  if (!HasPointer(params)) {
    named = {.field = static_cast<int16_t>(ValueToLongint(GetArgumentValue(params, next++))),
             .table = ArgInteger(params, 1)};
  }
  const TableDefinition table = GetTable(named.table);
  if (!table || !table.HasField(named.field)) return;
  const FieldRecord field = table.Field(named.field);
  for (const int32_t number :
       {int32_t{field.type}, field.type == kAlphaField ? int32_t{field.length} : 0})
    if (HasArg(params, next)) SetArgumentLongint(params, next++, number);
  // A subtable field reports false for indexed and unique, whatever its attribute bits are.
  const bool isPlain = !field.IsSubtable();
  for (const bool flag : {isPlain && field.attributes & kFieldIndexed,
                          isPlain && field.attributes & kFieldUnique, field.IsInvisible()})
    if (HasArg(params, next)) SetArgumentBoolean(params, next++, flag);
}

// --- Tables of the process ---

void IsReadOnly(CommandParams& params) {
  if (const TableState* state = ArgTableState(params)) SetResultBoolean(params, state->isReadOnly);
}

void DefaultTablePointer(CommandParams& params) {
  if (const int16_t table = ArgTableOrDefault(params))
    return SetResultPointer(params, {.table = table});
  // With isVariable set, ArgFieldPointer answers table 0 for this pointer, as it does for nil.
  ZvPointer nil{};
  nil.isVariable = true;
  nil.scope = kProcessScope;
  nil.element = kNoElement;
  params.result = PointerValue(nil);
}

}  // namespace

void InstallReferenceCommands() {
  RegisterCommand(kTablePointerCommand, TablePointer);
  RegisterCommand(kFieldPointerCommand, FieldPointer);
  RegisterCommand(kTableCountCommand, TableCount);
  RegisterCommand(kFieldCountCommand, FieldCount);
  RegisterCommand(kTableNameCommand, TableName);
  RegisterCommand(kFieldNameCommand, FieldName);
  RegisterCommand(kFieldPropertiesCommand, FieldProperties);
  RegisterFunction(kIsReadOnlyCommand, IsReadOnly);
  RegisterFunction(kDefaultTablePointerCommand, DefaultTablePointer);
}

}  // namespace zv
