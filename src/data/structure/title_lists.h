// Titles: the names under which the language shows tables and fields to the user, and their order.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "data/structure/table_definition.h"

namespace zv {

enum class TitleSet : uint8_t {
  kOrdinary,
  kStarred,  // commands with a star set these together with the ordinary ones
};

struct FieldTitle {
  PStr<31> title;
  int16_t field = 0;
};

struct TitleList {
  TableDefinition table;
  PStr<31> title;               // empty: the table shows its name
  bool hasFieldTitles = false;  // then only these fields are shown, in this order
  std::vector<FieldTitle> fields;
};

// Of tables that have titles, in the order in which they are shown. Empty: all tables show.
// Visitors of the web server see the titles that their own methods set.
using TitleLists = std::vector<std::shared_ptr<TitleList>>;
const TitleLists& GetTitleLists(TitleSet set = TitleSet::kOrdinary);
int32_t FindTitleListIndex(TableDefinition definition, TitleSet set);  // -1: none
bool IsTableShown(TableDefinition definition, TitleSet set = TitleSet::kOrdinary);

// Null: neither the table nor its fields have titles.
const TitleList* FindTitleList(TableDefinition definition, TitleSet set);
TitleList& GetOrCreateTitleList(TableDefinition definition, TitleSet set);
// These tables alone are shown, in this order; one that is named twice stands where it comes first.
// The others lose their titles.
void ShowTitledTables(TitleSet set, std::span<const TableDefinition> order);

// Around changes, which may take several yields. False: the process has to end.
[[nodiscard]] bool LockTitleLists();
void UnlockTitleLists();

void DisposeTitleLists();

// The title when there is one, otherwise the name. A field that isn't shown has an empty one.
PStr<31> GetFieldDisplayName(TableDefinition definition, int16_t field,
                             TitleSet set = TitleSet::kOrdinary);
PStr<31> GetTableDisplayName(TableDefinition definition, TitleSet set = TitleSet::kOrdinary);
PStr<31> GetTableDisplayName(int16_t table);

}  // namespace zv
