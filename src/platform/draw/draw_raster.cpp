// Drawing on pixels: shapes become regions, cut to the clip, through which patterns are
// transferred.
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_geometry.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_vectors.h"

namespace zv {
namespace {

// `areaWithin` (rectangle) gives at least the part of the area that lies in the rectangle.
template <class AreaWithin>
void Paint(CGrafPtr port, const Pattern& pattern, int mode, AreaWithin areaWithin) {
  const Ink ink = DrawPortInk(port, mode);
  const OwnedRegion clip = DrawDeviceClip(port, nullptr);
  if (ink.mode == kModeNothing || EmptyRgn(clip.get())) return;
  Rect box;
  const OwnedRegion area = areaWithin(*GetRegionBounds(clip.get(), &box));
  SectRgn(area.get(), clip.get(), area.get());
  if (EmptyRgn(area.get())) return;
  if (const PixMap& map = **port->map; map.baseAddr) {
    PaintRegion(map, area.get(), pattern, ink);
    DrawMarkDirty(port, *GetRegionBounds(area.get(), &box));
  } else if (ink.mode == kSrcXor) {
    DrawToggleFeedback(port, area.get(), pattern);
  }
}

class PixelTarget : public DrawTarget {
 public:
  void Line(CGrafPtr port, Point from, Point to) override {
    if (port->smooth && DrawSmoothLine(port, from, to)) return;
    Paint(port, port->penPat, port->penMode,
          [&](const Rect& within) { return LineArea(from, to, port->penSize, within); });
  }

  void Shape(CGrafPtr port, GrafVerb verb, const DrawShape& shape) override {
    if (port->smooth && DrawSmoothShape(port, verb, shape)) return;
    const auto fill = [&](const Pattern& pattern, int mode) {
      Paint(port, pattern, mode, [&](const Rect& within) { return ShapeArea(shape, within); });
    };
    switch (verb) {
      case kVerbFrame:
        return Paint(port, port->penPat, port->penMode,
                     [&](const Rect& within) { return FrameArea(shape, port->penSize, within); });
      case kVerbPaint: return fill(port->penPat, port->penMode);
      case kVerbErase: return fill(port->backPat, kPatCopy);
      case kVerbInvert: return fill(kSolid, kPatXor);
      case kVerbFill: return fill(port->fillPat, kPatCopy);
    }
  }

  void Bits(CGrafPtr port, const BitMap& source, const Rect& from, const Rect& to, int mode,
            RgnHandle mask) override {
    if ((*port->map)->baseAddr) DrawBitsOnPixels(port, source, from, to, mode, mask);
  }

  void Comment(CGrafPtr port, int kind, int size, Handle data) override {
    DrawObeyComment(port, kind, size, data);
  }
};

}  // namespace

std::unique_ptr<DrawTarget> MakePixelTarget() { return std::make_unique<PixelTarget>(); }

}  // namespace zv
