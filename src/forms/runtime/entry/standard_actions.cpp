/*
 * Carries out the standard actions of buttons and menus on an entry. One switch sends each action
 * to the record, the pages, the list, the object with the focus or the program. Actions that end
 * the entry only set its outcome; the record is stored or dropped by others later. An action comes
 * either from a button object, whose event the entry runs itself, or through
 * RecordEntryButtonAction, which leaves the focus, runs the event of the form and takes the ending
 * back if something refuses it.
 */
#include "forms/runtime/entry/standard_actions.h"

#include "forms/model/runtime/button_tracking.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/splitter_moves.h"
#include "forms/runtime/entry/browser_host.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_host.h"
#include "platform/ui/ui_windows.h"
#include "resources/forms/entry.h"
#include "shell/clipboard_window.h"
#include "shell/design_host.h"
#include "shell/preferences/preferences_dialog.h"
#include "shell/session.h"
#include "toolbox/screen/alerts.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// --- Ending ---

bool Accept(saisierec& entry, StandardAction reason) {
  // Moving to another record passes this test as well, since it accepts the current one. On false
  // the outcome is untouched and the entry goes on.
  if (entry.methodsFailed || entry.record.CheckMandatory()) return false;
  entry.EndEntryBy(reason);
  return true;
}

bool Cancel(saisierec& entry) {
  const bool asks = entry.record.HoldsEarlierRecords() && !gBrowserHost.ShowsForms();
  const SaveAnswer answer = asks ? entry.record.AskWhetherToSave() : SaveAnswer::kDontSave;
  // Saving takes the full way of an accept button, which ends the entry itself or leaves it open.
  // The cancel that led here is over in both cases, hence the false below. An accept doesn't come
  // back to this function, so the question isn't asked twice.
  if (answer == SaveAnswer::kSave) RecordEntryButtonAction(entry, kAcceptAction);
  if (answer != SaveAnswer::kDontSave) return false;
  entry.CancelEntry();
  return true;
}

bool DeleteRecord(saisierec& entry) {
  const EntryNesting alertIsUp(entry);
  if (!AlertDeleteRecord(entry.GetEntryWindow(), kAskDeleteRecordText)) return false;
  entry.EndEntryBy(kDeleteRecordAction);
  return true;
}

// Asks about changed records, too, as quitting does everywhere.
bool Quit(saisierec& entry) {
  if (!ConfirmDialog(entry.GetEntryWindow())) return false;
  // The entry isn't ended here: the message waits until the process handles it, after the running
  // event.
  PostProcessMessage(gProcesses.Current(), kQuitMessage);
  return true;
}

// --- Pages ---

void RecordEntryGoToTabPage(saisierec& entry, VFormObject& tabs) {
  TypedValue value;
  tabs.GetValue(value);
  // A list or array names the page by its chosen element, other values by their number. A result
  // below 1 means that no page is chosen, and the form stays where it is.
  const bool hasElements = ListOfValue(value) || IsArrayType(value.type);
  const int32_t page = hasElements ? ChosenElement(value) : tabs.GetLongValue();
  if (page >= 1) entry.pages.RequestPage(page);
}

// --- Lists ---

void ActOnList(EntryList& list, StandardAction action) {
  // With enterRowsInPlace, kOpenNewRecordAction adds a row to the list; kOpenNewRecordAction2
  // opens a record in any case.
  const bool addsInPlace =
      action == kAddRowAction || (action == kOpenNewRecordAction && list.enterRowsInPlace);
  if (addsInPlace) {
    list.AddRowInPlace();
  } else if (action == kOpenNewRecordAction || action == kOpenNewRecordAction2) {
    list.OpenNewRecord(1);
  } else if (list.Refresh()) {
    return;  // other rows stand there now
  } else if (action == kDeleteHighlightedAction) {
    list.DeleteHighlighted(true);
  } else if (const int32_t row = list.FirstHighlightedRow(); row != kNoRow) {
    action == kEnterRowAction ? list.EnterRowWithFocus(row)
                              : list.OpenRecord(row, action == kOpenRecordAction, 1);
  }
}

// --- Editing ---

void EditRows(EntryList& list, StandardAction action) {
  // Without a focus, a list knows just these two actions; the others do nothing.
  if (action == kClearAction && list.deleteKeyAllowed) list.DeleteHighlighted(true);
  if (action == kSelectAllAction) list.HighlightAll();
}

// What has the focus comes first.
bool TakeBackInOtherObject(saisierec& entry, VFormObject* focus, StandardAction action) {
  // True: the action is dealt with, even if nothing was taken back. False: the focused object
  // handles it, because the entry has nothing to undo or the object can undo its own typing.
  const bool isUndo = action == kUndoAction;
  if (!(isUndo && entry.undo.CanUndo()) && !(action == kRedoAction && entry.undo.CanRedo()))
    return false;
  const EditStatus status = focus ? focus->GetEditStatus() : EditStatus();
  if (isUndo ? status.undo : status.redo) return false;
  // What was entered last may not have been left yet.
  const ObjectGuard left(focus);
  // An object that refuses to be left keeps the focus, and the undo is given up. Undoing first
  // would miss the value that is still being typed.
  if (left && !left->LeaveFocus(true, true)) return true;
  isUndo ? entry.undo.Undo() : entry.undo.Redo();
  entry.focus.GoBackTo(left);
  return true;
}

void Edit(saisierec& entry, StandardAction action) {
  if (!IsWindowVisible(entry.GetEntryWindow())) return;  // nobody could see what happens
  entry.focus.EndTypingOn();
  // Leaving the focus or editing may delete the object, so it is guarded and tested again before
  // the event below.
  const ObjectGuard focus(entry.GetCurrentObject());
  if (TakeBackInOtherObject(entry, focus.get(), action)) return;
  if (!focus) {
    if (EntryList* list = ListOfForm(entry)) EditRows(*list, action);
    return;
  }
  const ObjectClip clip(*focus.get());
  // Cut, paste and clear go on to the event after the switch; the other four return at once.
  switch (action) {
    case kUndoAction: return focus->Undo();
    case kRedoAction: return focus->Redo();
    case kCopyAction: return focus->Copy();
    case kSelectAllAction: return focus->SelectAll();
    case kCutAction: focus->Cut(); break;
    case kPasteAction: focus->Paste(); break;
    default: focus->Clear(); break;
  }
  // Dialogs follow their texts key by key.
  if (entry.GetDialogContext() && focus)
    RecordEntryExecuteEvent(entry, kEventAfterKey, {.object = focus.get()});
}

// They are about the program itself, which visitors of the web don't sit at.
bool IsForScreen(StandardAction action) {
  // Relies on the order of the enumeration: an action put between these two is withheld from web
  // visitors, too.
  return (action >= kShowClipboardAction && action <= kQuitAction) || action == kPreferencesAction;
}

}  // namespace

// True lets the caller go on with the event of the button, also for actions that did nothing.
// False stops it: the action was refused, a question was answered otherwise, or a splitter has
// been dragged and has had its effect.
bool RecordEntryPerformStandardAction(saisierec& entry, StandardAction action,
                                      VFormObject* object) {
  if (gBrowserHost.ShowsForms() && IsForScreen(action)) return true;
  switch (action) {
    case kCancelAction: return Cancel(entry);
    case kAcceptAction:
    case kNextRecordAction:
    case kPreviousRecordAction:
    case kFirstRecordAction:
    case kLastRecordAction: return Accept(entry, action);
    case kDeleteRecordAction: return DeleteRecord(entry);

    case kNextPageAction: entry.pages.TurnToPage(entry.GetCurrentPage() + 1); break;
    case kPreviousPageAction: entry.pages.TurnToPage(entry.GetCurrentPage() - 1); break;
    case kFirstPageAction: entry.pages.TurnToPage(1); break;
    case kLastPageAction: entry.pages.TurnToPage(entry.GetForm()->PageCount()); break;
    case kTabPageAction:
      if (object) RecordEntryGoToTabPage(entry, *object);
      break;
    case kSplitterAction:
      if (object) TrackSplit(*object);
      return false;

    case kOpenRecordAction:
    case kShowRecordAction:
    case kEnterRowAction:
    case kDeleteHighlightedAction:
      if (EntryList* list = entry.focus.GetHighlightList()) ActOnList(*list, action);
      break;
    case kOpenNewRecordAction:
    case kOpenNewRecordAction2:
    case kAddRowAction:
      if (EntryList* list = entry.focus.GetListToExtend()) ActOnList(*list, action);
      break;

    case kUndoAction:
    case kRedoAction:
    case kCutAction:
    case kCopyAction:
    case kPasteAction:
    case kClearAction:
    case kSelectAllAction: Edit(entry, action); break;

    case kDesignEnvironmentAction: gDesignHost.OpenDesign(); break;
    case kUserEnvironmentAction:
      // Who has no access to the user environment has nowhere to go from here, so the session
      // ends.
      HasUserModeAccess() ? gProcessHost.ShowUserEnvironment() : QuitSession();
      break;
    case kShowClipboardAction: OpenClipboardWindow(); break;
    case kPreferencesAction: {
      const EntryNesting dialogIsUp(entry);
      RunPreferencesDialog();
      break;
    }
    case kQuitAction: return Quit(entry);
    default: break;
  }
  return true;
}

void RecordEntryButtonAction(saisierec& entry, StandardAction action) {
  // These actions must stay contiguous in the enumeration, as each of them stores the record.
  const bool accepts = action >= kAcceptAction && action <= kLastRecordAction;
  const ObjectGuard focused(entry.GetCurrentObject());
  // What is being typed has to reach the record before the entry ends. If the object can't be
  // left, nothing has changed yet.
  if (accepts && !entry.focus.LeaveToEnd()) return;
  if (accepts && entry.methodsFailed) return entry.focus.GoBackTo(focused);
  if (accepts) {
    // Set without a check, as the methods run first and may still supply what is missing; the test
    // comes after the event.
    entry.EndEntryBy(action);
  } else if (!RecordEntryPerformStandardAction(entry, action) || !entry.entryDone) {
    return;
  }
  entry.record.ResetModifiedFlags();
  entry.entryRejected = false;
  RecordEntryExecuteEvent(entry, kEventClick);
  // Cancelling needs just that no method rejects it. With methodsFailed set, a cancel still ends
  // the entry, while an accept doesn't.
  const bool isOver = entry.entryCancelled
                          ? !entry.entryRejected
                          : entry.MayBeAccepted() && !entry.record.CheckMandatory();
  if (isOver) return;
  // The ending was noted before the event, so that methods could see it, and has to be undone
  // here.
  entry.GoOnWithEntry();
  entry.focus.GoBackTo(focused);
}

void ReleaseButtons(saisierec& entry) {
  // Buttons keep their value of 1 after a click; cleared, they don't tell the next event that they
  // were pressed.
  entry.ForEachObject([](VFormObject& object) {
    if (IsMomentaryControl(object)) object.SetLongValue(0);
    return false;
  });
}

}  // namespace zv
