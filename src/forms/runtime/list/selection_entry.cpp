/*
 * Lets the user work on the selection of a table, either in its one record or in a list, and
 * reports the result in ProcessOK and then in OK. Both ways return a bool. The list runs its entry
 * loop again for as long as the row being left refuses to be.
 */
#include "forms/runtime/list/selection_entry.h"

#include <memory>
#include <optional>

#include "data/records/current_record.h"
#include "data/records/lists_behind.h"
#include "data/records/record_host.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "forms/runtime/entry/entry_loop.h"
#include "forms/runtime/entry/entry_record.h"
#include "forms/runtime/list/list_records.h"
#include "net/link/language_host.h"
#include "net/link/process_status.h"

namespace zv {
namespace {

// False, as for a cancelled entry, when there is no record at position 0 or it has been deleted
// meanwhile.
bool EnterOnlyRecord(TableState& state, const SelectionEntryOptions& options) {
  state.position = 0;
  const std::optional<int32_t> record = GetSelectedRecordNumber(0, state.table);
  {
    // Covers the load alone; the block ends before the entry starts.
    const LoadsWithoutLock shown(state, !options.modify);
    LoadRecord(record, state.table, kAllRelations);
  }
  if (!record || DropRecordThatIsGone(state.table)) return false;
  return RunRecordEntry(GetTable(state.table), {.modifyAllowed = options.modify,
                                                .showScrollBars = options.showScrollBars});
}

// False: it can't be saved, so the list doesn't end yet.
bool EndEnteredRow(saisierec& list) {
  // A cancelled list still leaves its focus, but without validation, and ends even if that fails.
  const bool isLeft = list.focus.ValidateFocus(!list.entryCancelled) || list.entryCancelled;
  if (!isLeft) list.GoOnWithEntry();
  return isLeft;
}

bool ShowList(int16_t table, const SelectionEntryOptions& options) {
  const RelatedInHand related(table);
  auto form = std::make_unique<saisierec_list>(GetTable(table));
  form->modifyAllowed = options.modify;
  form->showScrollBars = true;
  form->childWithoutFrame = !options.showScrollBars;
  // Noted before the loop, as entering rows may start a transaction.
  form->startedInTransaction = gRecordHost.Current().inTransaction;
  form->highlightMode = options.highlightMode;
  form->enterRowsInPlace = options.enterRowsInPlace;
  form->doubleClickAction = options.modify ? kOpenRecordAction : kShowRecordAction;
  const LoopedEntry list(std::move(form));
  do RunEntryLoop(*list);
  while (!EndEnteredRow(*list));
  return !list->entryCancelled;
}

}  // namespace

void RunSelectionEntry(int16_t table, const SelectionEntryOptions& options) {
  TableState* state = StateOfTable(table);
  // ProcessOK and OK keep their old values then.
  if (!state) return;
  const ListsBehind others(table);
  // One selected record opens directly unless forceList is set; none, or two and more, give a
  // list.
  const bool isAlone = !options.forceList && state->selectionCount == 1;
  ProcessOK() = isAlone ? EnterOnlyRecord(*state, options) : ShowList(table, options);
  gLanguageHost.SetOKVariable();
}

}  // namespace zv
