/*
 * Places the boxes of tables so that the lines of their relations are short and run across few
 * other boxes. ArrangeTableNodes links the nodes to their neighbours, lets a Layout place them,
 * and shifts the result to start at 0. Layout works depth first: once a box has its place its
 * neighbours follow, each put where its lines to placed boxes cost least. Costs come from Path,
 * the three-part line of a relation, which RelationLineCost uses too.
 */
#include "design/structure/table_layout.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <optional>

#include "data/structure/structure_metrics.h"

namespace zv {
namespace {

// kGap keeps boxes apart, the two steps are the distances between places that are tried, and
// kChannel is how far outside a box a line runs when it goes round.
constexpr int32_t kGap = 20, kStep = 10, kCoarseStep = 40, kChannel = 23;

struct Box {
  int32_t left, top, right, bottom;
};

Box BoxOf(const TableNode& node) {
  return {node.x, node.y, node.x + node.width, node.y + node.height};
}

// How much of a segment lies in the box. It must be horizontal or vertical, its ends may come in
// either order, and running along an edge counts. From 0 to 100 across a box from 20 to 60 gives
// 40.
int32_t OverlapWith(int32_t x1, int32_t y1, int32_t x2, int32_t y2, const Box& box) {
  if (x1 > x2) std::swap(x1, x2);
  if (y1 > y2) std::swap(y1, y2);
  if (x2 < box.left || x1 > box.right || y2 < box.top || y1 > box.bottom) return 0;
  return x1 == x2 ? std::min(box.bottom, y2) - std::max(box.top, y1)
                  : std::min(box.right, x2) - std::max(box.left, x1);
}

// The middle of the row of a field; that of the title when the row isn't in the box.
int32_t RowOf(const TableNode& node, int16_t field) {
  constexpr int32_t kFrame = 14, kTitleMargin = 5;
  const StructureMetrics& metrics = ComputeStructureMetrics();
  // Fields count from 1; 0 stands for the title. With a title of 20 and rows of 12, field 3 has
  // row 20 + 24 + 14 = 58, which is shown if the box is at least 70 high; the line then meets it
  // at 64.
  const int32_t row = metrics.titleHeight + metrics.rowHeight * (field - 1) + kFrame;
  const bool isShown = field != 0 && row <= node.height - metrics.rowHeight;
  return node.y + (isShown ? row : (metrics.titleHeight + kTitleMargin) / 2) +
         metrics.rowHeight / 2;
}

// A line leaves a box at one side, changes its height in a channel and goes on to the other box.
struct Line {
  // All three are x: the ends at the two boxes, and where the line goes up or down.
  int32_t start, end, channel;
};
Line LineBetween(const Box& from, const Box& to) {
  const auto inside = [](int32_t a, int32_t b) { return Line{a, b, (a + b) / 2}; };
  // The channel lies between the boxes if there is room for two channel widths, 46. From 100 to
  // 160 it is at 130. In a narrower gap the line passes the target and enters it from its far
  // side.
  if (from.right < to.left)
    return to.left - from.right >= 2 * kChannel ? inside(from.right, to.left)
                                                : Line{from.right, to.right, to.right + kChannel};
  if (from.left > to.right)
    return from.left - to.right >= 2 * kChannel ? inside(from.left, to.right)
                                                : Line{from.left, to.left, to.left - kChannel};
  // The boxes share some width, so the line leaves and enters on the same side, with its channel
  // outside both.
  if (from.left > to.left) return {from.left, to.left, to.left - kChannel};
  return {from.right, to.right, std::max(from.right, to.right) + kChannel};
}

// Of the line of a relation, from row to row.
struct Path {
  Line line;
  int32_t startRow, endRow;

  int64_t Length() const {
    // With start 100, channel 130, end 160 and rows 40 and 70 this is 30 + 30 + 30 = 90.
    return std::abs(line.channel - line.start) + std::abs(endRow - startRow) +
           std::abs(line.end - line.channel);
  }
  int64_t OverlapWith(const Box& box) const {
    // Qualified, because the member of the same name hides the function.
    return zv::OverlapWith(line.start, startRow, line.channel, startRow, box) +
           zv::OverlapWith(line.channel, startRow, line.channel, endRow, box) +
           zv::OverlapWith(line.channel, endRow, line.end, endRow, box);
  }
};

// None: it leads from a field to itself.
std::optional<Path> PathOf(const std::vector<TableNode>& nodes, size_t source,
                           const TableNode::Relation& relation) {
  const TableNode &from = nodes[source], &to = nodes[relation.target];
  const bool isLoop = source == relation.target;
  if (isLoop && relation.field == relation.targetField) return std::nullopt;
  return Path{
      isLoop ? Line{from.x, from.x, from.x - kChannel} : LineBetween(BoxOf(from), BoxOf(to)),
      RowOf(from, relation.field), RowOf(to, relation.targetField)};
}

void LinkTableNodes(std::vector<TableNode>& nodes, size_t from, size_t to) {
  const auto add = [&](size_t node, size_t neighbour) {
    // Neighbours are noted once and in both directions, but every relation is counted: two from A
    // to B make one neighbour and an `outgoing` of 2. A table related to itself becomes its own
    // neighbour.
    std::vector<size_t>& known = nodes[node].neighbours;
    if (std::ranges::find(known, neighbour) == known.end()) known.push_back(neighbour);
  };
  add(from, to);
  add(to, from);
  ++nodes[from].outgoing;
  ++nodes[to].incoming;
}

// --- One layout ---

class Layout {
 public:
  Layout(std::vector<TableNode>& nodes, const std::function<bool(size_t)>& goOn)
      : fNodes(nodes), fGoOn(goOn), fSide(SideFor(nodes)) {}

  bool PlaceAll() {
    std::vector<size_t> all(fNodes.size());
    for (size_t i = 0; i < all.size(); ++i) all[i] = i;
    return PlaceInOrder(all);
  }

 private:
  struct Place {
    int32_t x, y;
  };

  // The boxes fill a third of the plane at most.
  static int32_t SideFor(const std::vector<TableNode>& nodes) {
    constexpr double kLeastSide = 2000, kRoom = 3;
    double area = 0;
    for (const TableNode& node : nodes)
      area += double(node.width + 2 * kGap) * double(node.height + 2 * kGap);
    // 100 boxes of 160 by 60 take 200 by 100 each with their gaps, 2,000,000 in all; three times
    // that gives a side of 2449. For 50 boxes the least side, 2000, applies.
    return static_cast<int32_t>(std::max(kLeastSide, std::sqrt(area * kRoom)));
  }

  // Tables with many relations and many fields come first, each followed by its neighbours.
  bool PlaceInOrder(std::vector<size_t> candidates) {
    // The second is compared with the first, which sorts downwards; equals keep their order. The
    // list is a copy, so the neighbours stored in a node aren't reordered.
    std::ranges::stable_sort(candidates, [this](size_t a, size_t b) {
      const TableNode &first = fNodes[a], &second = fNodes[b];
      return std::tie(second.outgoing, second.incoming, second.fieldCount) <
             std::tie(first.outgoing, first.incoming, first.fieldCount);
    });
    // isPlaced is asked when a node's turn comes, because placing an earlier one may have placed
    // it already. The first false ends the walk at every level of the recursion.
    return std::ranges::all_of(
        candidates, [this](size_t node) { return fNodes[node].isPlaced || PlaceTableNode(node); });
  }

  bool PlaceTableNode(size_t node) {
    TableNode& placed = fNodes[node];
    const bool hasPlacedNeighbour = std::ranges::any_of(
        placed.neighbours, [&](size_t other) { return fNodes[other].isPlaced; });
    hasPlacedNeighbour ? PlaceBesideNeighbours(node) : PlaceAnywhere(placed);
    // Set only now, so that the node didn't count as its own placed neighbour above. The place is
    // final from here on: fPlaced holds a copy of the box.
    placed.isPlaced = true;
    fPlaced.push_back({BoxOf(placed), node});
    if (!fGoOn(fPlaced.size())) return false;
    return PlaceInOrder(placed.neighbours);
  }

  bool IsFree(const TableNode& node, Place at) const {
    if (at.x < 0 || at.y < 0 || at.x + node.width > fSide || at.y + node.height > fSide)
      return false;
    const auto isInTheWay = [&](const PlacedBox& other) {
      // The gap belongs to the obstacle: next to a box that ends at 100, x = 120 is still refused
      // and 121 is free.
      return at.x - kGap <= other.box.right && at.x + node.width + kGap >= other.box.left &&
             at.y - kGap <= other.box.bottom && at.y + node.height + kGap >= other.box.top;
    };
    // Mostly the same box as at the last place.
    if (fObstacle < fPlaced.size() && isInTheWay(fPlaced[fObstacle])) return false;
    // An index equal to the size means that nothing is in the way.
    fObstacle = static_cast<size_t>(std::ranges::find_if(fPlaced, isInTheWay) - fPlaced.begin());
    return fObstacle == fPlaced.size();
  }

  // From the middle outwards, until `visit` answers true.
  template <class Visit>
  void Spiral(int32_t step, const Visit& visit) const {
    const int32_t middle = fSide / 2;
    if (visit(Place{middle, middle})) return;
    // Square rings around the middle. Each `way` gives one place on each of the four sides, and
    // stops short of `radius` so that no corner comes twice; the first ring has 8 places. Those
    // outside the plane are left to IsFree to refuse.
    for (int32_t radius = step; radius <= middle + step; radius += step)
      for (int32_t way = -radius; way < radius; way += step)
        for (const Place at :
             {Place{middle + way, middle - radius}, Place{middle + radius, middle + way},
              Place{middle - way, middle + radius}, Place{middle - radius, middle - way}})
          if (visit(at)) return;
  }

  void PlaceAnywhere(TableNode& node) const {
    Spiral(kStep, [&](Place at) {
      if (!IsFree(node, at)) return false;
      node.x = at.x;
      node.y = at.y;
      return true;
    });
  }

  // All lines between it and what has its place.
  std::vector<std::pair<size_t, TableNode::Relation>> LinesOf(size_t node) const {
    std::vector<std::pair<size_t, TableNode::Relation>> lines;
    // A relation of the table to itself is taken here, and the loop over the neighbours passes it
    // by, so it counts once.
    for (const auto& relation : fNodes[node].relations)
      if (fNodes[relation.target].isPlaced || relation.target == node)
        lines.emplace_back(node, relation);
    for (const size_t other : fNodes[node].neighbours)
      for (const auto& relation : fNodes[other].relations)
        if (fNodes[other].isPlaced && other != node && relation.target == node)
          lines.emplace_back(other, relation);
    return lines;
  }

  void PlaceBesideNeighbours(size_t number) {
    TableNode& node = fNodes[number];
    const auto lines = LinesOf(number);
    std::optional<std::pair<LineCost, Place>> best;
    std::vector<std::pair<Path, const std::pair<size_t, TableNode::Relation>*>> paths;
    // Answers false even for a good place, so that the spiral runs to its end and the cheapest
    // place wins, not the first. Of equal ones the earlier stays.
    const auto tryPlace = [&](Place at) {
      // Set before anything is tested, since PathOf reads the position from the node. After the
      // search it holds the last place tried, which is why the best is put back below.
      node.x = at.x;
      node.y = at.y;
      LineCost cost;
      paths.clear();
      for (const auto& line : lines)
        if (const auto path = PathOf(fNodes, line.first, line.second)) {
          cost.length += path->Length();
          paths.emplace_back(*path, &line);
        }
      // What costs least is tested first: overlaps only add to it.
      if ((best && cost >= best->first) || !IsFree(node, at)) return false;
      for (const auto& [path, line] : paths)
        for (const PlacedBox& other : fPlaced) {
          // A line always touches the boxes at its own ends.
          if (other.node == line->first || other.node == line->second.target) continue;
          cost.overlap += path.OverlapWith(other.box);
          if (best && cost >= best->first) return false;
        }
      best = {cost, at};
      return false;
    };
    Spiral(kCoarseStep, tryPlace);
    // The fine spiral is much longer, so it runs only if the coarse one met no free place.
    if (!best) Spiral(kStep, tryPlace);
    if (!best) return PlaceAnywhere(node);
    const Place rough = best->second;
    // 81 places, up to 40 away in both directions and 10 apart. `best` gives way only to a cheaper
    // one.
    for (int32_t dy = -kCoarseStep; dy <= kCoarseStep; dy += kStep)
      for (int32_t dx = -kCoarseStep; dx <= kCoarseStep; dx += kStep)
        tryPlace({rough.x + dx, rough.y + dy});
    node.x = best->second.x;
    node.y = best->second.y;
    AlignRows(node, lines);
  }

  // Up or down by less than a row, so that the shortest line is straight.
  void AlignRows(TableNode& node,
                 const std::vector<std::pair<size_t, TableNode::Relation>>& lines) const {
    // With a line height of 12 the heights tried go from 8 above to 8 below. IsFree isn't asked
    // again; the shift comes out of the gap around the box.
    const int32_t line = ComputeStructureMetrics().lineHeight, from = node.y - (line + 4) / 2;
    int64_t shortest = std::numeric_limits<int64_t>::max();
    int32_t best = node.y;
    for (int32_t y = std::max(from, 0); y < from + line + 5 && y + node.height <= fSide; ++y) {
      node.y = y;
      for (const auto& [source, relation] : lines) {
        // Measured from the node as it stands, so y is set first. The shortest single line
        // decides, not the sum.
        const int64_t length = RelationLineCost(fNodes, source, relation).length;
        if (length < shortest) shortest = length, best = y;
      }
    }
    node.y = best;
  }

  std::vector<TableNode>& fNodes;
  const std::function<bool(size_t)>& fGoOn;
  const int32_t fSide;
  struct PlacedBox {
    Box box;
    size_t node;
  };
  std::vector<PlacedBox> fPlaced;
  // Changed by IsFree, which is const: it remembers where to look first and has no effect on the
  // answer.
  mutable size_t fObstacle = 0;  // among them
};

}  // namespace

int32_t SegmentOverlap(int32_t x1, int32_t y1, int32_t x2, int32_t y2, const Rect& box) {
  return OverlapWith(x1, y1, x2, y2, {box.left, box.top, box.right, box.bottom});
}

LineCost RelationLineCost(const std::vector<TableNode>& nodes, size_t source,
                          const TableNode::Relation& relation) {
  const std::optional<Path> path = PathOf(nodes, source, relation);
  if (!path) return {};
  LineCost cost{.length = path->Length()};
  // Boxes without a place have no meaningful position yet, and those at the ends of the line are
  // touched in any case.
  for (size_t other = 0; other < nodes.size(); ++other)
    if (nodes[other].isPlaced && other != source && other != relation.target)
      cost.overlap += path->OverlapWith(BoxOf(nodes[other]));
  return cost;
}

bool ArrangeTableNodes(std::vector<TableNode>& nodes, const std::function<bool(size_t)>& goOn) {
  // Must come before the layout, which sorts by these counts and follows the neighbours.
  for (size_t node = 0; node < nodes.size(); ++node)
    for (const TableNode::Relation& relation : nodes[node].relations)
      LinkTableNodes(nodes, node, relation.target);
  // When it was stopped, the nodes hold unfinished places that the caller must not use.
  if (!Layout(nodes, goOn).PlaceAll()) return false;
  int32_t left = std::numeric_limits<int32_t>::max(), top = left;
  for (const TableNode& node : nodes) {
    left = std::min(left, node.x);
    top = std::min(top, node.y);
  }
  // The layout grew from the middle of the plane. If the least x is 900 and the least y 850, a box
  // at 940, 850 ends at 40, 0.
  for (TableNode& node : nodes) {
    node.x -= left;
    node.y -= top;
  }
  return true;
}

}  // namespace zv
