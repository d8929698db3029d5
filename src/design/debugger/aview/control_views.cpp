/*
 * Draws and handles the small parts of the debugger's windows: the bar between panes, a line of
 * text, the focus line and icons. A click on the bar runs a dragger, which reports distances to
 * the owner's function; the bar doesn't move itself. Icons are loaded at their first use and
 * shared from then on.
 */
#include "design/debugger/aview/control_views.h"

#include <map>

#include "toolbox/controls/look/look_roles.h"
#include "toolbox/graphics/geometry/color_icon.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/drag/dragger.h"

namespace zv {

class ASliderView::Dragger final : public VDragger {
 public:
  Dragger(VFrame& source, const VClic& click, const ASliderView& slider)
      : VDragger(source, click), fSlider(slider) {}

 protected:
  // The point is in the coordinates of the bar, which moves along.
  void TrackMove(int32_t, int32_t) override {
    // The distance still to go, not the way since the click: pressed at 3 with the mouse now at
    // 10, it is 7. Once the owner has moved the bar by 7, the point is at 3 again and the distance
    // is 0.
    const int32_t way = fSlider.fIsHorizontal ? CurrentPoint().GetY() - StartPoint().GetY()
                                              : CurrentPoint().GetX() - StartPoint().GetX();
    fSlider.fMoves(way);
  }

 private:
  const ASliderView& fSlider;
};

ASliderView::ASliderView(VView* parent, bool isHorizontal, Move moves)
    : VFrame(parent), fIsHorizontal(isHorizontal), fMoves(std::move(moves)) {}

void ASliderView::Draw(VPainter& painter) {
  constexpr int32_t kGrip = 24;
  painter.SetLineWidth(1);
  painter.SetLinePattern(kPatternSolid);
  painter.SetLineColorIndex(kShadowEdgeRole);
  const int32_t h = GetWidth() / 2, v = GetHeight() / 2;
  if (fIsHorizontal)
    painter.DrawLine(h - kGrip / 2, v, h + kGrip / 2, v);
  else
    painter.DrawLine(h, v - kGrip / 2, h, v + kGrip / 2);
}

int32_t ASliderView::GetCursorID(const VPoint&) const {
  constexpr int32_t kUpAndDown = 9011, kSideways = 9010;
  return fIsHorizontal ? kUpAndDown : kSideways;
}

bool ASliderView::HandleClick(VClic& click) {
  Dragger(*this, click, *this).Run();
  return true;
}

AStaticTextView::AStaticTextView(VView* parent, bool isBold) : VFrame(parent), fIsBold(isBold) {}

void AStaticTextView::SetText(std::string text) {
  // `exchange` returns the old text, so the view is redrawn only if the new one differs.
  if (std::exchange(fText, text) != text) Refresh(Redraw::kLater);
}

void AStaticTextView::Draw(VPainter& painter) {
  painter.SetFontByIndex(fIsBold ? kLabelFont : kSmallFont);
  painter.SetBold(fIsBold);
  painter.SetTextColorIndex(fIsBold ? kTextRole : kGreyTextRole);
  DrawTextInRect(painter, VText(PView(fText)), kAlignStart, kAlignCenter);
}

bool AStaticTextView::GetTip(VString& text) {
  text.FromPString(fText);
  return true;
}

void DrawFocusLine(VPainter& painter, VFrame& pane, const VRect& line) {
  if (!pane.IsWindowHilited()) return;
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kSelectionRole);
  painter.FillRect(line);
}

std::shared_ptr<const VIcon> GetDebuggerIcon(int16_t icon) {
  static auto* icons = new std::map<int16_t, std::shared_ptr<const VIcon>>;  // outlive all exits
  auto& known = (*icons)[icon];
  // An icon that doesn't exist is remembered, too, so later calls return null without trying to
  // load it again.
  if (!known) known = std::make_shared<VIcon>(nullptr, icon);
  return known->GetIcon() ? known : nullptr;
}

void PlotDebuggerIcon(VPainter& painter, const VRect& place, int16_t icon) {
  const std::shared_ptr<const VIcon> shown = icon ? GetDebuggerIcon(icon) : nullptr;
  // Returns before the origin is pushed, so that each push has its pop.
  if (!shown) return;
  // A 16 wide icon in a place of 20 begins 2 from its left edge. A larger one sticks out on both
  // sides.
  painter.PushOrigin(place.GetX() + (place.GetWidth() - shown->GetWidth()) / 2,
                     place.GetY() + (place.GetHeight() - shown->GetHeight()) / 2);
  painter.DrawPixels(*shown);
  painter.PopOrigin();
}

}  // namespace zv
