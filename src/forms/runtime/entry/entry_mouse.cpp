// Presses in the menu bar, in the frame of a window and in the form; turns of the wheel.
#include <tuple>

#include "data/structure/method_list.h"
#include "forms/model/runtime/text_entry.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_input.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/navigator.h"
#include "forms/runtime/entry/record_leaving.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/entry/standard_actions.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/scheduler/process_events.h"
#include "platform/ui/ui_windows.h"
#include "shell/app_window.h"
#include "shell/design_windows.h"
#include "shell/environment.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

Point LocalPointOf(const EventRecord& event) {
  Point point = event.where;
  GlobalToLocal(&point);
  return point;
}

// The serial number of the form in which the latest series of presses began; 0: its record is gone.
uint32_t& FormOfClickSeries() {
  static PerProcess<uint32_t> form;
  return *form;
}

// The second and third press of a series may come when another form shows, as after a double click
// on a row.
bool BelongsToForm(const VClic& click, const saisierec& entry) {
  if (!click.IsDoubleClick()) FormOfClickSeries() = entry.serial;
  return FormOfClickSeries() == entry.serial;
}

// --- The frame ---

void Grow(saisierec& entry, const EventRecord& event) {
  const auto [minimum, maximum] = entry.window.GetSizeLimits();
  const Rect limits{minimum.v, minimum.h, maximum.v, maximum.h};
  const WindowRef window = entry.GetEntryWindow();
  const int32_t size = GrowWindow(window, event.where, &limits);
  if (size == 0) return;
  SizeWindow(window, static_cast<int16_t>(size), static_cast<int16_t>(size >> 16), true);
  entry.window.FitWindow();
}

void Zoom(saisierec& entry, const EventRecord& event, int16_t part) {
  const WindowRef window = entry.GetEntryWindow();
  if (!TrackBox(window, event.where, part)) return;
  const EntrySizeLimits limits = entry.window.GetSizeLimits();
  ResizeAppWindow(window, part, limits.maximum.h, limits.maximum.v);
  KeepWindowWithin(window, limits);
  entry.window.FitWindow();
}

void CloseDialog(saisierec& entry, const EventRecord& event) {
  constexpr uint32_t kCloseAllMessage = "cALL"_4;
  entry.EndEntryBy(kCancelAction);
  if (IsDesignProcess() && event.modifiers & kOptionModifier)
    PostProcessMessage(gProcesses.Current(), kCloseAllMessage);
}

void RunCloseMethod(saisierec& entry, PView name) {
  const int16_t method = FindProjectMethodByName(name, MethodsFound::kAll);
  if (method != 0 && UserBelongsToGroup(ProjectMethods()[method - 1].ownerGroup))
    RecordEntryExecuteEvent(entry, kEventCloseBox, {.method = method});
}

// Only windows that a method has opened can be closed so.
void CloseStackedWindow(saisierec& entry) {
  const TaskUser* user = CurrentTaskUser();
  if (!user || user->windows.empty()) return;
  if (const PStr<31> method = user->windows.back().closeMethod; !method.IsEmpty()) {
    if (entry.focus.CanLeaveFocus()) RunCloseMethod(entry, method);
  } else if (FormHasEventEnabled(entry.GetForm(), kEventCloseBox)) {
    if (entry.focus.CanLeaveFocus()) RecordEntryExecuteEvent(entry, kEventCloseBox);
  } else {
    std::ignore = LeaveRecord(entry);
  }
}

// --- The content ---

// Steps from record to record may follow each other fast, but a double click accepts only one.
void ClickNavigator(saisierec& entry, const EventRecord& event) {
  VClic click(event, entry.GetEntryWindow());
  click.CountClicks();
  const bool belongsToForm = BelongsToForm(click, entry);
  const StandardAction action = entry.navigator->NavigatorClick(LocalPointOf(event));
  if (action == kNoAction || (action == kAcceptAction && !belongsToForm)) return;
  RecordEntryButtonAction(entry, action);
}

void RecordEntryHandleContentClick(saisierec& entry, const EventRecord& event) {
  if (entry.navigator && LocalPointOf(event).h < entry.navigator->Width())
    return ClickNavigator(entry, event);
  const Counted<VFormScroller> scroller = entry.GetScroller();
  if (scroller && scroller->HitTest(event.where)) return scroller->Track(event);
  VClic click(event, entry.GetEntryWindow());
  click.CountClicks();
  if (!BelongsToForm(click, entry)) return;
  if (EntryList* list = ListOfForm(entry)) {
    list->HandleClick(click);
  } else if (VFormObject* object = entry.FindObjectAt(LocalPointOf(event), true)) {
    object->MouseDown(click);
  }
}

void ClickOwnWindow(saisierec& entry, const EventRecord& event, int16_t part) {
  switch (part) {
    case kInContent: RecordEntryHandleContentClick(entry, event); break;
    case kInGrow: Grow(entry, event); break;
    case kInZoomIn:
    case kInZoomOut: Zoom(entry, event, part); break;
    case kInGoAway:
      if (!TrackGoAway(entry.GetEntryWindow(), event.where)) break;
      entry.GetDialogContext() ? CloseDialog(entry, event) : CloseStackedWindow(entry);
      break;
    default: break;
  }
}

// Entries that wait below this one take no input, but their windows can get another size. The
// pictures of the menus are for whatever form is in front.
void ClickOtherWindow(WindowRef window, const EventRecord& event, int16_t part) {
  const bool sizes = part == kInGrow || part == kInZoomIn || part == kInZoomOut;
  if ((sizes && EntryOfWindow(window)) || GetWindowDesignKind(window) == kToolBarWindowKind)
    SendWindowEvent(window, event);
}

// Texts that don't scroll leave the wheel to the list around them.
bool TakesWheelInRow(VFormObject& object) {
  return !dynamic_cast<const VFormObject_TextEntry*>(&object) ||
         object.GetVerticalScrollBarWidth() > 0;
}

// In a list only the entered row has objects.
VFormObject* FindObjectForWheel(saisierec& entry, Point point) {
  EntryList* list = ListOfForm(entry);
  if (!list) return entry.FindObjectAt(point, true);
  const EntryList::Hit hit = list->HitTest(point, true);
  if (hit.row == kNoRow) return hit.area == EntryList::Area::kBelowRows ? nullptr : hit.object;
  const bool isEntered = hit.object && hit.row == list->GetEnteredRow();
  return isEntered && TakesWheelInRow(*hit.object) ? hit.object : nullptr;
}

}  // namespace

void EndClickSeries() { FormOfClickSeries() = 0; }

void RecordEntryDoMouseDown(saisierec& entry, const EventRecord& event) {
  WindowRef window = nullptr;
  const int16_t part = FindWindow(event.where, &window);
  if (window == entry.GetEntryWindow() && part != kInDrag) {
    ClickOwnWindow(entry, event, part);
  } else if (GetModalWindow() && window != entry.GetEntryWindow()) {
    entry.EndEntryBy(kCancelAction);
  } else if (part == kInMenuBar) {
    entry.menus.MenuCommand(DoMenuSelect(event));
  } else if (part == kInDrag) {
    DragWindow(window, event.where, nullptr);
  } else {
    ClickOtherWindow(window, event, part);
  }
  entry.FocusChanged();
}

void RecordEntryDoWheel(saisierec& entry, const EventRecord& event) {
  if (VFormObject* object = FindObjectForWheel(entry, LocalPointOf(event))) {
    object->HandleMouseWheel(event);
  } else if (const Counted<VFormScroller> scroller = entry.GetScroller()) {
    scroller->ScrollByWheel(event);
  }
}

}  // namespace zv
