// Drawing on pixels: shapes become regions, cut to the clip, through which patterns are
// transferred.
#include "platform/draw_core.h"
#include "platform/draw_geometry.h"
#include "platform/draw_region.h"

namespace zv {
namespace {

constexpr Pattern kSolid{{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}};

// Cuts the area down in place, so the region passed in is used up by the call, const or not.
void Paint(CGrafPtr port, const OwnedRegion& area, const Pattern& pattern, int mode) {
  const Ink ink = DrawPortInk(port, mode);
  SectRgn(area.get(), DrawDeviceClip(port, nullptr).get(), area.get());
  if (ink.mode == kModeNothing || EmptyRgn(area.get())) return;
  // A port without pixels gets feedback for xor alone; its other modes draw nothing.
  if (const PixMap& map = **port->map; map.baseAddr) {
    PaintRegion(map, area.get(), pattern, ink);
    Rect box;
    // The box is taken after clipping, so no more is marked dirty than the bounds of what was
    // painted.
    DrawMarkDirty(port, *GetRegionBounds(area.get(), &box));
  } else if (ink.mode == kSrcXor) {
    DrawToggleFeedback(port, area.get(), pattern);
  }
}

class PixelTarget : public DrawTarget {
 public:
  void Line(CGrafPtr port, Point from, Point to) override {
    Paint(port, LineArea(from, to, port->penSize), port->penPat, port->penMode);
  }

  void Shape(CGrafPtr port, GrafVerb verb, const DrawShape& shape) override {
    switch (verb) {
      case kVerbFrame:
        return Paint(port, FrameArea(shape, port->penSize), port->penPat, port->penMode);
      case kVerbPaint: return Paint(port, ShapeArea(shape), port->penPat, port->penMode);
      case kVerbErase: return Paint(port, ShapeArea(shape), port->backPat, kPatCopy);
      // All pattern bits are set, so that the xor covers the whole shape and doing it twice
      // restores the pixels.
      case kVerbInvert: return Paint(port, ShapeArea(shape), kSolid, kPatXor);
      case kVerbFill: return Paint(port, ShapeArea(shape), port->fillPat, kPatCopy);
    }
  }

  void Bits(CGrafPtr port, const BitMap& source, const Rect& from, const Rect& to, int mode,
            RgnHandle mask) override {
    // Checked here because, unlike Paint, copying bits has no feedback to fall back on when the
    // port has no pixels.
    if ((*port->map)->baseAddr) DrawBitsOnPixels(port, source, from, to, mode, mask);
  }
};

}  // namespace

std::unique_ptr<DrawTarget> MakePixelTarget() { return std::make_unique<PixelTarget>(); }

}  // namespace zv
