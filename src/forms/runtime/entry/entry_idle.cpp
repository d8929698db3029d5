/*
 * Does the work of an entry between events: Run fires the timer, answers calls, fits the window,
 * checks a pending click, follows the mouse and then idles the objects. The timer and the mouse
 * each compare the current tick count with one they stored, so nothing here blocks. SleepTicks
 * tells the event loop how long it may wait before Run is due again, and hands that question to an
 * open child.
 */
#include "forms/runtime/entry/entry_idle.h"

#include <algorithm>

#include "forms/model/runtime/picture_button.h"
#include "forms/model/runtime/plugin_object.h"
#include "forms/runtime/entry/entry_calls.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/idle_pause.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/scheduler/front_windows.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/settings.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

// FindWindow needs global coordinates. A floating window need not be the front one, but its
// content must still be what lies under the mouse.
bool IsMouseInFrontWindow(WindowRef window) {
  if (gSettings.inBackground) return false;
  if (!IsFloatingKindWindow(window) && window != GetFrontUserWindow()) return false;
  Point mouse;
  GetGlobalMouse(&mouse);
  WindowRef under = nullptr;
  return FindWindow(mouse, &under) == kInContent && under == window;
}

// Areas of plug-ins and moving pictures go by the clock.
bool IsMoving(VFormContext& form) {
  for (FormObjectRecord& record : form.CurrentChain()) {
    VFormObject* object = ObjectOf(&record);
    EntryList* subform = ListOfSubform(object);
    if (dynamic_cast<VFormObject_Plugin*>(object) ||
        dynamic_cast<VFormObject_PictureButton*>(object) ||
        (subform && IsMoving(subform->Context())))
      return true;
  }
  return false;
}

// Looks one level into a subform; where none of its objects is hit, the subform object itself is
// the answer.
VFormObject* ObjectUnder(saisierec& entry, Point mouse) {
  if (EntryList* list = ListOfForm(entry)) return list->HitTest(mouse, false).object;
  VFormObject* object = entry.FindObjectAt(mouse, false);
  EntryList* subform = ListOfSubform(object);
  VFormObject* inside = subform ? subform->HitTest(mouse, false).object : nullptr;
  return inside ? inside : object;
}

}  // namespace

// Entries below the top window of their process wait for it to close.
bool EntryIdle::IsLive() const {
  const TaskUser* user = CurrentTaskUser();
  return fEntry.GetDialogContext() || !user || user->windows.empty() ||
         user->windows.back().window == fEntry.GetEntryWindow();
}

void EntryIdle::RunTimer() {
  const uint32_t now = TickCount();
  const int32_t ticks = fTimerTicks;
  // Unsigned subtraction stays right when the tick count wraps. With 60 ticks since 1000, tick
  // 1060 is still too early and 1061 fires; a negative interval fires on every pass.
  if (ticks == 0 || (ticks > 0 && now - fLastTimerTick <= static_cast<uint32_t>(ticks))) return;
  RunTimerNow();
}

void EntryIdle::RunTimerNow() {
  // Stamped before the event, so that a SetTimer called by the method isn't overwritten
  // afterwards.
  fLastTimerTick = TickCount();
  RecordEntryExecuteEvent(fEntry, kEventTimer);
}

void EntryIdle::SetObjectUnderMouse(VFormObject* object, Point mouse) {
  if (object == fUnderMouse.get()) return;
  // The new object is stored before the handlers run, so a nested call for the same object returns
  // at once.
  const ObjectGuard left = std::exchange(fUnderMouse, ObjectGuard(object));
  if (left) left->HandleMouseLeave(mouse);
  if (fUnderMouse) fUnderMouse->HandleMouseEnter(mouse);
}

// A changed modifier key counts as a move too, and starts the rest before a help tip anew.
bool EntryIdle::NoteMove(Point mouse) {
  const auto modifiers = static_cast<uint16_t>(GetCurrentKeyModifiers());
  if (mouse.h == fLastMouse.h && mouse.v == fLastMouse.v && modifiers == fLastModifiers)
    return false;
  fLastMouse = mouse;
  fLastModifiers = modifiers;
  fLastMoveTick = TickCount();
  return true;
}

void EntryIdle::FollowMouse() {
  constexpr uint32_t kRestTicks = 45;  // before a help tip shows
  Point mouse;
  GetMouse(&mouse);
  const bool isInside = IsMouseInFrontWindow(fEntry.GetEntryWindow());
  const bool wasOverObject = static_cast<bool>(fUnderMouse);
  // Outside the window the object becomes null, so the one left behind still gets its leave call.
  SetObjectUnderMouse(isInside ? ObjectUnder(fEntry, mouse) : nullptr, mouse);
  VFormObject* hover = fUnderMouse.get();
  if (wasOverObject && !hover) UpdateCursor(nullptr, fEntry.GetEntryWindow());
  if (!isInside) return;

  if (!NoteMove(mouse)) {
    if (hover && TickCount() - fLastMoveTick >= kRestTicks) hover->ShowHelpTip(mouse);
  } else if (hover) {
    hover->HandleMouseMove(mouse);
  } else {
    RecordEntryExecuteEvent(fEntry, kEventMouseMove);
  }
}

// Each step may run methods, and those may close the entry or open a child.
void EntryIdle::Run() {
  // Asked anew before each step, because the step before may have hidden the window.
  const auto isShown = [&] { return fEntry.window.IsShown(); };
  if (IsLive()) RunTimer();
  if (isShown() && IsLive()) AnswerFormCalls(fEntry);
  if (isShown()) fEntry.window.FitWindow();
  if (EntryList* list = ListOfForm(fEntry); list && isShown()) list->CheckPendingClick();
  if (isShown() && IsLive()) FollowMouse();
  for (FormObjectRecord& record : fEntry.CurrentChain()) {
    if (VFormObject* object = ObjectOf(&record); object && isShown()) object->IdleIfShown();
  }
}

void EntryIdle::SetTimer(int32_t ticks, uint32_t since) {
  fTimerTicks = ticks;
  fLastTimerTick = since;
}

// Nothing moves in the program's own dialogs.
bool EntryIdle::HasMovingObjects() const { return !fEntry.GetDialogContext() && IsMoving(fEntry); }

int32_t EntryIdle::SleepTicks() const {
  if (fEntry.child) return fEntry.child->idle.SleepTicks();
  if (fTimerTicks < 0) return 0;
  // A longer timer still wakes at the shorter pause, which also serves moving objects; RunTimer
  // decides whether it is due.
  if (fTimerTicks > 0) return std::min(fTimerTicks, kPauseWhileMoving);
  return HasMovingObjects() ? kPauseWhileMoving : SleepTicksWithoutForm();
}

}  // namespace zv
