#include "toolbox/views/canvas/canvas_arrange.h"

#include <algorithm>

namespace zv {
namespace {

// One dimension of a rectangle, whatever way a line runs.
struct Extent {
  int32_t from, to;

  int32_t Length() const { return to - from; }
};
Extent ExtentOf(const VRect& rect, bool horizontally) {
  const auto [from, to] = horizontally ? std::minmax({rect.GetX(), rect.GetRight()})
                                       : std::minmax({rect.GetY(), rect.GetBottom()});
  return {from, to};
}

void Add(CanvasChange& change, const CanvasObject& object, int32_t way, bool horizontally) {
  if (way == 0 || !object.isMovable) return;
  VRect place = object.bounds;
  place.SetPosition(place.GetX() + (horizontally ? way : 0),
                    place.GetY() + (horizontally ? 0 : way));
  change.places.emplace_back(object.key, place);
}

}  // namespace

CanvasChange AlignObjects(const std::vector<CanvasObject>& objects, CanvasLine line) {
  CanvasChange change{CanvasAction::kAlign, {}};
  if (objects.size() < 2) return change;
  const bool horizontally = line <= CanvasLine::kRight;
  Extent all = ExtentOf(objects.front().bounds, horizontally);
  for (const CanvasObject& object : objects) {
    const Extent own = ExtentOf(object.bounds, horizontally);
    all = {std::min(all.from, own.from), std::max(all.to, own.to)};
  }
  for (const CanvasObject& object : objects) {
    const Extent own = ExtentOf(object.bounds, horizontally);
    int32_t way = 0;
    switch (line) {
      case CanvasLine::kLeft:
      case CanvasLine::kTop: way = all.from - own.from; break;
      case CanvasLine::kRight:
      case CanvasLine::kBottom: way = all.to - own.to; break;
      default: way = (all.from + all.to - own.from - own.to) / 2; break;
    }
    Add(change, object, way, horizontally);
  }
  return change;
}

CanvasChange DistributeObjects(const std::vector<CanvasObject>& objects, bool horizontally) {
  CanvasChange change{CanvasAction::kDistribute, {}};
  if (objects.size() < 3) return change;
  std::vector<CanvasObject> sorted = objects;
  std::ranges::stable_sort(sorted, {}, [=](const CanvasObject& object) {
    return ExtentOf(object.bounds, horizontally).from;
  });
  const int32_t from = ExtentOf(sorted.front().bounds, horizontally).to;
  int32_t gaps = ExtentOf(sorted.back().bounds, horizontally).from - from;
  for (size_t n = 1; n + 1 < sorted.size(); ++n)
    gaps -= ExtentOf(sorted[n].bounds, horizontally).Length();
  int32_t place = from, left = static_cast<int32_t>(sorted.size()) - 1;
  for (size_t n = 1; n + 1 < sorted.size(); ++n, --left) {
    const int32_t gap = gaps / left;  // what a pixel can't divide goes to the last ones
    gaps -= gap;
    const Extent own = ExtentOf(sorted[n].bounds, horizontally);
    Add(change, sorted[n], place + gap - own.from, horizontally);
    place += gap + own.Length();
  }
  return change;
}

}  // namespace zv
