// All input of an entry comes through one function, and all its methods run through another.
#pragma once

#include "forms/runtime/entry/saisierec.h"
#include "shell/dialog_form.h"

namespace zv {

// An event of the platform or of the process, or a FormMessage. While a child is open, most are
// its. What methods have asked for is done afterwards. False only when the message asks something
// and the answer is no: kFormMayBeLeft, kFormCommitEntry, kFormGetText.
bool RecordEntryHandleEvent(saisierec& entry, const EventRecord& event);
inline bool RecordEntrySendMessage(saisierec& entry, FormMessage message) {
  return RecordEntryHandleEvent(entry, {.what = message});
}

bool MustEntriesEnd();  // the program quits, or the running process is to stop

// For the window table, while the entry has the window. `entry` is the saisierec.
void RecordEntryWindowCallback(WindowRef window, const EventRecord* event, void* entry);
void RecordEntryUpdateCallback(WindowRef window, void* entry);

// Who gets an event beside the entry's own form.
struct EventTakers {
  int16_t method = 0;  // of the project, by its number; it runs first. 0: none
  VFormObject* object = nullptr;
  VFormContext* subContext = nullptr;  // the subform in which it happened
  bool redraw = true;                  // what the methods have changed
};
// Runs the methods that ask for the event, from the inside out. Answers the result of the object's
// method; the object may be gone then.
int32_t RecordEntryExecuteEvent(saisierec& entry, int32_t event, const EventTakers& takers = {});

// What that does in the end, also for an event that no method heard.
void RedrawAfterEvent(saisierec& entry);

// One that an area calls. When a form shows in the area's window, it runs for that: `Cancel` closes
// the form.
void RunProjectMethodIn(WindowRef window, int16_t method, MethodParameters& parameters);

// Methods have run: the entry follows the current record and its window. After the outermost
// event, windows that they have left open are closed.
void RecordEntryAfterExecute(saisierec& entry, bool isOutermost = true);

// Methods find the highlighted records of a list in the set "UserSet".
void PublishUserSet(saisierec& entry);

}  // namespace zv
