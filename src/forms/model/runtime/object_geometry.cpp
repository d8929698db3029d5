/*
 * Works out where a form object lies in the window, which part of it may be drawn, what it hides,
 * and to which band of a list it belongs. Bounds are kept in form coordinates and are turned into
 * window coordinates by the context. The last window rectangle is remembered in fWindowRect, so
 * that a move can be noticed and passed on. The band tests compare form bounds with the form's
 * band ends, and they decide clipping, reattachment and the area filters. Without a list context
 * they answer false.
 */
#include <algorithm>

#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_object.h"
#include "platform/draw/draw_geometry.h"
#include "platform/draw/draw_region.h"

namespace zv {
namespace {

// Lines take at least the room of their pen, on the side where they are drawn.
void WidenThinLine(Rect& area, const ShapeRecord& line) {
  const int height = std::max<int>(line.penHeight, 1), width = std::max<int>(line.penWidth, 1);
  // A flat line from top 10 with a pen height of 3 gets bottom 13. A rising one with bottom 10
  // gets top 7 instead. A line that is thin both ways is widened only in height.
  if (area.bottom - area.top <= 1) {
    if (line.IsRising()) {
      area.top = static_cast<int16_t>(area.bottom - height);
    } else {
      area.bottom = static_cast<int16_t>(area.top + height);
    }
  } else if (area.right - area.left <= 1) {
    if (line.IsRising()) {
      area.left = static_cast<int16_t>(area.right - width);
    } else {
      area.right = static_cast<int16_t>(area.left + width);
    }
  }
}

bool IsSlanted(const Rect& line) {
  return line.bottom - line.top > 1 && line.right - line.left > 1;
}

// Only the frame of a rectangle that isn't filled.
void CutOutInside(RgnHandle region, const Rect& outer, const ShapeRecord& shape) {
  // These two variants take at least two units on each side, whatever the pen says.
  const bool isRelief = shape.lookVariant == 3 || shape.lookVariant == 4;
  const int least = isRelief ? 2 : 1;
  const int h = std::max<int>(shape.penWidth, least), v = std::max<int>(shape.penHeight, least);
  Rect inside = outer;
  InsetRect(&inside, h, v);
  // The region becomes what it was minus the inside. With a pen of 1 by 1 and a rectangle of 100
  // by 50, a hole of 98 by 48 is cut out.
  DiffRgn(region, MakeRegion(inside).get(), region);
}

}  // namespace

Rect VFormObject::GetWindowRect(int32_t row) const {
  return fContext.FormToWindowRect(fRecord.bounds, row);
}

Rect VFormObject::GetDrawRect(bool) {
  Rect area = GetWindowRect();
  // A thin line must get its pen's room first, since the border is added around the widened area.
  if (fRecord.kind == kLineObject) WidenThinLine(area, *AsShapeRecord(&fRecord));
  OutsetForBorder(area);
  return area;
}

Rect VFormObject::GetClipRect() const {
  Rect area = fContext.GetVisibleRect(true);
  ListHost* list = fContext.AsFormListContext();
  if (!list) return area;
  // The object's own bounds are compared with the form's bands, while the clip is cut at the
  // window's bands. The two must not be mixed.
  const ListBands form = list->FormBands(), window = list->WindowBands();
  // The greater top or the lesser bottom wins, so a band can only make the visible area smaller.
  const auto limit = [](int16_t edge, int32_t by, bool below) {
    return static_cast<int16_t>(below ? std::max<int32_t>(edge, by) : std::min<int32_t>(edge, by));
  };
  if (IsInRowBand(false)) {
    area.top = limit(area.top, window.headerEnd, true);
    area.bottom = limit(area.bottom, window.rowsEnd, false);
  } else if (fRecord.bounds.bottom <= form.headerEnd) {
    area.bottom = limit(area.bottom, window.headerEnd, false);
  } else if (fRecord.bounds.top >= form.breakEnd) {
    // Objects that match none of these cases, such as one that straddles two bands, keep the whole
    // visible rectangle.
    area.top = limit(area.top, window.rowsEnd, true);
  }
  return area;
}

void VFormObject::OutsetForBorder(Rect& area) const {
  constexpr int8_t kOutsets[] = {0, 2, 2, 3, 3, 4, 3, 2};  // by border style
  const int32_t style = GetBorderStyle();
  // Style 5 gives 4, so the area grows by 4 on each side. A style outside the table adds nothing.
  const int by = style >= 0 && style < std::ssize(kOutsets) ? kOutsets[style] : 0;
  InsetRect(&area, -by, -by);
}

void VFormObject::UpdateWindowRect() {
  const Rect now = GetWindowRect();
  if (now == fWindowRect) return;
  // The new rectangle is stored before OnMoved runs, so a nested call finds nothing left to do
  // unless the object has moved again.
  const Rect before = std::exchange(fWindowRect, now);
  OnMoved(before, now);
}

bool VFormObject::SetRect(const Rect& inForm, bool redraw) {
  if (fRecord.bounds == inForm) return false;
  const Rect before = fRecord.bounds;
  const bool wasInRow = IsInRowBand(false);
  // The new bounds are put in only to ask which band they fall into. The old ones come back at
  // once, because detaching and the first invalidation must still see the old place.
  fRecord.bounds = inForm;
  const bool changesBand = IsInRowBand(false) != wasInRow;
  fRecord.bounds = before;

  if (changesBand) DetachFromWindow(0);
  if (redraw) InvalidateVisible(false);
  fRecord.bounds = inForm;
  if (changesBand) {
    // Attaching takes the place of a move here, so the rectangle is set directly and OnMoved isn't
    // called.
    fWindowRect = GetWindowRect();
    AttachToWindow(0);
  } else {
    UpdateWindowRect();
  }
  // The second invalidation covers the new place, as the first covered the old one.
  if (redraw) InvalidateVisible(false);
  fContext.IncrementChangeCount();
  return true;
}

void VFormObject::ScrollIntoView() {
  // The outer subform goes first, and through the recursion so do those around it. The object is
  // then scrolled within its own form.
  if (VFormObject* around = fContext.GetSubformObject()) around->ScrollIntoView();
  Rect whole = fRecord.bounds;  // with its own scroll bars
  whole.right = ClampToWord(whole.right + GetVerticalScrollBarWidth());
  whole.bottom = ClampToWord(whole.bottom + GetHorizontalScrollBarHeight());
  fContext.ScrollRectIntoView(whole);
}

// Outside the rows of a list it stays where it is when the rows move.
void VFormObject::AddOrTakeAway(RgnHandle covered, RgnHandle own, bool isOpaque) const {
  // This holds for see-through pictures too, and for forms without a list, where nothing counts as
  // lying in a row.
  if (!IsInRowBand(false)) {
    DiffRgn(covered, own, covered);
  } else if (isOpaque) {
    UnionRgn(covered, own, covered);
  }
}

// The region own is working space as well as input: an unfilled rectangle is cut down to its frame
// in it, and a line replaces it with its widened rectangle. Callers can't count on finding it
// unchanged.
void VFormObject::AddToOpaqueRegion(RgnHandle covered, RgnHandle own) {
  const auto add = [&](bool isOpaque) {
    if (isOpaque) UnionRgn(covered, own, covered);
  };
  const Rect area = GetWindowRect();
  switch (fRecord.kind) {
    case kRectangleObject: {
      const ShapeRecord& shape = *AsShapeRecord(&fRecord);
      if (!shape.isFilled) CutOutInside(own, area, shape);
      return add(true);
    }
    case kRoundRectObject: return add(AsShapeRecord(&fRecord)->isFilled);
    case kTextObject: return add(AsTextRecord(&fRecord)->isPainted);
    case kLineObject: {
      // A slanted line fills only a little of its rectangle, so it adds nothing.
      if (IsSlanted(area)) return;
      Rect line = area;
      WidenThinLine(line, *AsShapeRecord(&fRecord));
      RectRgn(own, &line);
      return add(true);
    }
    case kPictureObject:
    case kLibraryPictureObject:
      return AddOrTakeAway(covered, own, !static_cast<PictureRecord&>(fRecord).isTransparent);
    default: return;
  }
}

void VFormObject::AddCoveredRect(RgnHandle covered) const {
  if (coversRect) UnionRgn(covered, MakeRegion(GetWindowRect()).get(), covered);
}

bool VFormObject::IsOpaqueKind() const {
  switch (fRecord.kind) {
    case kRectangleObject:
    case kRoundRectObject:
    case kOvalObject: return static_cast<const ShapeRecord&>(fRecord).isFilled;
    case kTextObject: return static_cast<const TextRecord&>(fRecord).isPainted;
    case kLineObject:
    case kPictureObject:
    case kSubformObject:
    case kGroupObject:
    case kMatrixObject:
    case kGroupBoxObject:
    case kLibraryPictureObject: return false;
    // Kinds not listed above count as opaque, which a newly added kind would do as well.
    default: return true;
  }
}

bool VFormObject::HitTest(Point point) {
  const Rect area = GetWindowRect();
  // PtInRect counts the left and top edges as inside, but not the right and bottom ones.
  return PtInRect(point, &area);
}

// --- Bands of a list ---

bool VFormObject::IsInRowBand(bool overlap) const {
  ListHost* list = fContext.AsFormListContext();
  if (!list) return false;
  const ListBands bands = list->FormBands();
  const Rect& bounds = fRecord.bounds;
  // With a band from 40 to 60, bounds from 30 to 50 overlap it but aren't inside it. Bounds from
  // 20 to 40 only touch it and do neither.
  return overlap ? bounds.top < bands.rowsEnd && bounds.bottom > bands.headerEnd
                 : bounds.top >= bands.headerEnd && bounds.bottom <= bands.rowsEnd;
}

bool VFormObject::IsAboveRowBand(bool useTop) const {
  ListHost* list = fContext.AsFormListContext();
  if (!list) return false;
  const int32_t end = list->FormBands().headerEnd;
  return useTop ? fRecord.bounds.top < end : fRecord.bounds.bottom <= end;
}

bool VFormObject::IsInLowerBand(bool useBottom, bool ignoreEnd) const {
  ListHost* list = fContext.AsFormListContext();
  if (!list) return false;
  const ListBands bands = list->FormBands();
  const Rect& bounds = fRecord.bounds;
  const bool isBelow = useBottom ? bounds.bottom > bands.breakEnd : bounds.top >= bands.breakEnd;
  // With ignoreEnd an object that reaches below the end of the footer still counts.
  return isBelow && (ignoreEnd || bounds.bottom <= bands.footerEnd);
}

bool VFormObject::IsInBreakBand(bool overlap) const {
  ListHost* list = fContext.AsFormListContext();
  if (!list) return false;
  const ListBands bands = list->FormBands();
  const Rect& bounds = fRecord.bounds;
  return overlap ? bounds.top < bands.breakEnd && bounds.bottom > bands.rowsEnd
                 : bounds.top >= bands.rowsEnd && bounds.bottom <= bands.breakEnd;
}

bool VFormObject::MatchesAreaFilter(int32_t filter) const {
  if (filter == kAllObjects) return true;
  constexpr int32_t kAllAreas = kHeaderArea | kRowArea | kBreakArea | kFooterArea;
  const bool reaches = filter & kReachingInto;
  // Asking for all four areas skips the band tests, so objects across bands and forms without a
  // list match too.
  bool matches = (filter & kAllAreas) == kAllAreas ||
                 ((filter & kRowArea) && IsInRowBand(reaches)) ||
                 ((filter & kHeaderArea) && IsAboveRowBand(reaches)) ||
                 ((filter & kFooterArea) && IsInLowerBand(reaches, true)) ||
                 ((filter & kBreakArea) && IsInBreakBand(reaches));
  // The areas are turned round before the draw flags and plug-in areas are looked at, so those two
  // conditions are never inverted.
  if (filter & kOutsideAreas) matches = !matches;
  if (filter & kWithDrawFlags) {
    // The upper 16 bits name the draw flags, and the object must have every one of them. An upper
    // half of 3 needs both of the lowest two flags.
    const int32_t wanted = filter >> 16;
    matches = matches && (drawFlags & wanted) == wanted;
  }
  if ((filter & kNoPluginAreas) && IsPluginArea()) matches = false;
  // An opaque kind gets in by this even when one of the conditions above has refused it.
  return matches || ((filter & kAlsoOpaque) && IsOpaqueKind());
}

}  // namespace zv
