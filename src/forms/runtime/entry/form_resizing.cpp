/*
 * Moves and stretches the objects of a form when its right or bottom edge moves. Widths and
 * heights share the same code, which reaches the members it needs through an Axis. A change of
 * size becomes a Shift, the part of the change that counts and the line from which it acts;
 * FollowersOf then tells which objects move or grow, and ShiftObject sets their rectangles. The
 * minimum sizes come from the same followers and limit how far a form shrinks.
 */
#include "forms/runtime/entry/form_resizing.h"

#include <algorithm>
#include <vector>

#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/splitter_panes.h"

namespace zv {
namespace {

// What differs between widths and heights.
struct Axis {
  int16_t Rect::*start, Rect::*end;
  bool isHorizontal;
  int16_t FormSizeRule::*wanted, FormSizeRule::*minimum, FormSizeRule::*maximum;
  bool FormSizeRule::*isFixed;
  int32_t VFormContext::Size::*content;
  bool (VFormContext::*isExtentFree)() const;
  int16_t (VFormContext::*barOfForm)();
  int16_t (VFormObject::*barOfObject)(), (VFormObject::*smallest)();
};

// The vertical scroll bar takes up width and the horizontal one height, so the bar members look
// crossed.
constexpr Axis kHorizontal{.start = &Rect::left,
                           .end = &Rect::right,
                           .isHorizontal = true,
                           .wanted = &FormSizeRule::horizontal,
                           .minimum = &FormSizeRule::minimumWidth,
                           .maximum = &FormSizeRule::maximumWidth,
                           .isFixed = &FormSizeRule::hasFixedWidth,
                           .content = &VFormContext::Size::width,
                           .isExtentFree = &VFormContext::IsHorizontalExtentFree,
                           .barOfForm = &VFormContext::GetVScrollBarWidth,
                           .barOfObject = &VFormObject::GetVerticalScrollBarWidth,
                           .smallest = &VFormObject::GetMinimumWidth};
constexpr Axis kVertical{.start = &Rect::top,
                         .end = &Rect::bottom,
                         .isHorizontal = false,
                         .wanted = &FormSizeRule::vertical,
                         .minimum = &FormSizeRule::minimumHeight,
                         .maximum = &FormSizeRule::maximumHeight,
                         .isFixed = &FormSizeRule::hasFixedHeight,
                         .content = &VFormContext::Size::height,
                         .isExtentFree = &VFormContext::IsVerticalExtentFree,
                         .barOfForm = &VFormContext::GetHScrollBarHeight,
                         .barOfObject = &VFormObject::GetHorizontalScrollBarHeight,
                         .smallest = &VFormObject::GetMinimumHeight};

// How an object follows an edge. What stands before a splitter follows that alone.
struct Follower {
  VFormObject& object;
  // With both false an object stays, unless it reaches or lies beyond the line of the shift.
  bool moves, grows;
};

std::vector<Follower> FollowersOf(VFormContext& form, const Axis& axis, int32_t edge) {
  std::vector<Follower> followers;
  // Without pages the loop runs once, for number 0; with 3 it runs from 1 to 3.
  const int32_t pages = form.GetForm()->PageCount(), first = std::min(pages, 1);
  for (int32_t number = first; number <= pages; ++number) {
    const SplitPage page(form, number, axis.isHorizontal);
    for (const SplitItem& item : page.Items()) {
      // Objects of part 0 are taken from the first page only, or they would be shifted again for
      // each further page that lists them.
      if (item.object->GetPart() == 0 && number != first) continue;
      const SplitBox& box = item.box;
      // The strip between the object and the edge is searched for a splitter, and one found there
      // takes both flags away. An object that already reaches past the edge has no such strip.
      const bool isFree =
          box.right > edge ||
          !page.IsSplitterBetween({box.right, box.top, edge, box.bottom}, true, item.object);
      followers.push_back({*item.object, isFree && item.moves, isFree && item.grows});
    }
  }
  return followers;
}

// --- Smallest sizes ---

// How near to the origin the object lets an edge come that is now at `edge`.
int32_t LimitOfEdge(const Follower& follower, const Axis& axis, int32_t edge) {
  VFormObject& object = follower.object;
  const Rect& bounds = object.GetStoredRect();
  const int32_t bar = (object.*axis.barOfObject)();
  // What moves with the edge, or already reaches past it, sets no limit.
  if (bounds.*axis.end > edge || follower.moves) return 0;
  // A fixed object stops the edge at its own end, plus its scroll bar.
  if (!follower.grows) return bounds.*axis.end + bar;
  // A growing object gives way until it has its smallest size. With the edge at 500, an object
  // from 100 to 300 and a smallest size of 50, the edge can come to 500 - 200 + 50 = 350.
  return edge - (bounds.*axis.end - bounds.*axis.start) + (object.*axis.smallest)();
}

// Works out how near the edge can come to the origin before some object stops it, then adds the
// margin and applies the limits of the form's rule. Without a form it is 0.
int32_t MinimumOf(VFormContext& form, const Axis& axis) {
  if (!form.GetForm()) return 0;
  const FormSizeRule& rule = form.GetForm()->size;
  const int32_t content = form.GetContentSize().*axis.content, bar = (form.*axis.barOfForm)();
  if (rule.*axis.isFixed) return content;

  const int32_t wanted = rule.*axis.wanted;
  // A negative wanted size is a margin around the objects, as is any size next to a size object:
  // -20 gives 20. A positive size alone gives no margin.
  const int32_t margin = wanted < 0 || !rule.sizeObject.IsEmpty() ? std::abs(wanted) : 0;
  // The edge that objects follow lies inside the margin: content 400, bar 15 and margin 20 put it
  // at 395.
  const int32_t edge = content + bar - margin;
  int32_t limit = 0;
  for (const Follower& follower : FollowersOf(form, axis, edge))
    limit = std::max(limit, LimitOfEdge(follower, axis, edge));
  // The rule's limits apply to a size that includes margin and bar; the bar is taken off only
  // afterwards. The maximum comes second, so it wins over a larger minimum.
  const int32_t size = std::max<int32_t>(limit + margin, rule.*axis.minimum);
  return std::max(std::min<int32_t>(size, rule.*axis.maximum) - bar, 0);
}

// --- Moving an edge ---

struct Shift {
  int32_t line, distance;
};

// Only the part of a change that lies above the limit moves anything.
Shift ShiftAbove(int32_t limit, int32_t oldSize, int32_t change) {
  const int32_t from = std::max(oldSize, limit);
  return {from, std::max(oldSize + change, limit) - from};
}

// What lies before the line follows it as its flags say; what lies beyond is pushed along.
void ShiftObject(const Follower& follower, const Axis& axis, Shift shift) {
  Rect bounds = follower.object.GetStoredRect();
  // An object that is neither before nor beyond crosses the line: its start stays and its end goes
  // along, so it stretches.
  const bool isBefore = bounds.*axis.end <= shift.line, isBeyond = bounds.*axis.start > shift.line;
  // Before the line, growing wins over moving when both flags are set.
  const bool grows = follower.grows, moves = follower.moves && !(isBefore && grows);
  if (isBeyond || moves) bounds.*axis.start = ClampToWord(bounds.*axis.start + shift.distance);
  if (!isBefore || moves || grows)
    bounds.*axis.end = ClampToWord(bounds.*axis.end + shift.distance);
  follower.object.SetRect(bounds, false);
}

void ShiftObjects(VFormContext& form, const Axis& axis, Shift shift, int32_t filter) {
  if (shift.distance == 0) return;
  // The list is complete before the first object is shifted, so the search for splitters sees all
  // of them at their old places.
  for (const Follower& follower : FollowersOf(form, axis, shift.line))
    if (follower.object.MatchesAreaFilter(filter)) ShiftObject(follower, axis, shift);
}

Shift ShiftOfEdge(VFormContext& form, const Axis& axis, int32_t oldSize, int32_t change) {
  Shift shift{oldSize, change};
  // With a free extent the whole change counts. Otherwise growing starts to count at the content
  // size and shrinking ends at the minimum: with content 600, a window that grows from 500 by 150
  // shifts objects by 50.
  if (!(form.*axis.isExtentFree)()) {
    const int32_t limit = change > 0 ? form.GetContentSize().*axis.content : MinimumOf(form, axis);
    shift = ShiftAbove(limit, oldSize, change);
  }
  // The line includes the form's scroll bar, as the edge in MinimumOf does; the distance is
  // unaffected.
  shift.line += (form.*axis.barOfForm)();
  return shift;
}

// A size that the form was given, and doesn't take from its objects, goes with them.
void MoveEdge(VFormContext& form, const Axis& axis, Shift shift, int32_t filter) {
  ShiftObjects(form, axis, shift, filter);
  FormSizeRule& rule = form.GetForm()->size;
  // Kept at 1 or more, because MinimumOf would read a negative size as a margin.
  if (rule.*axis.wanted > 0 && rule.sizeObject.IsEmpty())
    rule.*axis.wanted = ClampToWord(std::max(rule.*axis.wanted + shift.distance, 1));
}

// The footer of a list doesn't scroll, so it always has the width of the window.
void FormShiftFooterColumns(VFormContext& form, int32_t oldWidth, int32_t change) {
  // The footer has this limit for growing and shrinking alike, whatever the form's own minimum is,
  // so its distance can differ from that of the rest.
  constexpr int32_t kNarrowestFooter = 20;
  ShiftObjects(form, kHorizontal, ShiftAbove(kNarrowestFooter, oldWidth, change), kFooterArea);
}

}  // namespace

void FormApplyWidthChange(VFormContext& form, int32_t oldWidth, int32_t change) {
  if (!form.HasSizingOptions() || change == 0) return;
  // Worked out before the footer is shifted, since MinimumOf reads the rectangles that this
  // changes.
  const Shift shift = ShiftOfEdge(form, kHorizontal, oldWidth, change);
  // A list form with an owner has its footer shifted together with all its other objects.
  const bool hasFooter = form.IsListForm() && !form.GetOwner();
  if (hasFooter) FormShiftFooterColumns(form, oldWidth, change);
  MoveEdge(form, kHorizontal, shift, hasFooter ? kFooterArea | kOutsideAreas : kAllObjects);
}

void FormApplyHeightChange(VFormContext& form, int32_t oldHeight, int32_t change) {
  if (!form.HasSizingOptions() || change == 0 || form.IsListForm()) return;
  MoveEdge(form, kVertical, ShiftOfEdge(form, kVertical, oldHeight, change), kAllObjects);
}

int32_t GetFormMinimumWidth(VFormContext& form) { return MinimumOf(form, kHorizontal); }

int32_t GetFormMinimumHeight(VFormContext& form) { return MinimumOf(form, kVertical); }

}  // namespace zv
