/*
 * Keeps each region as a pixman list of 32-bit boxes, and clips it back to the signed 16-bit range
 * after a change that could leave that range. Set operations go straight to pixman, while changes
 * to single boxes copy the list out, edit it and rebuild the region from it. Storing turns the
 * boxes into rows of edge columns and writes only the columns that differ from the row above;
 * reading replays those differences into boxes. An outline being recorded stays with the current
 * port until the closing call turns it into an area.
 */
#include "platform/draw/draw_region.h"

#include <pixman.h>

#include <algorithm>
#include <cstring>

#include "platform/base/memory.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_geometry.h"

namespace zv {

// Owns pixman's storage, which may lie on the heap. A plain member copy would have two owners free
// the same block, so copying is deleted and CopyRgn goes through pixman.
struct Region {
  pixman_region32_t boxes;

  Region() { pixman_region32_init(&boxes); }
  ~Region() { pixman_region32_fini(&boxes); }
  Region(const Region&) = delete;
  Region& operator=(const Region&) = delete;
};

namespace {

constexpr int kLeast = -32768, kGreatest = 32767;
constexpr int16_t kRowEnd = 0x7FFF;
// Five 16-bit words: the size, then top, left, bottom and right.
constexpr size_t kRegionHeader = 10;
// A stored region of 32 KB can stand for far more rectangles than any drawing has.
constexpr size_t kMostStoredBoxes = 1 << 20;

// RegionBoxes hands out pixman's own array under this type, so the two structs must also keep the
// same field order, which this does not check.
static_assert(sizeof(RegionBox) == sizeof(pixman_box32_t));

// Looks at the extents first, so a region already in range costs no intersection. The clip is
// 65535 wide and high, from -32768 up to an exclusive edge of 32767, so every edge fits an
// int16_t.
void KeepCoordinatesShort(RgnHandle region) {
  const auto& e = region->boxes.extents;
  if (e.x1 < kLeast || e.y1 < kLeast || e.x2 > kGreatest || e.y2 > kGreatest)
    pixman_region32_intersect_rect(&region->boxes, &region->boxes, kLeast, kLeast,
                                   kGreatest - kLeast, kGreatest - kLeast);
}

template <class Change>
void ChangeBoxes(RgnHandle region, Change change) {
  // This span points into the region's storage, which SetRegionBoxes frees, so the boxes are
  // edited in a copy.
  const auto boxes = RegionBoxes(region);
  std::vector<RegionBox> changed(boxes.begin(), boxes.end());
  for (RegionBox& box : changed) change(box);
  SetRegionBoxes(region, changed);
}

// Grows each box on its own and lets the rebuild merge the overlaps. With dh 2 and dv 3, a box
// from (10, 10) to (20, 20) becomes (8, 7) to (22, 23). Negative amounts would open gaps between
// touching boxes, so callers pass none.
void GrowRegion(RgnHandle region, int dh, int dv) {
  ChangeBoxes(region, [=](RegionBox& b) {
    b = {b.left - dh, b.top - dv, b.right + dh, b.bottom + dv};
  });
}

// The columns at which a row of the region swaps between outside and inside, for each row that
// differs from the one above.
struct Row {
  int v;
  std::vector<int> edges;
};

// Relies on pixman's order: boxes sorted by top, then left, with equal tops sharing one bottom.
// Boxes 0 to 10 wide at rows 0 to 5 and 8 to 12 give 0:{0, 10}, 5:{}, 8:{0, 10}, 12:{}. The empty
// rows close the spans above them.
std::vector<Row> RowsOf(RgnHandle region) {
  std::vector<Row> rows;
  int bottom = kLeast;
  for (const RegionBox& box : RegionBoxes(region)) {
    if (rows.empty() || rows.back().v != box.top) {
      if (!rows.empty() && bottom < box.top) rows.push_back({bottom, {}});
      rows.push_back({box.top, {}});
    }
    rows.back().edges.insert(rows.back().edges.end(), {box.left, box.right});
    bottom = box.bottom;
  }
  if (!rows.empty()) rows.push_back({bottom, {}});
  return rows;
}

// Both lists must be sorted. Columns found in both cancel out: {0, 10} and {0, 20} give {10, 20}.
// The same step works both ways, since applying those swaps to {0, 10} gives {0, 20} again.
std::vector<int> EdgesOfOne(const std::vector<int>& a, const std::vector<int>& b) {
  std::vector<int> swaps;
  std::ranges::set_symmetric_difference(a, b, std::back_inserter(swaps));
  return swaps;
}

void AppendWord(std::vector<uint8_t>& bytes, int word) {
  bytes.push_back(static_cast<uint8_t>(word >> 8));
  bytes.push_back(static_cast<uint8_t>(word));
}

// The scan data behind the header: rows, each ended by kRowEnd, and a last kRowEnd.
bool ReadRows(std::span<const be16> words, std::vector<RegionBox>& boxes) {
  std::vector<int> edges;
  size_t at = 0;
  // One less than the smallest coordinate, so that a first row at -32768 still passes the check
  // that rows strictly descend.
  int above = kLeast - 1;
  while (at < words.size()) {
    const int v = words[at++];
    // The end counts only when the last row has closed all spans; otherwise a box would have no
    // bottom.
    if (v == kRowEnd) return edges.empty();
    if (v <= above) return false;
    // The edges still describe the row above, which holds down to v, so its boxes can be made only
    // now.
    for (size_t i = 0; i + 1 < edges.size(); i += 2)
      boxes.push_back({edges[i], above, edges[i + 1], v});
    if (boxes.size() > kMostStoredBoxes) return false;

    std::vector<int> swaps;
    while (at < words.size() && words[at] != kRowEnd) swaps.push_back(words[at++]);
    // Steps over the row's end mark. If the words ran out instead, the loop ends and the data is
    // refused.
    ++at;
    // EdgesOfOne needs sorted input, and stored data need not be in order.
    std::ranges::sort(swaps);
    edges = EdgesOfOne(edges, swaps);
    if (edges.size() % 2 != 0) return false;
    above = v;
  }
  return false;
}

}  // namespace

// The span is a view into the region and holds only until the region is next changed or disposed
// of.
std::span<const RegionBox> RegionBoxes(RgnHandle region) {
  int count = 0;
  const auto* boxes = pixman_region32_rectangles(&region->boxes, &count);
  return {reinterpret_cast<const RegionBox*>(boxes), static_cast<size_t>(count)};
}

// Empty and inverted boxes are dropped, and pixman merges the rest, so the input may overlap and
// come in any order.
void SetRegionBoxes(RgnHandle region, const std::vector<RegionBox>& boxes) {
  std::vector<pixman_box32_t> filled;
  filled.reserve(boxes.size());
  for (const RegionBox& b : boxes)
    if (b.left < b.right && b.top < b.bottom) filled.push_back({b.left, b.top, b.right, b.bottom});
  // The init call below overwrites the struct without freeing what it held.
  pixman_region32_fini(&region->boxes);
  pixman_region32_init_rects(&region->boxes, filled.data(), static_cast<int>(filled.size()));
  KeepCoordinatesShort(region);
}

OwnedRegion MakeRegion() { return OwnedRegion(new Region); }

OwnedRegion MakeRegion(const Rect& box) {
  OwnedRegion region = MakeRegion();
  RectRgn(region.get(), &box);
  return region;
}

RgnHandle NewRgn() { return new Region; }

void DisposeRgn(RgnHandle region) { delete region; }

void CopyRgn(RgnHandle from, RgnHandle to) { pixman_region32_copy(&to->boxes, &from->boxes); }

void SetEmptyRgn(RgnHandle region) { pixman_region32_clear(&region->boxes); }

void RectRgn(RgnHandle region, const Rect* box) {
  SetRectRgn(region, box->left, box->top, box->right, box->bottom);
}

void SetRectRgn(RgnHandle region, int left, int top, int right, int bottom) {
  pixman_region32_clear(&region->boxes);
  if (left < right && top < bottom) {
    pixman_region32_union_rect(&region->boxes, &region->boxes, left, top, right - left,
                               bottom - top);
    KeepCoordinatesShort(region);
  }
}

// Pixels moved out of the 16-bit range are cut off, and moving the region back does not restore
// them.
void OffsetRgn(RgnHandle region, int dh, int dv) {
  pixman_region32_translate(&region->boxes, dh, dv);
  KeepCoordinatesShort(region);
}

// Shrinks by growing the surroundings into the region. For a square from 0 to 10 inset by 2, the
// frame spans -3 to 13, its left part from -3 to 0 grows to reach 2, and 2 to 8 remains. Growing
// whole boxes inwards would be wrong where boxes touch. Each axis has its own sign, so one call
// can shrink one way and then grow the other.
void InsetRgn(RgnHandle region, int dh, int dv) {
  if (EmptyRgn(region)) return;
  const auto& e = region->boxes.extents;
  const int h = std::max(dh, 0), v = std::max(dv, 0);
  if (h > 0 || v > 0) {
    Region outside;  // its pixels reach as far into the region as the inset says
    pixman_region32_union_rect(&outside.boxes, &outside.boxes, e.x1 - h - 1, e.y1 - v - 1,
                               e.x2 - e.x1 + 2 * h + 2, e.y2 - e.y1 + 2 * v + 2);
    pixman_region32_subtract(&outside.boxes, &outside.boxes, &region->boxes);
    GrowRegion(&outside, h, v);
    pixman_region32_subtract(&region->boxes, &region->boxes, &outside.boxes);
  }
  if (dh < 0 || dv < 0) GrowRegion(region, std::max(-dh, 0), std::max(-dv, 0));
}

// The casts lose nothing, as regions are kept within 16 bits. A box that scales down to no width
// or height vanishes in the rebuild.
void MapRgn(RgnHandle region, const Rect* from, const Rect* to) {
  ChangeBoxes(region, [=](RegionBox& b) {
    Rect r{static_cast<int16_t>(b.top), static_cast<int16_t>(b.left),
           static_cast<int16_t>(b.bottom), static_cast<int16_t>(b.right)};
    MapRect(&r, from, to);
    b = {r.left, r.top, r.right, r.bottom};
  });
}

void SectRgn(RgnHandle a, RgnHandle b, RgnHandle result) {
  pixman_region32_intersect(&result->boxes, &a->boxes, &b->boxes);
}

void UnionRgn(RgnHandle a, RgnHandle b, RgnHandle result) {
  pixman_region32_union(&result->boxes, &a->boxes, &b->boxes);
}

void DiffRgn(RgnHandle a, RgnHandle b, RgnHandle result) {
  pixman_region32_subtract(&result->boxes, &a->boxes, &b->boxes);
}

void XorRgn(RgnHandle a, RgnHandle b, RgnHandle result) {
  // The shared part is taken first, because the union may overwrite a source when the result is
  // one of them.
  Region shared;
  pixman_region32_intersect(&shared.boxes, &a->boxes, &b->boxes);
  pixman_region32_union(&result->boxes, &a->boxes, &b->boxes);
  pixman_region32_subtract(&result->boxes, &result->boxes, &shared.boxes);
}

Boolean PtInRgn(Point p, RgnHandle region) {
  return pixman_region32_contains_point(&region->boxes, p.h, p.v, nullptr) != 0;
}

Boolean RectInRgn(const Rect* box, RgnHandle region) {
  if (EmptyRect(box)) return false;
  pixman_box32_t b{box->left, box->top, box->right, box->bottom};
  return pixman_region32_contains_rectangle(&region->boxes, &b) != PIXMAN_REGION_OUT;
}

// Emptiness is compared first, so two empty regions are equal whatever extents they still hold.
Boolean EqualRgn(RgnHandle a, RgnHandle b) {
  return EmptyRgn(a) ? EmptyRgn(b) : pixman_region32_equal(&a->boxes, &b->boxes) != 0;
}

Boolean EmptyRgn(RgnHandle region) { return !pixman_region32_not_empty(&region->boxes); }

// An empty region gives an all-zero box, not the extents left in it.
Rect* GetRegionBounds(RgnHandle region, Rect* out) {
  const auto& e = region->boxes.extents;
  *out = {};
  if (!EmptyRgn(region)) SetRect(out, e.x1, e.y1, e.x2, e.y2);
  return out;
}

// An empty region counts as rectangular, so RegionToBytes stores it as a bare header.
Boolean IsRegionRectangular(RgnHandle region) {
  return pixman_region32_n_rects(&region->boxes) <= 1;
}

void OpenRgn() {
  CGrafPtr port = DrawCurrentPort();
  port->outline = std::make_unique<DrawOutline>(DrawOutline::kRegion);
}

void CloseRgn(RgnHandle region) {
  CGrafPtr port = DrawCurrentPort();
  if (!port->outline || port->outline->kind != DrawOutline::kRegion) return;
  const OwnedRegion inside = PathsArea(port->outline->paths);
  // Exclusive or keeps the odd-count rule across both sources: a pixel inside a path and a shape
  // drops out.
  if (port->outline->shapes) XorRgn(inside.get(), port->outline->shapes.get(), inside.get());
  port->outline.reset();
  CopyRgn(inside.get(), region);
}

// Rows 0 to 5 spanning 0 to 10, above rows 5 to 8 spanning 0 to 20, are written as 0 0 10 end, 5
// 10 20 end, 8 0 20 end, end. That is 13 words after the header, 36 bytes in all. The first two
// bytes are filled in last, once the size is known.
std::vector<uint8_t> RegionToBytes(RgnHandle region) {
  Rect box;
  GetRegionBounds(region, &box);
  std::vector<uint8_t> bytes(2);
  for (int side : {box.top, box.left, box.bottom, box.right}) AppendWord(bytes, side);
  if (!IsRegionRectangular(region)) {
    std::vector<int> above;
    for (Row& row : RowsOf(region)) {
      AppendWord(bytes, row.v);
      for (int h : EdgesOfOne(above, row.edges)) AppendWord(bytes, h);
      AppendWord(bytes, kRowEnd);
      above = std::move(row.edges);
    }
    AppendWord(bytes, kRowEnd);
  }
  if (bytes.size() > 0x7FFF) return {};
  bytes[0] = static_cast<uint8_t>(bytes.size() >> 8);
  bytes[1] = static_cast<uint8_t>(bytes.size());
  return bytes;
}

// Returns the bytes used, or 0 on failure. The region is emptied first, so that a refusal at any
// step leaves it empty.
size_t RegionFromBytes(std::span<const uint8_t> bytes, RgnHandle region) {
  SetEmptyRgn(region);
  if (bytes.size() < kRegionHeader) return 0;
  const auto* words = reinterpret_cast<const be16*>(bytes.data());
  const int size = words[0];
  if (size < static_cast<int>(kRegionHeader) || size > static_cast<int>(bytes.size())) return 0;
  if (size == kRegionHeader) {
    // The words hold top before left, while SetRectRgn takes left first.
    SetRectRgn(region, words[2], words[1], words[4], words[3]);
    return size;
  }
  std::vector<RegionBox> boxes;
  // The stored box is not used here: the bounds follow from the rows themselves.
  if (!ReadRows({words + 5, (size - kRegionHeader) / 2}, boxes)) return 0;
  SetRegionBoxes(region, boxes);
  return size;
}

Handle RgnToHandle(RgnHandle region) {
  const std::vector<uint8_t> bytes = RegionToBytes(region);
  return bytes.empty() ? nullptr : NewHandleOf(bytes.data(), bytes.size());
}

Boolean HandleToRgn(Handle stored, RgnHandle region) {
  const auto* bytes = reinterpret_cast<const uint8_t*>(*stored);
  return RegionFromBytes({bytes, static_cast<size_t>(GetHandleSize(stored))}, region) != 0;
}

}  // namespace zv
