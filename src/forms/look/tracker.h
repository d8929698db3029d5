// Follows the mouse over an object while its button is down. It changes the context alone: whoever
// asked for it reads the results there.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/base/types.h"

namespace zv {

class VIObj;
class VI_Handler;

class VI_Tracker {
 public:
  VI_Tracker(VI_Handler& painter, VIObj& object) : fPainter(painter), fObject(object) {}
  virtual ~VI_Tracker() = default;
  VI_Tracker(const VI_Tracker&) = delete;
  VI_Tracker& operator=(const VI_Tracker&) = delete;

  virtual void Begin(Point) {}
  virtual void Enter(Point) {}  // into the object's bounds
  virtual void Track(Point) {}  // inside them
  virtual void Leave(Point) {}
  virtual void End(Point) {}

  bool IsDone() const { return fDone; }  // before the button is up

  // The press lasts, at the same place, as long as a double click may take: the tracking is done.
  void WatchHold(Point press);
  bool CheckHold(Point where);
  bool IsHeld() const { return fHeld; }

 protected:
  bool IsInside(Point where) const;
  bool IsNearPress(Point where) const;
  bool HasPressLasted() const;  // longer than a double click may take
  void Redraw();

  VI_Handler& fPainter;
  VIObj& fObject;
  bool fDone = false;

 private:
  Point fPress{};
  uint32_t fPressTicks = 0;
  bool fHoldEnabled = false, fHeld = false;
};

// Null: objects of this style don't follow the mouse.
std::unique_ptr<VI_Tracker> CreateTracker(VI_Handler& painter, VIObj& object);

}  // namespace zv
