/*
 * Works out how far a splitter may go. SplitPage takes the objects of a page as boxes whose left
 * and right run along the splitter's way. GetSplitterLimits cuts the page into panes at each
 * visible splitter, takes the range from the panes beside the one asked for, and has
 * LimitSplitterByObjects narrow it by the objects on both sides. The boxes are read once, in the
 * constructor, so a page has to be built anew after objects have moved.
 */
#include "forms/model/runtime/splitter_panes.h"

#include <algorithm>

#include "forms/model/runtime/form_context.h"

namespace zv {
namespace {

constexpr int32_t kPlane = 32000, kUnlimited = 32767;

// A part of the page between splitters. Keys count them from 1; others don't limit anything.
struct Pane {
  SplitBox box;
  int32_t leftKey = 0, rightKey = 0;
};

class VPanesArray {
 public:
  explicit VPanesArray(const SplitBox& page) : fPanes{{page}} {}

  // Every pane that it crosses falls into those beside it, and those beyond its ends.
  void CutBySplitter(int32_t key, const SplitBox& splitter) {
    // The old list is taken out first, because the pieces go into fPanes while it is being walked.
    const std::vector<Pane> before = std::exchange(fPanes, {});
    for (const Pane& pane : before) {
      const SplitBox& box = pane.box;
      const SplitBox common{std::max(box.left, splitter.left), std::max(box.top, splitter.top),
                            std::min(box.right, splitter.right),
                            std::min(box.bottom, splitter.bottom)};
      if (common.IsEmpty()) {
        fPanes.push_back(pane);
        continue;
      }
      // The strips above and below keep both keys, while the pieces at the sides get the new key
      // on the edge that touches the splitter. A pane of 0 to 100 both ways, cut by a splitter at
      // 40 to 44 from 20 down to 100, leaves 0 to 100 above 20, then 0 to 40 and 44 to 100
      // beneath; the empty strip at the bottom is dropped by Add.
      Add({{box.left, box.top, box.right, common.top}, pane.leftKey, pane.rightKey});
      Add({{box.left, common.top, common.left, common.bottom}, pane.leftKey, key});
      Add({{common.right, common.top, box.right, common.bottom}, key, pane.rightKey});
      Add({{box.left, common.bottom, box.right, box.bottom}, pane.leftKey, pane.rightKey});
    }
  }

  // A splitter may touch several panes on a side, and the tightest one counts. A side without a
  // pane stays unlimited.
  SplitPage::Range GetSplitterRange(int32_t key) const {
    SplitPage::Range range{-kUnlimited, kUnlimited};
    for (const Pane& pane : fPanes) {
      if (pane.leftKey == key) range.high = std::min(range.high, pane.box.right);
      if (pane.rightKey == key) range.low = std::max(range.low, pane.box.left);
    }
    return range;
  }

 private:
  void Add(const Pane& pane) {
    if (!pane.box.IsEmpty()) fPanes.push_back(pane);
  }

  std::vector<Pane> fPanes;
};

// As far as the form goes; without end where its window may grow.
int32_t EndOfForm(VFormContext& form, bool isVertical) {
  const bool isFree = isVertical ? form.IsHorizontalExtentFree() : form.IsVerticalExtentFree();
  if (isFree || !form.GetForm()) return kPlane;
  const VFormContext::Size content = form.GetContentSize();
  const FormSizeRule& size = form.GetForm()->size;
  const int32_t margin = isVertical ? size.horizontal : size.vertical;
  const int32_t bar = isVertical ? form.GetVScrollBarWidth() : form.GetHScrollBarHeight();
  const int32_t end = isVertical ? std::max(content.width, form.GetScrollH())
                                 : std::max(content.height, form.GetScrollV());
  // A negative margin takes away what the scroll bar doesn't cover already: with -20, a bar of 15
  // and an end of 500 the result is 495.
  return margin < 0 ? end - std::max(-margin - bar, 0) : end;
}

}  // namespace

bool PushesObjects(const VFormObject& splitter) {
  const ActiveObjectRecord* active = AsActiveRecord(&splitter.GetRecord());
  return active && active->splitterOption != 0;
}

// Lines without extent count by their ends.
bool RectLiesWithin(const SplitBox& outer, const SplitBox& inner) {
  const auto holds = [&outer](int32_t h, int32_t v) {
    return h >= outer.left && h < outer.right && v >= outer.top && v < outer.bottom;
  };
  // The far end is exclusive, so it is drawn in by one where there is extent: a level line from 10
  // to 20 is tested at 10 and 19. Both ends must lie inside.
  if (inner.IsEmpty())
    return holds(inner.left, inner.top) && holds(inner.right - (inner.right > inner.left),
                                                 inner.bottom - (inner.bottom > inner.top));
  return inner.left >= outer.left && inner.top >= outer.top && inner.right <= outer.right &&
         inner.bottom <= outer.bottom;
}

SplitPage::SplitPage(VFormContext& form, int32_t page, bool isVertical)
    : fForm(form), fIsVertical(isVertical) {
  for (FormObjectRecord& record : FormRootGetPart(form.GetForm(), page)) {
    VFormObject* object = ObjectOf(&record);
    if (!object) continue;
    bool movesSideways = false;
    // A splitter that moves the other way is treated as a plain object, with its own resize flags.
    const bool isSplitter = object->IsSplitter(&movesSideways) && movesSideways == isVertical;
    // Without flags a splitter counts as fixed in all tests of `moves` and `grows`.
    const uint8_t flags = isSplitter ? uint8_t{0} : record.resizeFlags;
    fItems.push_back(
        {.object = object,
         .box = BoxOf(record.bounds),
         .isSplitter = isSplitter,
         .moves = (flags & (isVertical ? kMovesHorizontally : kMovesVertically)) != 0,
         .grows = (flags & (isVertical ? kGrowsHorizontally : kGrowsVertically)) != 0,
         .smallest = isVertical ? object->GetMinimumWidth() : object->GetMinimumHeight(),
         .bar = isVertical ? object->GetVerticalScrollBarWidth()
                           : object->GetHorizontalScrollBarHeight(),
         .isHidden = record.isHidden});
  }
}

SplitBox SplitPage::BoxOf(const Rect& rect) const {
  if (fIsVertical) return {rect.left, rect.top, rect.right, rect.bottom};
  return {rect.top, rect.left, rect.bottom, rect.right};
}

Rect SplitPage::RectOf(const SplitBox& box) const {
  const Rect rect{ClampToWord(box.top), ClampToWord(box.left), ClampToWord(box.bottom),
                  ClampToWord(box.right)};
  // Undoes the swap of BoxOf. Values beyond 16 bits are clamped, not wrapped.
  return fIsVertical ? rect : Rect{rect.left, rect.top, rect.right, rect.bottom};
}

SplitPage::Range SplitPage::GetSplitterLimits(const VFormObject& splitter) const {
  const SplitBox own = BoxOf(splitter.GetStoredRect());
  VPanesArray panes({0, 0, EndOfForm(fForm, fIsVertical), EndOfForm(fForm, !fIsVertical)});
  int32_t key = 0, ownKey = 0;
  for (const SplitItem& item : fItems) {
    if (!item.isSplitter || item.isHidden) continue;
    panes.CutBySplitter(++key, item.box);
    if (item.object == &splitter) ownKey = key;
  }
  // A splitter that is hidden or not on this page gets its own edges as limits, which leaves it no
  // room.
  if (ownKey == 0) return {own.left, own.right};

  Range range = panes.GetSplitterRange(ownKey);
  const bool pushes = PushesObjects(splitter);
  if (pushes) {  // up to the next one that is longer
    // What lies behind is pushed along, so the next splitter doesn't stop it unless it juts out at
    // both ends.
    range.high = kUnlimited;
    for (const SplitItem& item : fItems) {
      const SplitBox& box = item.box;
      if (item.isSplitter && !item.isHidden && box.left >= own.right && box.top < own.top &&
          box.bottom > own.bottom)
        range.high = std::min(range.high, box.left);
    }
  }
  LimitSplitterByObjects(own, pushes, range);
  return range;
}

void SplitPage::LimitSplitterByObjects(const SplitBox& splitter, bool pushes, Range& range) const {
  // Each object is measured against the range as it came in, so their order doesn't matter.
  const Range given = range;
  const SplitBox before{given.low, splitter.top, splitter.left, splitter.bottom};
  const SplitBox allBefore{-kPlane, splitter.top, splitter.left, splitter.bottom};
  const SplitBox behind{splitter.right, splitter.top, given.high, splitter.bottom};
  const SplitBox allBehind{splitter.right, splitter.top, kPlane, splitter.bottom};
  for (const SplitItem& item : fItems) {
    const SplitBox& box = item.box;
    if (item.isHidden) continue;
    const int32_t spare = box.right - box.left - item.smallest - item.bar;
    const int32_t end = box.right + item.bar;
    if (RectLiesWithin(before, box)) {
      // Gives the lowest left edge of the splitter. With low at 0, the splitter at 100 and an
      // object at 30 to 90 without a bar: one that moves can go down to 0, which gives 70; one
      // that grows and needs 20 can lose 40, which gives 60; a fixed one gives 90.
      const int32_t edge = item.moves   ? given.low + splitter.left - box.left
                           : item.grows ? splitter.left - spare
                                        : end;
      range.low = std::max(range.low, edge);
    } else if (RectLiesWithin(allBefore, box) && !item.moves && !item.grows) {
      range.low = std::max(range.low, end);
    }
    if (RectLiesWithin(behind, box)) {
      // The same for the splitter's right edge. With that edge at 104, high at 300 and an object
      // at 120 to 200 without a bar: one that moves stays and gives 120; one that grows and needs
      // 30 gives 154; one that is shifted along gives 204, where its end reaches 300.
      const int32_t edge = item.moves && !pushes   ? box.left
                           : item.grows && !pushes ? splitter.right + spare
                                                   : given.high - (end - splitter.right);
      range.high = std::min(range.high, edge);
    } else if (RectLiesWithin(allBehind, box) && item.moves && !pushes) {
      range.high = std::min(range.high, box.left);
    }
  }
}

bool SplitPage::IsSplitterBetween(const SplitBox& strip, bool strict,
                                  const VFormObject* except) const {
  return std::ranges::any_of(fItems, [&](const SplitItem& item) {
    const SplitBox& box = item.box;
    const bool isInStrip = box.left >= strip.left && box.right <= strip.right &&
                           box.top < strip.bottom && box.bottom > strip.top;
    if (!item.isSplitter || item.object == except || !isInStrip) return false;
    // In a strip from 0 to 50, a splitter that also reaches from 0 to 50 parts it if `strict`, but
    // not otherwise; one from 10 to 40 doesn't in either case.
    const bool isShorter = strict ? box.top > strip.top && box.bottom < strip.bottom
                                  : box.top >= strip.top && box.bottom <= strip.bottom;
    return !isShorter;
  });
}

}  // namespace zv
