/*
 * Lets methods drive quick reports: run or design them, and read or change the report of an area.
 * Most handlers are registered through OnArea or OnColumn, which find the area from the first
 * argument, end typing in it and call the routine only if that worked. The routine checks
 * arguments with Expect, then changes the area through the QRArea functions or answers from
 * area.report. State stays in the area, apart from the default command method. Column numbers
 * count from 1 in methods and from 0 in the model, so handlers shift them by one; selections pass
 * unshifted.
 */
#include "lang/commands/report_commands.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>
#include <vector>

#include "lang/commands/language_documents.h"
#include "lang/commands/picture_args.h"
#include "lang/commands/table_args.h"
#include "lang/interp/run/bytes_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/values/array_value.h"
#include "report/builder/builder_commands.h"
#include "report/builder/report_dialog.h"
#include "report/builder/report_files.h"
#include "report/model/report_stream.h"
#include "report/report_area.h"
#include "report/run/report_run.h"
#include "resources/lang/report_commands.h"
#include "toolbox/core/memory.h"

namespace zv {
namespace {

constexpr int16_t kNoAreaError = 9850, kWrongValueError = 9852;

// --- Arguments ---

// What was being typed in it counts. Null: there is none, which has been reported.
QRArea* ArgArea(const CommandParams& params) {
  QRArea* area = QR_GetAreaDocument(ArgLongint(params, 1));
  if (area)
    area->EndEditing();
  else
    RaiseError(params, kNoAreaError);
  return area;
}

// Hands its condition back, so that a caller can raise the error and leave in a single if.
bool Expect(const CommandParams& params, bool isRight) {
  if (!isRight) RaiseError(params, kWrongValueError);
  return isRight;
}

// From 0; -1: there is none, which has been reported.
int ArgColumn(const CommandParams& params, const QRArea& area) {
  // A method's column 1 is 0 here, and its last one is CountColumns() - 1.
  const int column = ArgLongint(params, 2) - 1;
  return Expect(params, area.report.HasColumn(column)) ? column : -1;
}

// A routine that gets the area.
template <auto kRun>
void OnArea(CommandParams& params) {
  // Since kRun is a template argument, an instance is a plain function of the form RegisterCommand
  // takes, and lambdas without captures fit as well as named functions.
  if (QRArea* area = ArgArea(params)) kRun(params, *area);
}
template <auto kRun>
void OnColumn(CommandParams& params) {
  QRArea* area = ArgArea(params);
  if (!area) return;
  // Compared with 0 rather than tested for truth, because the first column is 0.
  if (const int column = ArgColumn(params, *area); column >= 0) kRun(params, *area, column);
}

// Only what the call has room for.
void AnswerText(const CommandParams& params, int n, std::string_view text) {
  if (HasArg(params, n)) SetVariableArgumentString(params, n, text);
}
void AnswerNumber(const CommandParams& params, int n, int32_t number) {
  if (HasArg(params, n)) SetArgumentLongint(params, n, number);
}
void AnswerBoolean(const CommandParams& params, int n, bool boolean) {
  if (HasArg(params, n)) SetArgumentBoolean(params, n, boolean);
}

// The bytes are copied, so the result outlives the handle. Null gives an empty string.
std::string BytesOf(Handle handle) {
  return handle ? std::string(*handle, static_cast<size_t>(GetHandleSize(handle))) : std::string();
}

// --- Documents and areas ---

// A report by its name runs; with a star, and where there is none of the name, the designer opens.
void QuickReport(CommandParams& params) {
  // OK is false from the start, so that an early return, such as after a cancelled choice of
  // document, leaves it false.
  SetOK(false);
  const LeadingTable leading = ArgLeadingTable(params);
  if (leading.table == 0) return RaiseError(params, kNoTableError);
  bool opensDesigner = false;
  // The star is accepted in any place, so every argument is looked at.
  for (int n = 1; n <= params.Count(); ++n) opensDesigner |= HasStar(params, n);
  const bool hasName = HasArg(params, leading.next) && !HasStar(params, leading.next);
  const std::string_view name = hasName ? ArgText(params, leading.next) : std::string_view();
  // The first three Booleans among the arguments fill these in order, and the rest stay true. With
  // False and then True, showsRelated is false, beginsWithList is true and hasSearch keeps its
  // true.
  bool switches[] = {true, true, true};
  for (int n = leading.next, next = 0; n <= params.Count() && next < std::ssize(switches); ++n)
    if (ArgValue(params, n).type == kZvBoolean) switches[next++] = ArgBoolean(params, n);

  std::string bytes;
  // A star without a name skips this, and the designer gets no document. Without star and name the
  // user chooses, and choosing nothing ends the command; a name that leads to no document goes on
  // with empty bytes.
  if (!name.empty() || !opensDesigner) {
    const auto chosen = ChooseDocument({.path = PView(name), .kind = kReportDocument}, 0);
    if (!chosen && name.empty()) return;
    // The bytes are dropped if reading fails, so that ReadReport doesn't get half a document.
    if (chosen && ReadDocument(chosen->file, bytes) != 0) bytes.clear();
  }
  CQR_Document report(leading.table);
  const bool isRead = ReadReport(bytes, QROrigin::kDocument, report);
  if (isRead && !opensDesigner) {
    // The table of the call takes precedence over whatever table ReadReport left in the report.
    report.table = leading.table;
    return SetOK(RunReport(report) == 0);
  }
  // Bytes that ReadReport refused aren't handed on: the designer then gets an empty document. OK
  // tells whether its dialog was accepted.
  SetOK(OpenQuickReportForTable(leading.table, {.showsRelated = switches[0],
                                                .beginsWithList = switches[1],
                                                .hasSearch = switches[2],
                                                .document = isRead ? bytes : std::string()})
            .isAccepted);
}

void NewArea(CommandParams& params) {
  const int16_t table = ArgTableOrDefault(params);
  if (table == 0) return RaiseError(params, kNoTableError);
  SetResultLongint(params, NewReportArea(table).Reference());
}

void CloseArea(CommandParams& params) {
  // The number goes straight to CloseReportArea, not through ArgArea, so typing isn't ended here
  // first.
  if (!CloseReportArea(ArgLongint(params, 1))) RaiseError(params, kNoAreaError);
}

void Run(CommandParams&, QRArea& area) { SetOK(QRAreaRunReport(area) == 0); }

// As methods number them, from 1.
constexpr int16_t kOutputs[] = {kQRToPrinter, kQRToTextFile, kQRToTabulon, kQRToChart,
                                kQRToWebPage};

void SetOutput(CommandParams& params, QRArea& area) {
  const int32_t number = ArgLongint(params, 2);
  // Numbers outside 1 to 5 are sorted out first, and only then is kOutputs indexed: the && below
  // keeps 0 or 6 from reading beside the table.
  const bool isKnown = number >= 1 && number <= std::ssize(kOutputs);
  if (!Expect(params, isKnown && IsOutputAvailable(kOutputs[number - 1]))) return;
  // The whole choice is copied and two fields replaced, so that the web page set by SetWebPage
  // survives a change of output.
  QROutputChoice output = area.report.output;
  output.kind = kOutputs[number - 1];
  output.path = ArgText(params, 3);
  QRAreaSetOutput(area, std::move(output));
}

void GetOutput(CommandParams& params, QRArea& area) {
  const auto* kind = std::ranges::find(kOutputs, area.report.output.kind);
  // The place in the table plus 1 is the number SetOutput takes: the third entry is answered as 3.
  AnswerNumber(params, 2, static_cast<int32_t>(kind - kOutputs) + 1);
  AnswerText(params, 3, area.report.output.path);
}

void SetWebPage(CommandParams& params, QRArea& area) {
  // As in SetOutput, a copy keeps the other fields, here the kind and the path.
  QROutputChoice output = area.report.output;
  output.webPage = ArgText(params, 2);
  QRAreaSetOutput(area, std::move(output));
}

void SetKind(CommandParams& params, QRArea& area) {
  // Methods number the kinds one higher than the enum does; kGetReportKindCommand adds the 1 back.
  const int32_t kind = ArgLongint(params, 2) - 1;
  if (Expect(params, kind == CQR_Document::kList || kind == CQR_Document::kCrossTable))
    QRAreaSetReportKind(area, static_cast<CQR_Document::Kind>(kind));
}

void ToBlob(CommandParams& params, QRArea& area) {
  const std::string bytes = WriteReport(area.report);
  AssignBlobToArgument(params, 2,
                       gMemoryMgr.NewHandleFromData(bytes.data(), static_cast<Size>(bytes.size())));
}

void FromBlob(CommandParams& params, QRArea& area) {
  // A null handle arrives as empty bytes, and it is QRAreaLoadDocument that accepts or refuses
  // them.
  Expect(params, QRAreaLoadDocument(area, BytesOf(GetArgumentBlob(params, 2))));
}

// --- Columns ---

void InsertColumn(CommandParams& params, QRArea& area) {
  // The insertion returns nothing that is used here, so a greater count afterwards is the proof
  // that it took place.
  const int before = area.report.CountColumns();
  QRAreaInsertColumn(area, ArgLongint(params, 2) - 1, ArgText(params, 3));
  Expect(params, area.report.CountColumns() > before);
}

void SetColumn(CommandParams& params, QRArea& area, int column) {
  // The title is set in any case. An empty source leaves the old one alone, which lets a method
  // reach the later arguments without changing it; those apply only if the call has them.
  QRAreaSetColumnTitle(area, column, ArgText(params, 3));
  if (!ArgText(params, 4).empty()) QRAreaSetColumnSource(area, column, ArgText(params, 4));
  if (HasArg(params, 5)) QRAreaSetColumnHidden(area, column, ArgBoolean(params, 5));
  if (HasArg(params, 6)) QRAreaSetColumnWidth(area, column, ArgLongint(params, 6));
  if (HasArg(params, 7)) QRAreaSetColumnRepeated(area, column, ArgBoolean(params, 7));
  if (HasArg(params, 8)) QRAreaSetColumnFormat(area, column, ArgText(params, 8));
}

void GetColumn(CommandParams& params, QRArea& area, int column) {
  // A copy, so that setting the method's variables one after another can't change what is still to
  // be answered.
  const QRColumn found = *area.report.ColumnAt(column);
  AnswerText(params, 3, found.title);
  AnswerText(params, 4, QRAreaGetColumnSource(area, column));
  AnswerBoolean(params, 5, found.isHidden);
  // Tested here as well as in AnswerNumber, so that the width isn't worked out when nobody asked
  // for it.
  if (HasArg(params, 6)) AnswerNumber(params, 6, QRAreaGetColumnWidth(area, column));
  AnswerBoolean(params, 7, found.repeats);
  AnswerText(params, 8, found.format);
}

// However it is written: the language has one way for each source.
void FindColumn(CommandParams& params, QRArea& area) {
  // The text is parsed and then compared in the form GetText gives it, so that two spellings of
  // one source match.
  const QRSource wanted = CQR_Data_Ref::FromText(area.report.table, ArgText(params, 2));
  // Text that isn't a source starts the search at its end: the loop never touches the empty
  // wanted, and the answer is 0. A match in the second column stops at 1 and answers 2.
  int column = wanted ? 0 : area.report.CountColumns();
  while (column < area.report.CountColumns() &&
         QRAreaGetColumnSource(area, column) != wanted->GetText())
    ++column;
  SetResultLongint(params, column < area.report.CountColumns() ? column + 1 : 0);
}

void SetOrder(CommandParams& params, QRArea& area) {
  const TypedValue* array = GetNumericArrayArgument(params, 2);
  if (!Expect(params, array != nullptr)) return;
  std::vector<int16_t> order;
  // Elements are read from 1 up to the size; element 0 isn't part of the order.
  for (int32_t i = 1; i <= GetArraySize(*array); ++i)
    order.push_back(static_cast<int16_t>(GetArrayElementAsLong(*array, i)));
  QRAreaSetSortOrder(area, order);
}

void GetOrder(CommandParams& params, QRArea& area) {
  const std::vector<int16_t>& order = area.report.sortOrder;
  // The array gets the size of the order before it is filled. If there is none to fill, the loop
  // doesn't run. Entry 0 of the order goes to element 1.
  TypedValue* array = PrepareNumericArrayArgument(params, 2, static_cast<int32_t>(order.size()));
  for (size_t i = 0; array && i < order.size(); ++i)
    SetNumericArrayElement(*array, static_cast<int32_t>(i) + 1, order[i]);
}

// --- Lines and cells ---

bool IsLine(const QRArea& area, int32_t line) {
  // Two ranges count: the fixed lines from kQRTotal to kQRTitles, and the group lines as far as
  // the report has groups. A report with two groups has no line for a third.
  return (line >= kQRTotal && line <= kQRTitles) ||
         (line >= kQRFirstGroup && line <= area.report.CountGroups());
}

void SetCell(CommandParams& params, QRArea& area, int column) {
  const int row = area.report.RowOfLine(ArgLongint(params, 3));
  if (!Expect(params, row >= 0)) return;
  const TypedValue& value = ArgValue(params, 4);
  // The type of the value decides what the cell gets: one of the three text types becomes its
  // text, anything else is taken as a number for its statistics.
  if (value.type == kZvText || value.type == kZvString || value.type == kZvAlpha)
    QRAreaSetCellText(area, column, row, ArgText(params, 4));
  else
    QRAreaSetCellStatistics(area, column, row, ArgLongint(params, 4));
}

void GetCell(CommandParams& params, QRArea& area, int column) {
  const QRCell* cell = area.report.CellAt(column, area.report.RowOfLine(ArgLongint(params, 3)));
  // The line isn't checked apart: a missing cell stands for a wrong line too.
  if (!Expect(params, cell != nullptr)) return;
  // Statistics and text are both copied before a variable is set, so the cell pointer isn't used
  // after the first answer has been stored.
  const int32_t statistics = cell->statistics;
  AnswerText(params, 4, std::string(cell->text));
  AnswerNumber(params, 5, statistics);
}

void HideLine(CommandParams& params, QRArea& area) {
  const int32_t line = ArgLongint(params, 2);
  if (Expect(params, IsLine(area, line))) QRAreaSetLineHidden(area, line, ArgBoolean(params, 3));
}

void IsLineHidden(CommandParams& params, QRArea& area) {
  const int32_t line = ArgLongint(params, 2);
  if (Expect(params, IsLine(area, line))) SetResultBoolean(params, area.report.IsLineHidden(line));
}

void SetSpacing(CommandParams& params, QRArea& area) {
  const int32_t group = ArgLongint(params, 2);
  // Narrower than IsLine: only groups have this spacing, so the fixed lines are refused.
  if (Expect(params, group >= kQRFirstGroup && group <= area.report.CountGroups()))
    QRAreaSetBreakSpacing(area, group, ArgLongint(params, 3));
}

// Heads and feet of pages have no column.
const CQR_FontInfo* ArgFont(const CommandParams& params, const QRArea& area) {
  // The column skips ArgColumn on purpose of its range: 0 in a method becomes -1, which stands for
  // no column and would be refused there.
  const CQR_FontInfo* font =
      QRAreaGetLineFont(area, ArgLongint(params, 2) - 1, ArgLongint(params, 3));
  Expect(params, font != nullptr);
  return font;
}

// The numbers methods pass as the fourth argument, shared by SetStyle and GetStyle. They follow
// from the order, so an entry put in the middle would change the meaning of those behind it.
enum StyleProperty : int32_t {
  kFont = 1,
  kSize,
  kStyle,
  kColour,
  kGround,
  kSecondGround,
  kAlignment
};

void SetStyle(CommandParams& params, QRArea& area) {
  const CQR_FontInfo* before = ArgFont(params, area);
  if (!before) return;
  // One property is changed in a copy of the present font, and the whole is set again, so the
  // other six stay as they are.
  CQR_FontInfo font = *before;
  const int32_t number = ArgLongint(params, 5);
  switch (ArgLongint(params, 4)) {
    case kFont: font.name = ArgText(params, 5); break;
    case kSize: font.size = ArgInteger(params, 5); break;
    case kStyle: font.style = static_cast<uint8_t>(number); break;
    // Colours keep their low 24 bits: 0x01FF0000 becomes 0xFF0000.
    case kColour: font.color = number & 0xFFFFFF; break;
    case kGround: font.background = number & 0xFFFFFF; break;
    // Here a negative number means no colour at all, while for the ground above the mask turns -1
    // into 0xFFFFFF.
    case kSecondGround: font.secondBackground = number < 0 ? kQRNoColor : number & 0xFFFFFF; break;
    case kAlignment: font.alignment = ArgInteger(params, 5); break;
    // Leaves before the font is set, so an unknown property changes nothing.
    default: Expect(params, false); return;
  }
  QRAreaSetLineFont(area, ArgLongint(params, 2) - 1, ArgLongint(params, 3), font);
}

void GetStyle(CommandParams& params, QRArea& area) {
  const CQR_FontInfo* found = ArgFont(params, area);
  if (!found) return;
  // Copied for the same reason as in GetColumn: the answer is taken from a font that can't change
  // meanwhile.
  const CQR_FontInfo font = *found;
  switch (ArgLongint(params, 4)) {
    case kFont: return AnswerText(params, 5, font.name);
    case kSize: return AnswerNumber(params, 5, font.size);
    case kStyle: return AnswerNumber(params, 5, font.style);
    case kColour: return AnswerNumber(params, 5, font.color);
    case kGround: return AnswerNumber(params, 5, font.background);
    case kSecondGround: return AnswerNumber(params, 5, font.secondBackground);
    case kAlignment: return AnswerNumber(params, 5, font.alignment);
    default: Expect(params, false);
  }
}

void SetBorders(CommandParams& params, QRArea& area, int column) {
  const int32_t line = ArgLongint(params, 3), kind = ArgLongint(params, 5);
  // The kind is checked while it is still 32 bits wide; after the cast to a byte, 256 would pass
  // as 0.
  const bool isRight = area.report.LookAt(column, line) && kind >= 0 && kind <= kQRThickLine;
  if (Expect(params, isRight))
    QRAreaSetBorders(area, column, line, ArgLongint(params, 4), static_cast<uint8_t>(kind),
                     HasArg(params, 6) ? ArgLongint(params, 6) : kQRDefaultColor);
}

void GetBorder(CommandParams& params, QRArea& area, int column) {
  const int32_t line = ArgLongint(params, 3), place = ArgLongint(params, 4);
  // Asks about a single place, given by its bit; a number for which QRBorderPlaceOfBit finds none
  // is refused before the border is fetched.
  const bool isRight = area.report.LookAt(column, line) && QRBorderPlaceOfBit(place) >= 0;
  if (!Expect(params, isRight)) return;
  const QRBorderLine border = QRAreaGetBorder(area, column, line, place);
  AnswerNumber(params, 5, border.kind);
  AnswerNumber(params, 6, border.color);
}

void SetPageText(CommandParams& params, QRArea& area) {
  const int32_t which = ArgLongint(params, 2);
  // 1 is the header and 2 the footer; both go through the same functions, told apart by isHeader.
  if (!Expect(params, which == 1 || which == 2)) return;
  const bool isHeader = which == 1;
  // Arguments 3, 4 and 5 are the three parts of the text. They are set on each call, while height
  // and picture change only if the call has them.
  for (int part = 0; part < 3; ++part)
    QRAreaSetHeaderText(area, isHeader, part, ArgText(params, 3 + part));
  if (HasArg(params, 6)) QRAreaSetHeaderHeight(area, isHeader, ArgLongint(params, 6));
  if (!HasArg(params, 7)) return;
  const OwnedHandle picture = PictureOf(params, 7);
  // Methods count the places from 1, so 2 becomes 1, which is also what a call without this
  // argument gets.
  const int32_t place = HasArg(params, 8) ? ArgLongint(params, 8) - 1 : 1;
  QRAreaSetHeaderPicture(area, isHeader, place, BytesOf(picture.get()));
}

void GetPageText(CommandParams& params, QRArea& area) {
  const int32_t which = ArgLongint(params, 2);
  if (!Expect(params, which == 1 || which == 2)) return;
  // A copy of the page text serves all the answers below.
  const QRPageText page = area.report.PageText(which == 1);
  for (int part = 0; part < 3; ++part)
    AnswerText(params, 3 + part, page.texts[static_cast<size_t>(part)]);
  AnswerNumber(params, 6, page.height);
  // The test keeps a handle from being made for a picture that has no variable to go to.
  if (HasArg(params, 7))
    AssignPicture(
        params, 7,
        gMemoryMgr.NewHandleFromData(page.picture.data(), static_cast<Size>(page.picture.size())));
  // The reverse of SetPageText, which takes 1 off: a stored 1 is answered as 2.
  AnswerNumber(params, 8, page.pictureAlignment + 1);
}

// --- Cross tables ---

enum CrossPlace : int { kColumns = 0, kRows = 1, kData = 2 };

// In a list the fixed columns and rows used below would hit ordinary ones, so the three routines
// that follow change nothing unless the report is a cross table.
bool ExpectCrossTable(const CommandParams& params, const QRArea& area) {
  return Expect(params, area.report.kind == CQR_Document::kCrossTable);
}

// The place is a template argument because the three commands differ in nothing else, and OnArea
// needs a routine without further parameters.
template <int kColumn>
void SetCrossSource(CommandParams& params, QRArea& area) {
  if (ExpectCrossTable(params, area)) QRAreaSetColumnSource(area, kColumn, ArgText(params, 2));
}
template <int kColumn, int kRow>
void SetCrossTitle(CommandParams& params, QRArea& area) {
  if (ExpectCrossTable(params, area)) QRAreaSetCellText(area, kColumn, kRow, ArgText(params, 2));
}
template <int kColumn, int kRow>
void SetCrossStatistics(CommandParams& params, QRArea& area) {
  if (ExpectCrossTable(params, area))
    QRAreaSetCellStatistics(area, kColumn, kRow, ArgLongint(params, 2));
}

// --- What shows an area ---

void SetCommandMethod(CommandParams& params) {
  // Not registered through OnArea, because area 0 is valid here: it sets the default method, where
  // ArgArea would look for an area 0.
  const std::string_view name = ArgText(params, 2);
  if (ArgLongint(params, 1) == 0)
    DefaultReportCommandMethod() = name;
  else if (QRArea* area = ArgArea(params))
    area->commandMethod = name;
}

void GetSelection(CommandParams& params, QRArea& area) {
  const QRSelection selection = area.selection;
  AnswerNumber(params, 2, selection.firstColumn);
  AnswerNumber(params, 3, selection.firstRow);
  AnswerNumber(params, 4, selection.lastColumn);
  AnswerNumber(params, 5, selection.lastRow);
}

void SetSelection(CommandParams& params, QRArea& area) {
  const int32_t column = ArgLongint(params, 2), row = ArgLongint(params, 3);
  // Without a last column or row the first one is used: 2 and 3 alone select the single cell from
  // (2, 3) to (2, 3).
  QRAreaSetSelection(area, {.firstColumn = column,
                            .firstRow = row,
                            .lastColumn = HasArg(params, 4) ? ArgLongint(params, 4) : column,
                            .lastRow = HasArg(params, 5) ? ArgLongint(params, 5) : row});
}

void ShowBar(CommandParams& params, QRArea& area) {
  const int32_t bar = ArgLongint(params, 2);
  // A negative answer from IsBarVisible means that there is no such bar, so 0, for a hidden one,
  // has to pass.
  if (Expect(params, area.IsBarVisible(bar) >= 0)) area.ShowBar(bar, ArgBoolean(params, 3));
}

}  // namespace

// Ties the command numbers to their handlers. What goes through OnColumn takes its column as the
// second argument, so its own arguments begin with the third; very short handlers are written here
// as lambdas.
void InstallReportCommands() {
  RegisterCommand(kQuickReportCommand, QuickReport);
  RegisterCommand(kNewReportAreaCommand, NewArea);
  RegisterCommand(kCloseReportAreaCommand, CloseArea);
  RegisterCommand(kRunReportCommand, OnArea<Run>);
  RegisterCommand(kSetReportOutputCommand, OnArea<SetOutput>);
  RegisterCommand(kGetReportOutputCommand, OnArea<GetOutput>);
  RegisterCommand(kSetReportWebPageCommand, OnArea<SetWebPage>);
  RegisterCommand(kGetReportWebPageCommand, OnArea<[](CommandParams& params, QRArea& area) {
                    SetResultText(params, area.report.output.webPage);
                  }>);
  RegisterCommand(kSetReportKindCommand, OnArea<SetKind>);
  RegisterCommand(kGetReportKindCommand, OnArea<[](CommandParams& params, QRArea& area) {
                    SetResultLongint(params, area.report.kind + 1);
                  }>);
  RegisterCommand(kSetReportTableCommand, OnArea<[](CommandParams& params, QRArea& area) {
                    QRAreaSetMasterTable(area, ArgInteger(params, 2));
                    // The table is read back from the report: if it isn't the number asked for,
                    // the change wasn't made and the error is raised.
                    Expect(params, area.report.table == ArgLongint(params, 2));
                  }>);
  RegisterCommand(kGetReportTableCommand, OnArea<[](CommandParams& params, QRArea& area) {
                    SetResultLongint(params, area.report.table);
                  }>);
  RegisterCommand(kReportToBLOBCommand, OnArea<ToBlob>);
  RegisterCommand(kBLOBToReportCommand, OnArea<FromBlob>);
  RegisterCommand(kGetReportOptionCommand, OnArea<[](CommandParams& params, QRArea& area) {
                    SetResultLongint(params, QRAreaGetOption(area, ArgLongint(params, 2)));
                  }>);
  RegisterCommand(kSetReportOptionCommand, OnArea<[](CommandParams& params, QRArea& area) {
                    QRAreaSetOption(area, ArgLongint(params, 2), ArgLongint(params, 3));
                  }>);

  RegisterCommand(kInsertReportColumnCommand, OnArea<InsertColumn>);
  RegisterCommand(
      kDeleteReportColumnCommand,
      OnColumn<[](CommandParams&, QRArea& area, int column) { QRAreaDeleteColumn(area, column); }>);
  RegisterCommand(kCountReportColumnsCommand, OnArea<[](CommandParams& params, QRArea& area) {
                    SetResultLongint(params, area.report.CountColumns());
                  }>);
  RegisterCommand(kFindReportColumnCommand, OnArea<FindColumn>);
  RegisterCommand(kSetReportColumnCommand, OnColumn<SetColumn>);
  RegisterCommand(kGetReportColumnCommand, OnColumn<GetColumn>);
  RegisterCommand(kSetReportOrderCommand, OnArea<SetOrder>);
  RegisterCommand(kGetReportOrderCommand, OnArea<GetOrder>);

  RegisterCommand(kSetReportCellCommand, OnColumn<SetCell>);
  RegisterCommand(kGetReportCellCommand, OnColumn<GetCell>);
  RegisterCommand(kHideReportLineCommand, OnArea<HideLine>);
  RegisterCommand(kIsReportLineHiddenCommand, OnArea<IsLineHidden>);
  RegisterCommand(kSetGroupSpacingCommand, OnArea<SetSpacing>);
  RegisterCommand(kGetGroupSpacingCommand, OnArea<[](CommandParams& params, QRArea& area) {
                    SetResultLongint(params, QRAreaGetBreakSpacing(area, ArgLongint(params, 2)));
                  }>);
  RegisterCommand(kSetReportStyleCommand, OnArea<SetStyle>);
  RegisterCommand(kGetReportStyleCommand, OnArea<GetStyle>);
  RegisterCommand(kSetReportBordersCommand, OnColumn<SetBorders>);
  RegisterCommand(kGetReportBorderCommand, OnColumn<GetBorder>);
  RegisterCommand(kSetReportPageTextCommand, OnArea<SetPageText>);
  RegisterCommand(kGetReportPageTextCommand, OnArea<GetPageText>);

  RegisterCommand(kSetCrossTableColumnsCommand, OnArea<SetCrossSource<kColumns>>);
  RegisterCommand(kSetCrossTableRowsCommand, OnArea<SetCrossSource<kRows>>);
  RegisterCommand(kSetCrossTableDataCommand, OnArea<SetCrossSource<kData>>);
  // Places in the grid as column, row: (1, 1) is the data, column 2 holds the totals of rows and
  // row 2 the totals of columns. Their titles are therefore at (0, 2) for the total row and (2, 0)
  // for the total column.
  RegisterCommand(kSetCrossTableStatisticsCommand, OnArea<SetCrossStatistics<1, 1>>);
  RegisterCommand(kSetRowTotalStatisticsCommand, OnArea<SetCrossStatistics<2, 1>>);
  RegisterCommand(kSetColumnTotalStatisticsCommand, OnArea<SetCrossStatistics<1, 2>>);
  RegisterCommand(kSetTotalRowTitleCommand, OnArea<SetCrossTitle<0, 2>>);
  RegisterCommand(kSetTotalColumnTitleCommand, OnArea<SetCrossTitle<2, 0>>);

  RegisterCommand(kGetReportDropTargetCommand, OnArea<[](CommandParams& params, QRArea& area) {
                    SetResultLongint(params, area.TakeDropTarget());
                  }>);
  RegisterCommand(kSetReportCommandMethodCommand, SetCommandMethod);
  RegisterCommand(kGetReportSelectionCommand, OnArea<GetSelection>);
  RegisterCommand(kSetReportSelectionCommand, OnArea<SetSelection>);
  RegisterCommand(kIsReportBarVisibleCommand, OnArea<[](CommandParams& params, QRArea& area) {
                    SetResultLongint(params, area.IsBarVisible(ArgLongint(params, 2)));
                  }>);
  RegisterCommand(kShowReportBarCommand, OnArea<ShowBar>);
  RegisterCommand(kDoReportCommandCommand, OnArea<[](CommandParams& params, QRArea& area) {
                    Expect(params, DoReportCommand(area, ArgLongint(params, 2)));
                  }>);
  RegisterCommand(kGetReportCommandCommand, OnArea<[](CommandParams& params, QRArea& area) {
                    const QRCommandState state = GetReportCommand(area, ArgLongint(params, 2));
                    AnswerBoolean(params, 3, state.isEnabled);
                    // The same argument gets a number or a text, depending on whether the state
                    // has any text.
                    if (state.text.empty())
                      AnswerNumber(params, 4, state.value);
                    else
                      AnswerText(params, 4, state.text);
                  }>);
  RegisterCommand(kEnableReportCommandCommand, OnArea<[](CommandParams& params, QRArea& area) {
                    const int32_t command = ArgLongint(params, 2);
                    // The number is used as an index, so it has to lie from 0 to kQRCommands - 1.
                    // The method says whether the command is enabled, the array whether it is
                    // disabled, hence the negation.
                    if (Expect(params, command >= 0 && command < kQRCommands))
                      area.disabledCommands[static_cast<size_t>(command)] = !ArgBoolean(params, 3);
                  }>);
}

}  // namespace zv
