/*
 * Finds the text that labels an input by comparing rectangles; the visible text with the smallest
 * distance wins.
 */
#include "web/forms/input_labels.h"

#include <algorithm>

namespace zv {
namespace {

constexpr int kFarthestLeft = 200, kFarthestAbove = 16;

// Of the text; nothing: it belongs to something else.
int DistanceOf(const Rect& text, const Rect& input) {
  constexpr int kNone = INT16_MAX;
  const bool isInLine = text.top < input.bottom && text.bottom > input.top;
  // Down to -16 is accepted, so a text that reaches a little into the input still counts.
  const int left = input.left - text.right, above = input.top - text.bottom;
  if (isInLine) return left >= -kFarthestAbove && left <= kFarthestLeft ? left : kNone;
  const bool isOver = text.left < input.right && text.right > input.left;
  // Adding the farthest left distance ranks texts above behind those beside: 5 above counts 205,
  // 150 to the left 150.
  return isOver && above >= 0 && above <= kFarthestAbove ? kFarthestLeft + above : kNone;
}

}  // namespace

std::string WebLabelOf(const FormChain& objects, const FormObjectRecord& input) {
  const TextRecord* nearest = nullptr;
  int distance = INT16_MAX;
  for (const FormObjectRecord& object : objects) {
    if (object.kind != kTextObject || object.isHidden) continue;
    const int found = DistanceOf(object.bounds, input.bounds);
    // A text without a distance has INT16_MAX, the starting value, and so is passed over.
    if (found >= distance) continue;
    distance = found;
    nearest = static_cast<const TextRecord*>(&object);
  }
  return nearest ? nearest->characters : std::string(input.name.View());
}

}  // namespace zv
