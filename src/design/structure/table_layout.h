// Places for the boxes of tables in the plan of a structure: related ones close to each other, and
// as little as possible of the lines between them behind other boxes.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "platform/draw/draw_types.h"

namespace zv {

struct TableNode {
  int16_t width = 0, height = 0;  // of the box
  int16_t fieldCount = 0;
  struct Relation {
    int16_t field = 0;        // from 1
    size_t target = 0;        // a node
    int16_t targetField = 0;  // 0: the whole table
  };
  std::vector<Relation> relations;

  // The rest is the layout's own.
  int32_t x = 0, y = 0;
  bool isPlaced = false;
  std::vector<size_t> neighbours;
  int outgoing = 0, incoming = 0;
};

// The length of a horizontal or vertical line that lies in the rectangle, its edges included.
int32_t SegmentOverlap(int32_t x1, int32_t y1, int32_t x2, int32_t y2, const Rect& box);

struct LineCost {
  int64_t overlap = 0;  // with the boxes of other tables that have their place
  int64_t length = 0;
  auto operator<=>(const LineCost&) const = default;
};
LineCost RelationLineCost(const std::vector<TableNode>& nodes, size_t source,
                          const TableNode::Relation& relation);

// Gives each node its place; the top left corner of them all is at 0, 0. `goOn` is told how many
// are placed. False: it has stopped the work.
bool ArrangeTableNodes(std::vector<TableNode>& nodes, const std::function<bool(size_t)>& goOn);

}  // namespace zv
