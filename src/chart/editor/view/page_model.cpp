/*
 * Translates between the document's units, whose heights grow upwards, and the canvas's pixels,
 * which count down from the page's top left corner. The canvas gets its objects from GetObjects
 * and hands back the wished places in a CanvasChange. FitDrag, DrawPage and Apply all work a move
 * out through WayOf, so what is shown while dragging agrees with what is done at the end. Other
 * changes go through PlaceObjects, which works on copies; apart from the selection, the page
 * itself changes only in Apply.
 */
#include "chart/editor/view/page_model.h"

#include <algorithm>

#include "chart/document/chart_change.h"
#include "chart/document/objects/hit_test.h"
#include "chart/document/objects/object_geometry.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {
namespace {

constexpr int32_t kWhite = 0xFFFFFF, kEdge = 0xB0B0B0;

// A move that would take something off the page ends at its edge.
void KeepOnPage(const ChartObjectList& moved, const DocRect& page, int32_t& dh, int32_t& dv) {
  // Each range below contains 0, so a later clamp only brings the distance nearer to 0 and can't
  // break an earlier limit.
  int64_t left = dh, up = dv;
  ForEachObject(moved, [&](const ChartObject& object) {
    if (MembersOf(object)) return true;
    const DocRect bounds = ExtentOf(object);
    // On a page from 0 to 1000, an object from 900 to 950 may go by -950 to 100; a move by 300
    // ends at 100, where the object touches the right edge from outside. An object already beyond
    // an edge can't go farther out.
    left = std::clamp(left, std::min<int64_t>(int64_t{page.left} - bounds.right, 0),
                      std::max<int64_t>(int64_t{page.right} - bounds.left, 0));
    up = std::clamp(up, std::min<int64_t>(int64_t{page.bottom} - bounds.top, 0),
                    std::max<int64_t>(int64_t{page.top} - bounds.bottom, 0));
    return true;
  });
  dh = static_cast<int32_t>(left);
  dv = static_cast<int32_t>(up);
}

// A move has at least one place, which WayOf relies on when it reads the first.
bool IsMove(const CanvasChange& change) {
  return !change.places.empty() &&
         (change.action == CanvasAction::kMove || change.action == CanvasAction::kNudge);
}

}  // namespace

// --- Places ---

DocPoint PageModel::ToDocument(const VPoint& onPage) const {
  const DocRect& page = fPage.GetSize().extent;
  return {AddUnits(page.top, -int64_t{onPage.GetY()} * kUnitsPerPixel),
          AddUnits(page.left, int64_t{onPage.GetX()} * kUnitsPerPixel)};
}

VRect PageModel::ToPage(const DocRect& rect) const {
  const DocRect& page = fPage.GetSize().extent;
  const int32_t left = PixelsOfUnits(int64_t{rect.left} - page.left),
                top = PixelsOfUnits(int64_t{page.top} - rect.top);
  // The size is the difference of the rounded edges, so rectangles that meet in the document meet
  // in pixels too.
  return VRect(left, top, PixelsOfUnits(int64_t{rect.right} - page.left) - left,
               PixelsOfUnits(int64_t{page.top} - rect.bottom) - top);
}

VRect PageModel::GetPage() {
  const DocRect& page = fPage.GetSize().extent;
  return VRect(0, 0, PixelsOfUnits(page.Width()), PixelsOfUnits(page.Height()));
}

CanvasObject PageModel::AsCanvasObject(const ChartObject& object) const {
  CanvasObject shown{.key = static_cast<CanvasKey>(object.id), .bounds = ToPage(ExtentOf(object))};
  const auto* line = object.As<ChartObject::Line>();
  if (line && object.rotation % 360 == 0) {
    // For a line the corner is one end and the size leads to the other, so width or height is
    // negative when it runs left or up.
    const VRect from = ToPage(RectBetween(line->from, line->from)),
                to = ToPage(RectBetween(line->to, line->to));
    shown.bounds.SetPosition(from.GetX(), from.GetY());
    shown.bounds.SetSize(to.GetX() - from.GetX(), to.GetY() - from.GetY());
    shown.isLine = true;
  }
  shown.isSelected = fPage.IsSelected(object.id);
  shown.isReachable = !object.isHidden;
  shown.isSizable = !IsTurned(object);
  return shown;
}

std::vector<CanvasObject> PageModel::GetObjects() {
  std::vector<CanvasObject> objects;
  objects.reserve(fPage.GetObjects().size());
  for (const ChartObjectRef& object : fPage.GetObjects())
    objects.push_back(AsCanvasObject(*object));
  return objects;
}

bool PageModel::HitTest(CanvasKey key, const VPoint& point) {
  const ChartObjectRef object = fPage.Find(static_cast<int32_t>(key), false);
  return object && HitsObject(*object, ToDocument(point));
}

// --- Drawing ---

void PageModel::DrawSheets(VPainter& painter, const VRect& page) const {
  constexpr int32_t kFold = 0xD8E4F0;
  const PageFormat& size = fPage.GetSize();
  // At least 1, or the loops below would not advance.
  const int32_t width = std::max<int32_t>(PixelsOfUnits(size.width), 1),
                height = std::max<int32_t>(PixelsOfUnits(size.height), 1);
  painter.SetLineColor(kFold);
  for (int32_t h = width; h < page.GetWidth(); h += width)
    painter.DrawLine(h, 0, h, page.GetHeight());
  for (int32_t v = height; v < page.GetHeight(); v += height)
    painter.DrawLine(0, v, page.GetWidth(), v);
}

void PageModel::DrawPage(VPainter& painter, const VRect& area, const CanvasChange* dragged) {
  const VRect page = GetPage();
  painter.SetFillPattern(kPatternSolid);
  painter.SetLinePattern(kPatternSolid);
  painter.SetLineWidth(1);
  painter.SetFillColor(kWhite);
  VRect paper = page;
  paper &= area;
  painter.FillRect(paper);
  if (fShowsSheets) DrawSheets(painter, page);
  painter.SetLineColor(kEdge);
  painter.FrameRect(page);

  // A list of its own: leaving out or replacing entries here doesn't touch the page.
  ChartObjectList objects = fPage.GetObjects();
  if (fDrawn) std::erase_if(objects, [this](const auto& o) { return o->id == fDrawn->id; });
  if (dragged) {
    const ChartObjectList placed = PlaceObjects(*dragged);
    // One pass is enough because both lists are in page order; next goes on only at a match.
    for (size_t next = 0; ChartObjectRef & object : objects)
      if (next < placed.size() && placed[next]->id == object->id) object = placed[next++];
  }

  painter.SaveClip();
  painter.ClipToRect(page, true);
  painter.PrepareText();  // makes the port the current one
  int32_t h = 0, v = 0;
  painter.GetPortOrigin(h, v);
  const DocRect& extent = fPage.GetSize().extent;
  const ObjectDrawing drawing{{{extent.top, extent.left}, {ClampToPort(v), ClampToPort(h)}},
                              fPage.settings.showsValues};
  const DocPoint first = ToDocument(VPoint(area.GetX(), area.GetY())),
                 last = ToDocument(VPoint(area.GetRight(), area.GetBottom()));
  DrawObjects(objects, drawing, RectBetween(first, last));
  // Handles would stand at the old place during a drag.
  const ChartObjectRef single = dragged ? nullptr : fPage.GetSingleSelection();
  if (const ChartRecord* chart = single ? single->GetChart() : nullptr; chart && chart->selected)
    chart->DrawHandles(ChartCorner(*single, drawing.place));
  if (fDrawn) DrawTool(drawing, RectBetween(first, last));
  painter.RestoreClip();
}

void PageModel::DrawTool(const ObjectDrawing& drawing, const DocRect& area) {
  DrawObjects({fDrawn}, drawing, area);
}

// --- What the user does ---

void PageModel::Select(std::vector<CanvasKey> keys) {
  fPage.Select(std::vector<int32_t>(keys.begin(), keys.end()));
}

// Sides that didn't move stay exactly where they are, between pixels too.
ChartObjectRef PageModel::Placed(const ChartObject& object, const VRect& place) const {
  const VRect before = AsCanvasObject(object).bounds;
  const auto by = [](int32_t now, int32_t was) { return UnitsOfPixels(now - was); };
  // Each is a difference of pixels turned into units, so the rounding in ToPage doesn't reach an
  // unmoved side.
  const int32_t left = by(place.GetX(), before.GetX()), top = by(place.GetY(), before.GetY());
  const int32_t right = by(place.GetRight(), before.GetRight()),
                bottom = by(place.GetBottom(), before.GetBottom());
  auto copy = std::make_shared<ChartObject>(object);
  // Equal shifts at opposite sides are a plain move, which leaves the size alone.
  if (left == right && top == bottom) {
    OffsetObject(*copy, left, -top);
  } else if (auto* line = copy->As<ChartObject::Line>()) {
    // Left and top belong to the from end, right and bottom to the to end, as AsCanvasObject laid
    // them out.
    line->from = {AddUnits(line->from.v, -int64_t{top}), AddUnits(line->from.h, left)};
    line->to = {AddUnits(line->to.v, -int64_t{bottom}), AddUnits(line->to.h, right)};
    // One end dropped on the other would leave nothing to be seen or taken hold of.
    if (line->to == line->from) line->to.h = AddUnits(line->to.h, kUnitsPerPixel);
    UpdateBounds(*copy);
  } else {
    const DocRect& now = object.bounds;
    SetObjectBounds(*copy, {AddUnits(now.top, -int64_t{top}), AddUnits(now.left, left),
                            AddUnits(now.bottom, -int64_t{bottom}), AddUnits(now.right, right)});
  }
  return copy;
}

DocPoint PageModel::WayOf(const CanvasChange& move) const {
  // The first object speaks for all: they move by the same distance, so their arrangement stays.
  const auto& [key, place] = move.places.front();
  const ChartObjectRef first = fPage.Find(static_cast<int32_t>(key), false);
  if (!first) return {};
  const VRect before = AsCanvasObject(*first).bounds;
  int32_t dh = UnitsOfPixels(place.GetX() - before.GetX()),
          dv = -UnitsOfPixels(place.GetY() - before.GetY());
  const PageSettings& settings = fPage.settings;
  // The distance is snapped, not the position, so an object between grid lines stays as far from
  // them. Nudges aren't snapped.
  if (settings.snapsToGrid && move.action == CanvasAction::kMove) {
    dh = SnapToStep(dh, settings.gridStep);
    dv = SnapToStep(dv, settings.gridStep);
  }
  // After snapping, so the edge of the page wins over the grid.
  KeepOnPage(fPage.GetSelected(), fPage.GetSize().extent, dh, dv);
  return {dv, dh};
}

// In the order of the page.
ChartObjectList PageModel::PlaceObjects(const CanvasChange& change) const {
  const bool isMove = IsMove(change);
  const DocPoint way = isMove ? WayOf(change) : DocPoint();
  ChartObjectList placed;
  for (const ChartObjectRef& object : fPage.GetSelected()) {
    const VRect* place = change.Find(static_cast<CanvasKey>(object->id));
    // Selected objects without a place in the change are left out.
    if (!place) continue;
    if (!isMove) {
      placed.push_back(Placed(*object, *place));
      continue;
    }
    auto copy = std::make_shared<ChartObject>(*object);
    OffsetObject(*copy, way.h, way.v);
    placed.push_back(std::move(copy));
  }
  return placed;
}

void PageModel::FitDrag(CanvasChange& change) {
  if (!IsMove(change)) return;
  // Worked out before the loop, which overwrites the first place that WayOf reads.
  const DocPoint way = WayOf(change);
  for (auto& [key, place] : change.places) {
    const ChartObjectRef object = fPage.Find(static_cast<int32_t>(key), false);
    if (!object) continue;
    // Measured from the document, not from the place given, which may be neither snapped nor
    // limited.
    place = AsCanvasObject(*object).bounds;
    place.SetPosition(place.GetX() + PixelsOfUnits(way.h), place.GetY() - PixelsOfUnits(way.v));
  }
}

void PageModel::Apply(const CanvasChange& change) {
  const bool isKey =
      change.action == CanvasAction::kNudge || change.action == CanvasAction::kNudgeSize;
  const UndoSeries series = isKey ? kArrowKeys : kNoSeries;
  if (IsMove(change)) {
    const DocPoint way = WayOf(change);
    fPage.MoveObjects(way.h, way.v, series);
    return;
  }
  const ChartObjectList placed = PlaceObjects(change);
  // Asked before the change begins, so a refusal leaves the objects as they were.
  if (!fPage.StayOnPage(placed)) return RefuseOffPage();
  const bool isSize =
      change.action == CanvasAction::kResize || change.action == CanvasAction::kNudgeSize;
  ChartChange edit(fPage, isSize ? ChartUndoKind::kResize : ChartUndoKind::kAlign, series);
  // The whole object is replaced by its placed copy, which has the same id.
  for (const ChartObjectRef& object : placed) *edit.Edit(ObjectId(object->id)) = *object;
}

}  // namespace zv
