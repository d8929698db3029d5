/*
 * Finds the formats that suit the selected column, and fills and pops up the menu of report
 * commands. FormatsOfSelection goes by the type of the values and gives each choice a title and
 * the format to be stored. PopUpReportMenu adds one group after another, mostly through
 * MenuGroups, which leaves out commands that can't be done now. A chosen format is passed on as
 * its position in the list, so the order of the list matters.
 */
#include "report/builder/format_menu.h"

#include <array>
#include <initializer_list>
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "report/builder/builder_commands.h"
#include "report/run/column_fit.h"
#include "resources/app/startup.h"
#include "resources/report/reports.h"
#include "toolbox/controls/bars/tool_bar.h"
#include "toolbox/controls/menus/text_menu.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

// Numbered formats are stored as one character.
struct FormatList {
  // Counted from 1 and ended by an empty text. Null: there are no formats for the type.
  TextList texts = {};
  bool isNumbered = false;
};

FormatList ListOfType(uint8_t type) {
  switch (type) {
    case kZvAlpha:
    case kZvString:
    case kZvText: return {kTextFormatTexts};
    case kZvReal:
    case kZvInteger:
    case kZvLongint:
    case kZvInteger64: return {kNumberFormatTexts};
    case kZvPicture: return {kPictureFormatTexts, true};
    case kZvDate: return {kDateFormatTexts, true};
    case kZvTime: return {kTimeFormatTexts, true};
    default: return {};
  }
}

// The resource has a count of 16 bits and then entries of 114 bytes, each with its name as a
// Pascal string after the first 2 bytes. Reading stops at the first entry that is cut short or has
// no name; the formats found before it stay.
void AddStoredFormats(std::vector<QRFormatChoice>& choices) {
  constexpr size_t kEntrySize = 114, kNameAt = 2;
  const Handle stored = GetPseudoResource(kFormatsType, 0);
  if (!stored) return;
  ByteReader bytes(*stored, static_cast<size_t>(GetHandleSize(stored)));
  for (int32_t count = bytes.S16(); count > 0; --count) {
    // Taking the whole block keeps the next entry in step, however long the name is.
    ByteReader entry = bytes.Block(kEntrySize);
    entry.Skip(kNameAt);
    const std::string name(entry.PString());
    if (!bytes.Ok() || !entry.Ok() || name.empty()) return;
    // The title is the bare name, while the format gets a bar in front: Price becomes |Price.
    choices.push_back({name, "|" + name});
  }
}

// Those of formulas are told by the first records.
uint8_t TypeOfValues(const CQR_Document& report, const QRColumn& column) {
  QRSamples samples;
  // A column of unknown type is read in a report of its own on the same table, so the other
  // columns aren't read along with it. The source must not be null.
  if (column.source->GetValueType() == kZvUndefined) {
    CQR_Document alone(report.table);
    alone.columns = {column};
    samples.Read(alone);
  }
  return samples.TypeOf(column.source);
}

}  // namespace

std::vector<QRFormatChoice> FormatsOfSelection(const QRArea& area) {
  std::vector<QRFormatChoice> choices;
  const QRColumn* column = GetSelectedSource(area);
  if (!column || !column->source) return choices;
  const FormatList list = ListOfType(TypeOfValues(area.report, *column));
  if (!list.texts) return choices;
  // Stored formats are names, so they join only the lists whose formats are texts, and come first
  // there.
  if (!list.isNumbered) AddStoredFormats(choices);
  constexpr size_t kMostFormats = 1000;
  // The limit counts the stored formats too.
  for (int16_t item = 1; choices.size() < kMostFormats; ++item) {
    const std::string text = TextOf(list.texts[item]);
    if (text.empty()) break;
    // The third date format becomes the single character of code 3, while a number format is
    // stored as its own text. By such a code below the space QRGetCellText knows that it can't be
    // edited.
    choices.push_back({text, list.isNumbered ? std::string(1, static_cast<char>(item)) : text});
  }
  return choices;
}

namespace {

// The groups of a menu, with a line between them.
class MenuGroups {
 public:
  MenuGroups(VTextMenu& menu, const QRArea& area) : fMenu(menu), fArea(area) {}

  void Begin() {
    if (std::exchange(fHasItems, true)) fMenu.AddLine();
  }
  // Those that can be done now.
  void Add(std::initializer_list<int32_t> commands) {
    bool isFirst = true;
    for (const int32_t command : commands) {
      if (!GetReportCommand(fArea, command).isEnabled) continue;
      // The line waits for the first command that is enabled, so a group without any leaves no
      // trace in the menu.
      if (std::exchange(isFirst, false)) Begin();
      // The range needs the statistics to be numbered in one run from sum to deviation, with no
      // other command between them.
      const bool isSwitch = (command >= kQRSumCommand && command <= kQRDeviationCommand) ||
                            command == kQRHideColumns || command == kQRHideLines ||
                            command == kQRRepeatValues || command == kQRAutomaticWidth;
      fMenu.AddItem({.command = command, .isSwitch = isSwitch});
    }
  }

 private:
  VTextMenu& fMenu;
  const QRArea& fArea;
  bool fHasItems = false;
};

// The parameter is the position from 1, because the size is read before the item is added. It fits
// FormatsOfSelection only as long as the selection and the stored formats are the same.
void AddFormats(VTextMenu& menu, const QRArea& area) {
  std::vector<VTextMenu::Item> formats;
  for (const QRFormatChoice& choice : FormatsOfSelection(area))
    formats.push_back({.command = kQRFormatCommand,
                       .title = PView(choice.title),
                       .parameter = static_cast<int32_t>(formats.size()) + 1});
  if (!formats.empty()) menu.AddSubmenu(ReportCommandName(kQRFormatCommand), formats);
}

void AddLooks(VTextMenu& menu) {
  const auto addSwitches = [&menu](PView title, const auto& commands) {
    std::vector<VTextMenu::Item> items;
    for (const int32_t command : commands) items.push_back({.command = command, .isSwitch = true});
    menu.AddSubmenu(title, items);
  };
  // Each size is a command of its own, so that it can be a switch: size 12 is kQRFirstSize + 12.
  std::vector<int32_t> sizes;
  for (const int16_t size : kQRFontSizes) sizes.push_back(kQRFirstSize + size);
  menu.AddValues(VTextMenu::Values::kFonts, {.command = kQRFontCommand});
  addSwitches(ReportCommandName(kQRSizeCommand), sizes);
  addSwitches(GetIndexedString(kReportStyleText),
              std::array{kQRPlain, kQRBold, kQRItalic, kQRUnderline});
  addSwitches(GetIndexedString(kReportAlignmentText),
              std::array{kQRAlignedByValue, kQRLeftAligned, kQRCentred, kQRRightAligned});
  menu.AddValues(VTextMenu::Values::kColours, {.command = kQRTextColour});
}

}  // namespace

void PopUpReportMenu(VFrame& frame, const QRArea& area, Point place) {
  VTextMenu menu(frame);
  MenuGroups groups(menu, area);
  groups.Add({kQRSumCommand, kQRAverageCommand, kQRMinimumCommand, kQRMaximumCommand,
              kQRCountCommand, kQRDeviationCommand});
  groups.Add({kQRInsertFormula, kQRAddFormula, kQREditFormula, kQRDeleteColumns});
  groups.Add({kQRHideColumns, kQRHideLines, kQRRepeatValues, kQRAutomaticWidth, kQRMoveLeft,
              kQRMoveRight});
  // The font command answers for the whole group. Formats and looks go straight into the menu
  // without being asked one by one, so the group has to be begun by hand.
  if (GetReportCommand(area, kQRFontCommand).isEnabled) {
    groups.Begin();
    AddFormats(menu, area);
    AddLooks(menu);
  }
  groups.Add({kQRBorders, kQRGroupSpacing, kQRLooks});
  // This item is added without a test, so the menu is never empty.
  groups.Begin();
  menu.AddItem({.command = kToolBarsCommand, .title = GetIndexedString(kReportToolBarsText)});
  menu.PopUp(place);
}

}  // namespace zv
