// While nothing happens: the timer, the mouse that moves, carets that blink.
#include <algorithm>

#include "forms/runtime/entry/entry_calls.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_focus.h"
#include "forms/runtime/entry/entry_input.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/entry_window.h"
#include "lang/interp/scheduler/front_windows.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/window_help.h"

namespace zv {
namespace {

// Entries below the top window of their process wait for it to close.
bool IsLive(saisierec& entry) {
  const TaskUser* user = CurrentTaskUser();
  return entry.GetDialogContext() || !user || user->windows.empty() ||
         user->windows.back().window == entry.GetEntryWindow();
}

void RunTimer(saisierec& entry) {
  const uint32_t now = TickCount();
  const int32_t ticks = entry.timerTicks;
  if (ticks == 0 || (ticks > 0 && now - entry.lastTimerTick <= static_cast<uint32_t>(ticks)))
    return;
  entry.lastTimerTick = now;
  RecordEntryExecuteEvent(entry, kEventTimer);
}

bool IsMouseInFrontWindow(WindowRef window) {
  if (gSettings.inBackground) return false;
  if (!IsFloatingKindWindow(window) && window != GetFrontUserWindow()) return false;
  Point mouse;
  GetGlobalMouse(&mouse);
  WindowRef under = nullptr;
  return FindWindow(mouse, &under) == kInContent && under == window;
}

VFormObject* ObjectUnder(saisierec& entry, Point mouse) {
  if (EntryList* list = ListOfForm(entry)) return list->HitTest(mouse, false).object;
  VFormObject* object = entry.FindObjectAt(mouse, false);
  EntryList* subform = ListOfSubform(object);
  VFormObject* inside = subform ? subform->HitTest(mouse, false).object : nullptr;
  return inside ? inside : object;
}

void SetHoverObject(saisierec& entry, VFormObject* object, Point mouse) {
  if (object == entry.hoverObject.get()) return;
  const ObjectGuard left = std::exchange(entry.hoverObject, ObjectGuard(object));
  if (left) left->HandleMouseLeave(mouse);
  if (entry.hoverObject) entry.hoverObject->HandleMouseEnter(mouse);
}

bool NoteMove(saisierec& entry, Point mouse) {
  const auto modifiers = static_cast<uint16_t>(GetCurrentKeyModifiers());
  if (mouse.h == entry.lastMouse.h && mouse.v == entry.lastMouse.v &&
      modifiers == entry.lastModifiers)
    return false;
  entry.lastMouse = mouse;
  entry.lastModifiers = modifiers;
  entry.lastMoveTick = TickCount();
  return true;
}

void FollowMouse(saisierec& entry) {
  constexpr uint32_t kRestTicks = 45;  // before a help tip shows
  Point mouse;
  GetMouse(&mouse);
  const bool isInside = IsMouseInFrontWindow(entry.GetEntryWindow());
  const bool wasOverObject = static_cast<bool>(entry.hoverObject);
  SetHoverObject(entry, isInside ? ObjectUnder(entry, mouse) : nullptr, mouse);
  VFormObject* hover = entry.hoverObject.get();
  if (wasOverObject && !hover) UpdateCursor(nullptr, entry.GetEntryWindow());
  if (!isInside) return;

  if (!NoteMove(entry, mouse)) {
    if (hover && TickCount() - entry.lastMoveTick >= kRestTicks) hover->ShowHelpTip(mouse);
  } else if (hover) {
    hover->HandleMouseMove(mouse);
  } else {
    RecordEntryExecuteEvent(entry, kEventMouseMove);
  }
}

}  // namespace

// Each step may run methods, and those may close the entry or open a child.
void RecordEntryIdle(saisierec& entry) {
  const auto isShown = [&] { return entry.isOpen && !entry.detached; };
  if (IsLive(entry)) RunTimer(entry);
  if (isShown() && IsLive(entry)) AnswerFormCalls(entry);
  if (isShown()) RecordEntryFitWindow(entry);
  if (EntryList* list = ListOfForm(entry); list && isShown()) list->CheckPendingClick();
  if (isShown() && IsLive(entry)) FollowMouse(entry);
  for (FormObjectRecord& record : entry.CurrentChain()) {
    if (VFormObject* object = ObjectOf(&record); object && isShown()) object->IdleIfShown();
  }
}

int32_t RecordEntryIdleSleepTicks(const saisierec& entry) {
  constexpr int32_t kLongestSleep = 5;
  if (entry.childEntry) return RecordEntryIdleSleepTicks(*entry.childEntry);
  if (entry.timerTicks < 0) return 0;
  return entry.timerTicks == 0 ? kLongestSleep : std::min(entry.timerTicks, kLongestSleep);
}

}  // namespace zv
