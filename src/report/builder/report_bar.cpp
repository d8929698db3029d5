#include "report/builder/report_bar.h"

#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "report/builder/builder_commands.h"
#include "report/model/report_document.h"
#include "toolbox/controls/basic/choosers.h"
#include "toolbox/controls/basic/drop_down.h"
#include "toolbox/controls/basic/menu_button.h"
#include "toolbox/controls/basic/push_button.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/menus/text_menu.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/graphics/geometry/color_icon.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/system/host/fonts.h"

namespace zv {
namespace {

constexpr int32_t kHeight = 22, kBetweenGroups = 10, kAround = 4;

enum Icon : int16_t {
  kFirstStatisticIcon = 14933,
  kBoldIcon = 14939,
  kItalicIcon,
  kUnderlineIcon,
  kLeftIcon,
  kCentreIcon,
  kRightIcon,
  kBordersIcon,
};

std::shared_ptr<VArrayString> SizeChoices() {
  auto sizes = std::make_shared<VArrayString>();
  for (const int16_t size : kQRFontSizes) sizes->AppendString(VStr<7>(PView(std::to_string(size))));
  return sizes;
}

void AddItems(VTextMenu& menu, const std::vector<int32_t>& commands) {
  for (const int32_t command : commands) {
    const bool isSwitch = command == kQRHideColumns || command == kQRRepeatValues ||
                          command == kQRAutomaticWidth || command == kQRHideLines;
    if (command == 0)
      menu.AddLine();
    else
      menu.AddItem({.command = command, .isSwitch = isSwitch});
  }
}

VStr<31> TextOfReports(int16_t item) {
  constexpr int16_t kTexts = 14905;
  return VStr<31>(PView(GetIndexedString(kTexts, item)));
}

}  // namespace

ReportBar::ReportBar(VView* parent, std::function<void()> willOpenMenu)
    : VView(parent), fWillOpenMenu(std::move(willOpenMenu)) {
  fShown.fill(true);
  AddMenus();
  AddTextControls();
  constexpr int32_t kStatistics[] = {kQRSumCommand,     kQRAverageCommand, kQRMinimumCommand,
                                     kQRMaximumCommand, kQRCountCommand,   kQRDeviationCommand};
  int16_t icon = kFirstStatisticIcon;
  for (const int32_t command : kStatistics) AddSwitch(kQRTotalsBar, command, icon++);
}

void ReportBar::Add(int32_t bar, VFrame* control, int32_t gap) {
  fControls.push_back({control, bar, gap});
}

void ReportBar::AddSwitch(int32_t bar, int32_t command, int16_t icon, int32_t gap) {
  const VRect bounds(0, 0, kHeight + 2, kHeight);
  auto* button = new VPushButton(
      this, command, VStr<1>(),
      {.normal = std::make_shared<VIcon>(VEngine::GetHostResFile(), icon)}, &bounds);
  button->SetKind(VPushButton::Kind::kToggles);
  button->SetRollover(true);
  Add(bar, button, gap);
}

void ReportBar::AddMenu(int32_t bar, int16_t title, std::vector<int32_t> commands, int32_t gap) {
  Add(bar,
      new VMenuButton(this, kQRSaveAs, TextOfReports(title),
                      [this, commands = std::move(commands)](VTextMenu& menu) {
                        fWillOpenMenu();
                        AddItems(menu, commands);
                      }),
      gap);
}

void ReportBar::AddMenus() {
  constexpr int16_t kReportTitle = 1, kLayoutTitle = 5;
  AddMenu(kQRMenuBar, kReportTitle,
          {kQRNew, kQROpen, 0, kQRSave, kQRSaveAs, kQRRevert, 0, kQRPageTexts, kQRPageSetup, 0,
           kQRLooks});
  AddMenu(kQRColumnBar, kLayoutTitle,
          {kQRAddFormula, kQREditFormula, kQRDeleteColumns, 0, kQRMoveLeft, kQRMoveRight, 0,
           kQRHideColumns, kQRHideLines, kQRRepeatValues, kQRAutomaticWidth, 0, kQRBorders,
           kQRGroupSpacing},
          4);
}

void ReportBar::AddTextControls() {
  constexpr int32_t kFontWidth = 130, kSizeWidth = 52, kColourWidth = 44;
  const VRect font(0, 0, kFontWidth, kHeight), size(0, 0, kSizeWidth, kHeight),
      colour(0, 0, kColourWidth, kHeight);
  auto fonts = std::make_shared<VArrayString>(VSystem::GetFontDisplayNames());
  if (VCommand* command = VView::GetCommand(kQRFontCommand)) command->SetChoices(fonts);
  if (VCommand* command = VView::GetCommand(kQRSizeCommand)) command->SetChoices(SizeChoices());
  Add(kQRTextBar, new VTextDropDown(this, kQRFontCommand, false, &font));
  Add(kQRTextBar, new VTextDropDown(this, kQRSizeCommand, true, &size), 4);
  AddSwitch(kQRTextBar, kQRBold, kBoldIcon, 6);
  AddSwitch(kQRTextBar, kQRItalic, kItalicIcon);
  AddSwitch(kQRTextBar, kQRUnderline, kUnderlineIcon);
  AddSwitch(kQRTextBar, kQRLeftAligned, kLeftIcon, 6);
  AddSwitch(kQRTextBar, kQRCentred, kCentreIcon);
  AddSwitch(kQRTextBar, kQRRightAligned, kRightIcon);
  Add(kQRTextBar, new VColorChooser(this, kQRTextColour, &colour), 6);
  Add(kQRTextBar, new VColorChooser(this, kQRGround, &colour), 4);
}

int32_t ReportBar::LayOut(int32_t width) {
  int32_t h = kAround, v = kAround, bar = 0;
  for (const Control& control : fControls) {
    const bool shows = fShown[static_cast<size_t>(control.bar)];
    control.frame->SetVisible(shows);
    if (!shows) continue;
    h += bar != 0 && control.bar != bar && control.gap == 0 ? kBetweenGroups : control.gap;
    bar = control.bar;
    if (h + control.frame->GetWidth() > width - kAround && h > kAround) {
      h = kAround;
      v += kHeight + kAround;
    }
    control.frame->SetPosition(h, v + (kHeight - control.frame->GetHeight()) / 2, Redraw::kLater);
    h += control.frame->GetWidth();
  }
  return bar == 0 ? 0 : v + kHeight + kAround;
}

void ReportBar::Draw(VPainter& painter) {
  constexpr int32_t kGround = 0xF7F7F7, kEdge = 0xC8C8C8;
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColor(kGround);
  painter.PaintRectCoords(0, 0, fWidth, fHeight);
  painter.SetLinePattern(kPatternSolid);
  painter.SetLineColor(kEdge);
  painter.DrawLine(0, fHeight - 1, fWidth, fHeight - 1);
}

}  // namespace zv
