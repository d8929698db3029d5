/*
 * Creates controls, holds them by window and carries out what callers ask of them. gPanes gives
 * each window with controls a pane, which owns a root and the other controls in creation order and
 * points to the default, cancel and focused ones. Functions that take a control look it up with
 * UiLiveControl first, so a stale reference yields an error or an empty result. Changes of
 * numbers, bounds, activity and roles go through shared helpers that compare old and new state and
 * redraw at once if they differ. Drawing itself is an event sent to the control's target.
 */
#include "platform/ui/ui_controls.h"

#include <algorithm>
#include <map>
#include <sstream>
#include <utility>

#include "platform/base/memory.h"
#include "platform/base/text_encodings.h"
#include "platform/draw/draw_region.h"
#include "platform/ui/theme_paint.h"
#include "platform/ui/ui_control_list.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_labels.h"
#include "platform/ui/ui_menus.h"

namespace zv {
namespace {

// Map entries keep their addresses when others come or go, so a reference to a pane holds until
// DisposeAll erases that window's entry.
std::map<WindowRef, ControlPane> gPanes;

struct Definition {
  int16_t number;
  ControlTraits traits;
};
// Several numbers share a kind and differ only in traits: 384 and 386 are both scroll bars, but
// only 386 calls its action during a thumb drag. List boxes have no number here; NewListBox makes
// them.
constexpr Definition kDefinitions[] = {
    {kPushButtonProc, {.kind = ControlKind::kPushButton}},
    {kPushButtonWindowFontProc, {.kind = ControlKind::kPushButton, .usesWindowFont = true}},
    {kThemePushButtonProc, {.kind = ControlKind::kPushButton}},
    {kCheckBoxProc, {.kind = ControlKind::kCheckBox}},
    {kCheckBoxWindowFontProc, {.kind = ControlKind::kCheckBox, .usesWindowFont = true}},
    {kRadioButtonProc, {.kind = ControlKind::kRadioButton}},
    {kRadioButtonWindowFontProc, {.kind = ControlKind::kRadioButton, .usesWindowFont = true}},
    {kScrollBarProc, {.kind = ControlKind::kScrollBar}},
    {kThemeScrollBarProc, {.kind = ControlKind::kScrollBar}},
    {kThemeLiveScrollBarProc, {.kind = ControlKind::kScrollBar, .isLive = true}},
    {kPopupButtonProc, {.kind = ControlKind::kPopup}},
    {kPopupButtonFixedProc,
     {.kind = ControlKind::kPopup, .usesWindowFont = true, .isFixedWidth = true}},
};

// The result points into the constant table and so stays valid; null means an unknown number, for
// which NewControl makes nothing.
const ControlTraits* TraitsOf(int16_t definition) {
  for (const Definition& known : kDefinitions)
    if (known.number == definition) return &known.traits;
  return nullptr;
}

// Frees a control with what it holds. It doesn't touch the pane, so the caller has to take the
// control out or drop the pane.
void Dispose(ControlObject* control) {
  ForgetEventsOf(control);
  // Gives back the one reference that AttachMenu obtained.
  if (control->menu) ReleaseMenu(control->menu);
  // The pointer is cleared before LDispose runs, so that nothing reached from there finds a list
  // that is half gone.
  LDispose(std::exchange(control->list, nullptr));
  LowDelete(control);
}

void DisposeAll(WindowRef window) {
  ControlPane* pane = UiControlsOf(window);
  // DisposeControl takes the control out of the pane, so the loop below always looks at the new
  // last one.
  if (!pane) return;
  while (!pane->controls.empty()) DisposeControl(pane->controls.back());
  // DisposeControl refuses the root, so it is freed directly, after the controls that depend on
  // it.
  if (pane->root) Dispose(pane->root);
  gPanes.erase(window);
}

// Goes in creation order, so later controls lie on top, as FindControl expects. A null region
// stands for the whole window.
void DrawAll(WindowRef window, RgnHandle local) {
  if (ControlPane* pane = UiControlsOf(window))
    for (ControlObject* control : std::vector(pane->controls)) {
      const Rect area = UiPaintedArea(*control);
      if (!local || RectInRgn(&area, local)) Draw1Control(control);
    }
}

void SetActive(ControlObject& control, bool active) {
  if (control.active == active) return;
  control.active = active;
  if (control.list) LActivate(active, control.list);
  // An ordinary control needs only its own redraw. The root goes on to the others, since its state
  // changes how all of them look.
  if (control.traits.kind != ControlKind::kRoot) return UiRedrawControl(control);
  for (ControlObject* other : std::vector(UiControlsOf(control.window)->controls)) {
    // Each control keeps its own flag, so one that was deactivated by itself stays so when the
    // root becomes active again.
    if (other->list) LActivate(active && other->active, other->list);
    UiRedrawControl(*other);
  }
}

// A window without a pane needs nothing here: PaneOf takes over the window's state when it makes
// the root.
void ActivateAll(WindowRef window, bool active) {
  ControlPane* pane = UiControlsOf(window);
  if (pane && pane->root) SetActive(*pane->root, active);
}

EventTargetRef FocusOf(WindowRef window) {
  const ControlPane* pane = UiControlsOf(window);
  return pane && pane->focus ? &pane->focus->target : nullptr;
}

// Paints without sending the draw event, so it can be called while that event is being handled and
// doesn't start another.
void PaintOne(ControlRef control) {
  if (const ControlObject* known = UiLiveControl(control)) UiPaintControl(*known);
}

std::string Describe(WindowRef window) {
  // Indexed by the number of the kind, so the order has to match ControlKind.
  constexpr const char* kNames[] = {"root",       "button", "check box", "radio button",
                                    "scroll bar", "popup",  "list"};
  std::ostringstream out;
  const ControlPane* pane = UiControlsOf(window);
  if (!pane) return {};
  for (const ControlObject* control : pane->controls) {
    if (!control->visible) continue;
    const Rect& r = control->bounds;
    std::string title;
    TextFromUnicode(control->title, kTextEncodingUTF8, title);
    // A line reads like: button "OK" 10 20 80 40 value 0 focused. The four numbers are left, top,
    // right and bottom.
    out << "  " << kNames[static_cast<size_t>(control->traits.kind)] << " \"" << title << "\" "
        << r.left << ' ' << r.top << ' ' << r.right << ' ' << r.bottom << " value "
        << control->value << (UiCanBeHit(*control) ? "" : " disabled")
        << (control == pane->focus ? " focused" : "") << '\n';
  }
  return out.str();
}

constexpr WindowControls kWindowControls{
    .disposeAll = DisposeAll,
    .draw = DrawAll,
    .click = UiClickControls,
    .key = UiKeyForControls,
    .activate = ActivateAll,
    .focus = FocusOf,
    .target = GetControlEventTarget,
    .drawOne = PaintOne,
    .describe = Describe,
};

// Finds the window's pane or makes it together with its root. Use UiControlsOf where a missing
// pane should stay missing.
ControlPane& PaneOf(WindowObject& window) {
  gWindowControls = &kWindowControls;
  ControlPane& pane = gPanes[&window];
  if (pane.root) return pane;
  pane.root = LowMake<ControlObject>(window, window.port->bounds, ControlTraits{});
  // The pane stays in the map without a root, so callers have to check for that; the next call
  // tries again.
  if (!pane.root) return pane;
  pane.root->visible = true;
  // Windows that can't become active look so all the time; others tell when they do.
  pane.root->active = window.hilited || !window.activationScope;
  return pane;
}

// Takes the menu whose id came in place of the minimum.
bool AttachMenu(ControlObject& control, int16_t id) {
  // A menu that is already there gets one more reference; otherwise GetMenu brings it in. Both
  // ways leave one reference for Dispose to release.
  control.menu = GetMenuHandle(id);
  if (control.menu)
    RetainMenu(control.menu);
  else
    control.menu = GetMenu(id);
  if (!control.menu) return false;
  // From here on the numbers are item numbers. With id 130 and five items the limits become 1 and
  // 5; an empty menu gets 1 and 1.
  control.minimum = 1;
  control.maximum = std::max<int32_t>(1, CountMenuItems(control.menu));
  return true;
}

// Erases the control and has the window draw again what lay beneath. It works from the current
// bounds and role, so it has to run before either changes.
void HideArea(ControlObject& control) {
  const InPortOf port(*control.window);
  UiEraseControl(control);
  const Rect area = UiPaintedArea(control);
  InvalWindowRect(control.window, &area);
}

void Place(ControlObject& control, const Rect& bounds) {
  if (control.bounds == bounds) return;
  // The old area has to be cleared while the control still has its old bounds.
  if (control.visible) HideArea(control);
  control.bounds = bounds;
  // The list keeps a position of its own, which has to follow the control's.
  if (control.list) UiPlaceListBox(control.list, bounds);
  UiRedrawControl(control);
}

// Nothing for stale references.
template <class T>
T Read(ControlRef control, T ControlObject::*field) {
  const ControlObject* known = UiLiveControl(control);
  // Hands out a copy; a stale reference gives 0, false, null or an empty value, depending on the
  // field.
  return known ? known->*field : T{};
}

// Brings the value back between its limits after `change`, and shows what is different.
template <class Change>
void ChangeNumbers(ControlRef control, Change change) {
  ControlObject* known = UiLiveControl(control);
  if (!known) return;
  const auto numbers = [known] {
    return std::array{known->value, known->minimum, known->maximum, known->viewSize};
  };
  const auto before = numbers();
  change(*known);
  // The upper limit is raised to the minimum if it lies below, because std::clamp needs limits in
  // order: 10 and 5 hold the value at 10. A value cut down by a smaller maximum doesn't come back
  // when the maximum grows again.
  known->value = std::clamp(known->value, known->minimum, std::max(known->minimum, known->maximum));
  // Compared after the clamp, so asking for 120 when the value already stands at its maximum of
  // 100 draws nothing.
  if (numbers() != before) UiRedrawControl(*known);
}

OSErr SetActive(ControlRef control, bool active) {
  ControlObject* known = UiLiveControl(control);
  if (!known) return kUiParamErr;
  SetActive(*known, active);
  return 0;
}

// Enabled is a flag apart from active; neither function changes the other's.
OSStatus SetEnabled(ControlRef control, bool enabled) {
  ControlObject* known = UiLiveControl(control);
  if (!known) return kUiParamErr;
  if (std::exchange(known->enabled, enabled) != enabled) UiRedrawControl(*known);
  return 0;
}

// Serves the default, cancel and focus roles alike; `which` picks the pane's member. A null button
// clears the role, but the window still needs a pane.
OSStatus SetSpecialButton(WindowRef window, ControlRef button, ControlObject* ControlPane::*which) {
  ControlPane* pane = UiControlsOf(window);
  if (!pane || (button && !UiLiveControl(button))) return kUiParamErr;
  ControlObject* before = pane->*which;
  if (before == button) return 0;
  // This comes before the role changes, because the painted area may shrink with it and leave the
  // old ring on screen.
  if (before && before->visible) HideArea(*before);  // with the ring that it had
  pane->*which = button;
  // The old control is drawn again without its role and the new one with it; either can be null.
  for (ControlObject* changed : {before, button})
    if (changed) UiRedrawControl(*changed);
  return 0;
}

}  // namespace

ControlPane* UiControlsOf(WindowRef window) {
  const auto found = gPanes.find(window);
  return found == gPanes.end() ? nullptr : &found->second;
}

// Being allocated isn't enough: a control counts only once a pane holds it. New controls must
// therefore join their pane before other functions will accept them, and one taken out is stale
// even before its memory is freed.
ControlObject* UiLiveControl(ControlRef control) {
  if (!LowIsLive(control)) return nullptr;
  for (const auto& [window, pane] : gPanes)
    if (pane.root == control || std::ranges::count(pane.controls, control)) return control;
  return nullptr;
}

// Draws at once instead of waiting for an update, and does nothing while the control or its window
// is hidden.
void UiRedrawControl(ControlObject& control) {
  if (!control.visible || !control.window->visible) return;
  const InPortOf port(*control.window);
  Draw1Control(&control);
}

ControlRef NewControl(WindowRef window, const Rect* bounds, ConstStr255Param title, Boolean visible,
                      int16_t value, int16_t minimum, int16_t maximum, int16_t definition,
                      intptr_t refCon) {
  const ControlTraits* traits = TraitsOf(definition);
  if (!UiIsWindow(window) || !traits) return nullptr;
  ControlPane& pane = PaneOf(*window);
  if (!pane.root) return nullptr;
  auto* control = LowMake<ControlObject>(*window, *bounds, *traits);
  if (!control) return nullptr;
  control->title = UnicodeOf(title);
  control->minimum = minimum;
  control->maximum = maximum;
  control->refCon = refCon;
  // For pop-ups the minimum is the menu's id, and AttachMenu replaces both limits. The value is
  // therefore set only afterwards: 9 in a menu of four items becomes 4.
  if (traits->kind == ControlKind::kPopup && !AttachMenu(*control, minimum)) {
    // The control isn't in the pane yet and holds no menu, so freeing its memory is enough.
    LowDelete(control);
    return nullptr;
  }
  control->value =
      std::clamp<int32_t>(value, control->minimum, std::max(control->minimum, control->maximum));
  // SetControlVisibility looks the control up, so it would fail if the control weren't in the pane
  // by now.
  pane.controls.push_back(control);
  SetControlVisibility(control, visible, true);
  return control;
}

ControlRef NewListBox(WindowRef window, const Rect* bounds, Point cellSize, ListDrawerUPP drawer,
                      Boolean visible) {
  if (!UiIsWindow(window)) return nullptr;
  ControlPane& pane = PaneOf(*window);
  if (!pane.root) return nullptr;
  auto* control = LowMake<ControlObject>(*window, *bounds, ControlTraits{ControlKind::kListBox});
  if (!control) return nullptr;
  control->list = UiNewListForBox(window, *bounds, cellSize, drawer);
  // The list is made before the control joins the pane, so a failure leaves no trace there.
  if (!control->list) {
    LowDelete(control);
    return nullptr;
  }
  pane.controls.push_back(control);
  SetControlVisibility(control, visible, true);
  return control;
}

ListRef GetListBoxList(ControlRef control) { return Read(control, &ControlObject::list); }

void DisposeControl(ControlRef control) {
  ControlObject* known = UiLiveControl(control);
  // The root lives as long as its pane, since IsControlActive and others read it without a check.
  if (!known || known->traits.kind == ControlKind::kRoot) return;
  // Hiding needs a control that can still be looked up, so it comes before the removal.
  SetControlVisibility(known, false, true);
  ControlPane& pane = *UiControlsOf(known->window);
  std::erase(pane.controls, known);
  // Otherwise the next key or focus query would follow a pointer to freed memory.
  for (ControlObject** role : {&pane.defaultButton, &pane.cancelButton, &pane.focus})
    if (*role == known) *role = nullptr;
  Dispose(known);
}

Boolean IsValidControlHandle(ControlRef control) { return UiLiveControl(control) != nullptr; }

OSErr GetRootControl(WindowRef window, ControlRef* out) {
  const ControlPane* pane = UiControlsOf(window);
  *out = pane ? pane->root : nullptr;
  return *out ? OSErr{0} : OSErr{kUiParamErr};
}

WindowRef GetControlOwner(ControlRef control) { return Read(control, &ControlObject::window); }

void ShowControl(ControlRef control) { SetControlVisibility(control, true, true); }
void HideControl(ControlRef control) { SetControlVisibility(control, false, true); }

OSErr SetControlVisibility(ControlRef control, Boolean visible, Boolean draw) {
  ControlObject* known = UiLiveControl(control);
  if (!known) return kUiParamErr;
  if (known->visible == static_cast<bool>(visible)) return 0;
  // Set before any drawing, because UiRedrawControl skips controls that are marked hidden.
  known->visible = visible;
  if (known->list) UiShowListBox(known->list, visible);
  // Without drawing, the flag and the list have still changed; only the screen is left to the
  // caller or to a later update.
  if (!draw || !known->window->visible) return 0;
  if (visible)
    UiRedrawControl(*known);
  else
    HideArea(*known);
  return 0;
}

Boolean IsControlVisible(ControlRef control) { return Read(control, &ControlObject::visible); }

void MoveControl(ControlRef control, int16_t h, int16_t v) {
  ControlObject* known = UiLiveControl(control);
  if (!known) return;
  Rect bounds = known->bounds;
  // Shifts by the difference and so keeps the size: from 10, 20 to 50, 30 all edges move by 40 and
  // 10.
  OffsetRect(&bounds, h - bounds.left, v - bounds.top);
  Place(*known, bounds);
}

void SetControlBounds(ControlRef control, const Rect* bounds) {
  if (ControlObject* known = UiLiveControl(control)) Place(*known, *bounds);
}

Rect* GetControlBounds(ControlRef control, Rect* out) {
  *out = Read(control, &ControlObject::bounds);
  return out;
}

int16_t GetControlValue(ControlRef control) {
  // Values beyond 16 bits stop at the nearest limit and don't wrap: 70000 reads as 32767.
  return static_cast<int16_t>(std::clamp(GetControl32BitValue(control), -32768, 32767));
}
void SetControlValue(ControlRef control, int16_t value) { SetControl32BitValue(control, value); }

int32_t GetControl32BitValue(ControlRef control) { return Read(control, &ControlObject::value); }
void SetControl32BitValue(ControlRef control, int32_t value) {
  ChangeNumbers(control, [value](ControlObject& c) { c.value = value; });
}

void SetControl32BitMinimum(ControlRef control, int32_t minimum) {
  ChangeNumbers(control, [minimum](ControlObject& c) { c.minimum = minimum; });
}

int32_t GetControl32BitMaximum(ControlRef control) {
  return Read(control, &ControlObject::maximum);
}
void SetControl32BitMaximum(ControlRef control, int32_t maximum) {
  ChangeNumbers(control, [maximum](ControlObject& c) { c.maximum = maximum; });
}

int32_t GetControlViewSize(ControlRef control) { return Read(control, &ControlObject::viewSize); }
void SetControlViewSize(ControlRef control, int32_t size) {
  ChangeNumbers(control, [size](ControlObject& c) { c.viewSize = std::max(0, size); });
}

int16_t GetControlHilite(ControlRef control) {
  const ControlObject* known = UiLiveControl(control);
  if (!known) return 0;
  // An inactive control reports kInactivePart whatever was pressed. The root's state isn't
  // considered here; IsControlActive does that.
  return known->active ? known->pressed : int16_t{kInactivePart};
}

// One number carries two states. kInactivePart deactivates the control and clears the press; any
// other part, 0 included, makes it active again.
void HiliteControl(ControlRef control, int16_t part) {
  ControlObject* known = UiLiveControl(control);
  if (!known) return;
  const int16_t pressed = part == kInactivePart ? int16_t{kNoPart} : part;
  const bool changed = std::exchange(known->pressed, pressed) != pressed;
  const bool active = part != kInactivePart;
  // SetActive redraws too, so a change of both states is drawn once, with the new press already
  // stored.
  if (known->active != active)
    SetActive(*known, active);
  else if (changed)
    UiRedrawControl(*known);
}

OSStatus EnableControl(ControlRef control) { return SetEnabled(control, true); }
OSStatus DisableControl(ControlRef control) { return SetEnabled(control, false); }
Boolean IsControlEnabled(ControlRef control) { return Read(control, &ControlObject::enabled); }

OSErr ActivateControl(ControlRef control) { return SetActive(control, true); }
OSErr DeactivateControl(ControlRef control) { return SetActive(control, false); }
Boolean IsControlActive(ControlRef control) {
  const ControlObject* known = UiLiveControl(control);
  return known && known->active && UiControlsOf(known->window)->root->active;
}

void GetControlTitle(ControlRef control, StringPtr title) {
  CopyToPString(Read(control, &ControlObject::title), title);
}

OSErr SetControlFontStyle(ControlRef control, const ControlFontStyleRec* style) {
  ControlObject* known = UiLiveControl(control);
  if (!known) return kUiParamErr;
  // Only stored; a caller who wants the new style on screen now has to draw the control.
  known->font = *style;
  return 0;
}

intptr_t GetControlReference(ControlRef control) { return Read(control, &ControlObject::refCon); }

void SetControlAction(ControlRef control, ControlActionUPP action) {
  if (ControlObject* known = UiLiveControl(control)) known->action = action;
}

void SetControlCommandID(ControlRef control, uint32_t commandID) {
  if (ControlObject* known = UiLiveControl(control)) known->commandID = commandID;
}

// Unlike UiRedrawControl it neither sets a port nor asks whether the window is visible; that is up
// to the caller.
void Draw1Control(ControlRef control) {
  ControlObject* known = UiLiveControl(control);
  if (!known || !known->visible) return;
  SendObjectEvent(&known->target, kControlEvents, kControlDraw, "ctrl"_4, known);
}

void DrawControls(WindowRef window) { DrawAll(window, nullptr); }
void UpdateControls(WindowRef window, RgnHandle local) { DrawAll(window, local); }

EventTargetRef GetControlEventTarget(ControlRef control) {
  ControlObject* known = UiLiveControl(control);
  // The target is part of the control and is gone with it.
  return known ? &known->target : nullptr;
}

OSStatus SetControlProperty(ControlRef control, uint32_t creator, uint32_t tag, int32_t size,
                            const void* data) {
  ControlObject* known = UiLiveControl(control);
  return known ? known->properties.Set(creator, tag, size, data) : int32_t{kUiParamErr};
}

OSStatus GetControlProperty(ControlRef control, uint32_t creator, uint32_t tag, int32_t size,
                            int32_t* actualSize, void* data) {
  ControlObject* known = UiLiveControl(control);
  return known ? known->properties.Get(creator, tag, size, actualSize, data) : int32_t{kUiParamErr};
}

OSStatus SetWindowDefaultButton(WindowRef window, ControlRef button) {
  return SetSpecialButton(window, button, &ControlPane::defaultButton);
}
OSStatus SetWindowCancelButton(WindowRef window, ControlRef button) {
  return SetSpecialButton(window, button, &ControlPane::cancelButton);
}

// The part only decides between giving and taking: any part but 0 focuses the control, and 0
// clears the window's focus whichever control is passed.
OSErr SetKeyboardFocus(WindowRef window, ControlRef control, int16_t part) {
  return static_cast<OSErr>(
      SetSpecialButton(window, part ? control : nullptr, &ControlPane::focus));
}

}  // namespace zv
