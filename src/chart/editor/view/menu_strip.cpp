#include "chart/editor/view/menu_strip.h"

#include <algorithm>

#include "chart/editor/chart_area.h"
#include "chart/editor/chart_parts.h"
#include "platform/draw/draw_port.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {

MenuStrip::MenuStrip(ChartArea& area) : VView(&area), fArea(area) { Measure(); }

void MenuStrip::SetFont(VPainter& painter) const {
  painter.SetFontByIndex(fStyle.usesLargeFont ? kMenuFont : kSmallMenuFont);
  if (fStyle.size > 0) painter.SetTextSize(fStyle.size);
  painter.SetTextStyle(fStyle.face);
}

// What the style leaves open.
void MenuStrip::Measure() {
  const StPort before;
  const CGrafPtr port = CreateNewPort();
  {
    VPainter painter(port);
    SetFont(painter);
    const int32_t descent = painter.GetDescent();
    if (fStyle.spacing < 0)
      fStyle.spacing = static_cast<int16_t>(2 * painter.GetTextWidth(std::string_view(" ")));
    if (fStyle.baseline < 0) fStyle.baseline = static_cast<int16_t>(descent + 1);
    if (fStyle.height < 0)
      fStyle.height = static_cast<int16_t>(painter.GetAscent() + fStyle.baseline + 1);
  }
  DisposePort(port);
}

const std::vector<PStr<63>>& MenuStrip::Titles() const {
  if (fTitles.empty()) fTitles = gChartMenus.getTitles();
  return fTitles;
}

VRect MenuStrip::RectOf(size_t title) const {
  constexpr int32_t kLeft = 4;
  int32_t left = kLeft;
  for (size_t i = 0; i < title && i < fWidths.size(); ++i) left += fWidths[i];
  return VRect(left, 0, title < fWidths.size() ? fWidths[title] : 0, fStyle.height);
}

void MenuStrip::Draw(VPainter& painter) {
  painter.DrawLabelBox(kPanelElement, kElementNormal, 0, 0, fWidth, fHeight, nullptr, nullptr);
  SetFont(painter);
  const int32_t ascent = painter.GetAscent();
  fWidths.clear();
  for (const PStr<63>& title : Titles()) {
    VStr<63> text;
    text.FromPString(title);
    fWidths.push_back(static_cast<int32_t>(painter.GetTextWidth(std::string_view(title.View()))) +
                      fStyle.spacing);
    const size_t place = fWidths.size() - 1;
    const VRect box = RectOf(place);
    if (fOpen == static_cast<int32_t>(place))
      painter.DrawLabelBox(kFlatButtonElement, kElementPushed, box.GetX(), 1, box.GetWidth(),
                           fStyle.height - 2, nullptr, nullptr);
    const VRect line(box.GetX(), fStyle.height - fStyle.baseline - ascent, box.GetWidth(),
                     ascent + painter.GetDescent());
    DrawTextInRect(painter, text, kAlignCenter, kAlignCenter, &line);
  }
}

bool MenuStrip::HandleClick(VClic& click) {
  for (size_t i = 0; i < fWidths.size(); ++i) {
    const VRect box = RectOf(i);
    if (!box.Contains(click)) continue;
    int32_t h, v;
    GetScreenOrigin(h, v);
    const FrameRef self(this);
    fOpen = static_cast<int32_t>(i);
    Refresh(Redraw::kNow);
    const int32_t command =
        gChartMenus.popUp(fArea, i, {ClampToPort(v + fStyle.height), ClampToPort(h + box.GetX())});
    if (!self) return true;
    fOpen = kNone;
    Refresh(Redraw::kNow);
    if (command != 0) gChartMenus.run(fArea, command);
    return true;
  }
  return true;
}

}  // namespace zv
