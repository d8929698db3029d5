/*
 * Shows and changes the looks of a page through menus of fonts, sizes, faces, colours, patterns
 * and lines. One table ties each menu to a look, and both the state of an item and its action
 * begin by finding the command's menu there. An item becomes a value by its place in a list, by
 * its font name or by the cell it stands for. Items behind the listed values ask the user, with
 * text editing paused meanwhile, and the area is found again by its reference afterwards.
 */
#include "chart/menus/look_items.h"

#include <algorithm>
#include <span>

#include "chart/dialogs/page_dialogs.h"
#include "chart/document/chart_change.h"
#include "chart/editor/tools/text_editing.h"
#include "platform/draw/fonts.h"
#include "resources/charts/menus.h"
#include "toolbox/controls/menus/grid_menu.h"
#include "toolbox/system/host/system_services.h"

namespace zv {
namespace {

// Item n stands for the value at place n - 1: item 4 is size 14, and item 9 lies behind the list
// and asks for a size.
constexpr int64_t kSizes[] = {9, 10, 12, 14, 18, 24, 36, 48};
constexpr int64_t kFaces[] = {kFacePlain,     kFaceBold,    kFaceItalic,
                              kFaceUnderline, kFaceOutline, kFaceShadow};
constexpr int64_t kJustifications[] = {0, 1, -1};
constexpr int64_t kWidths[] = {kHairline, kPixelWidth, 2 * kPixelWidth, 4 * kPixelWidth,
                               6 * kPixelWidth};
constexpr int64_t kEnds[] = {0, 1, 2, 3};

// Values in the order of the items; behind them may stand one that asks for another value.
struct LookMenu {
  int16_t menu;
  Look look;
  // Empty for fonts, patterns and colours, whose values are read from the menu's names or cells
  // instead.
  std::span<const int64_t> values = {};
};
const LookMenu kLookMenus[] = {
    {kFontMenuId, Look::kFont},
    {MenuOfCommand(kOtherSizeCommand), Look::kFontSize, kSizes},
    {8202, Look::kFontFace, kFaces},
    {kTextColourMenuId, Look::kTextColour},
    {8204, Look::kJustification, kJustifications},
    {kFillPatternMenuId, Look::kFillStyle},
    {kFillColourMenuId, Look::kFillColour},
    {kLinePatternMenuId, Look::kLineStyle},
    {kLineColourMenuId, Look::kLineColour},
    {MenuOfCommand(kOtherWidthCommand), Look::kLineWidth, kWidths},
    {8216, Look::kLineEnds, kEnds},
};

const LookMenu* FindLookMenu(int16_t menu) {
  const auto found = std::ranges::find(kLookMenus, menu, &LookMenu::menu);
  return found == std::end(kLookMenus) ? nullptr : found;
}

bool IsColour(Look look) {
  return look == Look::kTextColour || look == Look::kFillColour || look == Look::kLineColour;
}

PStr<255> NameOfFontItem(int16_t item) {
  PStr<255> name;
  GetMenuItemText(GetPageFontMenu(), item, name.bytes);
  return name;
}

// A family that stays 0 counts as not found, and the choice then ends like a cancelled one.
std::optional<LookValue> FontOfItem(int16_t item) {
  int16_t family = 0;
  GetFNum(NameOfFontItem(item).bytes, &family);
  return family ? std::optional(LookValue{.number = family}) : std::nullopt;
}

// Families are compared by name, since an item of the font menu carries a name and no family
// number.
bool IsFontOfItem(int16_t item, int64_t family) {
  PStr<255> name;
  GetFontName(static_cast<FMFontFamily>(family), name.bytes);
  return name == NameOfFontItem(item);
}

// Faces add up; plain ones are those without any.
bool IsMarked(const LookMenu& menu, int16_t item, const CommonLook& common) {
  // A selection with mixed values gets no mark at all.
  if (common.state != CommonLook::kOne) return false;
  const int64_t now = common.value.number;
  if (menu.look == Look::kFont) return IsFontOfItem(item, now);
  const auto place = static_cast<size_t>(item - 1);
  const bool isOther = place >= menu.values.size();
  // The item behind a list is marked when no listed value fits: size 13 marks item 9 of the sizes.
  if (isOther) return std::ranges::find(menu.values, now) == menu.values.end();
  const int64_t value = menu.values[place];
  // With bold and italic both set, both items are marked; the plain one needs the whole value to
  // equal kFacePlain.
  return menu.look == Look::kFontFace && value != kFacePlain ? (now & value) != 0 : now == value;
}

// A colour shows only where there is ink.
void SetColour(ChartArea& area, Look colour, const LookValue& value) {
  ChartDocument& page = area.GetDocument();
  if (colour == Look::kTextColour || area.GetTextEditing() || page.GetSelection().empty())
    return area.SetLook(colour, value);
  const Look style = colour == Look::kLineColour ? Look::kLineStyle : Look::kFillStyle;
  // One change spans the loop, so that the styles and colours of all selected objects belong to
  // the same step.
  ChartChange change(page, ChartUndoKind::kLooks);
  for (const int32_t id : page.GetSelection()) {
    ChartObject* object = change.Edit(ObjectId(id));
    const CommonLook before = GetCommonLook({std::make_shared<const ChartObject>(*object)}, style);
    // An object with a pattern keeps it. Any other single style becomes solid first, or an object
    // with an empty fill would take the colour without showing it.
    if (before.state == CommonLook::kOne && before.value.number != kPatternStyle)
      SetLookOf(*object, style, {.number = kPlainStyle, .pattern = kSolidFlag});
    SetLookOf(*object, colour, value);
  }
}

// Behind the cells of a menu of colours. None: cancelled.
std::optional<LookValue> AskForColour(const CommonLook& now) {
  // The picker begins with the common colour, or with 0 when the objects differ.
  uint32_t colour = now.state == CommonLook::kOne ? static_cast<uint32_t>(now.value.number) : 0;
  if (!VSystem::PickColor(colour)) return {};
  return LookValue{.number = colour};
}

std::optional<LookValue> AskForNumber(Look look, const CommonLook& now) {
  constexpr int64_t kUsualSize = 12;
  const bool isSize = look == Look::kFontSize;
  LookValue value = now.value;
  // With no common value to begin with, the dialog starts at 12 for a size and at one pixel for a
  // width.
  if (now.state != CommonLook::kOne) value.number = isSize ? kUsualSize : int64_t{kPixelWidth};
  // The dialog changes the number in place; false leaves the look untouched.
  if (!(isSize ? RunFontSizeDialog : RunLineWidthDialog)(value.number)) return {};
  return value;
}

// Tells beforehand whether ValueOfItem will open a dialog, so that DoLookCommand can pause the
// text in time. Both must draw the line at the same place: item 8 of the sizes has place 7 and is
// a value, item 9 has place 8 and asks.
bool AsksForValue(const LookMenu& menu, int16_t item) {
  const auto place = static_cast<size_t>(item - 1);
  if (IsColour(menu.look)) return place >= LoadMenuColours().size();
  return !menu.values.empty() && place >= menu.values.size();
}

// None: the user has given it up.
std::optional<LookValue> ValueOfItem(const LookMenu& menu, int16_t item, const CommonLook& now) {
  const auto place = static_cast<size_t>(item - 1);
  if (menu.look == Look::kFont) return FontOfItem(item);
  if (menu.look == Look::kFillStyle || menu.look == Look::kLineStyle) return StyleOfCell(item);
  if (IsColour(menu.look)) {
    const std::vector<uint32_t> colours = LoadMenuColours();
    return place < colours.size() ? LookValue{.number = colours[place]} : AskForColour(now);
  }
  // Menus without a list have returned by now, so a place beyond the end means the item that asks.
  if (place >= menu.values.size()) return AskForNumber(menu.look, now);
  const int64_t value = menu.values[place];
  if (menu.look != Look::kFontFace || value == kFacePlain) return LookValue{.number = value};
  // Choosing a face switches it: a marked one is taken away, any other is added to the faces there
  // are. In a mixed selection nothing is marked, so the face is added.
  return LookValue{.number = value | (IsMarked(menu, item, now) ? kTakesFaces : kAddsFaces)};
}

}  // namespace

// Reads the cell's pattern from the menu and sorts it by its rows: all 0 is plain and empty, all
// 0xFF is plain and solid, anything else is kept as a pattern. A cell without a pattern gives
// kNoStyle.
LookValue StyleOfCell(int32_t cell) {
  constexpr uint8_t kAllSet = 0xFF;
  Pattern pattern;
  if (!GetMenuPattern(cell, pattern)) return {.number = kNoStyle};
  const auto isAll = [&](uint8_t row) {
    return std::ranges::all_of(pattern.pat, [&](uint8_t each) { return each == row; });
  };
  if (isAll(0)) return {.number = kPlainStyle, .pattern = kEmptyFlag};
  if (isAll(kAllSet)) return {.number = kPlainStyle, .pattern = kSolidFlag};
  return {.number = kPatternStyle, .pattern = pattern};
}

// Searches from the last cell down by comparing with StyleOfCell, so of equal cells the highest is
// found, and 0 is left when none fits.
int32_t CellOfStyle(const LookValue& style) {
  int32_t cell = VPatternMenu::kCount;
  while (cell > 0 && !(StyleOfCell(cell) == style)) --cell;
  return cell;
}

MenuRef GetPageFontMenu() {
  // Filled at the first call and kept from then on. NameOfFontItem reads its names from this same
  // menu, so item numbers and names agree.
  static const OwnedMenu menu = [] {
    OwnedMenu made(NewMenu(kFontMenuId, PStr<1>()));
    AppendResMenu(made.get(), "FONT"_4);
    return made;
  }();
  return menu.get();
}

std::optional<Look> LookOfMenu(int16_t menu) {
  const LookMenu* found = FindLookMenu(menu);
  return found ? std::optional(found->look) : std::nullopt;
}

std::optional<CommandState> GetLookCommandState(const PageState& state, int32_t command) {
  const LookMenu* menu = FindLookMenu(MenuOfCommand(command));
  if (!menu) return {};
  const CommonLook common = state.GetLook(menu->look);
  // The look as a whole decides, not the item: nothing can be chosen when no part of the selection
  // has such a look.
  CommandState shown{.isPossible = state.isEditable && common.state != CommonLook::kNone};
  if (shown.isPossible && IsMarked(*menu, ItemOfCommand(command), common))
    shown.mark = CommandState::kMarked;
  return shown;
}

bool DoLookCommand(ChartArea& area, int32_t command) {
  const LookMenu* menu = FindLookMenu(MenuOfCommand(command));
  if (!menu) return false;
  const int32_t reference = area.GetReference();
  const CommonLook now = PageState(area).GetLook(menu->look);
  // The look has been read already, before the text is paused. Only items that open a dialog need
  // the pause.
  const auto text = AsksForValue(*menu, ItemOfCommand(command)) ? area.PauseText() : std::nullopt;
  const std::optional<LookValue> value = ValueOfItem(*menu, ItemOfCommand(command), now);
  ChartArea* open = ChartArea::Find(reference);
  // The text is resumed before the value is checked, so that a cancelled dialog gives it back,
  // too.
  if (open) open->ResumeText(text);
  // Still true, since the command was one of these menus, even if nothing has changed.
  if (!value || !open) return true;
  if (IsColour(menu->look))
    SetColour(*open, menu->look, *value);
  else
    open->SetLook(menu->look, *value);
  return true;
}

}  // namespace zv
