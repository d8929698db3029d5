/*
 * Turns lines and shapes into regions by collecting boxes, many of them one row high, which
 * RegionOf makes into a region at the end. ShapeArea and FrameArea choose the way by kind: round
 * shapes take their row margins from OvalMargin, arcs are an oval cut by WedgeArea, polygons go
 * through PathsArea when filled and through AddLineRows when framed. Deciding sums use integers,
 * apart from the wedge's angles, so that a shape doesn't change with its place. `within` mainly
 * saves rows; results are not cropped to it, so callers must clip.
 */
#include "platform/draw/draw_geometry.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <ranges>
#include <utility>

#include "platform/base/memory.h"
#include "platform/draw/draw_region.h"

namespace zv {
namespace {

OwnedRegion RegionOf(const std::vector<RegionBox>& boxes) {
  OwnedRegion region = MakeRegion();
  SetRegionBoxes(region.get(), boxes);
  return region;
}

// Rounds up for a positive divisor. Division cuts towards zero, so only a positive remainder needs
// the extra one: 7 / 2 gives 3 + 1 = 4, and -7 / 2 stays at -3.
int64_t CeilDivide(int64_t value, int64_t divisor) {
  return value / divisor + (value % divisor > 0);
}

// Columns that an oval leaves free at each side of row `y`: pixel x is in when
// (2x + 1 - width)² height² + (2y + 1 - height)² width² <= width² height².
int OvalMargin(int width, int height, int y) {
  // Twice the distance of the row's centre from the oval's middle, which keeps half pixels whole.
  // For a 4 x 4 oval and y = 0 it is -3, the widest column that fits is 2, and the margin is
  // CeilDivide(1, 2) = 1: two pixels of four.
  const int64_t row = 2 * int64_t{y} + 1 - height;
  const auto fits = [&](int64_t column) {
    // Four factors of up to 16 bits each can pass 64 bits, hence the wider type.
    return static_cast<__int128>(column) * column * height * height <=
           (static_cast<__int128>(height) * height - row * row) * width * width;
  };
  const double part = static_cast<double>(row) / height;
  // The floating-point root is just a first guess. The two loops after it move it to the largest
  // value that passes the integer test, so rounding in sqrt can't change a pixel.
  int64_t reach = std::llround(width * std::sqrt(std::max(0.0, 1 - part * part)));
  while (reach > 0 && !fits(reach)) --reach;
  while (fits(reach + 1)) ++reach;
  return static_cast<int>(CeilDivide(width - 1 - reach, 2));
}

OwnedRegion RoundArea(const Rect& box, int ovalWidth, int ovalHeight, const Rect& within) {
  if (EmptyRect(&box)) return MakeRegion();
  // An oval larger than the box shrinks to it, and without a width or height the corners are
  // square.
  ovalWidth = std::clamp(ovalWidth, 0, box.right - box.left);
  ovalHeight = std::clamp(ovalHeight, 0, box.bottom - box.top);
  if (ovalWidth == 0 || ovalHeight == 0) return MakeRegion(box);

  const int corner = (ovalHeight + 1) / 2;
  // The straight middle part is one box. In an oval 5 rows high corner is 3, so this box would run
  // from row 3 to row 2 and is dropped below, while row 2 comes from both calls of addCorners.
  std::vector<RegionBox> rows{{box.left, box.top + corner, box.right, box.bottom - corner}};
  const auto addCorners = [&](int top, int bottom) {
    for (int row = std::max<int>(top, within.top); row < std::min<int>(bottom, within.bottom);
         ++row) {
      // Counting from the nearer end makes the lower corners mirror the upper ones.
      const int fromEnd = std::min(row - box.top, box.bottom - 1 - row);
      const int margin = OvalMargin(ovalWidth, ovalHeight, fromEnd);
      rows.push_back({box.left + margin, row, box.right - margin, row + 1});
    }
  };
  addCorners(box.top, box.top + corner);
  addCorners(box.bottom - corner, box.bottom);
  std::erase_if(rows, [](const RegionBox& b) { return b.left >= b.right || b.top >= b.bottom; });
  return RegionOf(rows);
}

struct Direction {
  double h, v;
};

// Twelve o'clock is 0, clockwise positive. Quarter turns are exact.
Direction DirectionOf(int degrees) {
  // Brings negative angles into 0 to 359: -90 becomes 270, which is quadrant 3 with a rest of 0
  // and points to the left.
  degrees = (degrees % 360 + 360) % 360;
  // Only the rest within the quadrant reaches cos and sin. Multiples of 90 therefore get exactly 1
  // and 0, and the switch turns the vector by swapping and negating.
  const double angle = degrees % 90 * M_PI / 180;
  const double along = std::cos(angle), across = std::sin(angle);
  switch (degrees / 90) {
    case 0: return {across, -along};
    case 1: return {along, across};
    case 2: return {-across, along};
    default: return {-along, -across};
  }
}

// The columns of a row on one side of a line: from the left end or up to the right end.
template <class IsInside>
RegionBox Side(int width, int row, IsInside isInside) {
  // The binary search needs a test that changes at most once along the row. With width 5 and
  // columns 3 and 4 inside, `left` is false, the search ends at 3 and the box covers 3 to 5. If no
  // column is inside, the box is empty at the right end.
  const bool left = isInside(0);
  const auto columns = std::views::iota(0, width);
  const int end = static_cast<int>(
      std::ranges::partition_point(columns, [&](int x) { return isInside(x) == left; }) -
      columns.begin());
  return left ? RegionBox{0, row, end, row + 1} : RegionBox{end, row, width, row + 1};
}

// Angles count on the oval scaled to a circle. The first side belongs to the wedge, the last not.
OwnedRegion WedgeArea(const DrawShape& arc, const Rect& within) {
  if (EmptyRect(&arc.box)) return MakeRegion();
  int start = arc.start, extent = arc.extent;
  // A negative extent is the same wedge from its other side: start 90 with extent -30 becomes
  // start 60 with extent 30.
  if (extent < 0) {
    start += extent;
    extent = -extent;
  }
  if (extent >= 360) return MakeRegion(arc.box);
  const Direction from = DirectionOf(start), to = DirectionOf(start + extent);
  const int width = arc.box.right - arc.box.left, height = arc.box.bottom - arc.box.top;

  std::vector<RegionBox> runs;
  // An extent of 0 runs no rows and gives an empty wedge.
  const int end = extent > 0 ? std::min(height, within.bottom - arc.box.top) : 0;
  for (int y = std::max(0, within.top - arc.box.top); y < end; ++y) {
    const double v = (2.0 * y + 1 - height) / height;
    // The sign of the cross product tells whether a pixel's centre lies within half a turn
    // clockwise of the direction. For twelve o'clock, (0, -1), it comes down to h >= 0, the right
    // half.
    const auto isAfter = [=](Direction side, int x) {
      return side.h * v - side.v * ((2.0 * x + 1 - width) / width) >= 0;
    };
    const RegionBox first = Side(width, y, [&](int x) { return isAfter(from, x); });
    const RegionBox last = Side(width, y, [&](int x) { return !isAfter(to, x); });
    // Each test covers half a turn. A wedge wider than that is whatever passes either test, a
    // narrower one what passes both.
    if (extent > 180)
      runs.insert(runs.end(), {first, last});
    else
      runs.push_back(
          {std::max(first.left, last.left), y, std::min(first.right, last.right), y + 1});
  }
  OwnedRegion wedge = RegionOf(runs);
  // The rows were counted from the corner of the box, so the region moves to its place last.
  OffsetRgn(wedge.get(), arc.box.left, arc.box.top);
  return wedge;
}

// The way of a pen from its upper end.
struct PenLine {
  PenLine(Point one, Point other, Point pen) : from(one), to(other), penSize(pen) {
    // The upper end comes first, and at equal height the left one. Rounding in ColumnsOfRow counts
    // from `from`, so without this swap a line would differ with its direction.
    if (to.v < from.v || (to.v == from.v && to.h < from.h)) std::swap(from, to);
  }
  int Height() const { return to.v - from.v; }

  Point from, to, penSize;
};

// The first and the last column that the way touches in a row, counted from its upper end.
std::pair<int, int> ColumnsOfRow(const PenLine& line, int row) {
  const int width = line.to.h - line.from.h, height = line.Height(), across = std::abs(width);
  const auto column = [&](int64_t steps) {
    return static_cast<int>(line.from.h + (width < 0 ? -steps : steps));
  };
  // A steep way has one column in each row, rounded to the nearest with halves towards the upper
  // end: across 1 and height 2 give steps 0, 0, 1.
  if (across <= height) {
    const int only = column(CeilDivide(int64_t{row} * across - height / 2, height));
    return {only, only};
  }
  // A flat way has a run of columns in each row, and each run starts right after the last step of
  // the row before. Across 4 and height 2 give steps 0-1, 2-3 and 4, the last one held back by the
  // min.
  const auto lastStep = [&](int64_t n) { return (n * across + across / 2) / height; };
  const int first = column(row == 0 ? 0 : lastStep(row - 1) + 1);
  const int last = column(std::min<int64_t>(across, lastStep(row)));
  return std::minmax(first, last);
}

void AddLineRows(const PenLine& line, const Rect& within, std::vector<RegionBox>& boxes) {
  const auto [from, to, pen] = line;
  const int height = line.Height();
  // Level and upright lines are one box. This also keeps a height of 0 from the divisions in
  // ColumnsOfRow.
  if (to.h == from.h || height == 0) {
    boxes.push_back({std::min(from.h, to.h), from.v, std::max(from.h, to.h) + pen.h, to.v + pen.v});
    return;
  }
  const int end = std::min(height + pen.v, within.bottom - from.v);
  for (int row = std::max(0, within.top - from.v); row < end; ++row) {
    // The pen reaches down, so a row is covered from the way's rows row - pen.v + 1 to row: with
    // pen.v 3, row 5 takes rows 3 to 5. The way keeps to one direction, so the outermost two rows
    // give the whole width.
    const auto first = ColumnsOfRow(line, std::max(0, row - pen.v + 1));
    const auto last = ColumnsOfRow(line, std::min(height, row));
    const RegionBox box{std::min(first.first, last.first), from.v + row,
                        std::max(first.second, last.second) + pen.h, from.v + row + 1};
    if (box.left < within.right && box.right > within.left) boxes.push_back(box);
  }
}

OwnedRegion PolygonFrame(PolyHandle polygon, Point penSize, const Rect& within) {
  // Limits how many boxes pile up before they are merged into the area. The test comes after each
  // line, so one line's rows may go beyond it; the last line merges whatever is left.
  constexpr size_t kMostBoxes = 1 << 16;  // kept beside the area
  const std::vector<Point> points = PolygonPoints(polygon);
  OwnedRegion area = MakeRegion();
  std::vector<RegionBox> boxes;
  // Only neighbouring points are joined; no line goes back from the last point to the first.
  for (size_t i = 1; i < points.size(); ++i) {
    AddLineRows(PenLine(points[i - 1], points[i], penSize), within, boxes);
    if (boxes.size() < kMostBoxes && i + 1 < points.size()) continue;
    UnionRgn(area.get(), RegionOf(boxes).get(), area.get());
    boxes.clear();
  }
  return area;
}

DrawShape InsetShape(const DrawShape& shape, Point penSize) {
  DrawShape inner = shape;
  InsetRect(&inner.box, penSize.h, penSize.v);
  // A corner oval loses the pen at both ends: width 16 with a pen of 3 leaves 10. At 0 the inner
  // corners turn square.
  inner.ovalWidth = static_cast<int16_t>(std::max(0, shape.ovalWidth - 2 * penSize.h));
  inner.ovalHeight = static_cast<int16_t>(std::max(0, shape.ovalHeight - 2 * penSize.v));
  return inner;
}

}  // namespace

OwnedRegion LineArea(Point from, Point to, Point penSize, const Rect& within) {
  if (penSize.h <= 0 || penSize.v <= 0) return MakeRegion();
  std::vector<RegionBox> boxes;
  AddLineRows(PenLine(from, to, penSize), within, boxes);
  return RegionOf(boxes);
}

OwnedRegion ShapeArea(const DrawShape& shape, const Rect& within) {
  const Rect& box = shape.box;
  OwnedRegion area;
  switch (shape.kind) {
    // Rectangles and regions come back whole, whatever `within` says.
    case DrawShape::rect: return MakeRegion(box);
    case DrawShape::roundRect: return RoundArea(box, shape.ovalWidth, shape.ovalHeight, within);
    case DrawShape::oval: return RoundArea(box, box.right - box.left, box.bottom - box.top, within);
    case DrawShape::arc:
      area = RoundArea(box, box.right - box.left, box.bottom - box.top, within);
      SectRgn(area.get(), WedgeArea(shape, within).get(), area.get());
      return area;
    case DrawShape::polygon: return PathsArea({PolygonPoints(shape.poly)}, within);
    case DrawShape::region:
      area = MakeRegion();
      // The caller gets a copy, which FrameArea then changes in place without touching the shape's
      // own region.
      CopyRgn(shape.rgn, area.get());
      return area;
  }
  return MakeRegion();
}

OwnedRegion FrameArea(const DrawShape& shape, Point penSize, const Rect& within) {
  if (penSize.h <= 0 || penSize.v <= 0) return MakeRegion();
  if (shape.kind == DrawShape::polygon) return PolygonFrame(shape.poly, penSize, within);

  OwnedRegion area = ShapeArea(shape, within), inner;
  if (shape.kind == DrawShape::region) {
    inner = ShapeArea(shape);
    InsetRgn(inner.get(), penSize.h, penSize.v);
  } else {
    DrawShape inset = InsetShape(shape, penSize);
    if (inset.kind == DrawShape::arc) inset.kind = DrawShape::oval;  // a ring, not a smaller wedge
    inner = ShapeArea(inset, within);
  }
  DiffRgn(area.get(), inner.get(), area.get());
  return area;
}

OwnedRegion PathsArea(const std::vector<std::vector<Point>>& paths, const Rect& within) {
  struct Edge {
    Point top, bottom;
  };
  std::vector<Edge> edges;
  // The modulo closes each path. Level edges are left out because they cross no row of pixel
  // centres.
  for (const auto& path : paths)
    for (size_t i = 0; i < path.size(); ++i) {
      const Point a = path[i], b = path[(i + 1) % path.size()];
      if (a.v != b.v) edges.push_back(a.v < b.v ? Edge{a, b} : Edge{b, a});
    }
  std::ranges::sort(edges, {}, [](const Edge& e) { return e.top.v; });

  std::vector<RegionBox> runs;
  std::vector<Edge> active;
  std::vector<int> crossings;
  size_t next = 0;
  for (int v = within.top; v < within.bottom; ++v) {
    // Without active edges the sweep jumps over the gap to the next edge, which may yield one row
    // below `within`.
    if (active.empty()) {
      if (next == edges.size()) break;
      v = std::max<int>(v, edges[next].top.v);
    }
    // Edges that ended above this row are passed over; that happens when the sweep starts below
    // their top.
    for (; next < edges.size() && edges[next].top.v <= v; ++next)
      if (edges[next].bottom.v > v) active.push_back(edges[next]);

    crossings.clear();
    for (const Edge& e : active) {  // the first pixel whose centre lies right of the edge
      const int64_t height = e.bottom.v - e.top.v, width = e.bottom.h - e.top.h;
      // Works in half pixels: for an edge from (0, 0) to (4, 4), row 1 gives (-4 + 12) / 8 = 1. A
      // centre right on the edge counts as right of it, so neighbours that share an edge don't
      // both take the pixel.
      crossings.push_back(static_cast<int>(
          CeilDivide((2 * int64_t{e.top.h} - 1) * height + (2 * int64_t{v - e.top.v} + 1) * width,
                     2 * height)));
    }
    std::ranges::sort(crossings);
    // Between the first and second crossing is inside, between the second and third outside.
    // Closed paths cross a row an even number of times, so none is left over.
    for (size_t i = 0; i + 1 < crossings.size(); i += 2)
      if (crossings[i] < crossings[i + 1])
        runs.push_back({crossings[i], v, crossings[i + 1], v + 1});
    // An edge covers its top row but not its bottom one, so where two edges join a row counts just
    // one of them. Equality is enough, since v jumps only while nothing is active.
    std::erase_if(active, [v](const Edge& e) { return e.bottom.v == v + 1; });
  }
  return RegionOf(runs);
}

std::vector<Point> PolygonPoints(PolyHandle polygon) {
  if (!polygon) return {};
  constexpr int kHeader = offsetof(Polygon, points);
  const Polygon& record = **polygon;
  // The smaller of the stored size and the handle's real one counts, so a wrong size field can't
  // lead past the block. An incomplete point at the end is dropped by the division.
  const int size = std::min(record.size + 0, GetHandleSize(reinterpret_cast<Handle>(polygon)));
  const int count = std::max(0, (size - kHeader) / static_cast<int>(sizeof(Point)));
  return {record.points, record.points + count};
}

void DrawOutline::AddLine(Point from, Point to) {
  // A region starts a new path whenever a line doesn't go on from the last point. A polygon stays
  // one path and ignores `from` after the first line.
  if (paths.empty() || (kind == kRegion && paths.back().back() != from)) paths.push_back({from});
  // Lines without length are kept as points of a polygon but add nothing to a region.
  if (kind == kPolygon || from != to) paths.back().push_back(to);
}

void DrawOutline::AddShape(const DrawShape& shape) {
  if (kind != kRegion) return;
  if (!shapes) shapes = MakeRegion();
  // Where framed shapes overlap they cancel out, the same odd-number rule that PathsArea follows.
  XorRgn(shapes.get(), ShapeArea(shape).get(), shapes.get());
}

}  // namespace zv
