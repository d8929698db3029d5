/*
 * Guards changes to table definitions with two locks: a short one that orders the processes of
 * this program while definitions are loaded, and a lasting edit lock on the resource. Whoever asks
 * for the right to edit first reloads the tables, so that he starts from their current state. The
 * edit locks are kept per process, and destroying the object gives them back. After a reload, the
 * record states and form data of all processes are brought into line with the new definitions.
 */
#include "lang/interp/scheduler/table_edit_access.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <vector>

#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "data/records/form_settings.h"
#include "data/records/record_host.h"
#include "data/structure/tables.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/record_locks.h"
#include "lang/interp/scheduler/scheduler.h"
#include "lang/interp/scheduler/window_updates.h"
#include "net/link/keep_alive.h"
#include "net/link/link_host.h"
#include "net/protocol/resource_types.h"
#include "resources/users/access.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

// Held for as long as the depth is above 0; two calls of BeginTableStructureAccess need two of
// EndTableStructureAccess.
struct TableEdit {
  int16_t definition;  // its resource
  int depth;
  std::unique_ptr<EditLock> lock;
};
PerProcess<std::vector<TableEdit>> gTableEdits;
PerProcess<std::optional<EditLock>> gTableListEdit;

// Compares the resource's number and not the pointer to the definition.
std::vector<TableEdit>::iterator FindEdit(TableDefinition table) {
  return std::ranges::find(*gTableEdits, GetDefinitionResource(table), &TableEdit::definition);
}

void TakeOverChanges() {
  const StPseudoResFile structure(StructurePseudoResFile());
  ReloadTables();
  gRecordHost.ForEach(InitTableStates);
  // Counted after the reload, so tables that have just been added are included.
  for (int16_t table = 1; table <= CountTables(); ++table)
    ForEachProcessReloadTable(GetTable(table));
}

}  // namespace

bool WaitStructureLock() {
  const ProcessNumber process = GetCurrentProcessNumber();
  const bool mayWait = process != 0 && !IsProcessDrawing(process);
  // With 0 ticks the lock is taken only if that is possible at once.
  return gStructureLock.Take(mayWait ? kStructureLockTicks : 0);
}

void ReleaseStructureLock() {
  gStructureLock.Give();
  YieldIfSliceElapsed();
}

bool BeginTableStructureAccess(TableDefinition table) {
  // A table this process already edits needs neither lock nor reload, only a higher depth.
  if (const auto edit = FindEdit(table); edit != gTableEdits->end()) {
    ++edit->depth;
    return true;
  }
  if (!WaitStructureLock()) return false;
  const int16_t definition = GetDefinitionResource(table);
  auto lock = std::make_unique<EditLock>(kTableType, definition);
  // The edit lock is requested before the reload. Once it is held, what is loaded here can't be
  // changed by another user before the edit begins.
  TakeOverChanges();
  const bool isHeld = lock->IsHeld();
  // A lock that wasn't obtained isn't recorded; it is destroyed with the local variable.
  if (isHeld) gTableEdits->push_back({definition, 1, std::move(lock)});
  ReleaseStructureLock();
  return isHeld;
}

void EndTableStructureAccess(TableDefinition table) {
  const auto edit = FindEdit(table);
  // Erasing the entry destroys its EditLock. A table without an entry is ignored.
  if (edit != gTableEdits->end() && --edit->depth == 0) gTableEdits->erase(edit);
}

bool AcquireTableListEditLock() {
  if (!WaitStructureLock()) return false;
  gTableListEdit->emplace(kStructureType, 0);
  TakeOverChanges();
  const bool isHeld = (*gTableListEdit)->IsHeld();
  // An attempt that failed mustn't stay behind as if this process had the right.
  if (!isHeld) gTableListEdit->reset();
  ReleaseStructureLock();
  return isHeld;
}

void ReleaseTableListEditLock() { gTableListEdit->reset(); }

void ShowStructureBusyAlert() {
  const StPseudoResFile structure(StructurePseudoResFile());
  ShowLockerDialog("alreadyedit", GetIndexedString(kStructureIsEditedText),
                   GetPseudoResourceLockOwner(kStructureType, 0));
}

void ForEachProcessReloadTable(TableDefinition table) {
  // For a subtable the forms of the table that owns it are brought up to date.
  const TableDefinition owner = FindOwningTable(table);
  if (!owner) return;
  gRecordHost.ForEach([&](RecordState& records) {
    const TableState* state = StateOfTable(records, owner->number);
    // Record states that have no forms for this table have nothing to adapt.
    if (state && state->forms) SyncTableInfoWithDefinition(*state->forms, owner);
  });
}

void InstallTableReload() { gLinkHost.ReloadStructure = TakeOverChanges; }

}  // namespace zv
