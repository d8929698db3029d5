// How far splitters may move. All that concerns them is the same for both directions, so it is
// worked out for one that moves to the left and right; for the others the plane is turned over.
#pragma once

#include <vector>

#include "forms/model/runtime/form_object.h"

namespace zv {

// In form coordinates, `left` and `right` along the way of the splitter.
struct SplitBox {
  int32_t left = 0, top = 0, right = 0, bottom = 0;

  bool IsEmpty() const { return bottom <= top || right <= left; }
  bool operator==(const SplitBox&) const = default;
};

// One object of a page, as a moving splitter sees it.
struct SplitItem {
  VFormObject* object;
  SplitBox box;
  bool isSplitter;        // that moves the same way
  bool moves, grows;      // with the edge behind it, see ResizeFlag
  int32_t smallest, bar;  // its least width, and that of the scroll bar beside it
  bool isHidden;
};

class SplitPage {
 public:
  SplitPage(VFormContext& form, int32_t page, bool isVertical);

  const std::vector<SplitItem>& Items() const { return fItems; }
  SplitBox BoxOf(const Rect& rect) const;
  Rect RectOf(const SplitBox& box) const;

  struct Range {
    int32_t low, high;  // of the edges of the splitter
  };
  Range GetSplitterLimits(const VFormObject& splitter) const;
  // Whether one stands in the strip that parts its two ends. `strict`: also one that just reaches
  // its sides.
  bool IsSplitterBetween(const SplitBox& strip, bool strict, const VFormObject* except) const;

 private:
  void LimitSplitterByObjects(const SplitBox& splitter, bool pushes, Range& range) const;

  VFormContext& fForm;
  const bool fIsVertical;
  std::vector<SplitItem> fItems;
};

bool RectLiesWithin(const SplitBox& outer, const SplitBox& inner);
bool PushesObjects(const VFormObject& splitter);  // those behind it, instead of taking their room

}  // namespace zv
