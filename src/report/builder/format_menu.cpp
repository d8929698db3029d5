#include "report/builder/format_menu.h"

#include <initializer_list>
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "platform/base/bytes.h"
#include "report/builder/builder_commands.h"
#include "toolbox/controls/menus/text_menu.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

// Numbered formats are stored as one character.
struct FormatList {
  int16_t texts = 0;  // 'STR#'; 0: none
  bool isNumbered = false;
};

FormatList ListOfType(uint8_t type) {
  switch (type) {
    case kZvAlpha:
    case kZvString:
    case kZvText: return {156};
    case kZvReal:
    case kZvInteger:
    case kZvLongint:
    case kZvInteger64: return {74};
    case kZvPicture: return {75, true};
    case kZvDate: return {73, true};
    case kZvTime: return {148, true};
    default: return {};
  }
}

void AddStoredFormats(std::vector<QRFormatChoice>& choices) {
  constexpr size_t kEntrySize = 114, kNameAt = 2;
  const Handle stored = GetPseudoResource("STZv"_4, 0);
  if (!stored) return;
  ByteReader bytes(*stored, static_cast<size_t>(GetHandleSize(stored)));
  for (int32_t count = bytes.S16(); count > 0; --count) {
    ByteReader entry = bytes.Block(kEntrySize);
    entry.Skip(kNameAt);
    const std::string name(entry.PString());
    if (!bytes.Ok() || !entry.Ok() || name.empty()) return;
    choices.push_back({name, "|" + name});
  }
}

}  // namespace

std::vector<QRFormatChoice> FormatsOfType(uint8_t valueType) {
  std::vector<QRFormatChoice> choices;
  const FormatList list = ListOfType(valueType);
  if (list.texts == 0) return choices;
  if (!list.isNumbered) AddStoredFormats(choices);
  constexpr size_t kMostFormats = 1000;
  for (int16_t item = 1; choices.size() < kMostFormats; ++item) {
    const std::string text(GetIndexedString(list.texts, item).View());
    if (text.empty()) break;
    choices.push_back({text, list.isNumbered ? std::string(1, static_cast<char>(item)) : text});
  }
  return choices;
}

void PopUpReportMenu(VFrame& frame, const QRArea& area, Point place) {
  VTextMenu menu(frame);
  bool hasItems = false;
  const auto addGroup = [&](std::initializer_list<int32_t> commands) {
    const bool wasEmpty = !hasItems;
    bool isFirst = true;
    for (const int32_t command : commands) {
      if (!GetReportCommand(area, command).isEnabled) continue;
      if (std::exchange(isFirst, false) && !wasEmpty) menu.AddLine();
      const bool isSwitch = (command >= kQRSumCommand && command <= kQRDeviationCommand) ||
                            command == kQRHideColumns || command == kQRHideLines ||
                            command == kQRRepeatValues || command == kQRAutomaticWidth;
      menu.AddItem({.command = command, .isSwitch = isSwitch});
      hasItems = true;
    }
  };
  addGroup({kQRSumCommand, kQRAverageCommand, kQRMinimumCommand, kQRMaximumCommand, kQRCountCommand,
            kQRDeviationCommand});
  addGroup({kQRInsertFormula, kQRAddFormula, kQREditFormula, kQRDeleteColumns});
  addGroup({kQRHideColumns, kQRHideLines, kQRRepeatValues, kQRAutomaticWidth, kQRMoveLeft,
            kQRMoveRight});
  addGroup({kQRBorders, kQRGroupSpacing, kQRLooks});
  const int column = area.selection.firstColumn - 1;
  if (const QRColumn* found = area.report.ColumnAt(column); found && found->source) {
    int32_t number = 0;
    for (const QRFormatChoice& choice : FormatsOfType(found->source->GetValueType())) {
      if (number == 0) menu.AddLine();
      menu.AddItem(
          {.command = kQRFormatCommand, .title = PView(choice.title), .parameter = ++number});
    }
  }
  menu.PopUp(place);
}

}  // namespace zv
