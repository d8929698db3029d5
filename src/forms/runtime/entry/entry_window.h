// An entry and its window: who has it, what is drawn there, and how large it is.
#pragma once

#include <vector>

#include "forms/model/runtime/form_object.h"
#include "lang/interp/scheduler/window_table.h"

namespace zv {

class saisierec;

struct EntrySizeLimits {
  Point minimum, maximum;  // of the window's content
};

enum class ResizeEvent { kNow, kAfterEvent };

class EntryWindow {
 public:
  explicit EntryWindow(saisierec& entry) : fEntry(entry) {}

  // --- Who has it (entry_window.cpp) ---

  bool IsOpen() const { return fIsOpen; }
  bool IsDetached() const { return fIsDetached; }  // another entry shows there
  bool IsShown() const { return fIsOpen && !fIsDetached; }
  void Take();          // when it opens
  bool BeginClosing();  // false: it closes already, by a method of its last event
  void Release();
  // For the time in which another entry shows there. The focus comes back to where it was.
  void Detach();
  void Attach();

  // The objects of the current page get their editors and controls, or lose them.
  void AttachObjects(int32_t reason);
  void DetachObjects(int32_t reason);
  void MakeScroller();

  // When another window of its process is the active one, though nothing runs there, the entry's
  // takes its place. False: there was no need.
  bool ComeForward();
  // A palette can be the active window only while there is something to type into.
  void UpdateEntryState();
  // Windows that methods open are closed when their event is over, but for those that were there
  // when the record showed. So is the debugger's.
  void KeepOpenWindows();
  void CloseWindowsOfMethods();

  // --- Drawing (entry_drawing.cpp) ---

  void DrawNow();     // what has changed, unless drawing is deferred
  void Invalidate();  // all of it, with the next update
  void DoUpdate(const EventRecord& event);
  void DoActivate(const EventRecord& event);

  // --- Size (entry_resizing.cpp) ---

  EntrySizeLimits GetSizeLimits();
  // Who places the objects anew at each size needs no room for them as they stand.
  void LetObjectsGiveWay() { fObjectsGiveWay = true; }
  bool ObjectsGiveWay() const { return fObjectsGiveWay; }
  void TakeDesignedSize();  // the form shows all that it has, whatever its window is like
  void GrowToFitForm();     // the window, when it has no room for all of the form
  // The form takes the size of its window, if that has another one; objects follow its edges.
  void FitWindow(ResizeEvent when = ResizeEvent::kNow);
  void RunDueResizeEvent();

  // Moved when the running event is over; a later move of the same splitter replaces it.
  void RegisterSplitterMove(VFormObject& splitter, int16_t distance);
  void ApplySplitterMoves();
  void ForgetSplitterMoves() { fSplitterMoves.clear(); }

 private:
  struct Callbacks {
    WindowEventCallback events;
    WindowUpdateCallback update;
  };
  struct SplitterMove {
    ObjectGuard splitter;
    int16_t distance;
  };
  Callbacks ExchangeCallbacks(const Callbacks& callbacks);
  void Serve();
  void StopServing();
  void SetActive(bool active, bool withWindow);
  void TellMethods(bool active);
  void FollowSize(Point before, Point now);

  saisierec& fEntry;
  bool fIsOpen = false, fIsClosing = false, fIsDetached = false;
  Callbacks fSavedCallbacks;              // what it takes over it gives back
  VObject* fSavedStackContext = nullptr;  // that served the window before
  bool fHoldsStackedWindow = false;       // methods can't close it
  bool fIsTelling = false;                // methods that it becomes active, or no longer is
  bool fIsBehindOwn = false;              // a window of theirs, of which they don't hear
  int32_t fWindowsBefore = 0;
  bool fResizeEventIsDue = false, fObjectsGiveWay = false, fFollowsSize = false;
  std::vector<SplitterMove> fSplitterMoves;
};

saisierec* EntryOfWindow(WindowRef window);  // that shows there: the child of a list; null: none
void KeepWindowWithin(WindowRef window, const EntrySizeLimits& limits);

}  // namespace zv
