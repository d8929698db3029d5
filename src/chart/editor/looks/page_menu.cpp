/*
 * Builds the pop-up menu of a chart page and carries out what the user picks. The items depend on
 * whether text is being edited, nothing is selected or objects are. Each item is a command
 * numbered from 100, and its action lies at the same offset in a vector, which is how PopUp gets
 * from the answer to the action. Colours, patterns and fonts are picked as values: the action
 * reads the pick back from its command.
 */
#include "chart/editor/looks/page_menu.h"

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "chart/document/chart_change.h"
#include "chart/document/storage/page_clipboard.h"
#include "chart/editor/chart_area.h"
#include "chart/editor/chart_parts.h"
#include "chart/editor/files/page_files.h"
#include "chart/editor/tools/text_editing.h"
#include "platform/draw/fonts.h"
#include "platform/ui/ui_events.h"
#include "toolbox/controls/menus/grid_menu.h"
#include "toolbox/controls/menus/text_menu.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

// In 'STR#' 14505.
enum MenuText : int16_t {
  // The numbers are positions in the string list, counted on from 1. Inserting a name in the
  // middle shifts all that follow, so the list has to change in the same way.
  kCutText = 1,
  kCopyText,
  kPasteText,
  kDuplicateText,
  kSelectAllText,
  kLineColourText,
  kLinePatternText,
  kLineWidthText,
  kLineEndsText,
  kFillColourText,
  kFillPatternText,
  kFontText,
  kFontSizeText,
  kFaceText,
  kTextColourText,
  kJustificationText,
  kOrderText,
  kAlignText,
  kGroupText,
  kUngroupText,
  kOpenText,
  kInsertText,
  kSaveText,
  kSaveAsText,
  kExportText,
  kPlainText,
  kArrowAtStartText,
  kArrowAtEndText,
  kArrowsText,
  kBoldText,
  kItalicText,
  kUnderlineText,
  kLeftText,
  kCentreText,
  kRightText,
  kToFrontText,
  kForwardText,
  kBackwardText,
  kToBackText,
  kTopText,
  kMiddleText,
  kBottomText,
  kHairlineText,
  kPointsText,
  kChartKindText,
  kColumnsText,
  kLinesText,
  kAreasText,
  kPieText,
  kPolarText,
  kScatterText,
};
PStr<255> TextOf(int16_t text) { return GetIndexedString(14505, text); }

// A text of 0 stands for a title that is just the number, as with font sizes. For kPointsText the
// number is put before the text.
struct Choice {
  int16_t text;
  int64_t value;
};
constexpr Choice kWidths[] = {{kHairlineText, kHairline},
                              {kPointsText, kPixelWidth},
                              {kPointsText, 2 * kPixelWidth},
                              {kPointsText, 4 * kPixelWidth},
                              {kPointsText, 6 * kPixelWidth}};
constexpr Choice kEnds[] = {
    {kPlainText, 0}, {kArrowAtStartText, 1}, {kArrowAtEndText, 2}, {kArrowsText, 3}};
constexpr Choice kFaces[] = {{kPlainText, kFacePlain},
                             {kBoldText, kFaceBold},
                             {kItalicText, kFaceItalic},
                             {kUnderlineText, kFaceUnderline}};
constexpr Choice kKinds[] = {{kColumnsText, kColumnChart}, {kLinesText, kPlainLineChart},
                             {kAreasText, kAreaChart},     {kPieText, kPieChart},
                             {kPolarText, kPolarChart},    {kScatterText, kPointChart}};
constexpr Choice kJustifications[] = {{kLeftText, 0}, {kCentreText, 1}, {kRightText, -1}};
constexpr Choice kSizes[] = {{0, 9}, {0, 10}, {0, 12}, {0, 14}, {0, 18}, {0, 24}, {0, 36}, {0, 48}};

// --- Patterns, as the menu counts them ---

LookValue StyleOfCell(int32_t cell) {
  // Turns a cell of the pattern menu into a style. A cell with all rows 0 becomes the plain empty
  // style and one with all rows 0xFF the plain solid one; others keep their pattern. A cell
  // without a pattern gives kNoStyle.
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

int32_t CellOfStyle(const LookValue& style) {
  // Searches backwards by comparing the style of each cell, so CellOfStyle undoes StyleOfCell. If
  // two cells look the same the higher one wins, and 0 means that no cell has this style.
  int32_t cell = VPatternMenu::kCount;
  while (cell > 0 && !(StyleOfCell(cell) == style)) --cell;
  return cell;
}

// A colour shows only where there is ink.
void SetColour(ChartDocument& page, Look colour, const LookValue& value) {
  // The style that belongs to the colour decides whether there is ink: the line style for a line
  // colour, else the fill style.
  const Look style = colour == Look::kLineColour ? Look::kLineStyle : Look::kFillStyle;
  ChartChange change(page, ChartUndoKind::kLooks);
  for (const int32_t id : page.GetSelection()) {
    ChartObject* object = change.Edit(ObjectId(id));
    // Asks for the look of this object alone, through a list of one copy, as the selected objects
    // may differ.
    const CommonLook before = GetCommonLook({std::make_shared<const ChartObject>(*object)}, style);
    // An empty rectangle that gets a fill colour also becomes solid, or the colour wouldn't show.
    // A patterned one keeps its pattern, and an object without such a style is left without one.
    if (before.state == CommonLook::kOne && before.value.number != kPatternStyle)
      SetLookOf(*object, style, {.number = kPlainStyle, .pattern = kSolidFlag});
    SetLookOf(*object, colour, value);
  }
}

void SetChartKind(ChartDocument& page, int32_t id, uint8_t kind) {
  ChartError error = kChartOk;
  {
    // The inner block ends the change before ShowPageError opens an alert. GiveUp is called both
    // when the object is no chart and when the chart refuses the kind.
    ChartChange change(page, ChartUndoKind::kChart);
    ChartObject* object = change.Edit(ObjectId(id));
    ChartRecord* chart = object ? object->EditChart() : nullptr;
    if (chart) error = chart->SetKind(kind);
    if (!chart || error) change.GiveUp();
  }
  if (error) ShowPageError(error);
}

// Lives for a single pop-up. The actions hold a pointer to it, so they may run only while it
// exists, which PopUp ensures by calling the chosen one itself.
class PageMenu {
 public:
  explicit PageMenu(ChartArea& area)
      : fArea(area),
        fPage(area.GetDocument()),
        fSelected(fPage.GetSelected()),
        fIsEditable(fPage.IsEditable()),
        fMenu(area) {}

  void PopUp() {
    if (fArea.GetTextEditing())
      AddTextLooks();
    else if (fSelected.empty())
      AddPageItems();
    else
      AddObjectItems();
    Point mouse;
    GetGlobalMouse(&mouse);
    // The area can close while the menu is open. The FrameRef then tests as false, and the action,
    // which would use the area, isn't run.
    const FrameRef area(&fArea);
    const int32_t chosen = fMenu.PopUp(mouse);
    // Command 100 is the first action and 103 the fourth; 0 means that nothing was chosen.
    if (chosen != 0 && area) fActions[static_cast<size_t>(chosen - kFirstCommand)]();
  }

 private:
  static constexpr int32_t kFirstCommand = 100;
  using Action = std::function<void()>;

  // Takes the number from the count of actions before adding its own, which keeps number and
  // offset in step. Anything that added to fActions elsewhere would break that.
  VCommand& AddCommand(bool isPossible, Action action) {
    const int32_t number = kFirstCommand + static_cast<int32_t>(fActions.size());
    fActions.push_back(std::move(action));
    // Commands stay with the area after the menu is gone, so a later menu finds them again under
    // the same numbers. What an item shows must therefore be set each time, as the enabled state
    // is here.
    VCommand* command = fArea.GetCommand(number);
    if (!command) command = fArea.CreateCommand(number, VStr<1>());
    command->SetEnabled(isPossible, Redraw::kNone);
    return *command;
  }
  VTextMenu::Item MakeItem(int16_t text, bool isPossible, Action action) {
    const int32_t command = AddCommand(isPossible, std::move(action)).GetID();
    return {.command = command, .title = TextOf(text)};
  }
  void Add(int16_t text, bool isPossible, Action action) {
    fMenu.AddItem(MakeItem(text, isPossible, std::move(action)));
  }

  void AddPageItems();
  void AddObjectItems();
  void AddChartItems();
  void AddChartKinds();
  void AddOrder();
  void AddShapeLooks();
  void AddTextLooks();
  void AddChoices(int16_t text, Look look, std::span<const Choice> choices);
  void AddColours(int16_t text, Look look);
  void AddPatterns(int16_t text, Look look);
  void AddFonts();

  CommonLook GetLook(Look look) const {
    // While text is being edited its own look counts, otherwise the one that the selected objects
    // share.
    const TextEditing* text = fArea.GetTextEditing();
    return text ? text->GetLook(look) : GetCommonLook(fSelected, look);
  }

  ChartArea& fArea;
  ChartDocument& fPage;
  // Taken once when the menu is made, so all items are built from the same selection.
  const ChartObjectList fSelected;
  const bool fIsEditable;
  VTextMenu fMenu;
  std::vector<Action> fActions;
};

void PageMenu::AddPageItems() {
  const bool hasObjects = !fPage.GetObjects().empty();
  Add(kPasteText, fIsEditable && CanPasteOnPage(), [this] { PasteOnPage(fPage); });
  Add(kSelectAllText, hasObjects, [this] { fPage.SelectAll(); });
  fMenu.AddLine();
  Add(kOpenText, fIsEditable, [this] { OpenPage(fArea); });
  Add(kInsertText, fIsEditable, [this] { InsertIntoPage(fArea); });
  // A page in a field is stored with its record, so only pages without one get this item.
  if (fArea.GetField() == 0) Add(kSaveText, fPage.IsChanged(), [this] { SavePage(fArea); });
  Add(kSaveAsText, true, [this] { SavePageAs(fArea); });
  Add(kExportText, hasObjects, [this] { ExportPage(fArea, false); });
}

void PageMenu::AddObjectItems() {
  AddChartKinds();
  AddChartItems();
  AddShapeLooks();
  AddTextLooks();
  fMenu.AddLine();
  AddOrder();
  fMenu.AddLine();
  Add(kCutText, fIsEditable, [this] { CutSelection(fPage); });
  Add(kCopyText, true, [this] { CopySelection(fPage); });
  Add(kPasteText, fIsEditable && CanPasteOnPage(), [this] { PasteOnPage(fPage); });
  Add(kDuplicateText, fIsEditable, [this] { fPage.DuplicateSelection(); });
  Add(kExportText, true, [this] { ExportPage(fArea, true); });
}

void PageMenu::AddChartItems() {
  const ChartObjectRef object = fPage.GetSingleSelection();
  const ChartRecord* chart = object ? object->GetChart() : nullptr;
  if (!chart) return;
  for (const ChartItem& item : gChartMenus.chartItems()) {
    // The item and the object are captured by value: the loop variable is gone by the time the
    // action runs.
    const int32_t command =
        AddCommand(fIsEditable && item.isPossible(*chart), [this, item, object] {
          item.run(fArea, *object);
        }).GetID();
    fMenu.AddItem({.command = command, .title = PStr<255>(item.title)});
  }
  fMenu.AddLine();
}

void PageMenu::AddChartKinds() {
  // Only a single selected chart gets the submenu, since the mark shows the kind of that one
  // chart.
  const ChartRecord* chart = fSelected.size() == 1 ? fSelected[0]->GetChart() : nullptr;
  if (!chart) return;
  std::vector<VTextMenu::Item> items;
  for (const auto& [text, kind] : kKinds) {
    VTextMenu::Item item = MakeItem(text, fIsEditable, [this, kind] {
      SetChartKind(fPage, fSelected[0]->id, static_cast<uint8_t>(kind));
    });
    item.isSwitch = true;
    // The value of the command is the mark beside the item, here set for the kind that the chart
    // has now.
    fArea.SetCommandLong(item.command, chart->Kind() == kind);
    items.push_back(item);
  }
  fMenu.AddSubmenu(TextOf(kChartKindText), items);
}

void PageMenu::AddOrder() {
  const bool hasSeveral = fSelected.size() > 1;
  std::vector<VTextMenu::Item> order, sides;
  for (const auto& [text, move] : {std::pair(kToFrontText, StackMove::kToFront),
                                   {kForwardText, StackMove::kForward},
                                   {kBackwardText, StackMove::kBackward},
                                   {kToBackText, StackMove::kToBack}})
    order.push_back(MakeItem(text, fIsEditable, [this, move] { fPage.MoveInStack(move); }));
  fMenu.AddSubmenu(TextOf(kOrderText), order);
  if (hasSeveral) {
    constexpr int16_t kTexts[] = {kLeftText, kCentreText, kRightText,
                                  kTopText,  kMiddleText, kBottomText};
    for (int32_t i = 0; i < std::ssize(kTexts); ++i) {
      // The first three texts align across and the others down, each counted from 1, with 0 for
      // the other direction. Centre, at i = 1, gives across 2 and down 0; bottom, at i = 5, gives
      // across 0 and down 3.
      const int32_t across = i < 3 ? i + 1 : 0, down = i < 3 ? 0 : i - 2;
      sides.push_back(MakeItem(kTexts[i], fIsEditable,
                               [this, across, down] { fPage.AlignObjects(across, down); }));
    }
    fMenu.AddSubmenu(TextOf(kAlignText), sides);
    Add(kGroupText, fIsEditable, [this] { fPage.GroupSelection(); });
  }
  // One group among the selected objects is enough, and it may be the only object.
  const bool hasGroup = std::ranges::any_of(
      fSelected, [](const auto& object) { return object->Kind() == ChartObjectKind::kGroup; });
  if (hasGroup) Add(kUngroupText, fIsEditable, [this] { fPage.UngroupSelection(); });
}

// --- Looks. Those that nothing selected has are left out. ---

void PageMenu::AddShapeLooks() {
  AddColours(kLineColourText, Look::kLineColour);
  AddPatterns(kLinePatternText, Look::kLineStyle);
  AddChoices(kLineWidthText, Look::kLineWidth, kWidths);
  AddChoices(kLineEndsText, Look::kLineEnds, kEnds);
  AddColours(kFillColourText, Look::kFillColour);
  AddPatterns(kFillPatternText, Look::kFillStyle);
}

void PageMenu::AddTextLooks() {
  AddFonts();
  AddChoices(kFontSizeText, Look::kFontSize, kSizes);
  AddChoices(kFaceText, Look::kFontFace, kFaces);
  AddColours(kTextColourText, Look::kTextColour);
  AddChoices(kJustificationText, Look::kJustification, kJustifications);
}

void PageMenu::AddChoices(int16_t text, Look look, std::span<const Choice> choices) {
  const CommonLook common = GetLook(look);
  if (common.state == CommonLook::kNone) return;
  // INT64_MIN stands for objects that differ, and then no item is marked.
  const int64_t now = common.state == CommonLook::kOne ? common.value.number : INT64_MIN;
  // Objects with different faces start from plain, so choosing bold makes them all just bold.
  const int64_t face = common.state == CommonLook::kOne ? now : int64_t{kFacePlain};
  std::vector<VTextMenu::Item> items;
  for (const Choice& choice : choices) {
    const bool isFace = look == Look::kFontFace && choice.value != kFacePlain;
    // Faces are bits that can be combined, so bold and italic can both be marked. Plain has no bit
    // of its own and is compared as a whole, like the values of other looks.
    const bool isMarked = now != INT64_MIN && (isFace ? (now & choice.value) : now == choice.value);
    // Choosing a face switches its bit: from bold and italic, choosing italic leaves bold, and
    // choosing underline adds it. Plain replaces them all.
    const int64_t value = isFace ? face ^ choice.value : choice.value;
    VTextMenu::Item item = MakeItem(
        choice.text, fIsEditable, [this, look, value] { fArea.SetLook(look, {.number = value}); });
    item.isSwitch = true;
    fArea.SetCommandLong(item.command, isMarked);
    if (choice.text == 0 || choice.text == kPointsText) {
      // A width of 4 * kPixelWidth gives 4 here, which goes before the text.
      const int64_t number = choice.text == 0 ? choice.value : choice.value / kPixelWidth;
      item.title = PView(std::to_string(number) + std::string(item.title.View()));
    }
    items.push_back(item);
  }
  fMenu.AddSubmenu(TextOf(text), items);
}

void PageMenu::AddColours(int16_t text, Look look) {
  const CommonLook common = GetLook(look);
  if (common.state == CommonLook::kNone) return;
  // The action needs the number of its command, which exists only after this call. An empty action
  // holds the place until the real one is put there below, before any other command is added.
  VCommand& command = AddCommand(fIsEditable, {});
  const int32_t number = command.GetID();
  command.SetLong(nullptr, static_cast<int32_t>(common.value.number), Redraw::kNone);
  fActions.back() = [this, look, number] {
    const LookValue value{.number = fArea.GetCommandLong(number)};
    // SetColour gives shapes ink where they have none; text needs no style for its colour to show.
    if (look == Look::kTextColour)
      fArea.SetLook(look, value);
    else
      SetColour(fPage, look, value);
  };
  fMenu.AddValues(VTextMenu::Values::kColours, {.command = number, .title = TextOf(text)});
}

void PageMenu::AddPatterns(int16_t text, Look look) {
  const CommonLook common = GetLook(look);
  if (common.state == CommonLook::kNone) return;
  VCommand& command = AddCommand(fIsEditable, {});
  const int32_t number = command.GetID();
  const bool isOne = common.state == CommonLook::kOne;
  // Cell 0 stands for no pattern in the menu, both for objects that differ and for a style that
  // CellOfStyle doesn't find.
  command.SetLong(nullptr, isOne ? CellOfStyle(common.value) : 0, Redraw::kNone);
  fActions.back() = [this, look, number] {
    fArea.SetLook(look, StyleOfCell(fArea.GetCommandLong(number)));
  };
  fMenu.AddValues(VTextMenu::Values::kPatterns, {.command = number, .title = TextOf(text)});
}

void PageMenu::AddFonts() {
  if (GetLook(Look::kFont).state == CommonLook::kNone) return;
  const int32_t number = AddCommand(fIsEditable, {}).GetID();
  // The menu hands over a font name, while the look wants a family number. GetFNum answers 0 for a
  // name it doesn't know, and then the font stays as it is.
  fActions.back() = [this, number] {
    VStr<255> name;
    fArea.GetCommandText(name, number);
    PStr<255> font;
    name.ToPString(font);
    int16_t family = 0;
    GetFNum(font.bytes, &family);
    if (family != 0) fArea.SetLook(Look::kFont, {.number = family});
  };
  fMenu.AddValues(VTextMenu::Values::kFonts, {.command = number, .title = TextOf(kFontText)});
}

}  // namespace

// The temporary lives until PopUp returns, so the action that PopUp runs can still use it.
void PopUpPageMenu(ChartArea& area) { PageMenu(area).PopUp(); }

}  // namespace zv
