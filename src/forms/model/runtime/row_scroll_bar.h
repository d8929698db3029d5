// The vertical scroll bar of something that shows whole rows.
#pragma once

#include <cstdint>
#include <functional>

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"

namespace zv {

// It never draws by itself, but while it is tracked.
class RowScrollBar {
 public:
  // Inside the right edge of the area, hidden. `scroll` is told how many rows the user wants
  // scrolled past.
  RowScrollBar(WindowRef window, const Rect& area, std::function<void(int32_t)> scroll);
  ~RowScrollBar();  // also after its window
  RowScrollBar(const RowScrollBar&) = delete;
  RowScrollBar& operator=(const RowScrollBar&) = delete;

  void PlaceIn(const Rect& area);
  void SetRows(int32_t scrolledPast, int32_t shown, int32_t count);
  void SetVisible(bool visible);

  void Draw();
  bool Track(Point local);  // false: the press is not in it

 private:
  static void TrackPart(ControlRef bar, int16_t part);
  template <class Change>
  void Quietly(const Change& change);

  const std::function<void(int32_t)> fScroll;
  ControlRef fBar;
};

}  // namespace zv
