// What an entry does while nothing happens: its timer, and the mouse that moves over its objects.
#pragma once

#include "forms/model/runtime/form_object.h"

namespace zv {

class saisierec;

class EntryIdle {
 public:
  explicit EntryIdle(saisierec& entry) : fEntry(entry) {}

  // Each step may run methods, and those may close the entry or open a child.
  void Run();
  int32_t SleepTicks() const;  // until it wants the next kFormIdle, for ProcGetNextEvent

  // Between two kEventTimer; below 0: whenever it is idle; 0: none.
  void SetTimer(int32_t ticks, uint32_t since);
  int32_t GetTimer() const { return fTimerTicks; }
  void RunTimerNow();
  void ForgetMouse() { fUnderMouse = {}; }

 private:
  bool IsLive() const;
  bool HasMovingObjects() const;
  void RunTimer();
  void SetObjectUnderMouse(VFormObject* object, Point mouse);
  bool NoteMove(Point mouse);
  void FollowMouse();

  saisierec& fEntry;
  int32_t fTimerTicks = 0;
  uint32_t fLastTimerTick = 0;
  ObjectGuard fUnderMouse;
  Point fLastMouse{};
  uint16_t fLastModifiers = 0;
  uint32_t fLastMoveTick = 0;
};

}  // namespace zv
