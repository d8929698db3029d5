/*
 * Works out new places for a set of objects so that they share a line or stand at equal distances,
 * and hands them back as a CanvasChange without touching the objects themselves. ArrangeObjects
 * runs ArrangeIn across and then down, and ArrangeIn chooses between one line, equal gaps and
 * equal steps. The sums are done on an Extent, one dimension at a time, so the same code serves
 * both directions. Add collects the results; an object that isn't movable or is already in place
 * gets no entry.
 */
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

// Objects that can't move still count in `all`, so the others may line up with one of them. Fewer
// than two give a change without places.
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
      // Halves once, after all is summed up. With `all` from 0 to 100 and an object from 10 to 31
      // the way is (100 - 41) / 2 = 29, which brings it to 39 to 60.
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
  // The room between the outermost two, less the lengths in between, is what the gaps share.
  // Extents 0-10, 20-30 and 50-60 leave 40 - 10 = 30, so two gaps of 15, and the middle one begins
  // at 25. Where objects are too long for the room, `gaps` is negative and they overlap evenly.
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
    // Goes on from the computed place, also after an object that Add has left where it was.
    place += gap + own.Length();
  }
  return change;
}

namespace {

// The place that counts, between the edges of an extent.
int32_t PlaceOf(const Extent& extent, CanvasOrder::Edge edge) {
  return edge == CanvasOrder::kFirst    ? extent.from
         : edge == CanvasOrder::kMiddle ? (extent.from + extent.to) / 2
                                        : extent.to;
}

CanvasChange SpreadObjects(std::vector<CanvasObject> objects, CanvasOrder::Edge edge,
                           bool horizontally) {
  CanvasChange change{CanvasAction::kDistribute, {}};
  if (objects.size() < 3) return change;
  const auto placeOf = [=](const CanvasObject& object) {
    return PlaceOf(ExtentOf(object.bounds, horizontally), edge);
  };
  std::ranges::stable_sort(objects, {}, placeOf);
  // `left` counts the steps still to come. Places 0, 1, 5 and 11 have a span of 11: a step of 3,
  // then 8 / 2 = 4, so the middle ones come to 3 and 7, and 4 remains before the last.
  int32_t place = placeOf(objects.front()), left = static_cast<int32_t>(objects.size()) - 1;
  int32_t span = placeOf(objects.back()) - place;
  for (size_t n = 1; n + 1 < objects.size(); ++n, --left) {
    const int32_t step = span / left;
    span -= step;
    place += step;
    Add(change, objects[n], place - placeOf(objects[n]), horizontally);
  }
  return change;
}

CanvasChange ArrangeIn(const std::vector<CanvasObject>& objects, const CanvasOrder& order,
                       bool horizontally, const VRect* reference) {
  if (order.edge == CanvasOrder::kStays) return {};
  if (order.edge == CanvasOrder::kGaps)
    return order.isSpread ? DistributeObjects(objects, horizontally) : CanvasChange();
  if (order.isSpread) return SpreadObjects(objects, order.edge, horizontally);
  if (!reference) {
    const auto first = horizontally ? CanvasLine::kLeft : CanvasLine::kTop;
    // Rests on the order of both enums: kLast is 3, which gives 0 + 3 - 1 = kRight across and 3 +
    // 3 - 1 = kBottom down.
    return AlignObjects(objects, static_cast<CanvasLine>(static_cast<int>(first) + order.edge - 1));
  }
  // With a reference even a single object moves, while AlignObjects wants two.
  CanvasChange change{CanvasAction::kAlign, {}};
  const int32_t line = PlaceOf(ExtentOf(*reference, horizontally), order.edge);
  for (const CanvasObject& object : objects) {
    const Extent own = ExtentOf(object.bounds, horizontally);
    Add(change, object, line - PlaceOf(own, order.edge), horizontally);
  }
  return change;
}

}  // namespace

CanvasChange ArrangeObjects(const std::vector<CanvasObject>& objects, const CanvasOrder& across,
                            const CanvasOrder& down, const VRect* reference) {
  CanvasChange change = ArrangeIn(objects, across, true, reference);
  // The second pass starts from where the first one puts the objects, because a place holds both
  // coordinates: from the old bounds it would undo the move across.
  std::vector<CanvasObject> moved = objects;
  for (CanvasObject& object : moved)
    if (const VRect* place = change.Find(object.key)) object.bounds = *place;
  const CanvasChange second = ArrangeIn(moved, down, false, reference);
  for (const auto& [key, place] : second.places) {
    // Keeps one entry for a key. The later place already has the move across in it.
    std::erase_if(change.places, [=](const auto& earlier) { return earlier.first == key; });
    change.places.emplace_back(key, place);
  }
  change.action = second.places.empty() ? change.action : second.action;
  return change;
}

}  // namespace zv
