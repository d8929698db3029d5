/*
 * Edits reports, writes them to bytes and reads them back, checking that nothing is lost, that
 * damaged bytes do no harm and that steps can be undone. WriteReport serves as the measure
 * throughout: two reports count as equal when their bytes are. The undo history rests on the same
 * pair of functions, since it keeps states as bytes and reads them into the area's report again,
 * so a member missing from the format would also be lost by undoing.
 */
#include "report/model/report_document.h"

#include <random>

#include "iff/document_history.h"
#include "report/builder/builder_commands.h"
#include "report/builder/new_report.h"
#include "report/model/report_stream.h"
#include "tests/report/report_fixture.h"

namespace zv {
namespace {

class ReportDocumentTest : public ReportTest {};

std::string Titles(const CQR_Document& report) {
  std::string titles;
  for (const QRColumn& column : report.columns) titles += column.title + " ";
  return titles;
}
// An empty cell still adds its space, so two spaces in a row in an expected text mark a row
// without text.
std::string Groups(const CQR_Document& report, int column) {
  std::string texts;
  for (int row = 0; row < report.CountRows(); ++row)
    texts += report.CellAt(column, row)->text + " ";
  return texts;
}

TEST_F(ReportDocumentTest, GroupsGoWithTheirColumns) {
  // Sort entries are column numbers from 1, negative for descending. Rows run from the innermost
  // group outwards, with the total last: row 0 belongs to Since, row 1 to Name and row 2 to all.
  CQR_Document report = ReportOf(kFirms, {"[Firms]ID", "[Firms]Name", "[Firms]Since"}, {2, -3});
  report.CellAt(0, 0)->text = "since";
  report.CellAt(0, 1)->text = "name";
  report.CellAt(0, 2)->text = "all";
  report.MoveColumn(2, 0);
  EXPECT_EQ(Titles(report), "Since ID Name ");
  // Since moves from column 3 to 1 and Name from 2 to 3. The entries follow their columns and keep
  // their signs and order.
  EXPECT_EQ(report.sortOrder, (std::vector<int16_t>{3, -1}));
  // The second 3 is a duplicate and 9 is no column, so both are dropped.
  report.SetSortOrder({-1, 2, 3, 3, 9});
  EXPECT_EQ(report.sortOrder, (std::vector<int16_t>{-1, 2, 3}));
  // ID is a new group between the two others. Its row is empty, while the texts of Name and Since
  // stay with their groups although these have changed places.
  EXPECT_EQ(Groups(report, 1), "name  since all ");
  report.DeleteColumn(0);
  // The group of the deleted column goes with its row, and the numbers of those behind it fall by
  // one. Inserting a column in front raises them again.
  EXPECT_EQ(report.sortOrder, (std::vector<int16_t>{1, 2}));
  EXPECT_EQ(Titles(report), "ID Name ");
  EXPECT_EQ(Groups(report, 0), "name  all ");
  report.InsertColumn(0, CQR_Data_Ref::FromField(kFirms, kFirms, 7));
  EXPECT_EQ(report.sortOrder, (std::vector<int16_t>{2, 3}));
}

// Sets members of many kinds to unusual values, so that one which the format forgets would show.
// The given report needs two columns and at least one group, because row 1 is touched. It is
// copied and stays as it was.
CQR_Document FullReport(const CQR_Document& begun) {
  CQR_Document report = begun;
  report.columns[1].format = "##0.00";
  report.columns[1].width = 80;
  report.columns[0].titleLook.font = {.name = "Times", .size = 14, .style = 3, .color = 0xFF};
  report.CellAt(1, 0)->look.borders[kQRTop] = {.kind = kQRThickLine, .color = 0x123456};
  report.CellAt(1, 1)->statistics = kQRSum | kQRCount;
  report.CellAt(1, 0)->spacing = -25;
  report.header.texts = {"left", "", "<Date>"};
  // The length is given because the text begins with a zero byte, at which a plain C string would
  // end.
  report.footer.picture = std::string("\0picture", 8);
  report.output.webPage = "<p><!--Report--></p>";
  report.output.kind = kQRToWebPage;
  report.rulerUnit = kQRInches;
  return report;
}

TEST_F(ReportDocumentTest, ComesBackFromItsBytes) {
  const CQR_Document report = FullReport(ReportOf(kFirms, {"[Firms]Name", "[Firms]Size*2"}, {-1}));
  const std::string bytes = WriteReport(report);
  EXPECT_TRUE(bytes.starts_with("ZQR1FORM"));
  CQR_Document read;
  ASSERT_TRUE(ReadReport(bytes, QROrigin::kDocument, read));
  EXPECT_EQ(WriteReport(read), bytes);
  // Equal bytes alone would not show a member that is neither written nor read, so some are
  // compared directly.
  EXPECT_EQ(read.columns[0].titleLook, report.columns[0].titleLook);
  EXPECT_EQ(read.CellAt(1, 0)->look, report.CellAt(1, 0)->look);
  EXPECT_EQ(read.header.texts, report.header.texts);
  EXPECT_EQ(read.footer.picture, report.footer.picture);
  EXPECT_EQ(read.sortOrder, report.sortOrder);
  EXPECT_EQ(read.columns[1].source->GetText(), report.columns[1].source->GetText());
}

TEST_F(ReportDocumentTest, DamagedOnesChangeNothing) {
  const std::string bytes =
      WriteReport(FullReport(ReportOf(kFirms, {"[Firms]Name", "[Firms]Size*2"}, {-1})));
  CQR_Document open = ReportOf(kFirms, {"[Firms]ID"});
  const std::string before = WriteReport(open);
  // Each shorter beginning, from no bytes to all but the last, must be refused. The open report
  // must then be unchanged, so reading may not fill it before the whole has proved good.
  for (size_t length = 0; length < bytes.size(); ++length) {
    EXPECT_FALSE(ReadReport(bytes.substr(0, length), QROrigin::kDocument, open)) << length;
    ASSERT_EQ(WriteReport(open), before) << length;
  }
  // A fixed seed repeats the same damage on each run.
  std::mt19937 random(1);
  for (int i = 0; i < 3000; ++i) {
    std::string damaged = bytes;
    for (int changes = 0; changes < 3; ++changes)
      damaged[random() % damaged.size()] = static_cast<char>(random());
    CQR_Document read;
    // Damaged bytes may still make a readable report. That is allowed, but writing it and asking
    // whether it can run must then work.
    if (ReadReport(damaged, QROrigin::kDocument, read)) {
      WriteReport(read);
      read.CanRun();
    }
  }
}

// What a user couldn't type himself isn't run, and undoing doesn't make it better.
TEST_F(ReportDocumentTest, FormulasOfStrangersAreChecked) {
  CQR_Document report = ReportOf(kFirms, {"[Firms]Name", "Select all records([Firms])"});
  const std::string bytes = WriteReport(report);
  CQR_Document own, strange;
  ASSERT_TRUE(ReadReport(bytes, QROrigin::kHere, own));
  ASSERT_TRUE(ReadReport(bytes, QROrigin::kDocument, strange));
  ASSERT_TRUE(strange.columns[1].source);
  // The column stays, but its formula is lost and shows as a question mark. The same bytes keep
  // their formula when they come from here.
  EXPECT_TRUE(strange.columns[1].source->IsLost());
  EXPECT_EQ(strange.columns[1].source->GetDisplayText(), "?");
  // Undoing reads with kHere, which doesn't check formulas. The loss must therefore be in the
  // bytes themselves, or this would bring the command back to life.
  ASSERT_TRUE(ReadReport(WriteReport(strange), QROrigin::kHere, own));
  EXPECT_TRUE(own.columns[1].source->IsLost());
}

// As the designer keeps its steps.
class EditedArea final : public QRArea {
 public:
  // The two functions keep the address of this object, so an area must not be copied or moved
  // while its history is in use.
  explicit EditedArea(int16_t table)
      : QRArea(table),
        history({.write = [this] { return WriteReport(report); },
                 .read =
                     [this](std::string_view bytes) {
                       return ReadReport(bytes, QROrigin::kHere, report);
                     }}) {}
  // Editing functions report each step here by name, and the history then takes the new state.
  void Changed(std::string_view name) override { history.Changed(name); }

  DocumentHistory history;
};

// Each record of a group has the same one, and the user doesn't want its sum.
TEST_F(ReportDocumentTest, ValuesThatMakeGroupsAreNotSummed) {
  for (const char* number : {"[Firms]Size", "[Firms]Size+1"}) {
    // A grouped column moves to the front. If Name at 1 goes first, the number slides from 0 to 1,
    // so the second call finds it there and either start ends with groups 1 and 2.
    for (const int first : {0, 1}) {
      EditedArea area(kFirms);
      area.report = ReportOf(kFirms, {number, "[Firms]Name", "[Firms]Turnover"});
      GroupReportByColumn(area, first);
      GroupReportByColumn(area, 1);
      ASSERT_EQ(area.report.sortOrder, (std::vector<int16_t>{1, 2}));
      // Two groups and the total make three rows.
      for (int row = 0; row < 3; ++row) {
        for (const int group : {0, 1}) EXPECT_EQ(area.report.CellAt(group, row)->statistics, 0);
        EXPECT_EQ(area.report.CellAt(2, row)->statistics, kQRSum);
      }
    }
  }
}

void Edit(QRArea& area, std::mt19937& random) {
  // Both ends are included, so any(0, 13) has fourteen outcomes.
  const auto any = [&](int from, int to) {
    return from + static_cast<int>(random() % static_cast<unsigned>(to - from + 1));
  };
  // From one before the first to one behind the last, as the edits must also put up with places
  // that don't exist.
  const int column = any(-1, area.report.CountColumns()), row = any(-1, area.report.CountRows());
  switch (any(0, 13)) {
    case 0:
    case 1:
      return QRAreaInsertField(area, column, area.report.table, static_cast<int16_t>(any(0, 9)));
    // The second text is no valid formula, and the edit has to cope with it.
    case 2: return QRAreaInsertColumn(area, column, any(0, 1) ? "[Firms]ID*2" : "no [formula");
    case 3: return QRAreaDeleteColumn(area, column);
    case 4: return QRAreaSetColumnTitle(area, column, "Title " + std::to_string(any(0, 9)));
    case 5: return QRAreaSetColumnWidth(area, column, any(-40, 400));
    case 6: return QRAreaSetCellText(area, column, row, any(0, 1) ? "<Value>" : "");
    case 7: return QRAreaSetCellStatistics(area, column, row, any(-1, 70));
    case 8: return QRAreaSetLineHidden(area, any(-6, 4), any(0, 1));
    case 9: return QRAreaSetBorders(area, column, any(-6, 4), any(0, 99), uint8_t(any(0, 9)), 255);
    case 10: return QRAreaSetBreakSpacing(area, any(-1, 4), any(-200, 40000));
    case 11:
      return QRAreaSetSortOrder(area, {static_cast<int16_t>(any(-5, 5)),  //
                                       static_cast<int16_t>(any(-5, 5))});
    case 12: return QRAreaSetHeaderText(area, any(0, 1), any(-1, 3), "<Page>");
    default:
      // Happens in one of six such draws, so most edits work on a report whose kind stays.
      if (any(0, 5) == 0)
        QRAreaSetReportKind(area, any(0, 1) ? CQR_Document::kList : CQR_Document::kCrossTable);
  }
}

// Else choosing what the first one has would change none.
TEST_F(ReportDocumentTest, CellsThatDifferHaveNoCommonLook) {
  QRArea area(kFirms);
  area.report = ReportOf(kFirms, {"[Firms]ID", "[Firms]Name"});
  area.selection = {1, 1, 2, 1};  // both headings
  // Columns begin with the same look, so a difference below comes only from the changes made to
  // column 1.
  EXPECT_FALSE(GetReportCommand(area, kQRSizeCommand).isMixed);
  area.report.columns[1].titleLook.font.size = 14;
  area.report.columns[1].titleLook.font.color = 0xFF;
  for (const int32_t command : {kQRSizeCommand, kQRTextColour})
    EXPECT_TRUE(GetReportCommand(area, command).isMixed);
  // Size and colour now differ, but the font's name doesn't. Each property is judged by itself.
  EXPECT_FALSE(GetReportCommand(area, kQRFontCommand).isMixed);
  const int16_t first = area.report.columns[0].titleLook.font.size;
  area.report.columns[0].titleLook.font.alignment = kQRAlignRight;
  area.report.columns[1].titleLook.font.alignment = kQRAlignLeft;
  // The first heading is right-aligned and the second left-aligned, so neither command may appear
  // chosen, nor may the size that only the first one has. The plus signs turn the enumerators into
  // ints, as the list needs one type.
  for (const int32_t command : {+kQRRightAligned, +kQRLeftAligned, kQRFirstSize + first})
    EXPECT_EQ(GetReportCommand(area, command).value, 0) << command;
}

TEST_F(ReportDocumentTest, AnyEditsAreTakenBackAndDoneAgain) {
  for (const unsigned seed : {1u, 2u, 3u}) {
    std::mt19937 random(seed);
    EditedArea area(kFirms);
    const std::string first = WriteReport(area.report);
    // Many of these do nothing because their arguments are out of range. Whatever does change the
    // report must have reached the history, or undoing couldn't get back to the first bytes.
    for (int edit = 0; edit < 300; ++edit) Edit(area, random);
    const std::string last = WriteReport(area.report);
    EXPECT_NE(first, last);
    while (area.history.Undo()) continue;
    // Undo returns false when no step is left, which ends the loop at the report as it was before
    // the first edit. Redo then has to lead to the very bytes of the last state.
    EXPECT_EQ(WriteReport(area.report), first) << seed;
    while (area.history.Redo()) continue;
    EXPECT_EQ(WriteReport(area.report), last) << seed;
    TextOfReport(area.report);  // whatever has come of it
  }
}

}  // namespace
}  // namespace zv
