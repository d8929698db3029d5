#include "data/structure/title_lists.h"

#include <algorithm>
#include <array>

#include "data/structure/tables.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

using TitleLists = std::vector<std::unique_ptr<TitleList>>;
std::array<TitleLists, 2> gTitleLists;
ProcessLock gTitleLock;

TitleLists& ListsOf(TitleSet set) { return gTitleLists[static_cast<size_t>(set)]; }

}  // namespace

const TitleLists& GetTitleLists(TitleSet set) { return ListsOf(set); }

int32_t FindTitleListIndex(TableDefinition definition, TitleSet set) {
  const TitleLists& lists = ListsOf(set);
  const auto found = std::find_if(lists.begin(), lists.end(),
                                  [&](const auto& list) { return list->table == definition; });
  return found == lists.end() ? -1 : static_cast<int32_t>(found - lists.begin());
}

TitleList* FindTitleList(TableDefinition definition, TitleSet set) {
  const int32_t index = FindTitleListIndex(definition, set);
  return index < 0 ? nullptr : ListsOf(set)[index].get();
}

TitleList& GetOrCreateTitleList(TableDefinition definition, TitleSet set) {
  if (TitleList* list = FindTitleList(definition, set)) return *list;
  ListsOf(set).push_back(std::make_unique<TitleList>());
  ListsOf(set).back()->table = definition;
  return *ListsOf(set).back();
}

void PurgeTitleLists(TitleSet set) {
  std::erase_if(ListsOf(set), [](const auto& list) { return !list->isKept; });
  for (const auto& list : ListsOf(set)) list->isKept = false;
}

void OrderTitleLists(TitleSet set, std::span<const TableDefinition> order) {
  std::ranges::stable_sort(ListsOf(set), {}, [&](const auto& list) {
    return std::ranges::find(order, list->table) - order.begin();
  });
}

bool LockTitleLists() { return gTitleLock.Take(); }
void UnlockTitleLists() { gTitleLock.Give(); }

void DisposeTitleLists() {
  for (TitleLists& lists : gTitleLists) lists.clear();
}

PStr<31> GetFieldDisplayName(TableDefinition definition, int16_t field, TitleSet set) {
  const TitleList* list = FindTitleList(definition, set);
  if (!list || !list->hasFieldTitles) {
    return definition.HasField(field) ? definition.Field(field).name : PStr<31>();
  }
  const auto row = std::find_if(list->fields.begin(), list->fields.end(),
                                [&](const FieldTitle& title) { return title.field == field; });
  return row == list->fields.end() ? PStr<31>() : row->title;
}

PStr<31> GetTableDisplayName(TableDefinition definition, TitleSet set) {
  const TitleList* list = FindTitleList(definition, set);
  if (list && !list->title.IsEmpty()) return list->title;
  return definition ? GetTableName(definition->number) : PStr<31>();
}

}  // namespace zv
