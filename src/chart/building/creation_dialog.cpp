/*
 * Runs the dialog in which a user picks a kind of chart, a table or copied columns, and the fields
 * or formulas to show, then builds the chart. The state is one ChartChoice: hits, keys and drops
 * change it, and ShowSlots writes the slots, lists and message anew from it. The values of each
 * layout lie in one vector, which a ValueList reads whole or as the x or y of alternating pairs.
 * OK leads to Build, and the dialog stays open when BuildChart reports an error.
 */
#include "chart/building/creation_dialog.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "chart/building/chart_places.h"
#include "chart/building/chart_source.h"
#include "chart/building/kind_dialog.h"
#include "chart/document/storage/page_clipboard.h"
#include "chart/editor/files/page_files.h"
#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "data/structure/visible_lists.h"
#include "forms/model/runtime/form_events.h"
#include "forms/runtime/userenv/formula_editor.h"
#include "forms/runtime/userenv/user_list.h"
#include "lang/interp/values/dialog_arrays.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/token_stream.h"
#include "lang/tokens/token_text.h"
#include "platform/ui/sound.h"
#include "resources/charts/building.h"
#include "shell/dialog_class.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

// The numbers double as pages of the dialog: ShowKind passes the layout straight to
// GotoDialogPage. Whoever renumbers one has to move its page too.
enum Layout : int16_t { kOneValue = 2, kSeriesList = 3, kGrid = 4, kPairs = 5 };

// In the order of the buttons, "typeA" to "typeL".
constexpr struct {
  uint8_t kind;
  int16_t styles;
  Layout layout;
  // Where its styles begin in kChartStyleTexts: the three of a line chart are 9, 10 and 11. Kinds
  // may share texts, as two do with 14 and 15. With a single style no button shows and the 0 isn't
  // read.
  int16_t firstStyle;  // of the texts
} kKinds[] = {{kColumnChart, 8, kSeriesList, 1}, {kLineChart, 3, kSeriesList, 9},
              {kPieChart, 1, kOneValue, 0},      {kAreaChart, 1, kSeriesList, 0},
              {kPointChart, 2, kPairs, 12},      {kPictureChart, 1, kSeriesList, 0},
              {kColumnsInSpace, 2, kGrid, 14},   {kLinesInSpace, 1, kGrid, 0},
              {kAreasInSpace, 1, kGrid, 0},      {kSurfaceInSpace, 2, kGrid, 14},
              {kTrianglesInSpace, 2, kGrid, 16}, {kSpikesInSpace, 2, kGrid, 18}};
// The buttons run from stylA to stylH. This must not be less than the largest number of styles in
// kKinds, or ShowKind would leave out the rest.
constexpr int kMostStyles = 8;

// Which of the values it shows: all, or those of one axis, which stand in turn with the other's.
struct ValueList {
  const char* variable;
  // Index of the first value and the distance to the next. Of x1, y1, x2, y2 the list kAcross
  // reads places 0 and 2, and kUpwards 1 and 3.
  size_t first, step;
};
constexpr ValueList kAllValues{"vListYAxis", 0, 1}, kAcross{"vXAxisLst", 0, 2},
    kUpwards{"vYAxisLst", 1, 2};

std::string Numbered(const char* name, int number) { return name + std::to_string(number); }
// Index 0 gives A, so 11 gives typeL, the last of the twelve kinds.
std::string Lettered(const char* name, size_t index) {
  return name + std::string(1, static_cast<char>('A' + index));
}

// Types of fields.
bool IsNumber(uint8_t type) {
  // Dates count as numbers, so TakeField accepts them as values. Fields of other types can only be
  // categories, or rows in space.
  return type == kRealValues || type == kIntegerValues || type == kLongintValues ||
         type == kDateValues;
}
bool IsForCharts(uint8_t type) {
  constexpr uint8_t kSubtable = 7, kBlob = 30;
  return type != kPictureValues && type != kSubtable && type != kBlob;
}

class NewChartDialog final : public ADialZv {
 public:
  NewChartDialog(int16_t table, const ChartDocument& page, ChartRecord& chart)
      : ADialZv("ct_GraphCreation"),
        fFrame(FrameOfNewChart(page)),
        fChart(chart),
        fTables(BuildVisibleTableList(ListOrder::kTitles)),
        fCopied(std::make_shared<const std::vector<TabColumn>>(ReadTabColumns(TextOnClipboard()))) {
    // Without a table from the caller the first by title is taken. If none is visible, it stays 0.
    fChoice.table = table != 0 || fTables.empty() ? table : fTables[0].table;
    BeginWith(static_cast<uint8_t>(page.settings.chartKind));
  }

 private:
  auto& Kind() const { return kKinds[fKind]; }
  std::vector<ChartColumn>& Values() { return fChoice.values; }

  // Two kinds are styles of others here.
  void BeginWith(uint8_t kind) {
    const bool isStyle = kind == kPlainLineChart || kind == kPolarChart;
    if (kind == kPlainLineChart) kind = kLineChart;
    if (kind == kPolarChart) kind = kPointChart;
    const auto found = std::ranges::find(kKinds, kind, [](const auto& one) { return one.kind; });
    // An unlisted kind leaves the defaults, which agree with each other: fKind 0 is the column
    // chart, and so is the kind in a fresh ChartChoice.
    if (found == std::end(kKinds)) return;
    fKind = static_cast<size_t>(found - std::begin(kKinds));
    fChoice.kind = kind;
    fChoice.style = isStyle ? 2 : 1;
  }

  // --- What shows ---

  void InitObjects() override;
  void ShowTables();
  void ShowFields();
  void ShowKind();
  void ShowSlots();
  void ShowList(const ValueList& list);
  void ShowText(const char* variable, const ChartColumn& column) {
    SetDialogTextVariable(Context(), variable, NameOfColumn(fChoice, column));
  }
  bool IsReady() const;

  // --- What happens ---

  int32_t HandleHit(DialogHit& hit) override;
  void HandleDialogEvent(PView object, int32_t event) override;
  void PressKey(uint8_t key);
  void ChooseKind();
  void ChooseTable();
  void ChooseSource();
  bool IsNumberColumn(int16_t field) const;
  void EmptySlots();
  void TakeField(PView target);  // empty: where the next one belongs
  std::vector<ChartColumn> ValuesIn(const ValueList& list);
  void SetValuesIn(const ValueList& list, const std::vector<ChartColumn>& columns);
  void PutValue(const ValueList& list, size_t row, const ChartColumn& column);
  void WriteFormula(const ValueList& list);
  void RemoveSelected(const ValueList& list);
  bool Build();

  const Rect fFrame;
  // Belongs to the caller. Only Build hands it on to be filled, so cancelling leaves it alone.
  ChartRecord& fChart;
  const std::vector<VisibleTable> fTables;
  const CopiedTable fCopied;  // on the clipboard; empty: none
  HList fFields;              // that show, by their numbers
  ChartChoice fChoice;
  // Index in kKinds. fChoice.kind has to name the same kind, so BeginWith and ChooseKind set both
  // together.
  size_t fKind = 0;
};

void NewChartDialog::InitObjects() {
  for (size_t i = 0; i < std::size(kKinds); ++i)
    SetDialogPictureVariable(Context(), Numbered("vPict", static_cast<int>(i) + 1),
                             PictureOfChartKind(kKinds[i].kind));
  SetDialogNumVariable(Context(), Lettered("type", fKind), 1);
  SetDialogNumVariable(Context(), "vGCat", 1);
  SetDialogNumVariable(Context(), "vGSer", 1);
  SetDialogTextVariable(Context(), "vListTitle", GetIndexedString(kChartFieldsText));
  EnableVariable("vClip", fCopied && !fCopied->empty());
  ShowTables();
  ShowFields();
  ShowKind();
  GotoDialogObject(Context(), "vListF");
}

void NewChartDialog::ShowTables() {
  VZvVariables& variables = *Context().variables;
  NewNamedTextArray(variables, "vListT");
  int32_t row = 0;
  for (const VisibleTable& one : fTables)
    AppendToNamedTextArray(variables, "vListT", ++row, GetTableDisplayName(one.table));
  // A table that isn't visible has no row, so nothing is selected for it here.
  const auto shown = std::ranges::find(fTables, fChoice.table, &VisibleTable::table);
  if (shown != fTables.end())
    SetDialogNumVariable(Context(), "vListT", static_cast<int32_t>(shown - fTables.begin()) + 1);
}

// The first one is chosen, so that keys alone can take them.
void NewChartDialog::ShowFields() {
  // TakeField later stores this id as the column's field: the number of a field, or the place of a
  // copied column. Places start at 1 because 0 stands for a formula.
  const auto add = [this](int16_t field, PView name) {
    if (HListItem* row = HListAppendNewItem(fFields, {.text = name})) row->id = field;
  };
  HListClear(fFields);
  if (fChoice.copied) {
    int16_t place = 0;
    for (const TabColumn& column : *fChoice.copied) add(++place, column.title);
  } else {
    const TableDefinition table = GetTable(fChoice.table);
    for (const int16_t field : BuildVisibleFieldList(table, ListOrder::kTitles))
      if (IsForCharts(table.Field(field).type)) add(field, table.Field(field).name);
  }
  HListRebuildRows(fFields);
  if (HListItem* first = fFields.items.first) HListSelectItem(fFields, *first);
  // The variable gets a reference to the member itself, so fFields must stay at its address while
  // the dialog shows it.
  SetDialogNumVariable(Context(), "vListF", AddrToRef(&fFields));
}

void NewChartDialog::ShowKind() {
  BeginDialogUpdate(Context());
  // Goes through all eight, so that buttons left from the kind before are hidden. A kind with one
  // style still sets the hidden stylA, which HandleHit reads back as style 1.
  for (int style = 0; style < kMostStyles; ++style) {
    const std::string button = Lettered("styl", static_cast<size_t>(style));
    const bool isThere = Kind().styles > 1 && style < Kind().styles;
    ShowObject(button, ObjectsBy::kVariable, isThere);
    if (isThere)
      SetDialogObjectLook(Context(), button, ObjectsBy::kVariable,
                          GetIndexedString(kChartStyleTexts[Kind().firstStyle + style]));
    SetDialogNumVariable(Context(), button, style + 1 == fChoice.style);
  }
  ShowObject("vGCat", ObjectsBy::kVariable, Kind().layout != kPairs);
  ShowObject("vGSer", ObjectsBy::kVariable, Kind().layout == kGrid);
  GotoDialogPage(Context(), Kind().layout);
  ShowSlots();
  EndDialogUpdate(Context());
}

void NewChartDialog::ShowList(const ValueList& list) {
  VZvVariables& variables = *Context().variables;
  NewNamedTextArray(variables, list.variable);
  int32_t row = 0;
  for (const ChartColumn& column : ValuesIn(list))
    AppendToNamedTextArray(variables, list.variable, ++row, NameOfColumn(fChoice, column));
}

void NewChartDialog::ShowSlots() {
  const ChartColumn value = Values().empty() ? ChartColumn() : Values()[0];
  BeginDialogUpdate(Context());
  ShowText("vXAxis", fChoice.categories);
  // One slot with two uses: in space the field whose values make the series, otherwise the first
  // value.
  ShowText("vYAxis", Kind().layout == kGrid ? fChoice.rows : value);
  ShowText("vZAxis", value);
  for (const ValueList& list : {kAllValues, kAcross, kUpwards}) ShowList(list);
  EnableVariable("vDelList", !Values().empty());
  EnableVariable("vDelListX", !ValuesIn(kAcross).empty());
  EnableVariable("vDelListY", !ValuesIn(kUpwards).empty());
  EnableVariable("vOK", IsReady());
  const bool lacksOne = Kind().layout == kPairs && !Values().empty();
  SetDialogTextVariable(
      Context(), "vMessage",
      IsReady() ? PStr<255>()
                : GetIndexedString(lacksOne ? kPairsOfXAndYText : kChooseChartFieldsText));
  EndDialogUpdate(Context());
}

// Each value must be set, so x1, empty, x2, y2 fails in spite of its even size, and x1, y1, x2
// fails for its odd one. A grid also needs its rows, and as first value a field instead of a
// formula.
bool NewChartDialog::IsReady() const {
  const std::vector<ChartColumn>& values = fChoice.values;
  if (!fChoice.categories || values.empty() ||
      !std::ranges::all_of(values, [](const auto& one) { return static_cast<bool>(one); }))
    return false;
  if (Kind().layout == kGrid) return fChoice.rows && values[0].field > 0;
  return Kind().layout != kPairs || values.size() % 2 == 0;
}

// --- What happens ---

int32_t NewChartDialog::HandleHit(DialogHit& hit) {
  if (hit.cancelled) return 0;
  fChoice.groupCategories = GetDialogNumVariable(Context(), "vGCat") != 0;
  fChoice.groupSeries = GetDialogNumVariable(Context(), "vGSer") != 0;
  // Has to come before ChooseKind: the buttons still belong to the old kind here, and a new kind
  // sets the style back to 1.
  for (int style = 0; style < Kind().styles; ++style)
    if (GetDialogNumVariable(Context(), Lettered("styl", static_cast<size_t>(style))) != 0)
      fChoice.style = style + 1;
  if (hit.object.View().starts_with("type")) ChooseKind();
  if (IsHitObject("vListT")) ChooseTable();
  if (IsHitObject("vClip")) ChooseSource();
  // Asked after ChooseKind, so it is the layout that shows now. Removing y1 from the whole list
  // x1, y1, x2, y2 would leave x1, x2, y2 and turn x2 into a y, so pairs are only removed from by
  // axis.
  const bool hasPairs = Kind().layout == kPairs;
  if (IsHitObject("vFormula")) WriteFormula(kAllValues);
  if (IsHitObject("vFormulaX")) WriteFormula(kAcross);
  if (IsHitObject("vFormulaY")) WriteFormula(kUpwards);
  if (IsHitObject("vDelList") && !hasPairs) RemoveSelected(kAllValues);
  if (IsHitObject("vDelListX")) RemoveSelected(kAcross);
  if (IsHitObject("vDelListY")) RemoveSelected(kUpwards);
  // A failed build takes the end back, so that the user can read the message and choose again.
  if (hit.ended && !Build()) hit.ended = false;
  return 1;
}

void NewChartDialog::HandleDialogEvent(PView object, int32_t event) {
  const bool isField = DialogNameEquals(object, "vListF");
  if (isField && event == kEventDoubleClick) TakeField({});
  if (isField && event == kEventBeforeKey && Context().event)
    PressKey(static_cast<uint8_t>(Context().event->message));
  if (event == kEventDrop && DialogNameEquals(Context().form->GetDrop().source, "vListF"))
    TakeField(object);
}

// To the slots at the right, and back. Return means OK.
void NewChartDialog::PressKey(uint8_t key) {
  if (key == kRightArrowCharacter) return TakeField({});
  const bool removes =
      key == kLeftArrowCharacter || key == kBackspaceCharacter || key == kForwardDeleteCharacter;
  if (!removes) return;
  // Undoes the order in which TakeField fills the slots: values from the back, then the rows, then
  // the categories.
  if (!Values().empty())
    SetValuesIn(kAllValues, {Values().begin(), Values().end() - 1});
  else if (fChoice.rows)
    fChoice.rows = {};
  else
    fChoice.categories = {};
  ShowSlots();
}

// What was chosen for the kind before stays where it fits.
void NewChartDialog::ChooseKind() {
  for (size_t i = 0; i < std::size(kKinds); ++i) {
    // The button of the present kind is passed over, so only another one that is on counts as a
    // choice.
    if (i == fKind || GetDialogNumVariable(Context(), Lettered("type", i)) == 0) continue;
    fKind = i;
    fChoice.kind = Kind().kind;
    fChoice.style = 1;
    // Holes have a meaning only in pairs. Here x1, empty, x2 becomes x1, x2; with the hole left
    // in, IsReady would refuse the list.
    if (Kind().layout != kPairs) std::erase_if(Values(), [](const auto& one) { return !one; });
    return ShowKind();
  }
}

void NewChartDialog::ChooseTable() {
  const int32_t row = GetDialogNumVariable(Context(), "vListT");
  if (row < 1 || row > std::ssize(fTables)) return;
  const int16_t table = fTables[static_cast<size_t>(row) - 1].table;
  // Choosing the same table again must not empty the slots.
  if (table == fChoice.table) return;
  fChoice.table = table;
  SelectAllIfEmpty(table);  // he hasn't looked at it yet
  EmptySlots();
}

void NewChartDialog::EmptySlots() {
  // Field numbers mean something else in another table or among copied columns, so nothing chosen
  // before may stay.
  fChoice.categories = fChoice.rows = {};
  Values().clear();
  BeginDialogUpdate(Context());
  ShowFields();
  ShowSlots();
  EndDialogUpdate(Context());
}

// The records of a table, or what was copied from a spreadsheet, which knows no formulas.
void NewChartDialog::ChooseSource() {
  const bool isCopied = GetDialogNumVariable(Context(), "vClip") != 0;
  fChoice.copied = isCopied ? fCopied : nullptr;
  for (const char* object : {"vListT", "vFormula", "vFormulaX", "vFormulaY"})
    EnableVariable(object, !isCopied);
  EmptySlots();
}

bool NewChartDialog::IsNumberColumn(int16_t field) const {
  if (!fChoice.copied) return IsNumber(GetTable(fChoice.table).Field(field).type);
  // A copied column has no field type, so it counts as numbers when it holds no texts. Places
  // count from 1, hence the subtraction.
  return !(*fChoice.copied)[static_cast<size_t>(field - 1)].values.HasTexts();
}

// Empty places are skipped, so the rows match those ShowList shows and the user selects, but not
// the indices in Values(). From x1, empty, x2 the list kAcross gets two rows and kUpwards none.
std::vector<ChartColumn> NewChartDialog::ValuesIn(const ValueList& list) {
  std::vector<ChartColumn> columns;
  for (size_t i = list.first; i < Values().size(); i += list.step)
    if (Values()[i]) columns.push_back(Values()[i]);
  return columns;
}

// The other axis keeps its own. Where it has more, places stay empty.
void NewChartDialog::SetValuesIn(const ValueList& list, const std::vector<ChartColumn>& columns) {
  std::vector<ChartColumn>& values = Values();
  // Makes room for the last column: two in kUpwards need 1 + 1 * 2 + 1 = 4 places. The check keeps
  // columns.size() - 1 from wrapping around when there are none. Nothing shrinks here; that is
  // left to the last line.
  if (!columns.empty())
    values.resize(std::max(values.size(), list.first + (columns.size() - 1) * list.step + 1));
  size_t row = 0;
  // Surplus places of this axis are emptied, not erased, since erasing would shift the other axis.
  // Taking y1 out of x1, y1, x2, y2 passes y2 alone and gives x1, y2, x2, so the last x then lacks
  // its y.
  for (size_t i = list.first; i < values.size(); i += list.step, ++row)
    values[i] = row < columns.size() ? columns[row] : ChartColumn();
  while (!values.empty() && !values.back()) values.pop_back();
}

// Behind the last row it is a new one.
void NewChartDialog::PutValue(const ValueList& list, size_t row, const ChartColumn& column) {
  // The list comes without holes, so a new row fills the first one: with x1, empty, x2 a new y
  // lands between the two.
  std::vector<ChartColumn> columns = ValuesIn(list);
  if (row >= columns.size())
    columns.push_back(column);
  else
    columns[row] = column;
  SetValuesIn(list, columns);
}

// An empty target fills the categories first, then the rows in space, then the values. Categories
// and rows take each type the list offers; a value must be a number, or it beeps and nothing
// changes.
void NewChartDialog::TakeField(PView target) {
  const HListItem* row = GetDialogListSelection(Context(), "vListF");
  if (!row) return;
  const ChartColumn column{.field = static_cast<int16_t>(row->id), .formula = {}};
  const bool isNumber = IsNumberColumn(column.field);
  const auto isFor = [&](const char* slot) { return DialogNameEquals(target, slot); };
  const Layout layout = Kind().layout;
  const bool isNext = target.empty();
  if (isFor("vXAxis") || (isNext && !fChoice.categories)) {
    fChoice.categories = column;
  } else if (layout == kGrid && (isFor("vYAxis") || (isNext && !fChoice.rows))) {
    fChoice.rows = column;
  } else if (!isNumber) {
    return SysBeep(1);
  } else if (layout == kGrid || layout == kOneValue) {
    // There is room for one value only, so a new field replaces the old one.
    PutValue(kAllValues, 0, column);
  } else if (layout == kPairs) {
    // Unless dropped on one of the two lists, a field goes to x, or to y while x is ahead.
    // Starting empty, three fields in turn become x1, y1 and x2.
    const bool lacksUpwards = ValuesIn(kAcross).size() > ValuesIn(kUpwards).size();
    const bool isUpwards = isFor(kUpwards.variable) || (!isFor(kAcross.variable) && lacksUpwards);
    PutValue(isUpwards ? kUpwards : kAcross, SIZE_MAX, column);
  } else {
    Values().push_back(column);
  }
  ShowSlots();
}

// Of the selected row, or in a new one.
void NewChartDialog::WriteFormula(const ValueList& list) {
  // With one value there is no list to select in, so row 1 is meant. Elsewhere no selection gives
  // SIZE_MAX, which PutValue takes as a new row.
  const int32_t chosen =
      Kind().layout == kOneValue ? 1 : GetDialogNumVariable(Context(), list.variable);
  const size_t row = chosen > 0 ? static_cast<size_t>(chosen - 1) : SIZE_MAX;
  const std::vector<ChartColumn> columns = ValuesIn(list);
  const OwnedHandle tokens = NewTokenStream();
  const TableDefinition table = GetTable(fChoice.table);
  if (!tokens) return;
  // A row that holds a field opens the editor empty, and the formula written there takes the
  // field's place.
  if (row < columns.size() && !columns[row].formula.empty())
    TokenizeLine(table, tokens.get(), columns[row].formula, TextEscapes::kRead);
  if (!OpenFormulaEditor(table, tokens.get(), FormulaUse::kValue)) return;
  const std::string formula = TokensToText(table, tokens.get()).text;
  // An emptied formula doesn't remove the row; what was there stays.
  if (!formula.empty()) PutValue(list, row, {.field = 0, .formula = formula});
  ShowSlots();
}

// Without one, the last.
void NewChartDialog::RemoveSelected(const ValueList& list) {
  std::vector<ChartColumn> columns = ValuesIn(list);
  const auto chosen = static_cast<size_t>(GetDialogNumVariable(Context(), list.variable));
  if (columns.empty()) return;
  // Rows count from 1. A 0 or a row past the end means the last one, and so does a negative
  // number, which the cast makes huge.
  const size_t row = chosen >= 1 && chosen <= columns.size() ? chosen : columns.size();
  columns.erase(columns.begin() + static_cast<ptrdiff_t>(row - 1));
  SetValuesIn(list, columns);
  ShowSlots();
}

// False: the dialog tells why.
bool NewChartDialog::Build() {
  if (Kind().layout != kGrid) fChoice.rows = {};  // of a kind that was chosen before
  // On an error fChart is as before, so OK can be tried again. The reason stands in vMessage until
  // ShowSlots writes that text anew.
  const ChartError error = BuildChart(fChoice, fFrame, fChart);
  if (error != kChartOk) SetDialogTextVariable(Context(), "vMessage", TextOfChartError(error));
  return error == kChartOk;
}

}  // namespace

bool RunNewChartDialog(int16_t table, const ChartDocument& page, ChartRecord& chart) {
  return NewChartDialog(table, page, chart).DoModal() != 0;
}

PStr<255> TextOfChartError(ChartError error) {
  // This error is defined beside BuildChart and has a text of its own; the others share those of
  // the pages.
  return error == kNoRecordsForChart ? GetIndexedString(kNoChartRecordsText)
                                     : TextOfPageError(error);
}

}  // namespace zv
