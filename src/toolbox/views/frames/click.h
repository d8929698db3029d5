// Presses and releases of the mouse button, and turns of its wheel, as frames get them.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/ui/ui_types.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {

// Of an event that the window layer makes: the message is the number of lines, shift stands for the
// horizontal wheel.
constexpr uint16_t kWheelEvent = 39;

// The point is where the mouse was: in the coordinates of the event's window, or global ones when
// there is none. Whoever passes a click on moves it into the coordinates of the receiver.
class VClic : public VPoint {
 public:
  VClic();  // the mouse and the keys as they are now, in global coordinates
  // Without a window the one under the mouse counts.
  explicit VClic(const EventRecord& event, WindowRef window = nullptr, bool isDouble = false);
  void SetFromEvent(const EventRecord& event, WindowRef window);

  void GetEventRecord(EventRecord& event) const;         // left alone when the click has none
  const VPoint& GetTakenAt() const { return fTakenAt; }  // the point before anybody moved it
  uint32_t GetTicks() const { return fTicks; }

  // How many presses follow each other at one place. 0 until counted, and of a release.
  void CountClicks();
  int16_t GetClickCount() const { return fClickCount; }
  bool IsDoubleClick() const { return fClickCount > 1; }
  bool IsTripleClick() const { return fClickCount > 2; }

  bool IsReleased() const { return fReleased; }
  bool IsSecondary() const { return fSecondary; }  // with the control key, or the other button
  bool HasCommandKey() const { return fCommandKey; }
  bool HasOptionKey() const { return fOptionKey; }
  bool HasShiftKey() const { return fShiftKey; }
  int16_t GetWheelDelta() const { return fWheelDelta; }  // lines

  virtual void SetTicks(uint32_t ticks) { fTicks = ticks; }
  virtual void SetReleased(bool released) { fReleased = released; }
  virtual void SetPressed(bool pressed) { fReleased = !pressed; }
  virtual void SetPrimary(bool primary) { fSecondary = !primary; }
  virtual void SetSecondary(bool secondary) { fSecondary = secondary; }
  virtual void SetCommandKey(bool down) { fCommandKey = down; }
  virtual void SetOptionKey(bool down) { fOptionKey = down; }
  virtual void SetShiftKey(bool down) { fShiftKey = down; }

 private:
  std::optional<EventRecord> fEvent;
  uint32_t fTicks = 0;
  VPoint fTakenAt;
  int16_t fClickCount = 0;
  bool fReleased = false, fSecondary = false;
  bool fCommandKey = false, fOptionKey = false, fShiftKey = false;
  int16_t fWheelDelta = 0;
};

}  // namespace zv
