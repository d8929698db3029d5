/*
 * Keeps the titles that stand in for the names of tables and fields, in a shown and a hidden list
 * for each TitleSet. GetOrCreateTitleList gives a list to fill in and puts a new one among the
 * hidden; ShowTitledTables then chooses which are shown and drops the rest. Lookups search both,
 * and the display names fall back to the structure where there is no title. LockTitleLists and
 * UnlockTitleLists belong around such a series of changes.
 */
#include "data/structure/title_lists.h"

#include <algorithm>
#include <array>

#include "data/structure/tables.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

struct Titles {
  TitleLists shown;   // tables with titles of their own
  TitleLists hidden;  // the others whose fields have some
};
SharedSetting<std::array<Titles, 2>> gTitles;
ProcessLock gTitleLock;

// The value of the set is the index, so the array needs one place for each TitleSet.
const Titles& TitlesOf(TitleSet set) { return (*gTitles)[static_cast<size_t>(set)]; }
Titles& TitlesToChange(TitleSet set) { return gTitles.Change()[static_cast<size_t>(set)]; }

auto Find(auto& lists, TableDefinition definition) {
  return std::ranges::find_if(lists, [&](const auto& list) { return list->table == definition; });
}

}  // namespace

const TitleLists& GetTitleLists(TitleSet set) { return TitlesOf(set).shown; }

int32_t FindTitleListIndex(TableDefinition definition, TitleSet set) {
  const TitleLists& lists = TitlesOf(set).shown;
  const auto found = Find(lists, definition);
  return found == lists.end() ? -1 : static_cast<int32_t>(found - lists.begin());
}

const TitleList* FindTitleList(TableDefinition definition, TitleSet set) {
  const Titles& titles = TitlesOf(set);
  for (const TitleLists* lists : {&titles.shown, &titles.hidden})
    if (const auto found = Find(*lists, definition); found != lists->end()) return found->get();
  return nullptr;
}

bool IsTableShown(TableDefinition definition, TitleSet set) {
  return TitlesOf(set).shown.empty() || FindTitleListIndex(definition, set) >= 0;
}

TitleList& GetOrCreateTitleList(TableDefinition definition, TitleSet set) {
  Titles& titles = TitlesToChange(set);
  for (TitleLists* lists : {&titles.shown, &titles.hidden}) {
    const auto found = Find(*lists, definition);
    // Both lists are searched before one is added, so a table has at most one list in a set.
    if (found == lists->end()) continue;
    // A visitor's copy shares them with the program.
    if (found->use_count() > 1) *found = std::make_shared<TitleList>(**found);
    return **found;
  }
  titles.hidden.push_back(std::make_shared<TitleList>());
  titles.hidden.back()->table = definition;
  return *titles.hidden.back();
}

void ShowTitledTables(TitleSet set, std::span<const TableDefinition> order) {
  Titles& titles = TitlesToChange(set);
  TitleLists shown;
  for (const TableDefinition table : order) {
    // A repeated table keeps its first place: 3, 1, 3 shows 3, 1. A table without a list is passed
    // over.
    if (Find(shown, table) != shown.end()) continue;
    for (const TitleLists* lists : {&titles.shown, &titles.hidden})
      if (const auto found = Find(*lists, table); found != lists->end()) shown.push_back(*found);
  }
  // Only now, as the loop still copies from both old lists.
  titles = {.shown = std::move(shown), .hidden = {}};
}

bool LockTitleLists() { return gTitleLock.Take(); }
void UnlockTitleLists() { gTitleLock.Give(); }

void DisposeTitleLists() { gTitles.Change() = {}; }

PStr<31> GetFieldDisplayName(TableDefinition definition, int16_t field, TitleSet set) {
  const TitleList* list = FindTitleList(definition, set);
  if (!list || !list->hasFieldTitles) {
    // Without field titles each field shows its name; with them, a field that isn't among them
    // gets an empty one below.
    return definition.HasField(field) ? definition.Field(field).name : PStr<31>();
  }
  const auto row = std::find_if(list->fields.begin(), list->fields.end(),
                                [&](const FieldTitle& title) { return title.field == field; });
  return row == list->fields.end() ? PStr<31>() : row->title;
}

PStr<31> GetTableDisplayName(TableDefinition definition, TitleSet set) {
  const TitleList* list = FindTitleList(definition, set);
  if (list && !list->title.IsEmpty()) return list->title;
  // A subtable has number 0, so without a title its name is empty.
  return definition ? GetTableName(definition->number) : PStr<31>();
}

PStr<31> GetTableDisplayName(int16_t table) { return GetTableDisplayName(GetTable(table)); }

}  // namespace zv
