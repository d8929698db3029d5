/*
 * Finds how far a dragged object has to shift so that it lines up with others, and the guides that
 * show it. FindSnap compares each wanted anchor of the object with the same anchor of the others
 * and keeps one best candidate per anchor. Choose then settles each axis by itself: the smallest
 * distance wins, and if it is within reach it becomes the shift. Nothing is kept between calls.
 */
#include "toolbox/views/canvas/canvas_snap.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>

namespace zv {
namespace {

constexpr int32_t kReach = 4;       // how near an edge has to come
constexpr int32_t kSpacing = 20;    // between neighbours
constexpr int kVerticalPlaces = 4;  // the first anchors; their guides lie
constexpr int kAnchors = 7;

struct Span {
  int32_t from, to;

  // Both ends belong to the span, so 0 to 10 meets 10 to 20.
  bool Meets(const Span& other) const { return from <= other.to && other.from <= to; }
  void Include(const Span& other) {
    from = std::min(from, other.from);
    to = std::max(to, other.to);
  }
};

// In the order of the bits of SnapAnchor. Nothing: it has no baseline.
using Places = std::array<std::optional<int32_t>, kAnchors>;
// The index is the bit number in SnapAnchor. Index 5, the middle between left and right, isn't in
// kAllAnchors, so it counts only if a caller sets 0x20; it keeps the right edge at 6.
Places PlacesOf(const CanvasObject& object) {
  const VRect& rect = object.bounds;
  return {rect.GetY(), rect.GetY() + rect.GetHeight() / 2, rect.GetBottom(), object.baseline,
          rect.GetX(), rect.GetX() + rect.GetWidth() / 2,  rect.GetRight()};
}

Span AcrossOf(const VRect& rect, bool isVertical) {
  return isVertical ? Span{rect.GetY(), rect.GetBottom()} : Span{rect.GetX(), rect.GetRight()};
}

// The nearest place for one anchor.
struct Candidate {
  // Far beyond kReach, so an anchor that found no partner can't make Choose snap.
  int32_t distance = 65536;
  int32_t place = 0;
  Span span{};
};

void Test(Candidate& best, int32_t moving, int32_t place, const Span& own) {
  const int32_t distance = moving - place;
  // Strictly nearer, so at equal distance the first place stays. A new place starts its span again
  // from the moving object alone.
  if (std::abs(distance) < std::abs(best.distance)) best = {distance, place, own};
}

// Beside the other one, at the usual distance.
std::optional<int32_t> SpacedPlace(int anchor, const Places& other) {
  constexpr int kTop = 0, kBottom = 2, kLeft = 4, kRight = 6;
  switch (anchor) {
    // If the other one ends at 140, the top sticks at 160. The edges can be read unchecked, as
    // PlacesOf leaves out nothing but a baseline.
    case kTop: return *other[kBottom] + kSpacing;
    case kLeft: return *other[kRight] + kSpacing;
    case kBottom: return *other[kTop] - kSpacing;
    case kRight: return *other[kLeft] - kSpacing;
    default: return {};
  }
}

// How far one axis has to go. Each anchor that fits then has its guide.
int32_t Choose(const std::array<Candidate, kAnchors>& best, int first, int last,
               std::vector<SnapGuide>& guides) {
  const auto nearest = std::min_element(best.begin() + first, best.begin() + last,
                                        [](const Candidate& a, const Candidate& b) {
                                          return std::abs(a.distance) < std::abs(b.distance);
                                        });
  if (std::abs(nearest->distance) > kReach) return 0;
  for (int anchor = first; anchor < last; ++anchor) {
    const Candidate& candidate = best[anchor];
    // Compared with its sign: a shift that cures a distance of 3 doesn't bring an anchor at -3
    // into line, so that one gets no guide.
    if (candidate.distance == nearest->distance)
      guides.push_back({first > 0, candidate.place, candidate.span.from, candidate.span.to});
  }
  return -nearest->distance;
}

}  // namespace

Snap FindSnap(const CanvasObject& moving, const std::vector<CanvasObject>& others,
              uint8_t anchors) {
  std::array<Candidate, kAnchors> best;
  const Places own = PlacesOf(moving);
  for (const CanvasObject& object : others) {
    // Selected objects are left out because an object must not stick to what is selected along
    // with it.
    if (object.isSelected || !object.attracts || object.key == moving.key) continue;
    const Places places = PlacesOf(object);
    for (int anchor = 0; anchor < kAnchors; ++anchor) {
      if (!(anchors >> anchor & 1) || !own[anchor] || !places[anchor]) continue;
      const bool isVertical = anchor >= kVerticalPlaces;
      const Span across = AcrossOf(moving.bounds, isVertical),
                 theirs = AcrossOf(object.bounds, isVertical);
      Candidate& candidate = best[anchor];
      Test(candidate, *own[anchor], *places[anchor], across);
      const auto spaced = SpacedPlace(anchor, places);
      // The usual distance counts only between real neighbours: for left and right edges the two
      // must share some height, for top and bottom some width.
      if (spaced && across.Meets(theirs)) Test(candidate, *own[anchor], *spaced, across);
      const bool fits = candidate.place == *places[anchor] || candidate.place == spaced;
      // Also reached when an earlier object set the same place, so one guide grows across all that
      // align there.
      if (fits) candidate.span.Include(theirs);
    }
  }
  Snap snap;
  snap.dv = Choose(best, 0, kVerticalPlaces, snap.guides);
  snap.dh = Choose(best, kVerticalPlaces, kAnchors, snap.guides);
  return snap;
}

}  // namespace zv
