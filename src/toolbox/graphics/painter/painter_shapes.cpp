/*
 * Draws lines, rectangles, ovals, regions and polygons into the painter's port, and manages the
 * port's clip. Callers give coordinates relative to the painter's origin; MapToPort and
 * RegionInPort add that origin before QuickDraw sees them. The drawing methods do nothing without
 * a port, and otherwise first bring the line, fill or erase state into it, or just make it current
 * for inverting. The clip methods all end in UseClip, while SaveClip and RestoreClip keep former
 * clips on a stack and have to be called in pairs.
 */
#include <algorithm>
#include <cstdlib>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

// Sums are made in 64 bits and only then limited to the port's 16-bit range, so a far edge stops
// at the limit instead of wrapping round to the other side. A Rect lists top and left before
// bottom and right, hence y first.
Rect ClampRect(int64_t x, int64_t y, int32_t width, int32_t height) {
  return {ClampToPort(y), ClampToPort(x), ClampToPort(y + height), ClampToPort(x + width)};
}

// While it lives, inverting exchanges the background with the system's highlight colour.
class StHighlightMode {
 public:
  // QuickDraw reads a cleared bit as the wish to highlight and sets it again after the next
  // drawing that inverts, so one object serves one call.
  StHighlightMode() { LMSetHiliteMode(fBefore & ~kHiliteModeBit); }
  ~StHighlightMode() { LMSetHiliteMode(fBefore); }
  StHighlightMode(const StHighlightMode&) = delete;
  StHighlightMode& operator=(const StHighlightMode&) = delete;

 private:
  // Members are set up before the constructor's body runs, so this holds the mode as it was before
  // the bit is cleared.
  uint8_t fBefore = LMGetHiliteMode();
  // Changes the colours of the current port, which must therefore be set before such an object is
  // made.
  StPortColors fColors{kBlackRGB, kWhiteRGB};
};

struct PolygonDisposer {
  void operator()(Polygon** polygon) const { KillPoly(polygon); }
};
using OwnedPolygon = std::unique_ptr<Polygon*, PolygonDisposer>;

// Moves a copy, so the caller's polygon stays where it was. The result is null if there is no
// polygon or no memory for the copy.
OwnedPolygon CopyAt(const VPolygon& polygon, int32_t dh, int32_t dv) {
  auto copy = reinterpret_cast<Handle>(polygon.GetPoly());
  // HandToHand replaces the handle it is given by one to a duplicate; until it succeeds, copy
  // still belongs to the polygon and must not be disposed of.
  if (!copy || HandToHand(&copy) != 0) return nullptr;
  OwnedPolygon moved(reinterpret_cast<PolyHandle>(copy));
  OffsetPoly(moved.get(), dh, dv);
  return moved;
}

}  // namespace

Rect VPainter::MapToPort(int32_t x, int32_t y, int32_t width, int32_t height) const {
  return ClampRect(int64_t{fOriginH} + x, int64_t{fOriginV} + y, width, height);
}

Rect VPainter::MapToPort(const VShape& shape) const {
  return MapToPort(shape.GetX(), shape.GetY(), shape.GetWidth(), shape.GetHeight());
}

// The region's own offset and the painter's origin are both applied to a copy; the caller's region
// isn't touched.
OwnedRegion VPainter::RegionInPort(const VRegion& region) const {
  OwnedRegion moved = MakeRegion();
  CopyRgn(region.GetRgn(), moved.get());
  OffsetRgn(moved.get(), region.GetOffsetH() + fOriginH, region.GetOffsetV() + fOriginV);
  return moved;
}

// With toPortBounds the clip is opened to the whole port once the old one is saved; otherwise it
// stays in force.
void VPainter::SaveClip(bool toPortBounds) {
  if (!fPort) return;
  zv::SetPort(fPort);
  OwnedRegion clip = MakeRegion();
  GetClip(clip.get());
  fClips.push_back(std::move(clip));
  if (!toPortBounds) return;
  Rect bounds;
  ClipRect(GetPortBounds(fPort, &bounds));
}

// Returns false, and leaves the clip alone, when there is nothing saved.
bool VPainter::RestoreClip() {
  if (!fPort || fClips.empty()) return false;
  zv::SetPort(fPort);
  SetClip(fClips.back().get());
  fClips.pop_back();
  return true;
}

void VPainter::GetClipRegion(VRegion& region) {
  // The new region passes to the VRegion, which owns it from then on. Without a port the caller's
  // region keeps its former contents.
  if (fPort) region.SetRgn(OwnedRegion(GetPortClipRegion(fPort, NewRgn())));
}

// Takes port coordinates. When intersecting, the result is written into area itself, so callers
// hand over a temporary region and never one that they still need.
void VPainter::UseClip(RgnHandle area, bool intersect) {
  if (!fPort) return;
  zv::SetPort(fPort);
  if (intersect) {
    const OwnedRegion clip = MakeRegion();
    GetClip(clip.get());
    SectRgn(area, clip.get(), area);
  }
  SetClip(area);
}

void VPainter::ClipToRect(const VRect& rect, bool intersect) {
  UseClip(MakeRegion(MapToPort(rect)).get(), intersect);
}

// Here the rectangle is already in port coordinates, so the painter's origin isn't added as in
// ClipToRect.
void VPainter::ClipToPortRect(const VRect& rect, bool intersect) {
  const Rect box = ClampRect(rect.GetX(), rect.GetY(), rect.GetWidth(), rect.GetHeight());
  UseClip(MakeRegion(box).get(), intersect);
}

void VPainter::ClipToRegion(const VRegion& region, bool intersect) {
  UseClip(RegionInPort(region).get(), intersect);
}

void VPainter::ClipToRegionUnscaled(const VRegion& region, bool intersect) {
  // The offset is applied to a temporary copy of the region, which lives until UseClip returns.
  UseClip(VRegion(region).ApplyOffset(), intersect);
}

// Frames carry window coordinates: the painter's own origin doesn't count.
Rect VPainter::PlaceInPort(const FramePlace& place, const VRect* inFrame) const {
  const Move frame = FrameOrigin();
  // With a place at 120 and a frame origin of 100, left is 20; a rectangle at 50 in a view
  // scrolled by 30 then lands at 20 + 50 - 30 = 40.
  const int32_t left = place.originH - frame.h, top = place.originV - frame.v;
  if (!inFrame) return ClampRect(left, top, place.width, place.height);
  return ClampRect(int64_t{left} + inFrame->GetX() - place.scrollH,
                   int64_t{top} + inFrame->GetY() - place.scrollV, inFrame->GetWidth(),
                   inFrame->GetHeight());
}

void VPainter::ClipToFrame(const FrameGeometry& frame, bool intersect) {
  UseClip(MakeRegion(PlaceInPort(frame.GetPlace(), nullptr)).get(), intersect);
}

void VPainter::ClipToFrame(const FrameGeometry& frame, const VRect& inFrame, bool intersect) {
  UseClip(MakeRegion(PlaceInPort(frame.GetPlace(), &inFrame)).get(), intersect);
}

// Tests against the port's present clip, so the answer changes with each clip method called
// before. Without a port nothing counts as visible.
bool VPainter::MeetsClip(const Rect& box) const {
  if (!fPort) return false;
  const OwnedRegion clip = MakeRegion();
  return RectInRgn(&box, GetPortClipRegion(fPort, clip.get()));
}

bool VPainter::IsFrameVisible(const FrameGeometry& frame) {
  return MeetsClip(PlaceInPort(frame.GetPlace(), nullptr));
}

bool VPainter::IsRectVisible(const VRect& rect) { return MeetsClip(MapToPort(rect)); }

// A pen hangs down and right of its point, so wide lines start half of it earlier and end a pen
// shorter.
void VPainter::DrawWideLine(int32_t x1, int32_t y1, int32_t x2, int32_t y2) {
  int64_t left = int64_t{x1} + fOriginH, top = int64_t{y1} + fOriginV;
  int64_t right = int64_t{x2} + fOriginH, bottom = int64_t{y2} + fOriginV;
  const int32_t pen = PenPixels(), half = pen / 2;
  // Takes pen - 1 off the larger coordinate, whichever end that is, so lines drawn backwards cover
  // the same pixels.
  const auto shorten = [pen](int64_t& start, int64_t& end) {
    (end < start ? start : end) -= pen - 1;
  };
  if (pen > 1) {
    const int64_t dx = std::abs(right - left), dy = std::abs(bottom - top);
    // A line is flat, steep or, between about half and double slope, both, and is then corrected
    // both ways. A level line from 10 to 50 at height 20 with a pen of 4 runs at 18 from 10 to 47,
    // and the pen covers 10 to 50 across and 18 to 21 down.
    const bool isFlat = dx != 0 && dx >= dy / 2, isSteep = dx == 0 || (dy != 0 && dy >= dx / 2);
    if (isFlat) {
      top -= half;
      bottom -= half;
      shorten(left, right);
    }
    if (isSteep) {
      left -= half;
      right -= half;
      shorten(top, bottom);
    }
  }
  MoveTo(ClampToPort(left), ClampToPort(top));
  LineTo(ClampToPort(right), ClampToPort(bottom));
}

void VPainter::DrawLine(int32_t x1, int32_t y1, int32_t x2, int32_t y2) {
  if (!fPort) return;
  ApplyLineState();
  DrawWideLine(x1, y1, x2, y2);
}

// The second pair of distances counts from the end of the first segment: from 10, 10 by 5, 0 and
// then 0, 5 the line passes 15, 10 and ends at 15, 15.
void VPainter::DrawTwoSegments(int32_t x, int32_t y, int32_t dx1, int32_t dy1, int32_t dx2,
                               int32_t dy2) {
  DrawTwoSegmentsTo(x, y, x + dx1, y + dy1, x + dx1 + dx2, y + dy1 + dy2);
}

void VPainter::DrawTwoSegmentsTo(int32_t x1, int32_t y1, int32_t x2, int32_t y2, int32_t x3,
                                 int32_t y3) {
  DrawLine(x1, y1, x2, y2);
  DrawLine(x2, y2, x3, y3);
}

void VPainter::FrameRectCoords(int32_t x, int32_t y, int32_t width, int32_t height) {
  if (!fPort) return;
  ApplyLineState();
  const Rect box = MapToPort(x, y, width, height);
  // The qualifier is needed, since inside the class the plain name finds the member FrameRect.
  zv::FrameRect(&box);
}

void VPainter::PaintRectCoords(int32_t x, int32_t y, int32_t width, int32_t height) {
  if (!fPort) return;
  ApplyFillState();
  const Rect box = MapToPort(x, y, width, height);
  PaintRect(&box);
}

// The fill comes first, because the frame is drawn inside the same box and would be painted over.
void VPainter::DrawRect(int32_t x, int32_t y, int32_t width, int32_t height) {
  PaintRectCoords(x, y, width, height);
  FrameRectCoords(x, y, width, height);
}

void VPainter::EraseRectCoords(int32_t x, int32_t y, int32_t width, int32_t height) {
  if (!fPort) return;
  // The port's state is changed for erasing, so RestoreAfterErase has to follow before anything
  // else is drawn.
  ApplyEraseState();
  const Rect box = MapToPort(x, y, width, height);
  zv::EraseRect(&box);
  RestoreAfterErase();
}

// No line or fill state is applied, as inverting doesn't use it; a second call with the same box
// brings the old pixels back.
void VPainter::InvertRect(int32_t x, int32_t y, int32_t width, int32_t height) {
  if (!fPort) return;
  zv::SetPort(fPort);
  const Rect box = MapToPort(x, y, width, height);
  zv::InvertRect(&box);
}

void VPainter::FrameRect(const VRect& rect) {
  FrameRectCoords(rect.GetX(), rect.GetY(), rect.GetWidth(), rect.GetHeight());
}

void VPainter::FillRect(const VRect& rect) {
  PaintRectCoords(rect.GetX(), rect.GetY(), rect.GetWidth(), rect.GetHeight());
}

void VPainter::DrawRectShape(const VRect& rect) {
  FillRect(rect);
  FrameRect(rect);
}

void VPainter::EraseRect(const VRect& rect) {
  EraseRectCoords(rect.GetX(), rect.GetY(), rect.GetWidth(), rect.GetHeight());
}

void VPainter::FillRectWithPattern(const VRect& rect) {
  constexpr Pattern kChecks{{0x0F, 0x0F, 0x0F, 0x0F, 0xF0, 0xF0, 0xF0, 0xF0}};
  constexpr int32_t kChecksRole = 2;
  // The pattern is drawn by way of the painter's ordinary fill state, so the caller's values are
  // kept here and put back after FillRect.
  const int32_t back = fBackColor, fill = fFillColor;
  const Pattern pattern = fFillPattern;
  SetBackColorIndex(kLookWhiteRole);
  SetFillColorIndex(kChecksRole);
  SetFillPatternBytes(kChecks);
  FillRect(rect);
  SetBackColor(back);
  SetFillColor(fill);
  SetFillPatternBytes(pattern);
}

void VPainter::ScrollRect(const VRect& rect, int32_t dh, int32_t dv) {
  if (!fPort) return;
  zv::SetPort(fPort);
  // The box must hold both the old and the new place of the pixels, as QuickDraw moves nothing
  // outside it. A shift of -10 starts it 10 earlier and makes it 10 wider; a shift of 10 only
  // makes it wider.
  const Rect box = MapToPort(rect.GetX() + std::min(dh, 0), rect.GetY() + std::min(dv, 0),
                             rect.GetWidth() + std::abs(dh), rect.GetHeight() + std::abs(dv));
  // The region that tells what was uncovered is thrown away, so the caller has to know itself what
  // to redraw.
  zv::ScrollRect(&box, ClampToPort(dh), ClampToPort(dv), MakeRegion().get());
}

void VPainter::DrawOval(const VOval& oval) {
  PaintOval(oval.GetX(), oval.GetY(), oval.GetWidth(), oval.GetHeight());
  FrameOval(oval.GetX(), oval.GetY(), oval.GetWidth(), oval.GetHeight());
}

void VPainter::PaintOval(int32_t x, int32_t y, int32_t width, int32_t height) {
  if (!fPort) return;
  ApplyFillState();
  const Rect box = MapToPort(x, y, width, height);
  zv::PaintOval(&box);
}

void VPainter::FrameOval(int32_t x, int32_t y, int32_t width, int32_t height) {
  if (!fPort) return;
  ApplyLineState();
  const Rect box = MapToPort(x, y, width, height);
  zv::FrameOval(&box);
}

void VPainter::PaintRoundRect(const VRoundRect& rect) {
  if (!fPort) return;
  ApplyFillState();
  const Rect box = MapToPort(rect);
  zv::PaintRoundRect(&box, rect.GetOvalWidth(), rect.GetOvalHeight());
}

void VPainter::EraseRegion(const VRegion& region) {
  if (!fPort) return;
  ApplyEraseState();
  EraseRgn(RegionInPort(region).get());
  RestoreAfterErase();
}

void VPainter::FrameRegion(const VRegion& region) {
  if (!fPort) return;
  ApplyLineState();
  FrameRgn(RegionInPort(region).get());
}

void VPainter::PaintPolygon(const VPolygon& polygon) {
  if (!fPort) return;
  ApplyFillState();
  // Null when the polygon is empty or memory is short; then nothing is painted.
  const OwnedPolygon moved =
      CopyAt(polygon, fOriginH + polygon.GetOriginH(), fOriginV + polygon.GetOriginV());
  if (moved) PaintPoly(moved.get());
}

// Smaller by the pen, which so stays inside the shape.
void VPainter::FramePolygon(const VPolygon& polygon) {
  if (!fPort) return;
  ApplyLineState();
  const OwnedPolygon moved =
      CopyAt(polygon, fOriginH + polygon.GetOriginH(), fOriginV + polygon.GetOriginV());
  if (!moved) return;
  const Rect from = MapToPort(polygon);
  Rect to = from;
  to.right = static_cast<int16_t>(to.right - fLineWidth);
  to.bottom = static_cast<int16_t>(to.bottom - fLineWidth);
  // Scales the points from the full box to the smaller one: in a box 100 wide with a line width of
  // 2, a point at the right edge moves from 100 to 98.
  MapPoly(moved.get(), &from, &to);
  FramePoly(moved.get());
}

void VPainter::HiliteRect(int32_t x, int32_t y, int32_t width, int32_t height) {
  if (!fPort) return;
  zv::SetPort(fPort);
  // Made after SetPort, because it changes the colours of the current port.
  const StHighlightMode highlight;
  const Rect box = MapToPort(x, y, width, height);
  zv::InvertRect(&box);
}

void VPainter::HiliteRegion(const VRegion& region) {
  if (!fPort) return;
  zv::SetPort(fPort);
  const StHighlightMode highlight;
  InvertRgn(RegionInPort(region).get());
}

// Draws the frame in xor mode, which highlights as inverting does, so drawing it again takes it
// away.
void VPainter::HiliteFrameRect(int32_t x, int32_t y, int32_t width, int32_t height) {
  if (!fPort) return;
  const int16_t mode = SetTransferMode(kPaintXor);
  // Marks the line state as outdated so that ApplyLineState brings the xor mode into the port.
  fLineDirty = true;
  ApplyLineState();
  {
    // Comes after ApplyLineState, so that its black and white are the colours in force while the
    // frame is drawn.
    const StHighlightMode highlight;
    const Rect box = MapToPort(x, y, width, height);
    zv::FrameRect(&box);
  }
  SetTransferMode(mode);
  // Makes the next line drawing put the former mode back into the port.
  fLineDirty = true;
}

void VPainter::DrawLabelBox(int32_t element, int32_t state, int32_t x, int32_t y, int32_t width,
                            int32_t height, const VString* text, const void* extra) {
  VLookHandler* look = GetLookHandler(fLookKind);
  // The look handler may draw the element itself; if there is none or it declines, a plain white
  // box with a black frame and centred text takes its place.
  if (look && look->DrawElement(*this, element, state, x, y, width, height, text, extra)) return;
  SetFillColorIndex(kLookWhiteRole);
  SetLineColorIndex(kLookBlackRole);
  DrawRect(x, y, width, height);
  if (!text) return;
  SetTextColorIndex(kLookBlackRole);
  DrawTextBox(*text, kAlignStart, kAlignCenter, x, y, width, height, false);
}

void VPainter::DrawWindowGrowIcon() {
  if (!fPort) return;
  if (IsDrawingOffscreen()) {
    // The icon belongs to the window, not to the picture in memory, so only the wish is noted
    // here.
    fGrowIconPending = true;
    return;
  }
  constexpr int16_t kScrollBar = 15;
  Rect bounds;
  GetPortBounds(fPort, &bounds);
  SaveClip();
  ClipToPortRect(VRect(bounds.left, bounds.top, bounds.right - bounds.left - kScrollBar,
                       bounds.bottom - bounds.top - kScrollBar),
                 false);
  if (const WindowRef window = GetWindowFromPort(fPort)) DrawGrowIcon(window);
  RestoreClip();
}

}  // namespace zv
