/*
 * Draws a row of menu titles and opens the menu of the one that is pressed. Measure settles the
 * sizes that the style leaves negative, Update fetches the titles, and Draw records their widths,
 * from which RectOf computes the boxes that both drawing and clicks use. Until the first drawing
 * there are no widths, so a click finds no title.
 */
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
    // Lives in a block of its own, so that it is gone before the port it draws in is disposed of.
    VPainter painter(port);
    SetFont(painter);
    const int32_t descent = painter.GetDescent();
    if (fStyle.spacing < 0)
      fStyle.spacing = static_cast<int16_t>(2 * painter.GetTextWidth(std::string_view(" ")));
    // Counted from the lower edge, and settled first because the height includes it: ascent 9 and
    // descent 2 give baseline 3 and height 13.
    if (fStyle.baseline < 0) fStyle.baseline = static_cast<int16_t>(descent + 1);
    if (fStyle.height < 0)
      fStyle.height = static_cast<int16_t>(painter.GetAscent() + fStyle.baseline + 1);
  }
  DisposePort(port);
}

void MenuStrip::Update() {
  std::vector<ChartMenus::Title> titles = gChartMenus.getTitles(fArea);
  if (titles == fTitles) return;
  fTitles = std::move(titles);
  Refresh(Redraw::kLater);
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
  if (fTitles.empty()) fTitles = gChartMenus.getTitles(fArea);
  for (const ChartMenus::Title& title : fTitles) {
    VStr<63> text;
    text.FromPString(title.text);
    fWidths.push_back(
        static_cast<int32_t>(painter.GetTextWidth(std::string_view(title.text.View()))) +
        fStyle.spacing);
    const size_t place = fWidths.size() - 1;
    // Needs the width just added: RectOf gives a title past the end no width.
    const VRect box = RectOf(place);
    if (fOpen == static_cast<int32_t>(place))
      painter.DrawLabelBox(kFlatButtonElement, kElementPushed, box.GetX(), 1, box.GetWidth(),
                           fStyle.height - 2, nullptr, nullptr);
    const VRect line(box.GetX(), fStyle.height - fStyle.baseline - ascent, box.GetWidth(),
                     ascent + painter.GetDescent());
    painter.SetTextColorIndex(title.isPossible ? kTextRole : kDisabledTextRole);
    DrawTextInRect(painter, text, kAlignCenter, kAlignCenter, &line);
  }
}

// While the button is down, or a menu is open, the mouse goes from title to title.
bool MenuStrip::HandleClick(VClic& click) {
  int32_t h, v;
  GetScreenOrigin(h, v);
  // An index one past the last title means that none was hit.
  MenuRow row{.titles = {}, .open = fWidths.size()};
  for (size_t i = 0; i < fWidths.size(); ++i) {
    if (RectOf(i).Contains(click)) row.open = i;
    VRect title = RectOf(i);
    title.SetPosition(title.GetX() + h, title.GetY() + v);
    title.ToQDRect(row.titles.emplace_back());
  }
  if (row.open == fWidths.size()) return true;
  const FrameRef self(this);
  int32_t command = 0;
  // Goes on while popUp comes back without a command and with another title in row.open; the same
  // title again ends it.
  while (command == 0 && fOpen != static_cast<int32_t>(row.open)) {
    fOpen = static_cast<int32_t>(row.open);
    Refresh(Redraw::kNow);
    command = gChartMenus.popUp(fArea, row);
    // The strip may be gone once the menu closes, and then no member may be touched.
    if (!self) return true;
  }
  fOpen = kNone;
  Refresh(Redraw::kNow);
  // Run last, when the title is no longer shown as pushed.
  if (command != 0) gChartMenus.run(fArea, command);
  return true;
}

}  // namespace zv
