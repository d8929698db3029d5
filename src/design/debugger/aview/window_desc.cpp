/*
 * Runs a window that holds one plug-in view, and turns the events of the system into area events
 * for it. What the view gets goes through Send, which sets the window's port first. RunModal
 * fetches events, offers them to dialogs and gives the rest to Handle, which sorts them into
 * clicks, keys, updates and idle time. The view hears of being initialised and opened before it is
 * first shown, and of its end before it is destroyed.
 */
#include "design/debugger/aview/window_desc.h"

#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/key_codes.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "plugins/plugin_area.h"
#include "shell/app_window.h"
#include "shell/dialogs.h"
#include "shell/menu_bar.h"
#include "shell/menu_commands.h"
#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/core/keys.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

bool IsQuitKey(const EventRecord& event) {
  // The low byte of the message is the character. Setting 0x20 turns 'Q' into 'q', so Shift or
  // Caps Lock makes no difference.
  return event.modifiers & kCommandModifier && ((event.message & 0xFF) | 0x20) == 'q';
}

// What the menu Edit would do, whose keys come here. 0: it is another key.
uint16_t EditEventOfKey(const EventRecord& event) {
  if (!(event.modifiers & kCommandModifier)) return 0;
  const bool hasShift = event.modifiers & kShiftModifier;
  switch ((event.message & 0xFF) | 0x20) {
    case 'z': return hasShift ? kZvAreaRedo : kZvAreaUndo;
    case 'x': return kZvAreaCut;
    case 'c': return kZvAreaCopy;
    case 'v': return kZvAreaPaste;
    case 'a': return kZvAreaSelectAll;
    default: return 0;
  }
}

// Update and activate events carry their window in the message, where key events have the key.
WindowRef WindowOf(const EventRecord& event) { return reinterpret_cast<WindowRef>(event.message); }

ZvPoint PlaceIn(WindowRef window, Point global) {
  const Rect content = GetWindowGlobalBounds(window);
  // With the content at top 100 and left 50, the global point v 130, h 90 becomes v 30, h 40.
  return {static_cast<int16_t>(global.v - content.top),
          static_cast<int16_t>(global.h - content.left)};
}

}  // namespace

AWindowDesc::AWindowDesc(const AWindowOptions& options,
                         const std::function<VPlugIn*(const AreaPlace&)>& make)
    : fLeastSize(options.leastSize) {
  constexpr int16_t kZoomable = 8;
  fWindow = CreateAppWindow(
      {.content = options.content, .title = options.title, .type = kZoomable, .closeBox = true});
  // Without a window no view is made either, so Send does nothing and the destructor has nothing
  // to take down.
  if (!fWindow) return;
  // The view has to exist before the callback is set and the first events are sent, as both reach
  // it through Send.
  fView = make(Place());
  GetWindowEntryCallbacks(fWindow, {Update, this});
  Send(kZvAreaInitialise);
  Send(kZvAreaOpened);
}

AWindowDesc::~AWindowDesc() {
  if (!fWindow) return;
  // Goes from the outside in: the view is deselected and hidden, told of its end, then destroyed,
  // and the window it draws in is closed last.
  Hide();
  Send(kZvAreaEnd, kZvClosedByProgram);
  DestroyFrame(fView.get());
  CloseProcessWindow(fWindow);
}

AreaPlace AWindowDesc::Place() const {
  AreaPlace place{.window = fWindow};
  GetWindowPortBounds(fWindow, &place.rect);
  return place;
}

void AWindowDesc::Show() {
  if (IsWindowVisible(fWindow)) return;
  // The tool bar may have moved it since.
  ConstrainWindowToScreen(fWindow, kWindowStructureRgn, 0, nullptr, nullptr);
  ShowProcessWindow(fWindow);
  InvalWindowBounds(fWindow);
  SelectWindowEntry(fWindow);
  SetActive(true);
}

void AWindowDesc::Hide() {
  if (!IsWindowVisible(fWindow)) return;
  // Asked before hiding, since afterwards another window may be in front. Only then does the next
  // one have to be brought forward.
  const bool wasInFront = GetFrontDocumentWindow() == fWindow;
  SetActive(false);
  HideProcessWindow(fWindow);
  if (wasInFront) SelectNextProcessWindow(false);
}

void AWindowDesc::RunModal(const std::function<bool()>& isOver) {
  constexpr int32_t kSleepTicks = 3;
  VZvMenuBar* const bar = GetCurrentMenuBar();
  VZvMenuBar::DimmedItems dimmed;
  const bool isUsers = ProcGetMenuHandle(kUserEditMenuId) != nullptr;
  if (bar) dimmed = bar->DisableForDialog(isUsers ? kUserEditMenuId : kPlainEditMenuId);
  fHasEnded = false;
  while (!fHasEnded && !isOver()) {
    EventRecord event{};
    const bool came = ProcGetNextEvent(kEveryEvent, event, kSleepTicks);
    // Without an event the record is cleared to a null event, which Handle takes as idle time.
    if (!came) event = {};
    // Dialogs above this window get the event first, and what they take does not reach the view.
    if (!DispatchEventToDialogs(event)) Handle(event);
  }
  if (dimmed.bar) VZvMenuBar::RestoreAfterDialog(dimmed);
}

// --- Events ---

void AWindowDesc::Send(const ZvEvent& event) {
  if (!fView) return;
  // Set for as long as the view handles the event, so that it draws into this window and not into
  // whichever port was current.
  const StPort port(GetWindowPort(fWindow));
  GetView()->HandleAreaEvent(Place(), event);
}

void AWindowDesc::SetActive(bool active) { Send(active ? kZvAreaSelect : kZvAreaDeselect); }

void AWindowDesc::Update(WindowRef window, void* self) {
  const StPort port(GetWindowPort(window));
  // Drawing between begin and end is limited to the parts that need it, and these are marked as
  // done. Without the pair the same update would be asked for again and again.
  BeginWindowUpdate(window);
  static_cast<AWindowDesc*>(self)->Send(kZvAreaUpdate, reinterpret_cast<intptr_t>(window));
  EndWindowUpdate(window);
}

void AWindowDesc::Handle(const EventRecord& event) {
  switch (event.what) {
    case kNullEvent:
      Send(kZvAreaIdle);
      FollowMouse();
      return BeIdle();
    case kMouseDown:
    case kMouseWheel: {
      WindowRef window = nullptr;
      const int16_t part = FindWindow(event.where, &window);
      // Comes before the test of the window, as the menu bar belongs to none and would otherwise
      // be passed on as a foreign event.
      if (part == kInMenuBar) return PressMenuBar(event);
      if (window != fWindow) return OtherEvent(event);
      if (event.what == kMouseDown) return Click(event, part);
      return Send(
          {event.what, event.message, event.when, PlaceIn(fWindow, event.where), event.modifiers});
    }
    case kKeyDown:
    case kAutoKey:
      // Quit goes to the menus before anything else, so the view does not see it as a key.
      if (IsQuitKey(event)) return void(MenuEvent(&event));
      if (GetEventTargetWindow(event) != fWindow) SelectWindowEntry(fWindow);
      // Undo, Cut, Copy and the like reach the view as edit events, just as if they had been
      // chosen in the menu, and not as keys.
      if (const uint16_t edit = EditEventOfKey(event)) return Send(edit);
      return Send(KeyForArea(event));
    case kUpdateEvent:
      if (WindowOf(event) == fWindow) return Update(fWindow, this);
      break;
    case kActivateEvent:
    case kWindowActivation:
      if (WindowOf(event) == fWindow) return SetActive(event.modifiers & kActiveModifier);
      break;
    default: break;
  }
  // Reached by other kinds of events, and by updates and activations of other windows.
  OtherEvent(event);
}

void AWindowDesc::Click(const EventRecord& event, int16_t part) {
  switch (part) {
    case kInContent:
      SelectWindowEntry(fWindow);
      return Send(
          {event.what, event.message, event.when, PlaceIn(fWindow, event.where), event.modifiers});
    case kInDrag: return DragWindow(fWindow, event.where, nullptr);
    case kInGrow: {
      constexpr int16_t kLargest = 32000;
      // This is no place but a pair of sizes: top and left hold the least height and width, bottom
      // and right the largest.
      const Rect limits{fLeastSize.v, fLeastSize.h, kLargest, kLargest};
      if (!ResizeWindow(fWindow, event.where, &limits, nullptr)) return;
      break;
    }
    case kInZoomIn:
    case kInZoomOut:
      if (!TrackBox(fWindow, event.where, part)) return;
      ResizeAppWindow(fWindow, part, 0, 0);
      break;
    case kInGoAway:
      if (TrackGoAway(fWindow, event.where)) RequestClose();
      return;
    default: return;
  }
  // Reached after a change of size or a zoom; the other parts have returned by now. The view is
  // told last, when the window has its new bounds.
  InvalWindowBounds(fWindow);
  Send(kZvAreaResized);
}

void AWindowDesc::FollowMouse() {
  Point mouse;
  GetGlobalMouse(&mouse);
  WindowRef below = nullptr;
  // Called at idle time, so the view gets the place of the mouse again and again even if it rests,
  // but only over the content of this window.
  if (FindWindow(mouse, &below) != kInContent || below != fWindow) return;
  Send({.what = kZvAreaMouseMoved, .where = PlaceIn(fWindow, mouse)});
}

// Only the menu Edit can be used meanwhile. F10, which opens the first one elsewhere, is a key of
// the view.
void AWindowDesc::PressMenuBar(const EventRecord& event) {
  if (IsMenuBarPressedByKey() && !IsOptionKeyDown()) {
    // Laid out like the message of a real key event: the key code in the second byte, the
    // character in the lowest.
    constexpr int32_t kF10 = kKeyF10 << 8 | kFunctionKeyCharacter;
    return Send(KeyForArea({.what = kKeyDown, .message = kF10, .when = event.when}));
  }
  // The view gets the menu before it opens and can still set its items for the present selection.
  Send(kZvAreaEditMenu, PrepareEditMenu());
  Edit(static_cast<int32_t>(MenuSelect(event.where)));
  // Takes the highlight off the title, which MenuSelect leaves on after a choice.
  ProcHiliteMenu(0);
}

void AWindowDesc::Edit(int32_t command) {
  // Commands without a matching edit event give 0 and are dropped, as when the menu is closed
  // without a choice.
  if (const uint16_t event = EventOfEditItem(GetEditItemOfCommand(command))) Send(event);
}

}  // namespace zv
