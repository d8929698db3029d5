/*
 * Tells for a command number whether it can be done with the selected cells and which value it has
 * now, and carries it out. The helpers at the top turn the grid's selection into columns, sources,
 * lines, cells or looks, and both the state and the doing of a command start from them.
 * StateOfCommand and DoReportCommand split the numbers into the same families, so a new command
 * needs a place in both. Doing a command asks for its state first, and the code behind it relies
 * on that check when it takes the first selected column or source.
 */
#include "report/builder/builder_commands.h"

#include <algorithm>
#include <cstdlib>
#include <set>
#include <utility>

#include "forms/runtime/userenv/formula_editor.h"
#include "lang/tokens/token_stream.h"
#include "platform/draw/fonts.h"
#include "report/builder/new_report.h"
#include "report/builder/report_dialogs.h"
#include "report/builder/report_files.h"
#include "report/outputs/page_output.h"
#include "report/run/report_run.h"
#include "resources/report/reports.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

bool IsCrossTable(const QRArea& area) { return area.report.kind == CQR_Document::kCrossTable; }

// --- The selection ---

template <class Visit>
void ForSelectedCells(const QRArea& area, const Visit& visit) {
  const bool isCrossTable = IsCrossTable(area);
  // Row and column 0 of the grid hold names and are left out. A list with 4 rows has 7 grid rows,
  // so 1 to 6 are visited; a cross table is a fixed square of 3 by 3.
  const int32_t columns = isCrossTable ? 3 : area.report.CountColumns(),
                rows = isCrossTable ? 3 : QRCountGridRows(area.report) - 1;
  // The visitor gets the column counted from 0 but the row as the grid counts it, so visitors
  // convert the row themselves. The cells come column by column, which makes the topmost one of
  // the leftmost column the first; LookState shows the value of that one.
  for (int32_t column = 1; column <= columns; ++column)
    for (int32_t row = 1; row <= rows; ++row)
      if (area.selection.Contains(column, row)) visit(column - 1, row);
}

// Of the columns that have something selected.
std::vector<int> SelectedColumns(const QRArea& area) {
  std::set<int> columns;
  const QRSelection& selection = area.selection;
  if (selection.IsEmpty()) return {};
  // Grid column 0 has the names of the lines. A selection that starts there means whole lines and
  // reaches to the last column of the report, whatever lastColumn says.
  const int first = std::max(selection.firstColumn, 1);
  const int last = selection.firstColumn == 0 ? area.report.CountColumns() : selection.lastColumn;
  // Indices that the report doesn't have are dropped here, because callers use the result of
  // ColumnAt without a test. The ascending order matters to DeleteColumns.
  for (int column = first; column <= last; ++column)
    if (area.report.HasColumn(column - 1)) columns.insert(column - 1);
  return {columns.begin(), columns.end()};
}

// The columns whose sources the selected cells show. In cross tables the one above in the middle
// has the columns, the one at the left in the middle the rows, and all others the data.
std::vector<int> SelectedSources(const QRArea& area) {
  if (!IsCrossTable(area)) return SelectedColumns(area);
  constexpr int kColumns = 0, kRows = 1, kData = 2;
  // A set, since several cells can show one source: a selection of two data cells gives one entry,
  // and the formula can still be edited, which needs exactly one source.
  std::set<int> sources;
  ForSelectedCells(area, [&](int column, int32_t row) {
    // Column from 0 and row from 1: column 1, row 1 is cell 2, 1 of the grid, and column 0, row 2
    // is cell 1, 2.
    const bool isAbove = column == 1 && row == 1, isLeft = column == 0 && row == 2;
    sources.insert(isAbove ? kColumns : isLeft ? kRows : kData);
  });
  return {sources.begin(), sources.end()};
}

// Whose statistics can be chosen.
std::vector<std::pair<int, int>> SelectedTotals(const QRArea& area) {
  std::vector<std::pair<int, int>> cells;
  ForSelectedCells(area, [&](int column, int32_t row) {
    if (!IsCrossTable(area)) {
      // Lines without a row of cells give a negative number and have no statistics. The second
      // number of a pair is a row for CellAt, not one of the grid.
      if (const int cell = area.report.RowOfLine(QRLineOfRow(area.report, row)); cell >= 0)
        cells.emplace_back(column, cell);
    } else if ((column > 0 && row == 2) || (column == 1 && row == 3)) {
      // Three cells of the square qualify: 1, 2 and 2, 2 and 1, 3. The one at 2, 3 is left out, as
      // it shares the cell of 1, 3, which QRSelectedLooks shows too.
      cells.emplace_back(column, row - 1);
    }
  });
  return cells;
}

// --- Looks ---

std::optional<uint8_t> StyleOf(int32_t command) {
  // No value means that the command is no style, which IsLookCommand uses as its test. Plain isn't
  // among them because it clears the whole style and has no bit of its own.
  switch (command) {
    case kQRBold: return kFaceBold;
    case kQRItalic: return kFaceItalic;
    case kQRUnderline: return kFaceUnderline;
    default: return std::nullopt;
  }
}

std::optional<int16_t> AlignmentOf(int32_t command) {
  switch (command) {
    case kQRLeftAligned: return kQRAlignLeft;
    case kQRCentred: return kQRAlignCenter;
    case kQRRightAligned: return kQRAlignRight;
    case kQRAlignedByValue: return kQRAlignByValue;
    default: return std::nullopt;
  }
}

std::optional<uint8_t> StatisticOf(int32_t command) {
  // The place in this list is the number of the bit in QRCell::statistics: sum is 1, average 2,
  // deviation 1 << 5 = 32. The builder's view takes names and icons by the same bit numbers, so
  // the order must stay. The command numbers can't serve for it, as deviation doesn't follow
  // count.
  constexpr int32_t kCommands[] = {kQRSumCommand,     kQRAverageCommand, kQRMinimumCommand,
                                   kQRMaximumCommand, kQRCountCommand,   kQRDeviationCommand};
  const auto* found = std::ranges::find(kCommands, command);
  if (found == std::end(kCommands)) return std::nullopt;
  return static_cast<uint8_t>(1 << (found - kCommands));
}

bool IsLookCommand(int32_t command) {
  return StyleOf(command) || AlignmentOf(command) || command == kQRPlain ||
         (command >= kQRFontCommand && command <= kQRSecondGround) ||
         (command >= kQRFirstSize && command <= kQRLastSize);
}

// What a font has after the command. `turnsOn`: the value of a switch.
void ChangeFont(CQR_FontInfo& font, int32_t command, const QRCommandValue& value, bool turnsOn) {
  // A missing number counts as 0, which makes a colour black.
  const int32_t number = value.number.value_or(0);
  if (const auto style = StyleOf(command)) {
    font.style = static_cast<uint8_t>(turnsOn ? font.style | *style : font.style & ~*style);
  } else if (const auto alignment = AlignmentOf(command)) {
    font.alignment = *alignment;
  } else if (command >= kQRFirstSize) {
    // The size is in the command itself: kQRFirstSize + 12 sets 12. The first number would mean
    // size 0 and changes nothing. No upper limit is needed here, since IsLookCommand has let
    // nothing above kQRLastSize through.
    if (command > kQRFirstSize) font.size = static_cast<int16_t>(command - kQRFirstSize);
  }
  switch (command) {
    case kQRPlain: font.style = 0; break;
    case kQRFontCommand: font.name = value.text; break;
    case kQRSizeCommand:
      // Text goes before the number, so a typed size can be handed over as it is. Text without
      // digits gives 0, and whatever comes out is brought into the allowed range.
      font.size = static_cast<int16_t>(
          std::clamp<int32_t>(value.text.empty() ? number : std::atoi(value.text.c_str()),
                              kQRLeastSize, kQRLargestSize));
      break;
    case kQRTextColour: font.color = number & 0xFFFFFF; break;
    case kQRGround: font.background = number & 0xFFFFFF; break;
    case kQRSecondGround:
      // Unlike the other two colours this one can be absent: a number outside 0 to 0xFFFFFF, such
      // as -1, takes the second ground away instead of being cut to 24 bits.
      font.secondBackground = number < 0 || number > 0xFFFFFF ? kQRNoColor : number;
      break;
    default: break;
  }
}

QRCommandState StateOfFont(const CQR_FontInfo& font, int32_t command) {
  // The counterpart of ChangeFont. Styles, alignments and sizes answer 1 or 0, colours give the
  // colour itself as the value, and the font's name and size come as text.
  QRCommandState state{.isEnabled = true};
  if (const auto style = StyleOf(command)) {
    state.value = (font.style & *style) != 0;
  } else if (const auto alignment = AlignmentOf(command)) {
    state.value = font.alignment == *alignment;
  } else if (command >= kQRFirstSize) {
    state.value = font.size == command - kQRFirstSize;
  }
  switch (command) {
    case kQRPlain: state.value = font.style == 0; break;
    case kQRFontCommand: state.text = font.name; break;
    case kQRSizeCommand: state.text = std::to_string(font.size); break;
    case kQRTextColour: state.value = font.color; break;
    case kQRGround: state.value = font.background; break;
    case kQRSecondGround: state.value = font.secondBackground; break;
    default: break;
  }
  return state;
}

QRCommandState LookState(const QRArea& area, int32_t command) {
  // The cast is there because QRSelectedLooks hands out looks that can be changed; here they are
  // just read.
  const std::vector<QRLook*> looks = QRSelectedLooks(const_cast<QRArea&>(area));
  // Without a look the command stays disabled, and the ground shows the colour that a new font
  // has.
  if (looks.empty()) return {.value = command == kQRGround ? CQR_FontInfo().background : 0};
  QRCommandState state = StateOfFont(looks.front()->font, command);
  state.isMixed = std::ranges::any_of(looks, [&](const QRLook* look) {
    const QRCommandState other = StateOfFont(look->font, command);
    return other.value != state.value || other.text != state.text;
  });
  const bool isSwitch = command < kQRFontCommand || command > kQRSecondGround;
  // A mixed switch counts as off, so that using it without a value turns it on everywhere. With
  // one bold and one plain cell the value becomes 0, DoReportCommand then takes turnsOn as true,
  // and both end up bold. Font and colours keep what the first cell has.
  if (isSwitch && state.isMixed) state.value = 0;
  return state;
}

// --- Formulas ---

OwnedHandle TokensOfColumn(const QRArea& area, int column) {
  const QRColumn* found = area.report.ColumnAt(column);
  // The editor works on a copy, so the column keeps its formula if the dialog is given up. A
  // column without a source starts with an empty formula.
  return found && found->source ? CopyHandleErr(found->source->GetTokens()) : NewTokenStream();
}

QRSource AskForFormula(const QRArea& area, OwnedHandle tokens) {
  const int16_t table = area.report.table;
  // An empty source stands for failure as well as for a dialog that was given up. Both callers
  // test for it before they touch the report.
  if (!tokens || !OpenFormulaEditor(GetTable(table), tokens.get(), FormulaUse::kValue)) return {};
  return CQR_Data_Ref::FromTokens(table, std::move(tokens));
}

bool InsertFormula(QRArea& area, int place) {
  QRSource source = AskForFormula(area, NewTokenStream());
  if (!source || !area.report.InsertColumn(place, std::move(source))) return false;
  area.Changed(ReportCommandName(kQRInsertFormula));
  // The place counts from 0 and the grid has the names before it, so a formula inserted at 2 is
  // column 3 of the grid. It is selected from the name down to the last row, as a whole column.
  QRAreaSetSelection(area, {place + 1, 0, place + 1, QRCountGridRows(area.report) - 1});
  return true;
}

bool EditFormula(QRArea& area, int column) {
  QRSource source = AskForFormula(area, TokensOfColumn(area, column));
  // Looked up after the dialog, so no pointer into the report is held while the editor is open.
  QRColumn* found = area.report.ColumnAt(column);
  if (!source || !found) return false;
  const std::string before = found->source ? found->source->GetDisplayText() : std::string();
  // A title that just repeats the old formula, or is empty, follows the new one; a title of its
  // own stays. With the formula Price and the title Price the title changes, with the title Cost
  // it doesn't. This and the format must be done before the source is moved away.
  if (found->title == before || found->title.empty()) found->title = source->GetDisplayText();
  found->format = FormatInList(source->GetField());
  found->source = std::move(source);
  area.Changed(ReportCommandName(kQREditFormula));
  return true;
}

// --- Columns and lines ---

std::vector<int> SelectedLines(const QRArea& area) {
  const QRSelection& selection = area.selection;
  std::vector<int> lines;
  if (IsCrossTable(area) || selection.IsEmpty()) return lines;
  // A selection from row 0 means whole columns and so takes in the lines down to the last one.
  const int32_t last =
      selection.firstRow == 0 ? QRCountGridRows(area.report) - 1 : selection.lastRow;
  for (int32_t row = std::max(selection.firstRow, 1); row <= last; ++row)
    lines.push_back(QRLineOfRow(area.report, row));
  return lines;
}

bool HasSelectedLines(const QRArea& area) {
  // True for whole lines, which start in the column of names. Some selected cells in a line aren't
  // enough to hide it.
  return area.selection.firstColumn == 0 && area.selection.firstRow > 0;
}

template <class Is>
bool AllColumns(const QRArea& area, const Is& is) {
  const std::vector<int> columns = SelectedColumns(area);
  // Over an empty list all_of is true, so the test for emptiness keeps a switch off while no
  // column is selected.
  return !columns.empty() && std::ranges::all_of(columns, [&](int column) {
    return is(*area.report.ColumnAt(column));
  });
}

void DeleteColumns(QRArea& area) {
  const std::vector<int> columns = SelectedColumns(area);
  // From the last to the first, because deleting a column moves those behind it. If 1 went before
  // 3, the old column 3 would already be at 2.
  for (auto column = columns.rbegin(); column != columns.rend(); ++column)
    area.report.DeleteColumn(*column);
  area.selection = {};
}

void FixWidths(QRArea& area, bool areFixed) {
  for (const int column : SelectedColumns(area)) {
    // Fixing stores the width that the column has at the moment; 0 stands for automatic, which is
    // how ColumnState tells the two apart.
    const int32_t width = std::abs(QRAreaGetColumnWidth(area, column));
    area.report.ColumnAt(column)->width = static_cast<int16_t>(areFixed ? width : 0);
  }
}

bool MoveColumn(QRArea& area, int step) {
  area.EndEditing();  // what is typed belongs to the column that is there now
  const std::vector<int> columns = SelectedColumns(area);
  if (columns.size() != 1 || !area.report.HasColumn(columns[0] + step)) return false;
  area.report.MoveColumn(columns[0], columns[0] + step);
  // The selection goes along with the column, so that repeating the command moves the same one
  // further.
  area.selection.firstColumn += step;
  area.selection.lastColumn += step;
  return true;
}

QRCommandState ColumnState(const QRArea& area, int32_t command) {
  const std::vector<int> columns = SelectedColumns(area), sources = SelectedSources(area);
  // A column is whole when its name is selected too. Deleting needs that; with some cells
  // selected, ClearSelection in the view empties them instead.
  const bool isList = !IsCrossTable(area), hasColumns = !columns.empty(),
             isWhole = area.selection.firstRow == 0;
  const auto allAre = [&](auto is) { return int32_t{AllColumns(area, is)}; };
  switch (command) {
    case kQRInsertFormula: return {isList && columns.size() == 1};
    case kQRAddFormula: return {isList};
    case kQREditFormula: {
      // A cross table with cells of two sources selected has no single formula to edit. The text
      // is the present formula, empty if the column has no source.
      const bool isOne = sources.size() == 1;
      const QRColumn* const column = isOne ? area.report.ColumnAt(sources[0]) : nullptr;
      return {isOne, 0, column && column->source ? column->source->GetDisplayText() : ""};
    }
    case kQRDeleteColumns: return {isList && hasColumns && isWhole};
    case kQRHideColumns:
      return {isList && hasColumns, allAre([](const QRColumn& one) { return one.isHidden; })};
    case kQRRepeatValues:
      return {isList && hasColumns, allAre([](const QRColumn& one) { return one.repeats; })};
    case kQRAutomaticWidth:
      return {hasColumns, allAre([](const QRColumn& one) { return one.width == 0; })};
    case kQRFixedWidth:
      return {hasColumns, allAre([](const QRColumn& one) { return one.width != 0; })};
    case kQRFormatCommand:
      return {!sources.empty(), 0,
              sources.empty() ? std::string() : area.report.ColumnAt(sources[0])->format};
    case kQRMoveLeft: return {isList && columns.size() == 1 && columns[0] > 0};
    case kQRMoveRight:
      return {isList && columns.size() == 1 && columns[0] + 1 < area.report.CountColumns()};
    // Numbers that nobody knows end here as disabled, which lets DoReportCommand refuse them.
    default: return {};
  }
}

QRCommandState LineState(const QRArea& area, int32_t command) {
  const std::vector<int> lines = SelectedLines(area);
  // One cell in the line of a group is enough for its spacing, while hiding needs whole lines.
  if (command == kQRGroupSpacing) return {lines.size() == 1 && lines[0] >= kQRFirstGroup, 0};
  const bool areHidden = !lines.empty() && std::ranges::all_of(lines, [&](int line) {
    return area.report.IsLineHidden(line);
  });
  return {HasSelectedLines(area), areHidden};
}

bool DoColumnCommand(QRArea& area, int32_t command, const QRCommandValue& value, bool turnsOn) {
  const auto setAll = [&](auto set) {
    for (const int column : SelectedColumns(area)) set(*area.report.ColumnAt(column));
  };
  // False passes the number on to DoDocumentCommand. A move that MoveColumn refuses goes the same
  // way, finds no case there and ends as false.
  switch (command) {
    case kQRDeleteColumns: DeleteColumns(area); break;
    case kQRHideColumns: setAll([&](QRColumn& one) { one.isHidden = turnsOn; }); break;
    case kQRRepeatValues: setAll([&](QRColumn& one) { one.repeats = turnsOn; }); break;
    case kQRFormatCommand:
      for (const int source : SelectedSources(area))
        area.report.ColumnAt(source)->format = value.text;
      break;
    // Automatic and fixed are one switch seen from two sides: turning off the automatic width
    // fixes the present one.
    case kQRAutomaticWidth: FixWidths(area, !turnsOn); break;
    case kQRFixedWidth: FixWidths(area, turnsOn); break;
    case kQRMoveLeft: return MoveColumn(area, -1);
    case kQRMoveRight: return MoveColumn(area, 1);
    case kQRHideLines:
      for (const int line : SelectedLines(area)) area.report.HideLine(line, turnsOn);
      break;
    default: return false;
  }
  return true;
}

// --- Documents, pages and dialogs ---

bool IsPrinted(const QRArea& area) { return HasPages(area.report.output.kind); }

QRCommandState DocumentState(const QRArea& area, int32_t command) {
  switch (command) {
    case kQRNew:
    case kQROpen:
    case kQRSaveAs: return {true};
    case kQRSave: return {!area.IsSaved()};
    // There must be a file to go back to and something that differs from it.
    case kQRRevert: return {!area.documentPath.IsEmpty() && !area.IsSaved()};
    case kQRPageTexts:
    case kQRPageSetup: return {IsPrinted(area)};
    case kQRPreview: return {IsPrinted(area) && area.report.CanRun()};
    case kQRRun: return {area.report.CanRun() && IsOutputAvailable(area.report.output.kind)};
    case kQRBorders: return {!QRSelectedLooks(const_cast<QRArea&>(area)).empty()};
    case kQRLooks: return {area.report.CountColumns() > 0};
    default: return {};
  }
}

bool DoDocumentCommand(QRArea& area, int32_t command) {
  switch (command) {
    case kQRNew: NewReport(area); return true;
    case kQROpen: return OpenReport(area);
    case kQRSave: return SaveReport(area, false);
    case kQRSaveAs: return SaveReport(area, true);
    case kQRRevert: return RevertReport(area);
    case kQRPageTexts: return EditReportPageTexts(area);
    // The preview runs on a copy of the document.
    case kQRPreview: RunReport(CQR_Document(area.report), true); return true;
    case kQRRun: QRAreaRunReport(area); return true;
    case kQRBorders: return EditReportBorders(area);
    case kQRGroupSpacing: return EditGroupSpacing(area);
    case kQRLooks: return ChooseReportLook(area);
    case kQRPageSetup:
      // Giving up the dialog changes nothing and isn't announced, but the command still counts as
      // done.
      if (EditReportPrintSettings(area.report)) area.Changed(ReportCommandName(command));
      return true;
    default: return false;
  }
}

}  // namespace

// --- Names ---

const std::vector<int32_t>& ReportCommands() {
  // The place in this list picks the name from the resource texts, so the order must match theirs:
  // kQRBold has item 1, kQRPlain item 4. A command put in between would shift the names of those
  // behind it.
  static const std::vector<int32_t> commands = {kQRBold,           kQRItalic,
                                                kQRUnderline,      kQRPlain,
                                                kQRLeftAligned,    kQRCentred,
                                                kQRRightAligned,   kQRAlignedByValue,
                                                kQRSumCommand,     kQRAverageCommand,
                                                kQRMinimumCommand, kQRMaximumCommand,
                                                kQRCountCommand,   kQRDeviationCommand,
                                                kQRFontCommand,    kQRSizeCommand,
                                                kQRTextColour,     kQRGround,
                                                kQRSecondGround,   kQRNew,
                                                kQROpen,           kQRSave,
                                                kQRSaveAs,         kQRRevert,
                                                kQRPageTexts,      kQRPageSetup,
                                                kQRPreview,        kQRRun,
                                                kQRToPrinter,      kQRToTextFile,
                                                kQRToChart,        kQRToTabulon,
                                                kQRToWebPage,      kQRInsertFormula,
                                                kQRDeleteColumns,  kQRHideColumns,
                                                kQREditFormula,    kQRRepeatValues,
                                                kQRAutomaticWidth, kQRFormatCommand,
                                                kQRHideLines,      kQRAddFormula,
                                                kQRBorders,        kQRGroupSpacing,
                                                kQRLooks,          kQRMoveLeft,
                                                kQRMoveRight,      kQRFixedWidth};
  return commands;
}

std::string ReportCommandName(int32_t command) {
  // The sizes aren't in the list and borrow the name of kQRSizeCommand. kQRFirstSize itself, which
  // sets no size, has no name.
  if (command > kQRFirstSize && command <= kQRLastSize) command = kQRSizeCommand;
  const auto found = std::ranges::find(ReportCommands(), command);
  if (found == ReportCommands().end()) return {};
  const auto item = static_cast<int16_t>(found - ReportCommands().begin() + 1);
  return TextOf(kReportCommandTexts[item]);
}

// --- Places ---

int32_t QRCountGridRows(const CQR_Document& report) { return report.CountRows() + 3; }

int QRLineOfRow(const CQR_Document& report, int32_t row) {
  if (row <= 0) return 0;
  if (row <= 2) return -row;
  // With 4 rows in the report, grid rows 1 to 6 are the lines -1, -2, 1, 2, 3 and kQRTotal. The
  // last row is tested first, as its code doesn't follow from its place.
  return row == QRCountGridRows(report) - 1 ? kQRTotal : row - 2;
}

std::vector<QRLook*> QRSelectedLooks(QRArea& area) {
  std::vector<QRLook*> looks;
  ForSelectedCells(area, [&](int column, int32_t row) {
    if (!IsCrossTable(area)) {
      if (QRLook* look = area.report.LookAt(column, QRLineOfRow(area.report, row)))
        looks.push_back(look);
    } else if (column + row > 1) {  // the corner is empty, and the last two have one look
      // With both of the last two selected their look is listed twice. That does no harm to a
      // change, because turnsOn was settled before and setting it again gives the same.
      looks.push_back(&area.report.CellAt(column == 2 && row == 3 ? 1 : column, row - 1)->look);
    }
  });
  return looks;
}

// --- Commands ---

const QRColumn* GetSelectedSource(const QRArea& area) {
  const std::vector<int> sources = SelectedSources(area);
  return sources.empty() ? nullptr : area.report.ColumnAt(sources[0]);
}

// Whoever is kept from it: methods do what users may not.
static QRCommandState StateOfCommand(const QRArea& area, int32_t command) {
  QRCommandState state;
  if (IsLookCommand(command)) {
    state = LookState(area, command);
  } else if (const auto statistic = StatisticOf(command)) {
    const auto cells = SelectedTotals(area);
    // On while the statistic is set in all selected cells, so a mixed selection is turned on
    // first.
    state = {!cells.empty(), !cells.empty() && std::ranges::all_of(cells, [&](const auto& cell) {
               return (area.report.CellAt(cell.first, cell.second)->statistics & *statistic) != 0;
             })};
  } else if (command >= kQRFirstOutput && command <= kQRLastOutput) {
    // The command numbers of the outputs are also the kinds that the document stores.
    state = {IsOutputAvailable(static_cast<int16_t>(command)), area.report.output.kind == command};
  } else if (command == kQRHideLines || command == kQRGroupSpacing) {
    state = LineState(area, command);
  } else {
    // No test tells commands for documents from those for columns. Whatever isn't enabled as the
    // first is asked again as the second, and a document command that can't be done comes back
    // disabled from there too.
    state = DocumentState(area, command);
    if (!state.isEnabled) state = ColumnState(area, command);
  }
  return state;
}

QRCommandState GetReportCommand(const QRArea& area, int32_t command) {
  QRCommandState state = StateOfCommand(area, command);
  // Numbers outside the table can't be taken away and must not be used as an index.
  if (command >= 0 && command < kQRCommands)
    state.isEnabled &= !area.disabledCommands[static_cast<size_t>(command)];
  return state;
}

bool DoReportCommand(QRArea& area, int32_t command, const QRCommandValue& value) {
  const QRCommandState state = StateOfCommand(area, command);
  if (!state.isEnabled) return false;
  // A given number decides, with anything but 0 meaning on. Without one the present state is
  // reversed: 1 turns off, 0 turns on.
  const bool turnsOn = value.number.value_or(state.value == 0) != 0;
  const std::vector<int> columns = SelectedColumns(area);
  if (IsLookCommand(command)) {
    for (QRLook* look : QRSelectedLooks(area)) ChangeFont(look->font, command, value, turnsOn);
  } else if (const auto statistic = StatisticOf(command)) {
    for (const auto& [column, row] : SelectedTotals(area)) {
      QRCell& cell = *area.report.CellAt(column, row);
      cell.statistics = static_cast<uint8_t>(turnsOn ? cell.statistics | *statistic
                                                     : cell.statistics & ~*statistic);
      // A statistic takes the place of typed text, so the text goes when one is turned on; turning
      // it off doesn't bring it back.
      if (turnsOn) cell.text.clear();
    }
  } else if (command >= kQRFirstOutput && command <= kQRLastOutput) {
    area.report.output.kind = static_cast<int16_t>(command);
  } else if (command == kQRInsertFormula || command == kQRAddFormula) {
    // Returned directly, since InsertFormula and EditFormula announce the change themselves, and
    // only when the formula was accepted. Adding inserts behind the last column.
    return InsertFormula(area, command == kQRAddFormula ? area.report.CountColumns() : columns[0]);
  } else if (command == kQREditFormula) {
    return EditFormula(area, SelectedSources(area)[0]);
  } else if (!DoColumnCommand(area, command, value, turnsOn)) {
    return DoDocumentCommand(area, command);
  }
  // Reached by the commands whose code above makes no announcement of its own.
  area.Changed(ReportCommandName(command));
  return true;
}

}  // namespace zv
