#include "forms/runtime/userenv/table_designs.h"

#include <algorithm>
#include <utility>

#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "toolbox/screen/alerts.h"

namespace zv {

TableDesigns::Open::Open(TableDesigns& designs, int16_t table,
                         std::function<std::string()> getChanged)
    : fDesigns(designs), fTable(table), fGetChanged(std::move(getChanged)) {
  fDesigns.fOpen->push_back(this);
}

TableDesigns::Open::~Open() { std::erase(*fDesigns.fOpen, this); }

// Those of a lost server are the process's own as soon as it looks.
void TableDesigns::TakeLeft() {
  for (Left& left : fLeft.TakeThoseOfOpenDatabase())
    (*fDesigns)[left.table] = {std::move(left.bytes), true};
}

std::string TableDesigns::Find(int16_t table) {
  TakeLeft();
  const auto found = fDesigns->find(table);
  return found == fDesigns->end() ? std::string() : found->second.bytes;
}

void TableDesigns::Keep(int16_t table, std::string bytes, DesignState state) {
  Design& design = (*fDesigns)[table];
  design.bytes = std::move(bytes);
  if (state != DesignState::kAsBefore) design.isUnsaved = state == DesignState::kChanged;
}

bool TableDesigns::IsThere() const {
  return !fLeft.IsEmpty() || std::ranges::any_of(*fOpen, [](const Open* open) {
    return !open->fGetChanged().empty();
  }) || std::ranges::any_of(*fDesigns, [](const auto& one) { return one.second.isUnsaved; });
}

bool TableDesigns::MayLeave() {
  TakeLeft();
  std::string names;
  for (const auto& [table, design] : *fDesigns)
    if (design.isUnsaved)
      names +=
          (names.empty() ? "" : ", ") + std::string(GetTableDisplayName(GetTable(table)).View());
  // They stay unsaved: another question may still keep him here.
  return names.empty() || AlertDanger(nullptr, fTexts, fQuestion, {PView(names)});
}

void TableDesigns::KeepOf(ProcessNumber process) {
  Designs left;
  if (const Designs* designs = fDesigns.Of(process)) left = *designs;
  const std::vector<const Open*>* open = fOpen.Of(process);
  for (size_t i = 0; open && i < open->size(); ++i)
    if (std::string changed = (*open)[i]->fGetChanged(); !changed.empty())
      left[(*open)[i]->fTable] = {std::move(changed), true};
  for (auto& [table, design] : left)
    if (design.isUnsaved) fLeft.Keep({table, std::move(design.bytes)}, false);
}

}  // namespace zv
