// Loops in which a method shows a record, a form or a dialog and waits until the user is done with
// it. They use the window of the process; the form that showed there before comes back afterwards.
//
// A selection is shown by forms/runtime/list/selection_entry.h.
#pragma once

#include <memory>
#include <optional>

#include "data/records/lists_behind.h"
#include "data/records/row_records.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/run/waiting_method.h"
#include "shell/waiting_menus.h"

namespace zv {

// For the table's current record, which the caller has loaded, or made with kNewRecord. It is saved
// when the user accepts it; he may go on to other records of the selection. Answers whether the
// last one was accepted. What the record is locked by, or where it may not be changed,
// `modifyAllowed` is false: it is only shown.
struct RecordEntryOptions {
  bool modifyAllowed = true;
  bool isSubrecord = false;  // the caller stores it, whatever the user does
  bool showScrollBars = true;
  bool* isDeletion = nullptr;  // told whether the user wants the subrecord deleted
};
bool RunRecordEntry(TableDefinition table, const RecordEntryOptions& options = {});

// An input form of the table, as a dialog over its current record: nothing is saved. False: there
// is no such form, or it was cancelled.
bool RunNamedFormEntry(int16_t table, PView formName);

// A form of the program's or of the database's dialogs. False: there is none, or it was cancelled.
bool RunDialogForm(PView formName);

// --- For such loops ---

WindowRef GetProcessFormWindow();  // where forms of the running process show; brought into sight

// Opens the entry in that window, which takes the title of its form, and closes it. The process
// keeps it meanwhile: it may end in the middle.
class LoopedEntry {
 public:
  explicit LoopedEntry(std::unique_ptr<saisierec> entry);  // see formLoaded
  ~LoopedEntry();
  LoopedEntry(const LoopedEntry&) = delete;
  LoopedEntry& operator=(const LoopedEntry&) = delete;

  saisierec& operator*() const { return fEntry; }
  saisierec* operator->() const { return &fEntry; }

 private:
  const WaitingMenus fMenus;  // of the user environment
  std::optional<StWaitingMethod> fMethod{std::in_place};
  saisierec& fEntry;
  std::optional<ListsBehind> fLists;
  // By the form that showed there: they belong to that.
  std::optional<RelatedRecordsAside> fLeftChanged{std::in_place};
  const WindowRef fWindow;
  saisierec* const fBefore;  // that showed there
  PStr<255> fTitleBefore;
};

// One of its forms is gone already, but not yet what it leaves: the wish to quit, for one.
bool IsClosingForm(ProcessNumber process);

// Gives it the events of the process until it is done, or the process has to end: then it counts as
// cancelled.
void RunEntryLoop(saisierec& entry);

}  // namespace zv
