/*
 * Builds a status line from a bar resource and splits its items into a left and a right group. The
 * constructor fills both groups and the item height before it sets the size, because each change
 * of size places all items anew from these.
 */
#include "toolbox/controls/bars/status_bar.h"

#include <algorithm>
#include <iterator>

#include "toolbox/controls/bars/bar_items.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {
namespace {

constexpr int32_t kMargin = 4, kAbove = 3, kAroundItems = 5;

}  // namespace

VStatusBar::VStatusBar(VView* parent, VResourceFile& file, int16_t id) : VView(parent) {
  constexpr size_t kPlaceAndName = 40;
  constexpr uint8_t kShown = 0x80;
  constexpr ResType kNotHere[] = {"XGRP"_4, "XLCH"_4, "XPCH"_4};
  constexpr int32_t kUsualHeight = 21;
  SetID(id);
  const std::string stored = ReadBarResource(file, "XBAR"_4, id);
  ByteReader bar(stored);
  bar.Skip(1);
  // The flags are read first even if nothing is stored, so the reader moves on in either case.
  // Without a resource the bar shows, empty and 26 high.
  const bool isShown = bar.U8() & kShown || stored.empty();
  bar.Skip(kPlaceAndName);
  size_t left = SIZE_MAX;
  AddBarItems(*this, file, bar, [&](ResType kind, int16_t) {
    // The first tab parts the groups: with two items before it `left` is 2, and later ones go to
    // the right. Without a tab all go left.
    if (kind == "XTAB"_4) left = std::min(left, GetChildren().size());
    return kind == "XTAB"_4 || std::ranges::find(kNotHere, kind) != std::end(kNotHere);
  });
  for (VFrame* item : GetChildren()) {
    (fLeft.size() < left ? fLeft : fRight).emplace_back(item);
    fItemHeight = std::max(fItemHeight, item->GetHeight());
  }
  if (stored.empty()) fItemHeight = kUsualHeight;
  VStatusBar::SetSize(parent->GetWidth(), fItemHeight + kAroundItems, Redraw::kLater);
  SetVisible(isShown);
}

void VStatusBar::SetSize(int32_t width, int32_t height, Redraw redraw) {
  VView::SetSize(width, height, Redraw::kNone);
  Arrange();
  Refresh(redraw);
}

// What has no room doesn't show; the right ones come first.
void VStatusBar::Arrange() {
  constexpr int32_t kSizeBox = 20;
  int32_t right = fWidth - (TouchesGrowBox() ? kSizeBox : kMargin), left = kMargin;
  const auto place = [&](VFrame& item, int32_t h, bool fits) {
    item.SetVisible(fits);
    if (fits) item.SetPosition(h, (fItemHeight - item.GetHeight()) / 2 + kAbove, Redraw::kLater);
  };
  for (const FrameRef& item : fRight) {
    if (!item) continue;
    // Room is taken even for an item that doesn't fit, so those after it don't show either. At a
    // width of 200 without a grow box, a right item of 50 stands at 146 and leaves the left ones
    // up to 142. A left one of 100 ends at 104 and shows; another of 50 would end at 158 and
    // doesn't.
    right -= item->GetWidth();
    place(*item.get(), right, right >= kMargin);
    right -= kMargin;
  }
  for (const FrameRef& item : fLeft) {
    if (!item) continue;
    place(*item.get(), left, left + item->GetWidth() <= right);
    left += item->GetWidth() + kMargin;
  }
}

void VStatusBar::Draw(VPainter& painter) {
  painter.DrawLabelBox(kPanelElement, kElementNormal, 0, 0, fWidth, fHeight, nullptr, nullptr);
  painter.SetLineWidth(1);
  painter.SetLineColorIndex(kShadowEdgeRole);
  painter.DrawLine(0, 0, fWidth, 0);
}

}  // namespace zv
