#include "forms/runtime/entry/form_resizing.h"

#include <algorithm>

#include "forms/model/runtime/form_context.h"

namespace zv {
namespace {

// What differs between widths and heights.
struct Axis {
  int16_t Rect::*start, Rect::*end;
  ResizeFlag moves, grows;
  int16_t FormSizeRule::*wanted, FormSizeRule::*minimum, FormSizeRule::*maximum;
  bool FormSizeRule::*isFixed;
  int32_t VFormContext::Size::*content;
  bool (VFormContext::*isExtentFree)() const;
  int16_t (VFormContext::*barOfForm)();
  int16_t (VFormObject::*barOfObject)(), (VFormObject::*smallest)();
};

constexpr Axis kHorizontal{.start = &Rect::left,
                           .end = &Rect::right,
                           .moves = kMovesHorizontally,
                           .grows = kGrowsHorizontally,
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
                         .moves = kMovesVertically,
                         .grows = kGrowsVertically,
                         .wanted = &FormSizeRule::vertical,
                         .minimum = &FormSizeRule::minimumHeight,
                         .maximum = &FormSizeRule::maximumHeight,
                         .isFixed = &FormSizeRule::hasFixedHeight,
                         .content = &VFormContext::Size::height,
                         .isExtentFree = &VFormContext::IsVerticalExtentFree,
                         .barOfForm = &VFormContext::GetHScrollBarHeight,
                         .barOfObject = &VFormObject::GetHorizontalScrollBarHeight,
                         .smallest = &VFormObject::GetMinimumHeight};

// --- Smallest sizes ---

// How near to the origin the object lets an edge come that is now at `edge`.
int32_t LimitOfEdge(VFormObject& object, const Axis& axis, int32_t edge) {
  const Rect& bounds = object.GetStoredRect();
  const uint8_t flags = object.GetRecord().resizeFlags;
  const int32_t bar = (object.*axis.barOfObject)();
  if (bounds.*axis.end > edge || flags & axis.moves) return 0;
  if (!(flags & axis.grows)) return bounds.*axis.end + bar;
  return edge - (bounds.*axis.end - bounds.*axis.start) + (object.*axis.smallest)();
}

int32_t MinimumOf(VFormContext& form, const Axis& axis) {
  if (!form.GetForm()) return 0;
  const FormSizeRule& rule = form.GetForm()->size;
  const int32_t content = form.GetContentSize().*axis.content, bar = (form.*axis.barOfForm)();
  if (rule.*axis.isFixed) return content;

  const int32_t wanted = rule.*axis.wanted;
  const int32_t margin = wanted < 0 || !rule.sizeObject.IsEmpty() ? std::abs(wanted) : 0;
  int32_t limit = 0;
  form.ForEachObject([&](VFormObject& object) {
    limit = std::max(limit, LimitOfEdge(object, axis, content + bar - margin));
    return false;
  });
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
void ShiftObject(VFormObject& object, const Axis& axis, Shift shift) {
  Rect bounds = object.GetStoredRect();
  const uint8_t flags = object.GetRecord().resizeFlags;
  const bool isBefore = bounds.*axis.end <= shift.line, isBeyond = bounds.*axis.start > shift.line;
  const bool grows = flags & axis.grows, moves = flags & axis.moves && !(isBefore && grows);
  if (isBeyond || moves) bounds.*axis.start = ClampToWord(bounds.*axis.start + shift.distance);
  if (!isBefore || moves || grows)
    bounds.*axis.end = ClampToWord(bounds.*axis.end + shift.distance);
  object.SetRect(bounds, false);
}

void ShiftObjects(VFormContext& form, const Axis& axis, Shift shift, int32_t filter) {
  if (shift.distance == 0) return;
  form.ForEachObject([&](VFormObject& object) {
    if (object.MatchesAreaFilter(filter)) ShiftObject(object, axis, shift);
    return false;
  });
}

Shift ShiftOfEdge(VFormContext& form, const Axis& axis, int32_t oldSize, int32_t change) {
  Shift shift{oldSize, change};
  if (!(form.*axis.isExtentFree)()) {
    const int32_t limit = change > 0 ? form.GetContentSize().*axis.content : MinimumOf(form, axis);
    shift = ShiftAbove(limit, oldSize, change);
  }
  shift.line += (form.*axis.barOfForm)();
  return shift;
}

// A size that the form was given, and doesn't take from its objects, goes with them.
void MoveEdge(VFormContext& form, const Axis& axis, Shift shift, int32_t filter) {
  ShiftObjects(form, axis, shift, filter);
  FormSizeRule& rule = form.GetForm()->size;
  if (rule.*axis.wanted > 0 && rule.sizeObject.IsEmpty())
    rule.*axis.wanted = ClampToWord(std::max(rule.*axis.wanted + shift.distance, 1));
}

// The footer of a list doesn't scroll, so it always has the width of the window.
void FormShiftFooterColumns(VFormContext& form, int32_t oldWidth, int32_t change) {
  constexpr int32_t kNarrowestFooter = 20;
  ShiftObjects(form, kHorizontal, ShiftAbove(kNarrowestFooter, oldWidth, change), kFooterArea);
}

}  // namespace

void FormApplyWidthChange(VFormContext& form, int32_t oldWidth, int32_t change) {
  if (!form.HasSizingOptions() || change == 0) return;
  const Shift shift = ShiftOfEdge(form, kHorizontal, oldWidth, change);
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
