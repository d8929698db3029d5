// A scroll bar of a text object: a control of its window. Internal to the text services.
#pragma once

#include <cstdint>

#include "platform/ui/ui_controls.h"

namespace zv {

class TextScrollBar {
 public:
  static int16_t Width();  // of vertical ones

  // `action` is called while the user scrolls, with the control's reference `owner`.
  TextScrollBar(WindowRef window, ControlActionUPP action, void* owner);
  ~TextScrollBar() { DisposeControl(fControl); }
  TextScrollBar(const TextScrollBar&) = delete;
  TextScrollBar& operator=(const TextScrollBar&) = delete;

  void PlaceIn(const Rect& place);
  void Show(bool visible) { SetControlVisibility(fControl, visible, true); }
  void Draw() const { Draw1Control(fControl); }

  // The text scrolls from `least` to `greatest`; so much of it shows at a time.
  void Set(int32_t value, int32_t least, int32_t greatest, int32_t shown);

  // Follows the mouse until its release. False when the point lies outside.
  bool Track(Point local) const;
  bool Is(ControlRef control) const { return control == fControl; }

 private:
  ControlRef fControl;
};

// How far a press of this part scrolls by itself.
int32_t ScrollStepOf(int16_t part, int32_t line, int32_t page);

}  // namespace zv
