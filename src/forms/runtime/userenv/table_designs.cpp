/*
 * Holds the designs of each process by table and works out which of them are unsaved. Find and
 * Keep use the running process's map, while an Open adds an editor whose callback can supply newer
 * bytes than the map has. UnsavedOf merges the two, and IsThere, MayLeave and KeepOf build on its
 * result. KeepOf moves what an ending process leaves into fLeft, and the next process that calls
 * Find or MayLeave takes it over from there.
 */
#include "forms/runtime/userenv/table_designs.h"

#include <set>
#include <utility>

#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/process_table.h"
#include "shell/session.h"
#include "toolbox/core/name_list.h"
#include "toolbox/screen/alerts.h"

namespace zv {

TableDesigns::Open::Open(TableDesigns& designs, int16_t table,
                         std::function<std::string()> getChanged)
    : fDesigns(designs), fTable(table), fGetChanged(std::move(getChanged)) {
  fDesigns.fOpen->push_back(this);
}

TableDesigns::Open::~Open() { std::erase(*fDesigns.fOpen, this); }

// Works on a copy, so asking changes nothing. What an editor answers replaces the kept bytes of
// its table and counts as unsaved, while an empty answer leaves the kept design as it is.
TableDesigns::Designs TableDesigns::UnsavedOf(ProcessNumber process) const {
  const ATaskSwitcher worksForIt(process);
  Designs unsaved;
  if (const Designs* designs = fDesigns.Of(process)) unsaved = *designs;
  const std::vector<const Open*>* open = fOpen.Of(process);
  for (size_t i = 0; open && i < open->size(); ++i)
    if (std::string changed = (*open)[i]->fGetChanged(); !changed.empty())
      unsaved[(*open)[i]->fTable] = {std::move(changed), true};
  std::erase_if(unsaved, [](const auto& one) { return !one.second.isUnsaved; });
  return unsaved;
}

// They are the process's own as soon as it looks. One of a table for which it has unsaved work
// itself waits until that is in a document.
void TableDesigns::TakeLeft() {
  for (Left& left : fLeft.TakeThoseOfOpenDatabase()) {
    Design& own = (*fDesigns)[left.table];
    if (own.isUnsaved)
      fLeft.Keep(std::move(left), false);
    else
      own = {std::move(left.bytes), true};
  }
}

std::string TableDesigns::Find(int16_t table) {
  TakeLeft();
  const auto found = fDesigns->find(table);
  return found == fDesigns->end() ? std::string() : found->second.bytes;
}

void TableDesigns::Keep(int16_t table, std::string bytes, DesignState state) {
  Design& design = (*fDesigns)[table];
  design.bytes = std::move(bytes);
  // With kAsBefore the bytes change but the flag stays, so a design that was unsaved remains so.
  if (state != DesignState::kAsBefore) design.isUnsaved = state == DesignState::kChanged;
}

bool TableDesigns::IsThere() const {
  bool isThere = !fLeft.IsEmpty();
  for (ProcessNumber process = 0; process <= LastProcessSlot() && !isThere; ++process)
    isThere = !UnsavedOf(process).empty();
  return isThere;
}

bool TableDesigns::MayLeave() {
  TakeLeft();
  std::set<int16_t> tables;
  // The set names a table once, even if two processes have designs for it.
  for (ProcessNumber process = 0; process <= LastProcessSlot(); ++process)
    for (const auto& [table, design] : UnsavedOf(process)) tables.insert(table);
  std::string names;
  for (const int16_t table : tables) AddName(names, GetTableDisplayName(GetTable(table)));
  // They stay unsaved: another question may still keep him here.
  return names.empty() || AlertDanger(nullptr, fQuestion, {PView(names)});
}

// UnsavedOf reads both fDesigns and fOpen, so it has to run before they are destroyed.
void TableDesigns::KeepOf(ProcessNumber process) {
  for (auto& [table, design] : UnsavedOf(process))
    fLeft.Keep({table, std::move(design.bytes)}, false);
  fDesigns.Destroy(process);
  fOpen.Destroy(process);
}

// The user's own process ends with the database, and he has been asked.
void TableDesigns::AtEndOf(ProcessNumber process) {
  if (process != kApplicationProcessNumber && !gSession.quitRequested) KeepOf(process);
}

}  // namespace zv
