// Drawing on pixels: shapes become regions, cut to the clip, through which patterns are
// transferred.
#include "platform/base/memory.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_geometry.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_vectors.h"
#include "platform/draw/fine_pixels.h"

namespace zv {
namespace {

// A shape as large as the finer pixels of a screen show it.
class FineShape {
 public:
  // Box, oval sizes and corners must all grow by the same grid: at scale 2, an oval width of 10
  // becomes 20. The arc's angles are kept as they are.
  FineShape(const PointGrid& grid, const DrawShape& shape) : fShape(shape) {
    fShape.box = grid.At(shape.box);
    fShape.ovalWidth = static_cast<int16_t>(shape.ovalWidth * grid.scale);
    fShape.ovalHeight = static_cast<int16_t>(shape.ovalHeight * grid.scale);
    if (shape.kind != DrawShape::polygon) return;
    Handle copy = reinterpret_cast<Handle>(shape.poly);
    // On success HandToHand puts a new handle into `copy`, which this object then owns. On failure
    // `copy` may still be the caller's polygon, so it must not be taken over; the shape is then
    // left with a null polygon.
    fPolygon.reset(HandToHand(&copy) == 0 ? copy : nullptr);
    fShape.poly = reinterpret_cast<PolyHandle>(fPolygon.get());
    if (!fPolygon) return;
    Point* corners = (*fShape.poly)->points;
    // Scales in place: each corner is taken by value before its slot is overwritten. The caller's
    // polygon keeps its coordinates, as only the copy is written.
    for (const Point corner : PolygonPoints(fShape.poly)) *corners++ = grid.At(corner);
  }
  // The reference is good only as long as this object, which owns the copied polygon. The callers
  // below use it within one expression.
  operator const DrawShape&() const { return fShape; }

 private:
  DrawShape fShape;
  OwnedHandle fPolygon;
};

// Only these have more steps on finer pixels.
bool IsSloped(const DrawShape& shape) {
  return shape.kind != DrawShape::rect && shape.kind != DrawShape::region;
}

// `areaWithin` (rectangle) gives at least the part of the area that lies in the rectangle.
// `fineAreaWithin` (grid, rectangle) does so for the finer pixels of a screen; null: the area
// has no other steps there.
template <class AreaWithin, class FineAreaWithin>
void Paint(CGrafPtr port, const Pattern& pattern, int mode, AreaWithin areaWithin,
           FineAreaWithin fineAreaWithin) {
  const Ink ink = DrawPortInk(port, mode);
  const OwnedRegion clip = DrawDeviceClip(port, nullptr);
  // Tested before the area is built, which spares the work when nothing could show.
  if (ink.mode == kModeNothing || EmptyRgn(clip.get())) return;
  Rect box;
  const OwnedRegion area = areaWithin(*GetRegionBounds(clip.get(), &box));
  // Needed because `areaWithin` may answer more than the rectangle asked for, and because the clip
  // may not be rectangular.
  SectRgn(area.get(), clip.get(), area.get());
  if (EmptyRgn(area.get())) return;
  const PixMap& map = **port->map;
  // A port without pixels can show only exclusive-or, as feedback that a second drawing takes away
  // again. Other modes leave no trace.
  if (!map.baseAddr) {
    if (ink.mode == kSrcXor) DrawToggleFeedback(port, area.get(), pattern);
    return;
  }
  // From here `box` holds the bounds of the area instead of those of the clip; the steps below and
  // the dirty mark rely on that.
  const FineDrawing fine(port, *GetRegionBounds(area.get(), &box));
  if (fine) {
    const PointGrid& grid = fine.Grid();
    OwnedRegion fineArea = fineAreaWithin(grid, grid.At(box));
    if (fineArea) {
      // Cuts the clip to the box before enlarging it, so that only the part that matters is
      // converted. The clip isn't used after this.
      SectRgn(clip.get(), MakeRegion(box).get(), clip.get());
      SectRgn(fineArea.get(), grid.At(clip.get()).get(), fineArea.get());
    } else {
      // Without steps of its own, the fine area is the coarse one enlarged.
      fineArea = grid.At(area.get());
    }
    PaintRegion(fine.Map(), fineArea.get(), pattern, ink, grid);
  }
  // The ordinary pixels are painted as well, whether or not there are finer ones, so that both
  // maps show the same drawing.
  PaintRegion(map, area.get(), pattern, ink);
  DrawMarkDirty(port, box);
}

void PaintFrame(CGrafPtr port, const DrawShape& shape) {
  Paint(
      port, port->penPat, port->penMode,
      [&](const Rect& within) { return FrameArea(shape, port->penSize, within); },
      [&](const PointGrid& grid, const Rect& within) {
        // An empty answer makes Paint enlarge the coarse area. That gives the same edges for
        // upright ones, and is the way out when the enlarged box wouldn't fit the grid.
        if (!IsSloped(shape) || !grid.CanHold(shape.box)) return OwnedRegion();
        return FrameArea(FineShape(grid, shape), grid.SizeOf(port->penSize), within);
      });
}

void PaintInside(CGrafPtr port, const DrawShape& shape, const Pattern& pattern, int mode) {
  Paint(
      port, pattern, mode, [&](const Rect& within) { return ShapeArea(shape, within); },
      [&](const PointGrid& grid, const Rect& within) {
        if (!IsSloped(shape) || !grid.CanHold(shape.box)) return OwnedRegion();
        return ShapeArea(FineShape(grid, shape), within);
      });
}

// Has no fields: all state comes from the port passed in.
class PixelTarget : public DrawTarget {
 public:
  void Line(CGrafPtr port, Point from, Point to) override {
    // Smooth drawing comes first when the port asks for it; if it answers false, the line is drawn
    // as a region instead.
    if (port->smooth && DrawSmoothLine(port, from, to)) return;
    Paint(
        port, port->penPat, port->penMode,
        [&](const Rect& within) { return LineArea(from, to, port->penSize, within); },
        [&](const PointGrid& grid, const Rect& within) {
          // An upright or level line has no steps to refine: from h 5 to h 5 it is a plain bar at
          // either scale.
          if (from.h == to.h || from.v == to.v) return OwnedRegion();
          return LineArea(grid.At(from), grid.At(to), grid.SizeOf(port->penSize), within);
        });
  }

  void Shape(CGrafPtr port, GrafVerb verb, const DrawShape& shape) override {
    if (port->smooth && DrawSmoothShape(port, verb, shape)) return;
    // Only framing and painting obey the pen's pattern and mode. Erasing and filling copy their
    // own patterns, and inverting uses a solid one with exclusive-or, so that doing it twice
    // restores the pixels.
    switch (verb) {
      case kVerbFrame: return PaintFrame(port, shape);
      case kVerbPaint: return PaintInside(port, shape, port->penPat, port->penMode);
      case kVerbErase: return PaintInside(port, shape, port->backPat, kPatCopy);
      case kVerbInvert: return PaintInside(port, shape, kSolid, kPatXor);
      case kVerbFill: return PaintInside(port, shape, port->fillPat, kPatCopy);
    }
  }

  void Bits(CGrafPtr port, const BitMap& source, const Rect& from, const Rect& to, int mode,
            RgnHandle mask) override {
    // Without pixels bits are dropped, whatever the mode; the feedback that Paint gives is for
    // shapes and lines.
    if ((*port->map)->baseAddr) DrawBitsOnPixels(port, source, from, to, mode, mask);
  }

  void Comment(CGrafPtr port, int kind, int size, Handle data) override {
    DrawObeyComment(port, kind, size, data);
  }
};

}  // namespace

std::unique_ptr<DrawTarget> MakePixelTarget() { return std::make_unique<PixelTarget>(); }

}  // namespace zv
