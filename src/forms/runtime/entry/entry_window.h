// An entry and its window: who has it, what is drawn there, and how large it is.
#pragma once

#include "forms/runtime/entry/saisierec.h"

namespace zv {

// --- Who has it (entry_window.cpp) ---

saisierec* EntryOfWindow(WindowRef window);  // that shows there: the child of a list; null: none

// When it opens and closes.
void RecordEntryTakeWindow(saisierec& entry);
void RecordEntryReleaseWindow(saisierec& entry);
// For the time in which another entry shows there. The focus comes back to where it was.
void RecordEntryDetachWindow(saisierec& entry);
void RecordEntryAttachWindow(saisierec& entry);

// The objects of the current page get their editors and controls, or lose them.
void RecordEntryReloadObjects(saisierec& entry, int32_t reason);
void RecordEntryDetachObjects(saisierec& entry, int32_t reason);
void RecordEntryMakeScroller(saisierec& entry);

// When another window of its process is the active one, though nothing runs there, the entry's
// takes its place. False: there was no need.
bool RecordEntryComeForward(saisierec& entry);
// A palette can be the active window only while there is something to type into.
void RecordEntryUpdateWindowEntryState(saisierec& entry);

// --- Drawing (entry_drawing.cpp) ---

void RecordEntryDrawNow(saisierec& entry);      // what has changed, unless drawing is deferred
void RecordEntryInvalWindow(saisierec& entry);  // all of it, with the next update
void RecordEntryDoUpdate(saisierec& entry, const EventRecord& event);
void RecordEntryDoActivate(saisierec& entry, const EventRecord& event);

// --- Size (entry_resizing.cpp) ---

struct EntrySizeLimits {
  Point minimum, maximum;  // of the window's content
};
EntrySizeLimits RecordEntryGetWindowSizeLimits(saisierec& entry);
void KeepWindowWithin(WindowRef window, const EntrySizeLimits& limits);
// The part of a window's port that the form has, beside the scroll bars.
Rect RecordEntryFormToWindowOffset(saisierec& entry, Rect port);

// The form shows all that it has, whatever its window is like.
void TakeDesignedSize(saisierec& entry);
// The form takes the size of its window, if that has another one; objects follow its edges.
enum class ResizeEvent { kNow, kAfterEvent };
void RecordEntryFitWindow(saisierec& entry, ResizeEvent when = ResizeEvent::kNow);
void RecordEntryRunEvent29(saisierec& entry);  // kEventResize

// Moved when the running event is over; a later move of the same splitter replaces it.
void RecordEntryRegisterSplitterMove(saisierec& entry, VFormObject& splitter, int16_t distance);
void ApplyPendingSplitterMoves(saisierec& entry);

}  // namespace zv
