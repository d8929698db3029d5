/*
 * Holds the table of items for the menus of a page, each row with its command, a test whether it
 * is possible, its action and, where needed, tests for a mark and for being offered at all. The
 * tests read a PageState and change nothing, while the actions work on the area itself. Small
 * templates turn edit commands, moves in the stack, editions and view flags into plain functions
 * that fit the rows. Actions with editions hold the document by a shared pointer while their
 * dialogs run.
 */
#include "chart/menus/page_items.h"

#include "chart/dialogs/field_dialogs.h"
#include "chart/dialogs/page_dialogs.h"
#include "chart/editor/chart_windows.h"
#include "chart/editor/files/editions.h"
#include "chart/editor/files/page_files.h"
#include "chart/editor/files/record_pages.h"
#include "chart/menus/field_items.h"
#include "chart/printing/page_printer.h"
#include "resources/charts/menus.h"
#include "resources/charts/pages.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

// --- When items are possible ---

bool Always(const PageState&) { return true; }
// The base of most tests below: a page that can't be edited still allows saving, and printing once
// it has objects.
bool IsEditable(const PageState& state) { return state.isEditable; }
bool HasObjects(const PageState& state) { return !state.page.GetObjects().empty(); }
bool HasSelection(const PageState& state) { return !state.selected.empty(); }
// Impossible while text is being written, even though an object may be selected then.
bool CanChangeSelection(const PageState& state) {
  return state.isEditable && HasSelection(state) && !state.text;
}
// Aligning and grouping need at least two objects.
bool HasSeveral(const PageState& state) {
  return CanChangeSelection(state) && state.selected.size() > 1;
}
bool HasGroup(const PageState& state) {
  // One group among the selected objects is enough; an object counts as a group when MembersOf
  // finds members in it.
  return CanChangeSelection(state) &&
         std::ranges::any_of(state.selected, [](const auto& object) { return MembersOf(*object); });
}
bool HasCorners(const PageState& state) {
  // Reads the corner radius as a look, so any selection that has one will do, even if the radii
  // differ.
  return state.isEditable && state.GetLook(Look::kCornerRadius).state != CommonLook::kNone;
}
template <EditCommand kCommand>
bool CanEdit(const PageState& state) {
  // The area gives all its possible edit commands as bits, and the template picks out the one for
  // the row.
  return state.area.GetEditCommands() & EditBit(kCommand);
}
template <EditCommand kCommand>
void Edit(ChartArea& area) {
  // The command is a template argument, so each row gets a function of its own that takes nothing
  // but the area.
  area.DoEditCommand(kCommand);
}

// --- Which of them there are ---

bool IsWindow(const PageState& state) { return state.area.IsOwnWindow(); }
// The opposite of IsWindow: opening a window is offered in an area, closing one in a window, so
// the two items never show together.
bool IsArea(const PageState& state) { return !state.area.IsOwnWindow(); }
// Decides whether saving to the file is offered at all. Saving under another name has no such
// condition.
bool IsOfFile(const PageState& state) { return state.area.GetField() == 0; }
bool IsForAllRecords(const PageState& state) { return state.area.IsForAllRecords(); }

// --- What they do ---

void Duplicate(ChartArea& area) { area.GetDocument().DuplicateSelection(); }
template <StackMove kMove>
void Move(ChartArea& area) {
  area.GetDocument().MoveInStack(kMove);
}

// --- Editions ---

bool Publishes(const PageState& state) { return !NamesOfEditions(state.page).empty(); }
bool ShowsEditions(const PageState& state) {
  // Names of editions shown on the page are a list apart from those it publishes: this one serves
  // removing, the other stopping and adding.
  return state.isEditable && !NamesOfShownEditions(state.page).empty();
}
std::string ChooseOwn(ChartDocument& page) { return RunEditionDialog(NamesOfEditions(page)); }
std::string ChooseShown(ChartDocument& page) {
  return RunEditionDialog(NamesOfShownEditions(page));
}
template <auto kAsk, auto kDo>
void WithEdition(ChartArea& area) {
  // The shared pointer keeps the document alive through the dialog, whatever happens to the area
  // meanwhile.
  const std::shared_ptr<ChartDocument> page = area.ShareDocument();
  const std::string name = kAsk(*page);
  // An empty name means that nothing was chosen, and leaves without an error.
  const int16_t error = name.empty() ? int16_t{0} : kDo(*page, name);
  if (error != 0) ShowPageError(error);
}

void Publish(ChartArea& area) {
  const std::shared_ptr<ChartDocument> page = area.ShareDocument();
  // Copied before the dialog, so that what gets published is what was selected when the item was
  // chosen.
  const std::vector<int32_t> objects = page->GetSelection();
  const std::string name = RunEditionNameDialog();
  if (name.empty()) return;
  // The first attempt doesn't allow replacing. If the name is taken, the user is asked, and only a
  // yes leads to the second attempt with kReplaced; a no ends without an error message.
  int16_t error = PublishObjects(*page, name, objects);
  if (error == kEditionExists) {
    if (!AlertFormat(nullptr, kAskReplaceEditionText)) return;
    error = PublishObjects(*page, name, objects, TakenName::kReplaced);
  }
  if (error != 0) ShowPageError(error);
}

void ShowEdition(ChartArea& area) {
  const std::shared_ptr<ChartDocument> page = area.ShareDocument();
  bool isChart = false;
  // The dialog also fills isChart, which decides whether the edition comes in as a chart or as a
  // picture.
  const std::string name = RunEditionNameDialog(&isChart);
  if (name.empty()) return;
  const auto shown = isChart ? ShownEdition::kChart : ShownEdition::kPicture;
  if (const int16_t error = InsertEdition(*page, name, shown)) ShowPageError(error);
}

// Rulers, bars and tools around the page. Both flags of a pair are switched together.
using Flag = bool PageSettings::*;
template <Flag kFlag, Flag kOther = kFlag>
constexpr PageItem ViewItem(int32_t command, bool (*shows)(const PageState&) = nullptr) {
  // The fields of a row stand in this order: command, test, action, mark and whether it is
  // offered. With a single flag, kOther is the same as kFlag and the second assignment repeats the
  // first.
  return {command, IsEditable,
          [](ChartArea& area) {
            PageSettings& settings = area.GetDocument().settings;
            // One flag that is on is enough to switch both off. With the horizontal bar on and the
            // vertical one off, the first choice hides both and the next shows both.
            const bool shows = !(settings.*kFlag || settings.*kOther);
            settings.*kFlag = shows;
            settings.*kOther = shows;
            area.GetDocument().MarkChanged();
            // Laying out comes after the flags are set, since the room for the page depends on the
            // rulers and bars around it.
            area.LayoutPage();
          },
          [](const PageState& state) {
            const PageSettings& settings = state.page.settings;
            // Marked when either flag is on, by the same rule as the action, so choosing a marked
            // item hides what it names.
            return settings.*kFlag || settings.*kOther;
          },
          shows};
}
using Settings = PageSettings;

// Rows are found by command, so their order here doesn't have to follow the menus. A null mark
// test means the item is never marked, and a missing last test that it is always offered. The flag
// of ExportPage tells the selection from the whole page.
constexpr PageItem kItems[] = {
    {kNewPageContentsCommand, IsEditable, EmptyPage},
    {kOpenPageFileCommand, IsEditable, [](ChartArea& area) { OpenPage(area); }},
    {kInsertPageFileCommand, IsEditable, [](ChartArea& area) { InsertIntoPage(area); }},
    // Also without changes, or its key would be another menu's.
    {kSavePageFileCommand, Always, [](ChartArea& area) { SavePage(area); }, nullptr, IsOfFile},
    {kSavePageFileAsCommand, Always, [](ChartArea& area) { SavePageAs(area); }},
    {kExportPageCommand, HasObjects, [](ChartArea& area) { ExportPage(area, false); }},
    {kSaveAreaPageCommand, IsEditable, AskToStoreAreaPage, nullptr, IsForAllRecords},
    {kExportSelectionCommand, HasSelection, [](ChartArea& area) { ExportPage(area, true); }},
    {kSetUpPageCommand, IsEditable, SetUpPage},
    {kPrintPageCommand, HasObjects, [](ChartArea& area) { PrintPage(area); }},
    {kPrintPageForRecordsCommand, HasObjects, [](ChartArea& area) { PrintPageForRecords(area); }},
    {kOpenPageWindowCommand, Always, OpenLargeWindow, nullptr, IsArea},
    {kPageSettingsCommand, IsEditable, RunPageSettingsDialog},
    {kClosePageCommand, Always, CloseChartWindow, nullptr, IsWindow},
    {kAboutChartsCommand, Always, [](ChartArea&) { RunAboutChartsDialog(); }},

    {kUndoOnPageCommand, CanEdit<kEditUndo>, Edit<kEditUndo>},
    {kRedoOnPageCommand, CanEdit<kEditRedo>, Edit<kEditRedo>},
    {kCutFromPageCommand, CanEdit<kEditCut>, Edit<kEditCut>},
    {kCopyFromPageCommand, CanEdit<kEditCopy>, Edit<kEditCopy>},
    {kPasteOnPageCommand, CanEdit<kEditPaste>, Edit<kEditPaste>},
    {kClearOnPageCommand, CanEdit<kEditClear>, Edit<kEditClear>},
    {kSelectAllOnPageCommand, CanEdit<kEditSelectAll>, Edit<kEditSelectAll>},
    {kDuplicateOnPageCommand, CanChangeSelection, Duplicate},
    {kDuplicateObjectCommand, CanChangeSelection, Duplicate},
    {kPageSettingsInEditCommand, IsEditable, RunPageSettingsDialog},

    {kRoundCornersCommand, HasCorners, RunRoundCornersDialog},
    {kObjectsToFrontCommand, CanChangeSelection, Move<StackMove::kToFront>},
    {kObjectsToBackCommand, CanChangeSelection, Move<StackMove::kToBack>},
    {kObjectsForwardCommand, CanChangeSelection, Move<StackMove::kForward>},
    {kObjectsBackwardCommand, CanChangeSelection, Move<StackMove::kBackward>},
    {kAlignOnPageCommand, HasSeveral, RunAlignDialog},
    {kGroupOnPageCommand, HasSeveral, [](ChartArea& area) { area.GetDocument().GroupSelection(); }},
    {kUngroupOnPageCommand, HasGroup,
     [](ChartArea& area) { area.GetDocument().UngroupSelection(); }},
    {kUngroupAllOnPageCommand, HasGroup,
     [](ChartArea& area) { area.GetDocument().UngroupSelection(true); }},

    {kInsertPageFieldCommand, IsEditable, InsertField},
    {kPageFieldFormatCommand, HasFieldReferences, ChooseFieldFormat},
    {kMakePageFieldCommand, HasSelectedText, TurnTextIntoValue},
    {kUnlinkPageFieldsCommand, HasFields, TurnValuesIntoText},
    {kShowFieldNamesCommand, IsEditable, ToggleFieldNames,
     [](const PageState& state) { return !state.page.settings.showsValues; }},

    {kInsertEditionCommand, IsEditable, ShowEdition},
    {kPublishObjectsCommand, CanChangeSelection, Publish},
    {kRemoveEditionCommand, ShowsEditions, WithEdition<ChooseShown, RemoveEdition>},
    {kStopPublishingCommand, Publishes, WithEdition<ChooseOwn, StopPublishing>},
    {kAddToEditionCommand,
     [](const PageState& state) { return Publishes(state) && CanChangeSelection(state); },
     WithEdition<ChooseOwn, AddSelectionToEdition>},

    ViewItem<&Settings::showsMenuBar>(kViewMenuBarCommand, IsArea),
    ViewItem<&Settings::showsTools>(kViewToolsCommand),
    ViewItem<&Settings::showsChartButton>(kViewChartButtonCommand),
    ViewItem<&Settings::showsHorizontalBar, &Settings::showsVerticalBar>(kViewScrollBarsCommand),
    ViewItem<&Settings::showsHorizontalRuler, &Settings::showsVerticalRuler>(kViewRulersCommand),
};

}  // namespace

// The table lives as long as the program, so the span may be kept.
std::span<const PageItem> GetPageItems() { return kItems; }

}  // namespace zv
