/*
 * Keeps the tables of the open database in one shared state, gTables: handles to the preferences
 * and the table names, and a definition with a record count for each table. LoadTables fills it
 * when a database opens, ReloadTables exchanges changed definitions and appends new ones, and
 * CloseTables empties it. Lookups go through Find and EntryOf, which check the number, so an
 * unknown table gives none, an empty name or 0. Subtables hang in the fields of the definition
 * around them and are found by walking down from the tables. InstallTables has to run before a
 * database opens, since it registers the loading.
 */
#include "data/structure/tables.h"

#include <algorithm>
#include <tuple>
#include <vector>

#include "data/structure/method_list.h"
#include "data/structure/old_menu_bars.h"
#include "data/structure/title_lists.h"
#include "net/link/database_steps.h"
#include "net/link/language_host.h"
#include "net/link/user_host.h"
#include "net/protocol/resource_order.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

// A table is at depth 0, its subtables at 1 to 5. The limit ends the recursion of LoadDefinition
// when a damaged structure has a subtable that contains itself.
constexpr int32_t kMaxSubtableDepth = 5;
constexpr int16_t kWrongStructureError = -9989, kDamagedStructureError = -9800;
constexpr int16_t kTableCantBeLoaded = 3;  // message

struct LoadedTable {
  TableDefinition definition;
  int32_t records = 0;
};

struct LoadedStructure {
  Handle prefs = nullptr, names = nullptr;  // of the structure, which owns them
  std::vector<LoadedTable> tables;
};
LoadedStructure gTables;

// The n-th record, from 1, behind a head. Null: the resource ends before it.
template <class Record>
Record* RecordAt(Handle resource, int32_t headSize, int16_t n) {
  // Where the n-th record ends. With a head of 10 bytes and records of 4, the third ends at 22, so
  // the handle needs at least 22 bytes and the record starts at 18.
  const int64_t end = headSize + int64_t{n} * sizeof(Record);
  if (!resource || n < 1 || GetHandleSize(resource) < end) return nullptr;
  return reinterpret_cast<Record*>(*resource + end - sizeof(Record));
}

// Needs only the preferences, not the loaded tables: LoadTableDefinition reads entries while the
// list of tables is still empty. The number 0 of a subtable gives null.
TableEntry* EntryOf(int16_t table) {
  return RecordAt<TableEntry>(gTables.prefs, sizeof(StructurePrefs), table);
}

// The pointer leads into the vector, so it is good only until tables are appended or replaced.
LoadedTable* Find(int16_t table) {
  return table > 0 && table <= CountTables() ? &gTables.tables[table - 1] : nullptr;
}

// What was read before stays when the new can't be had.
bool ReadStructure() {
  const Handle prefs = gStructure.GetResource(kStructureType, 0);
  const Handle names = gStructure.GetResource(kTableNamesType, 0);
  // The size comes before the check value, which a shorter resource might not contain. A missing
  // or short resource is reported as damaged, a wrong check value as a wrong structure.
  const bool isSound = prefs && names && GetHandleSize(prefs) >= Size{sizeof(StructurePrefs)};
  if (isSound && HPtr<StructurePrefs>(prefs)->check == kStructureCheck) {
    gTables.prefs = prefs;
    gTables.names = names;
    return true;
  }
  gLanguageHost.ReportErrorCode(isSound ? kWrongStructureError : kDamagedStructureError);
  return false;
}

Handle LoadFormList(int16_t id) {
  const Handle forms = gStructure.GetResource(kTableFormsType, id);
  if (!forms || GetHandleSize(forms) < Size{sizeof(FormListRecord)}) return nullptr;
  const int16_t count = HPtr<FormListRecord>(forms)->count;
  // When the last record fits, the ones before it do too. An empty list needs only its head, and a
  // negative count is refused because RecordAt takes no number below 1.
  return count == 0 || RecordAt<FormRecord>(forms, sizeof(FormListRecord), count) ? forms : nullptr;
}

// With its subtables, whose definitions hang in the fields.
TableDefinition LoadDefinition(int16_t id, int16_t table, int32_t depth) {
  const Handle resource = gStructure.GetResource(kTableType, id);
  if (!resource || !IsWholeTable(BytesOfHandle(resource)) || depth > kMaxSubtableDepth) return {};
  const TableDefinition definition(resource);
  // Subtables get 0 here. MakeFieldReference and GetDefinitionResource tell them from tables by
  // that.
  definition->number = table;
  // A list of forms that can't be read leaves null and the table still loads, while a subtable
  // that can't be read makes the whole definition fail.
  definition->forms = LoadFormList(definition->formList);
  for (int16_t i = 1; i <= definition.FieldCount(); ++i) {
    if (!definition.Field(i).IsSubtable()) continue;
    const TableDefinition subtable =
        LoadDefinition(definition.Field(i).SubtableResource(), 0, depth + 1);
    if (!subtable) return {};
    // The field is looked up again after the recursive load, because a reference into a definition
    // may not be kept across a yield.
    definition.Field(i).subtable = subtable.Resource();
  }
  return definition;
}

// Depth first: the fields of a subtable are visited before the field that holds it. That field is
// visited as well, so visitors have to check IsSubtable themselves.
template <class Visit>
void ForEachField(TableDefinition definition, const Visit& visit) {
  for (int16_t i = 1; i <= definition.FieldCount(); ++i) {
    if (const TableDefinition subtable = definition.Subtable(i)) ForEachField(subtable, visit);
    visit(definition.Field(i));
  }
}

void ForEachSubtableField(const auto& visit) {
  for (const LoadedTable& table : gTables.tables) {
    ForEachField(table.definition, [&](const FieldRecord& field) {
      if (field.IsSubtable()) visit(field);
    });
  }
}

void MarkRelationTargets() {
  for (const LoadedTable& table : gTables.tables) {
    ForEachField(table.definition, [](FieldRecord& field) {
      if (!field.IsSubtable()) field.relationFlags &= ~kRelationTarget;
    });
  }
  // A second pass, since a relation may point to any table. If both were done in one, a mark that
  // table 1 sets in table 2 would be cleared when the turn of table 2 came.
  for (const LoadedTable& table : gTables.tables) {
    ForEachField(table.definition, [](FieldRecord& field) {
      if (!field.RelatesToRecord()) return;
      const TableDefinition target = GetTable(field.related.table);
      // A relation to a table or field that doesn't exist is passed over; a definition of none has
      // no fields.
      if (!target.HasField(field.related.field)) return;
      FieldRecord& related = target.Field(field.related.field);
      if (!related.IsSubtable()) related.relationFlags |= kRelationTarget;
    });
  }
}

// The subtable fields that lead from a definition down to a subtable.
bool FindSubtablePath(TableDefinition from, TableDefinition subtable, std::vector<int16_t>& path) {
  // Searches depth first and takes back each step that leads nowhere, so on false the path is as
  // it was. A subtable in field 2 of the subtable in field 5 gives 5, 2.
  for (int16_t field = 1; field <= from.FieldCount(); ++field) {
    const TableDefinition inner = from.Subtable(field);
    if (!inner) continue;
    path.push_back(field);
    if (inner == subtable || FindSubtablePath(inner, subtable, path)) return true;
    path.pop_back();
  }
  return false;
}

}  // namespace

int16_t CountTables() { return static_cast<int16_t>(gTables.tables.size()); }

TableDefinition GetTable(int16_t table) {
  const LoadedTable* loaded = Find(table);
  return loaded ? loaded->definition : TableDefinition();
}

PStr<31> GetTableName(int16_t table) {
  const auto* name = RecordAt<PStr<31>>(gTables.names, 0, table);
  // The names may reach further than the loaded tables, so the table has to be known too.
  return name && Find(table) ? PStr<31>(PView(name->bytes).substr(0, 31)) : PStr<31>();
}

bool MayAccessRecords(int16_t table, RecordAccess access) {
  const TableEntry* entry = EntryOf(table);
  // The value of RecordAccess is the index into the groups, so the order of that enum is bound to
  // the layout of the entry. Without an entry access is denied.
  return entry && gUserHost.BelongsToGroup(entry->accessGroups[static_cast<int>(access)]);
}

bool IsTableInvisible(int16_t table) {
  const TableEntry* entry = EntryOf(table);
  return entry && entry->isInvisible;
}

uint8_t GetStructureVersion() {
  // Tables are there only after ReadStructure has set the preferences, so their count guards the
  // handle.
  return CountTables() > 0 ? HPtr<StructurePrefs>(gTables.prefs)->version : uint8_t{0};
}

bool AutoTransactionSetting() {
  return CountTables() > 0 && HPtr<StructurePrefs>(gTables.prefs)->HasAutomaticTransactions();
}

int32_t GetRecordsInTable(int16_t table) { return Find(table) ? Find(table)->records : 0; }

void SetRecordsInTable(int16_t table, int32_t count) {
  if (LoadedTable* loaded = Find(table)) loaded->records = std::max(count, 0);
}

TableDefinition FindOwningTable(TableDefinition definition) {
  if (!definition) return {};
  for (int16_t table = CountTables(); table > 0; --table) {
    const TableDefinition owner = GetTable(table);
    if (owner == definition || IsSubtableOf(owner, definition)) return owner;
  }
  return {};
}

int16_t GetDefinitionResource(TableDefinition definition) {
  if (!definition) return 0;
  if (const TableEntry* entry = EntryOf(definition->number)) return entry->definition;
  int16_t id = 0;
  ForEachSubtableField([&](const FieldRecord& field) {
    // A table's id stands in its entry, but that of a subtable only in the field that holds it, so
    // the fields are searched for the same handle.
    if (field.subtable == definition.Resource()) id = field.SubtableResource();
  });
  return id;
}

TableDefinition FindDefinitionOfResource(int16_t id) {
  // 0 is what GetDefinitionResource answers for none, so it must not match an entry.
  if (id == 0) return {};
  for (int16_t table = 1; table <= CountTables(); ++table) {
    const TableEntry* entry = EntryOf(table);
    if (entry && entry->definition == id) return GetTable(table);
  }
  TableDefinition found;
  ForEachSubtableField([&](const FieldRecord& field) {
    if (field.SubtableResource() == id) found = TableDefinition(field.subtable);
  });
  return found;
}

ZvFieldReference MakeFieldReference(TableDefinition definition, int16_t field) {
  ZvFieldReference reference{};
  if (!definition) return reference;
  reference.field = field;
  // A table needs no path. Number 0 means a subtable, whose place has to be searched from the
  // tables down.
  if ((reference.table = definition->number) != 0) return reference;

  std::vector<int16_t> path;
  for (int16_t table = 1; table <= CountTables() && path.empty(); ++table) {
    if (FindSubtablePath(GetTable(table), definition, path)) reference.table = table;
  }
  // The first step goes to the reference's field and the wanted field joins the end, so the path
  // needs as many places as there are steps now. Field 7 of the subtable with steps 5, 2 gives
  // field 5, path 2, 7 and depth 2.
  if (path.empty() || path.size() > std::size(reference.path)) return {};
  reference.field = path.front();
  path.push_back(field);
  std::copy(path.begin() + 1, path.end(), reference.path);
  reference.depth = static_cast<int16_t>(path.size() - 1);
  return reference;
}

FieldPlace ResolveFieldToken(const ZvFieldReference& reference, TableDefinition defaultTable) {
  FieldPlace place{reference.table ? GetTable(reference.table) : defaultTable, reference.field};
  if (reference.depth < 0 || reference.depth > kMaxSubtableDepth) return {};
  for (int16_t i = 0; i < reference.depth; ++i) {
    // Undoes MakeFieldReference: field 5 with path 2, 7 goes into subtable 5, then into its
    // subtable 2, and ends at field 7. A step into a field that is no subtable leaves no
    // definition, and the last check fails.
    place = {place.definition.Subtable(place.field), reference.path[i]};
  }
  return place.definition.HasField(place.field) ? place : FieldPlace();
}

// Also true for a table that doesn't exist or has no fields.
bool TableHasNoPlainField(int16_t table) {
  const TableDefinition definition = GetTable(table);
  for (int16_t i = 1; i <= definition.FieldCount(); ++i) {
    const FieldRecord& field = definition.Field(i);
    if (!field.IsSubtable() && !field.IsInvisible()) return false;
  }
  return true;
}

TableDefinition LoadTableDefinition(int16_t table) {
  const TableEntry* entry = EntryOf(table);
  return entry ? LoadDefinition(entry->definition, table, 0) : TableDefinition();
}

bool LoadTables() {
  CloseTables();
  if (!ReadStructure()) return false;
  const int16_t count = HPtr<StructurePrefs>(gTables.prefs)->tableCount;
  if (count < 0 || count > kMaxTables) {
    gLanguageHost.ReportErrorCode(kDamagedStructureError);
    return false;
  }
  // Collected apart, so that a failure halfway leaves no tables loaded.
  std::vector<LoadedTable> loaded;
  for (int16_t table = 1; table <= count; ++table) {
    loaded.push_back({LoadTableDefinition(table)});
    if (loaded.back().definition) continue;
    gLanguageHost.ReportError(kTableCantBeLoaded, kDamagedStructureError);
    StopFlag() = true;
    return false;
  }
  gTables.tables = std::move(loaded);
  // Works on gTables, so it has to follow the move.
  MarkRelationTargets();
  return true;
}

void CloseTables() { gTables = {}; }

void ReloadTables() {
  if (!gTables.prefs || !ReadStructure()) return;
  const int16_t count = HPtr<StructurePrefs>(gTables.prefs)->tableCount;
  for (int16_t table = 1; table <= std::min(count, kMaxTables); ++table) {
    const TableDefinition definition = LoadTableDefinition(table);
    if (LoadedTable* known = Find(table)) {
      // The record count stays, and so does the old definition when the new one can't be read.
      if (definition) known->definition = definition;
    } else if (definition) {
      gTables.tables.push_back({definition});
    } else {
      // The place in the vector is the table's number. If table 7 can't be read, appending table 8
      // would make it number 7.
      break;
    }
  }
  MarkRelationTargets();
}

void InstallTables() {
  gStructure.TableCount = CountTables;
  gStructure.FieldCount = [](int16_t table) { return GetTable(table).FieldCount(); };
  gStructure.TableName = GetTableName;
  gStructure.FieldName = [](int16_t table, int16_t field) {
    const TableDefinition definition = GetTable(table);
    return definition.HasField(field) ? definition.Field(field).name : PStr<31>();
  };
  AtDatabaseOpen(kLoadTables, LoadTables);
  AtDatabaseOpen(kLoadMethods, [] {
    MethodListChanged();
    std::ignore = ConvertOldMenuBars();  // a database without menus can still be opened
    return true;
  });
  AtDatabaseClose(kReleaseTables, [](bool) {
    // The title lists hold definitions of these tables, so they go first.
    DisposeTitleLists();
    CloseTables();
  });
}

}  // namespace zv
