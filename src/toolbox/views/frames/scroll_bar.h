// Scroll bars of views. A bar only asks for scrolling: it sends the way, in pixels, to the scroller
// that it stands in (kScrollH or kScrollV), which then sets its value.
#pragma once

#include <cstdint>

#include "toolbox/views/frames/frame.h"

namespace zv {

class VViewScroller;

class VScrollBar final : public VFrame {
 public:
  VScrollBar(VViewScroller& scroller, bool horizontal);

  int32_t GetThickness() const;  // of the look

  // 0 to `maximum`; 0: there is nothing to scroll. `page` is as much as shows at once.
  void SetRange(int64_t value, int64_t maximum, int64_t page, Redraw redraw);
  int64_t GetValue() const { return fValue; }

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;  // follows the mouse until its release
  void WindowActivated(bool active) override;

 private:
  enum Part : uint8_t { kNone, kLineBack, kLineOn, kPageBack, kPageOn, kThumb };
  struct Span {
    int32_t start, end;
  };

  int32_t Along(const VPoint& point) const { return fHorizontal ? point.GetX() : point.GetY(); }
  int32_t Length() const { return fHorizontal ? fWidth : fHeight; }
  int32_t Thickness() const { return fHorizontal ? fHeight : fWidth; }
  int32_t ThumbLength() const;
  int32_t Travel() const;  // of the thumb
  Span Thumb() const;
  Part HitPart(const VPoint& point) const;
  int32_t StepOf(Part part) const;

  void DragThumb(const VPoint& start);
  void Step(Part part);
  void ShowPressed(Part part);
  void Ask(int64_t way);
  void DrawPart(VPainter& painter, int32_t element, Span span, int32_t state) const;

  VViewScroller& fScroller;
  const bool fHorizontal;
  bool fWindowActive = true;
  Part fPressed = kNone;
  int64_t fValue = 0, fMaximum = 0, fPage = 0;
};

}  // namespace zv
