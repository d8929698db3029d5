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
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/system/host/fonts.h"

namespace zv {
namespace {

constexpr int32_t kHeight = 22;
constexpr int32_t kBarIds = 14900;  // by which the user's places of the bars are known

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

ReportBars::ReportBars(VBarDock& dock, std::function<void()> willOpenMenu)
    : fDock(dock), fWillOpenMenu(std::move(willOpenMenu)) {
  constexpr int16_t kNames = 14915;
  fShown.fill(true);
  for (const int32_t bar : {kQRMenuBar, kQRColumnBar, kQRTextBar, kQRTotalsBar})
    fBars[static_cast<size_t>(bar)] = new VToolBar(
        dock, kBarIds + bar, VStr<31>(PView(GetIndexedString(kNames, static_cast<int16_t>(bar)))));
  AddMenus();
  AddTextControls();
  constexpr int32_t kStatistics[] = {kQRSumCommand,     kQRAverageCommand, kQRMinimumCommand,
                                     kQRMaximumCommand, kQRCountCommand,   kQRDeviationCommand};
  int16_t icon = kFirstStatisticIcon;
  for (const int32_t command : kStatistics) AddSwitch(kQRTotalsBar, command, icon++);
  for (VToolBar* bar : fBars)
    if (bar) dock.InsertToolBar(*bar);
}

bool ReportBars::IsBarVisible(int32_t bar) const {
  return BarOf(bar) ? BarOf(bar)->IsInUse() : fShown[static_cast<size_t>(bar)];
}

void ReportBars::ShowBar(int32_t bar, bool shows) {
  fShown[static_cast<size_t>(bar)] = shows;
  if (BarOf(bar)) fDock.ShowToolBar(*BarOf(bar), shows);
}

void ReportBars::AddSwitch(int32_t bar, int32_t command, int16_t icon) {
  const VRect bounds(0, 0, kHeight + 2, kHeight);
  auto* button = new VPushButton(
      BarOf(bar), command, VStr<1>(),
      {.normal = std::make_shared<VIcon>(VEngine::GetHostResFile(), icon)}, &bounds);
  button->SetKind(VPushButton::Kind::kToggles);
  button->SetRollover(true);
}

void ReportBars::AddMenu(int32_t bar, int16_t title, std::vector<int32_t> commands) {
  new VMenuButton(BarOf(bar), kQRSaveAs, TextOfReports(title),
                  [this, commands = std::move(commands)](VTextMenu& menu) {
                    fWillOpenMenu();
                    AddItems(menu, commands);
                  });
}

void ReportBars::AddMenus() {
  constexpr int16_t kReportTitle = 1, kLayoutTitle = 5;
  AddMenu(kQRMenuBar, kReportTitle,
          {kQRNew, kQROpen, 0, kQRSave, kQRSaveAs, kQRRevert, 0, kQRPageTexts, kQRPageSetup, 0,
           kQRLooks});
  AddMenu(kQRColumnBar, kLayoutTitle,
          {kQRAddFormula, kQREditFormula, kQRDeleteColumns, 0, kQRMoveLeft, kQRMoveRight, 0,
           kQRHideColumns, kQRHideLines, kQRRepeatValues, kQRAutomaticWidth, 0, kQRBorders,
           kQRGroupSpacing});
}

void ReportBars::AddTextControls() {
  constexpr int32_t kFontWidth = 112, kSizeWidth = 52, kColourWidth = 44;
  const VRect font(0, 0, kFontWidth, kHeight), size(0, 0, kSizeWidth, kHeight),
      colour(0, 0, kColourWidth, kHeight);
  auto fonts = std::make_shared<VArrayString>(VSystem::GetFontDisplayNames());
  if (VCommand* command = fDock.GetCommand(kQRFontCommand)) command->SetChoices(fonts);
  if (VCommand* command = fDock.GetCommand(kQRSizeCommand)) command->SetChoices(SizeChoices());
  VToolBar* const bar = BarOf(kQRTextBar);
  (new VTextDropDown(bar, kQRFontCommand, false, &font))->SetShowsFonts(true);
  new VTextDropDown(bar, kQRSizeCommand, true, &size);
  new VSpace(bar);
  AddSwitch(kQRTextBar, kQRBold, kBoldIcon);
  AddSwitch(kQRTextBar, kQRItalic, kItalicIcon);
  AddSwitch(kQRTextBar, kQRUnderline, kUnderlineIcon);
  new VSpace(bar);
  AddSwitch(kQRTextBar, kQRLeftAligned, kLeftIcon);
  AddSwitch(kQRTextBar, kQRCentred, kCentreIcon);
  AddSwitch(kQRTextBar, kQRRightAligned, kRightIcon);
  new VSpace(bar);
  new VColorChooser(bar, kQRTextColour, &colour);
  new VSpace(bar);
  new VColorChooser(bar, kQRGround, &colour);
}

}  // namespace zv
