/*
 * Collects the design objects whose names contain a text and the lines of code that do, as rows of
 * a list, and leads from a row to its object and back. Find empties the rows and the array of
 * objects together and fills both through Add. The reference of a row is the place of its object
 * in that array, from 1, so neither may be changed alone.
 */
#include "design/explorer/explorer_search.h"

#include <algorithm>
#include <map>
#include <string>

#include "design/common/code_owners.h"
#include "design/common/name_search.h"

namespace zv {
namespace {

template <class Visit>
void ForEachRow(const HListItem* row, const Visit& visit) {
  for (; row; row = row->next) {
    visit(*row);
    ForEachRow(HListGetChildren(*row), visit);
  }
}

}  // namespace

void ExplorerSearch::Find(std::string_view text, const std::vector<Counted<DesignList>>& pages) {
  HListClear(fRows);
  fFound.clear();
  const std::string folded = FoldForSearch(text);
  const auto addNames = [&](bool areOfLanguage) {
    // This rests on the order of the enum: kinds from kCommands on belong to the language and come
    // after the lines of code.
    for (const Counted<DesignList>& page : pages)
      if ((page->kind >= DesignListKind::kCommands) == areOfLanguage) AddNames(folded, *page);
  };
  addNames(false);
  AddLines(text);
  addNames(true);
}

const FoundObject* ExplorerSearch::ObjectOf(const HListItem& row) const {
  // Reference 0 fails the first test. A negative one becomes a huge unsigned number and fails the
  // second.
  const auto number = static_cast<size_t>(row.reference);
  return number > 0 && number <= fFound.size() ? &fFound[number - 1] : nullptr;
}

HListItem* ExplorerSearch::RowOf(const FoundObject& object) const {
  const auto found = std::ranges::find_if(fFound, [&](const FoundObject& each) {
    // Within code, the code id and line are enough. The item counts only without code, where every
    // id and line is 0.
    return each.code == object.code && each.line == object.line &&
           (each.code != 0 || each.item == object.item);
  });
  return found == fFound.end() ? nullptr : HListFindItemByRef(fRows, found - fFound.begin() + 1, 0);
}

HListItem* ExplorerSearch::Add(FoundObject found, std::string_view text, HListItem* parent) {
  // First the object, then the row, so that the size is already its number: the first gets 1.
  fFound.push_back(std::move(found));
  return HListAppendNewItem(
      fRows, {.text = text, .reference = static_cast<intptr_t>(fFound.size())}, parent);
}

void ExplorerSearch::AddNames(std::string_view text, DesignList& page) {
  ForEachRow(page.items.items.first, [&](const HListItem& row) {
    const DesignItem* item = page.ItemOf(row);
    if (!item || FoldForSearch(item->name.View()).find(text) == std::string::npos) return;
    const bool hasOwner = item->kind == DesignKind::kField || item->kind == DesignKind::kForm;
    Add(WholeObject(*item), hasOwner ? NameWithTable(*item) : row.text, nullptr)->icon =
        row.icon ? row.icon : IconOfKind(item->kind);
  });
}

// Below the methods, forms and tables that they belong to.
void ExplorerSearch::AddLines(std::string_view text) {
  constexpr size_t kMostShown = 1000;
  std::map<int16_t, HListItem*> owners;
  for (const CodePlace& place : FindInCode(text, SearchFor::kText, kMostShown)) {
    const CodeOwner* owner = FindCodeOwner(place.code);
    if (!owner) continue;
    // A reference into the map: it is null for the first line of a method, which makes the
    // heading, and later lines find that heading here.
    HListItem*& parent = owners[place.code];
    if (!parent) {
      parent = Add({owner->item, place.code}, NameOfCode(*owner).View(), nullptr);
      parent->icon = IconOfKind(owner->item.kind);
      parent->isExpanded = true;
    }
    Add({owner->item, place.code, place.line}, place.text, parent);
  }
}

}  // namespace zv
