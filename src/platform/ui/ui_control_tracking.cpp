// What the user does with controls.
#include <algorithm>

#include "platform/base/clock.h"
#include "platform/ui/theme_paint.h"
#include "platform/ui/ui_control_list.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_menus.h"

namespace zv {
namespace {

// The wait that NextStep asks for while a button is down, unless a loop with a deadline passes a
// shorter one.
constexpr int32_t kStep = 1000;                              // milliseconds
// At sixty ticks a second the first repeat comes after about 150 milliseconds, later ones about 33
// apart, and a flash lasts about 133.
constexpr uint32_t kFirstPause = 9, kPause = 2, kFlash = 8;  // ticks
constexpr int kThumbSlack = 32;  // points beside the bar where a dragged thumb still follows

struct MouseStep {
  Point at;  // local
  bool released;
};

// Waits for the next input and tells where the mouse is and whether the button is up. With no
// button down it asks for no wait at all.
MouseStep NextStep(const WindowObject& window, int32_t milliseconds = kStep) {
  const HostInput input = HostTrackStep(HostNow().buttons ? milliseconds : 0);
  const bool idle = input.kind == HostInputKind::kNothing;
  // Without an input the mouse is read directly, and a button found up counts as released. A
  // tracking loop therefore ends even if it never receives the button-up itself.
  MouseStep step{idle ? HostNow().mouse : input.where,
                 input.kind == HostInputKind::kButtonUp || (idle && !HostNow().buttons)};
  // GlobalToLocal converts for the current port, so the window's port has to be set first.
  const InPortOf port(window);
  GlobalToLocal(&step.at);
  return step;
}

// The highlight goes off when the pointer leaves the part and comes back with it. Only a release
// inside the part where the press began counts. The value stays as it was.
int16_t TrackButton(ControlObject& control, int16_t part) {
  HiliteControl(&control, part);
  for (;;) {
    const MouseStep step = NextStep(*control.window);
    const bool inside = UiPartAt(control, step.at) == part;
    HiliteControl(&control, inside && !step.released ? part : int16_t{kNoPart});
    if (step.released) return inside ? part : int16_t{kNoPart};
  }
}

// The action may dispose of the control.
bool SurvivesAction(ControlObject* control, ControlActionUPP action, int16_t part) {
  if (!action) return true;
  action(control, part);
  // The reference is looked up again because no member may be read once the action has disposed of
  // the control.
  return UiLiveControl(control);
}

// Runs the action once at the press, then again and again while the pointer stays in the part.
// Returns kNoPart without touching the bar when an action has disposed of it.
int16_t TrackRepeating(ControlObject& bar, int16_t part, ControlActionUPP action) {
  HiliteControl(&bar, part);
  if (!SurvivesAction(&bar, action, part)) return kNoPart;
  uint32_t due = TickCount() + kFirstPause;
  for (;;) {
    // The signed difference stays right when the tick counter wraps, and a deadline that has
    // passed gives 0.
    const int32_t left = std::max(0, static_cast<int32_t>(due - TickCount()));
    // Ticks become milliseconds rounded up, so the wait doesn't end just short of the deadline: 2
    // ticks give (2000 + 59) / 60 = 34.
    const MouseStep step = NextStep(*bar.window, (left * 1000 + 59) / 60);
    const bool inside = UiPartAt(bar, step.at) == part;
    HiliteControl(&bar, inside && !step.released ? part : int16_t{kNoPart});
    if (step.released) return inside ? part : int16_t{kNoPart};
    // Mouse movement ends a wait early; the deadline stands, so moving doesn't speed up the
    // repeats.
    if (static_cast<int32_t>(due - TickCount()) > 0) continue;
    if (inside && !SurvivesAction(&bar, action, part)) return kNoPart;
    // Counted from the end of the action, so a slow one doesn't leave a backlog of repeats.
    due = TickCount() + kPause;
  }
}

int16_t TrackThumb(ControlObject& bar, Point start, ControlActionUPP action) {
  // Taken once, before the thumb moves. Each value comes from this state and the whole distance
  // since the press, so rounding errors don't add up.
  const ThemeTrackDrawInfo track = UiTrackOf(bar);
  const bool horizontal = track.attributes & kTrackHorizontal;
  const Rect reach = Outset(bar.bounds, kThumbSlack);
  int32_t value = bar.value;
  HiliteControl(&bar, kThumbPart);
  for (;;) {
    const MouseStep step = NextStep(*bar.window);
    // Only the distance across the bar matters. A horizontal bar from 100 to 116 follows the
    // pointer from 68 up to 147.
    const bool follows = horizontal ? step.at.v >= reach.top && step.at.v < reach.bottom
                                    : step.at.h >= reach.left && step.at.h < reach.right;
    const int moved = horizontal ? step.at.h - start.h : step.at.v - start.v;
    // Too far from the bar, the thumb goes back to the value it had in the snapshot.
    const int32_t wanted = follows ? GetThemeTrackLiveValue(&track, moved) : track.value;
    if (wanted != value) {
      value = wanted;
      SetControl32BitValue(&bar, value);
      // For bars that aren't live the value still follows the drag, but the action isn't called.
      if (bar.traits.isLive && !SurvivesAction(&bar, action, kThumbPart)) return kNoPart;
    }
    if (!step.released) continue;
    HiliteControl(&bar, kNoPart);
    return follows ? int16_t{kThumbPart} : int16_t{kNoPart};
  }
}

int16_t TrackPopup(ControlObject& button) {
  const MenuRef menu = button.menu;
  // Keeps the menu alive for the lines after the selection, even if the control and its own
  // reference go away meanwhile.
  RetainMenu(menu);
  const auto current = static_cast<int16_t>(button.value);
  int16_t mark;
  // The current item shows a check mark only while the menu is open; its own mark is saved here
  // and put back afterwards.
  GetItemMark(menu, current, &mark);
  CheckMenuItem(menu, current, true);
  Point corner{button.bounds.top, button.bounds.left};
  {
    const InPortOf port(*button.window);
    LocalToGlobal(&corner);
  }
  HiliteControl(&button, kButtonPart);
  const int32_t choice = PopUpMenuSelect(menu, corner.v, corner.h, current);
  SetItemMark(menu, current, mark);
  // The high half of the result is the menu's id and the low half the item: 0x00800003 is item 3
  // of menu 128. An item from a submenu has another id and counts as no choice.
  const bool chosen = choice && choice >> 16 == GetMenuID(menu);
  ReleaseMenu(menu);
  // The control may have been disposed of while the menu was open, so it isn't read before this
  // check.
  if (!UiLiveControl(&button)) return kNoPart;
  HiliteControl(&button, kNoPart);
  if (!chosen) return kNoPart;
  SetControl32BitValue(&button, choice & 0xFFFF);
  return kButtonPart;
}

// Shows a press that the keyboard made.
bool Flash(ControlObject& control, int16_t part) {
  HiliteControl(&control, part);
  const uint32_t end = TickCount() + kFlash;
  while (static_cast<int32_t>(end - TickCount()) > 0) HostWaitForChange(1000000 / 60);
  HiliteControl(&control, kNoPart);
  // Always true, so that callers can put it behind their test of the key in one condition; a key
  // that fails the test causes no flash.
  return true;
}

bool IsReturn(uint16_t character) {
  return character == kReturnCharacter || character == kEnterCharacter;
}

// The control that a key is meant for.
ControlObject* ControlForKey(const ControlPane& pane, uint8_t character) {
  const bool isOnButton = pane.focus && pane.focus->traits.kind == ControlKind::kPushButton;
  // A focused push button takes Return ahead of the default button. Any other focus leaves Return
  // to the default button, which may be null.
  if (IsReturn(character)) return isOnButton ? pane.focus : pane.defaultButton;
  if (character == kEscapeCharacter) return pane.cancelButton;
  return pane.focus;
}

}  // namespace

void UiSendControlCommand(ControlObject& control) {
  if (!control.commandID) return;
  const HICommand command{.commandID = control.commandID};
  EventRef event;
  // A nonzero result means that there is no event to send or release.
  if (CreateEvent(kCommandEvents, kCommandProcess, &event)) return;
  SetEventValue(event, kParamDirect, "hcmd"_4, command);
  SendEventToEventTarget(event, &control.target);
  ReleaseEvent(event);
}

int16_t FindControl(Point local, WindowRef window, ControlRef* control) {
  *control = nullptr;
  const ControlPane* pane = UiControlsOf(window);
  if (!pane) return kNoPart;
  // Runs from the newest control to the oldest, so the one drawn last wins where two overlap. The
  // root isn't in this list and is never found.
  for (auto each = pane->controls.rbegin(); each != pane->controls.rend(); ++each)
    if (const int16_t part = TestControl(*each, local)) {
      *control = *each;
      return part;
    }
  return kNoPart;
}

int16_t TestControl(ControlRef control, Point local) {
  const ControlObject* known = UiLiveControl(control);
  return known && UiCanBeHit(*known) ? UiPartAt(*known, local) : int16_t{kNoPart};
}

int16_t TrackControl(ControlRef control, Point local, ControlActionUPP action) {
  const int16_t part = TestControl(control, local);
  // A part other than 0 also proves that the reference is live, which the direct reads below rely
  // on.
  if (!part) return kNoPart;
  // The marker is no callable address, so it has to be replaced before tracking starts.
  if (action == kOwnControlAction) action = control->action;
  switch (control->traits.kind) {
    case ControlKind::kPopup: return TrackPopup(*control);
    case ControlKind::kListBox: LClick(local, HostNow().modifiers, control->list); return part;
    case ControlKind::kScrollBar:
      return part == kThumbPart ? TrackThumb(*control, local, action)
                                : TrackRepeating(*control, part, action);
    default: return TrackButton(*control, part);
  }
}

int16_t HandleControlKey(ControlRef control, uint16_t, uint16_t character, uint16_t) {
  ControlObject* known = UiLiveControl(control);
  if (!known || !UiCanBeHit(*known)) return kNoPart;
  const bool presses = character == ' ' || IsReturn(character) || character == kEscapeCharacter;
  switch (known->traits.kind) {
    case ControlKind::kListBox:
      // The list gets the key unfiltered and decides itself whether it has a use for it.
      return LKey(static_cast<uint8_t>(character), known->list) ? int16_t{kListBoxPart}
                                                                : int16_t{kNoPart};
    case ControlKind::kPopup: {
      const bool opens =
          presses || character == kUpArrowCharacter || character == kDownArrowCharacter;
      return opens ? TrackPopup(*known) : int16_t{kNoPart};
    }
    case ControlKind::kPushButton:
      return presses && Flash(*known, kButtonPart) ? int16_t{kButtonPart} : int16_t{kNoPart};
    case ControlKind::kCheckBox:
    case ControlKind::kRadioButton:
      // Only the space bar works here. The value doesn't change; the returned part tells the
      // caller of the press.
      return character == ' ' && Flash(*known, kCheckBoxPart) ? int16_t{kCheckBoxPart}
                                                              : int16_t{kNoPart};
    default: return kNoPart;
  }
}

bool UiClickControls(WindowRef window, Point local, uint16_t) {
  ControlRef control;
  if (!FindControl(local, window, &control)) return false;
  if (control->list) SetKeyboardFocus(window, control, kListBoxPart);
  const int16_t part = TrackControl(control, local, kOwnControlAction);
  if (part && UiLiveControl(control)) UiSendControlCommand(*control);
  // True for any click on a control, even when the release came elsewhere and no command was sent.
  return true;
}

bool UiKeyForControls(WindowRef window, const EventRecord& key) {
  const ControlPane* pane = UiControlsOf(window);
  if (!pane) return false;
  // The low byte of the message is the character and the next one the key code: 0x240D gives 0x0D
  // and 0x24.
  const auto character = static_cast<uint8_t>(key.message);
  ControlObject* control = ControlForKey(*pane, character);
  if (!control ||
      !HandleControlKey(control, static_cast<uint8_t>(key.message >> 8), character, key.modifiers))
    return false;
  // Keys used by a list send no command, although a tracked click on one does.
  if (UiLiveControl(control) && !control->list) UiSendControlCommand(*control);
  return true;
}

}  // namespace zv
