// What the window of an entry hands on: it opens and closes, the user types and clicks.
#include "forms/runtime/entry/saisierec.h"
#include "platform/clock.h"
#include "platform/draw_port.h"
#include "platform/ui_events.h"
#include "platform/ui_windows.h"
#include "toolbox/core/display_settings.h"
#include "toolbox/core/keys.h"

namespace zv {
namespace {

// Without an object that has the focus.
bool MovesFocus(uint8_t key) {
  return key == kTabCharacter || key == kReturnCharacter || key == kEnterCharacter;
}

bool MatchesKeySetting(const EventRecord& event, DisplaySetting setting) {
  const auto key = static_cast<uint16_t>(gDisplaySettings[setting]);
  return KeyEventMatchesShortcut(
      event, {.character = static_cast<uint8_t>(key),
              .keyCode = static_cast<uint8_t>(key >> 8),
              .modifiers = static_cast<uint16_t>(gDisplaySettings[setting + 1])});
}

}  // namespace

void saisierec::Open() {
  const WholePortClip clip(*this);
  outcome = {};
  AddScroller(
      MakeCounted<VFormScroller>(*this, options.hasScrollBars, options.hasScrollBars, true));
  FollowWindowSize();
  PrepareObjectsForRecord();
  AttachObjects();
  if (options.runsEvents) DispatchFormEvent(kEventLoad);
  BeginEntry();
}

void saisierec::Close() {
  const WholePortClip clip(*this);
  if (options.runsEvents) DispatchFormEvent(kEventUnload);
  ClearPendingValue();
  ValidateFocus(false);
  AddScroller({});
  DetachObjects();
  fTimer = {};
}

void saisierec::StartNextRecord() {
  const WholePortClip clip(*this);
  outcome = {};
  ClearPendingValue();
  ScrollToH(0, true, ScrollDrawing::kLater);
  ScrollToV(0, true, ScrollDrawing::kLater);
  PrepareObjectsForRecord();
  if (options.runsEvents) DispatchFormEvent(kEventLoad);
  BeginEntry();
}

void saisierec::BeginEntry() {
  // Objects follow the data before one of them is edited: later that would undo what was typed.
  RefreshObjects();
  if (fRequestedPage == 0) ActivateFirstObject();
  UpdateButtons();
  DrawFormFrameNow(*this);
}

void saisierec::FitWindow() {
  if (!GetWindow() || !FollowWindowSize()) return;
  FormFrameInvalRect(*this, GetVisibleRect(false));
  ExecuteEvent(kEventResize, nullptr, nullptr);
}

// Objects stay where they are; what no longer fits is reached by scrolling. False: it has its size.
bool saisierec::FollowWindowSize() {
  Rect port;
  GetWindowPortBounds(GetEntryWindow(), &port);
  const Rect before = GetVisibleRect(false);
  const auto width = static_cast<int16_t>(port.right - port.left);
  const auto height = static_cast<int16_t>(port.bottom - port.top);
  if (width == before.right - before.left && height == before.bottom - before.top) return false;
  BeforeLeave();
  SetVisibleWidth(width);
  SetVisibleHeight(height);
  UpdateScrollBars(true);
  return true;
}

void saisierec::AttachObjects() {
  for (FormObjectRecord& record : CurrentChain())
    if (VFormObject* object = ObjectOf(&record)) object->Attach(0);
}

void saisierec::DetachObjects() {
  for (FormObjectRecord& record : CurrentChain())
    if (VFormObject* object = ObjectOf(&record)) object->Detach(0);
}

void saisierec::HandleEvent(const EventRecord& event) {
  if (!GetWindow() || CurrentChain().IsEmpty()) return;
  {
    const WholePortClip clip(*this);
    switch (event.what) {
      case kNullEvent: Idle(); break;
      case kMouseDown: HandleMouseDown(event); break;
      case kKeyDown:
      case kAutoKey: HandleKey(event); break;
      case kUpdateEvent: DrawInRect(nullptr); return;  // the sender limits it to what is invalid
      case kActivateEvent: SetActive(event.modifiers & 1); break;
      case kWheelEvent: HandleWheel(event); break;
      default: break;
    }
  }
  FinishEvent();
}

void saisierec::HandleMouseDown(const EventRecord& event) {
  fFocusChanged = true;
  const Counted<VFormScroller> scroller = GetScroller();
  if (scroller && scroller->HitTest(event.where)) return scroller->Track(event);
  Point local = event.where;
  GlobalToLocal(&local);
  VFormObject* object = FindObjectAt(local, true);
  if (!object) return;
  VClic click(event, GetEntryWindow());
  click.CountClicks();
  object->MouseDown(click);
}

void saisierec::HandleWheel(const EventRecord& event) {
  Point local = event.where;
  GlobalToLocal(&local);
  if (VFormObject* object = FindObjectAt(local, true)) {
    object->HandleMouseWheel(event);
  } else if (const Counted<VFormScroller> scroller = GetScroller()) {
    scroller->ScrollByWheel(event);
  }
}

// Keys of commands have been taken out: the menus see them first.
void saisierec::HandleKey(const EventRecord& event) {
  fFocusChanged = true;
  if (HandleShortcutKey(event)) return;
  if (!fDialog && MatchesKeySetting(event, kAcceptKey)) return EndByKey(true);
  if (MatchesKeySetting(event, kCancelKey)) return EndByKey(false);
  if (!options.mayModify) return;
  const auto key = static_cast<uint8_t>(event.message);
  VFormObject* focus = GetCurrentObject();
  if (focus ? focus->GetKeySet().test(key) : MovesFocus(key)) {
    MoveFocus(event.modifiers & kShiftModifier);
  } else if (focus) {
    focus->HandleKeyDown(event);
  }
}

// The form is told, and may refuse.
void saisierec::EndByKey(bool accept) {
  if (accept && !ValidateFocus(true)) return;
  EndEntry(accept);
  if (!options.runsEvents) return;
  if (VDBTableContext* records = fDialog ? nullptr : GetTableContext())
    ResetModifiedFlags(GetTable(), records->GetRecordBuffer());
  outcome.isRejected = false;
  ExecuteEvent(kEventClick, nullptr, nullptr);
  if (outcome.isRejected || (accept && IsMandatoryValueMissing())) outcome.isDone = false;
}

void saisierec::SetActive(bool active) {
  for (FormObjectRecord& record : CurrentChain())
    if (VFormObject* object = ObjectOf(&record)) object->HandleActivate(active, true);
  ExecuteEvent(active ? kEventActivate : kEventDeactivate, nullptr, nullptr);
}

void saisierec::SetTimer(int32_t ticks, uint32_t since) { fTimer = {ticks, since}; }

int32_t saisierec::GetSleepTicks() const {
  constexpr int32_t kLongestSleep = 5;
  if (fTimer.ticks < 0) return 0;
  return fTimer.ticks == 0 ? kLongestSleep : std::min(fTimer.ticks, kLongestSleep);
}

void saisierec::Idle() {
  const uint32_t now = TickCount();
  const bool isDue = fTimer.ticks < 0 ||
                     (fTimer.ticks > 0 && now - fTimer.last > static_cast<uint32_t>(fTimer.ticks));
  if (isDue) {
    fTimer.last = now;
    ExecuteEvent(kEventTimer, nullptr, nullptr);
  }
  FollowMouse();
  for (FormObjectRecord& record : CurrentChain())
    if (VFormObject* object = ObjectOf(&record)) object->IdleIfShown();
}

void saisierec::FollowMouse() {
  Point mouse;
  GetMouse(&mouse);
  VFormObject* under = IsFormWindowActive(*this) ? FindObjectAt(mouse, false) : nullptr;
  if (under != fHover.get()) {
    const ObjectGuard entered(under);
    if (fHover) fHover->HandleMouseLeave(mouse);
    fHover = entered;
    if (fHover) fHover->HandleMouseEnter(mouse);
  } else if (fHover && (mouse.h != fMouse.h || mouse.v != fMouse.v)) {
    fHover->HandleMouseMove(mouse);
  }
  fMouse = mouse;
}

}  // namespace zv
