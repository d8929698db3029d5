// The scroll bars of a form, beside the part of it that shows.
#pragma once

#include "platform/ui/ui_types.h"
#include "toolbox/core/object.h"

namespace zv {

class VFormContext;

// Commands of the keyboard.
enum ScrollCommand : int32_t {
  kScrollToStart = 138,
  kScrollToEnd = 139,
  kScrollPageUp = 140,
  kScrollPageDown = 141,
  kScrollLeft = 142,
  kScrollRight = 143,
  kScrollUp = 144,
  kScrollDown = 145,
};

class VFormScroller : public VObject, public IRefCountable {
 public:
  VFormScroller(VFormContext& context, bool vertical, bool horizontal, bool showNow);
  ~VFormScroller() override;

  bool HasVerticalBar() const { return fVertical != nullptr; }
  bool HasHorizontalBar() const { return fHorizontal != nullptr; }

  // After the form has scrolled, or its size or that of its content has changed.
  void SyncHorizontalBar();
  void SyncVerticalBar();
  void Update();

  void SetVisible(bool visible, bool redraw);
  void DrawBars();
  bool HitTest(Point global, bool* vertical = nullptr) const;
  void Track(const EventRecord& event);  // a press in one of the bars
  void ScrollByCommand(int32_t command);
  void ScrollByWheel(const EventRecord& event);

 private:
  static void TrackPart(ControlRef bar, int16_t part);
  ControlRef MakeBar(bool vertical, bool showNow);
  Rect BarRect(bool vertical) const;
  void PlaceBar(ControlRef bar, bool vertical);
  void SetBarValues(ControlRef bar, int32_t value, int32_t maximum, int32_t viewSize);
  void ScrollFormTo(bool vertical, int32_t position);
  void ScrollBarTo(bool vertical, int64_t position);  // held within its range

  VFormContext& fContext;
  WindowRef fWindow;
  ControlRef fVertical = nullptr, fHorizontal = nullptr;
};

}  // namespace zv
