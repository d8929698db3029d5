/*
 * Runs reports over three firms and four people and compares what they put out, as text or as a
 * chart. A test builds a document with ReportOf, sets statistics, texts and hidden lines on it,
 * and then runs it into one of the outputs. In a list, the rows of cells count the groups from the
 * innermost outwards, with the total of the whole report after them; line n is row n - 1, and
 * kQRRecords is the line of the records. The firms are Rio with size 7, Avila with 0 and Oslo with
 * 300, and the expected statistics of sizes follow from these.
 */
#include "report/run/report_run.h"

#include <algorithm>
#include <functional>

#include "chart/building/chart_source.h"
#include "chart/drawing/plot/chart_text.h"
#include "data/records/current_record.h"
#include "data/records/record_save.h"
#include "data/structure/structure_prefs.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/dispatcher.h"
#include "net/link/user_host.h"
#include "report/outputs/chart_output.h"
#include "report/outputs/report_text.h"
#include "report/run/column_fit.h"
#include "report/run/report_values.h"
#include "resources/lang/state_queries.h"
#include "tests/lang/interp/process/test_dialogs.h"
#include "tests/lang/values/test_values.h"
#include "tests/report/report_fixture.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

class ReportRunTest : public ReportTest {
 protected:
  // Whichever of these requests the server refuses.
  void ExpectAllOrNothing(int request, const std::string& all,
                          const std::function<std::string()>& run) {
    // Each round moves the refusal one request further, so that it strikes at another step of the
    // run. Later rounds may have no such request left to refuse, and then the text has to be
    // complete. A text that is neither an error nor complete fails.
    int refused = 0;
    for (int served = 0; served < 10; ++served) {
      fServer.Refuse(std::to_string(request) + " -10605 " + std::to_string(served) + " 1");
      const std::string text = run();
      const bool isRefused = text.starts_with("error");
      refused += isRefused;
      EXPECT_TRUE(isRefused || text == all) << served << ": " << text;
    }
    // A run that never sent this request would pass all ten rounds without having tested anything.
    EXPECT_GT(refused, 0);
  }
};

TEST_F(ReportRunTest, SpreadsheetsReadCellsAsTheyAre) {
  QRTextInMemory output;
  output.isForSpreadsheets = true;
  // A cell is put in quotes, with its own quotes doubled, when it begins with a quote or holds a
  // comma or semicolon. The quote in 3" pipe stands inside the text and no separator is near, so
  // that cell stays bare.
  EXPECT_TRUE(output.Write({.cells = {{.text = "\"Roma\" bar"}, {.text = "3\" pipe"}}}));
  EXPECT_TRUE(output.Write({.cells = {{.text = "1.234,50"}, {.text = "a; b"}, {.text = "3\", 4"}}}));
  EXPECT_EQ(output.text,
            "\"\"\"Roma\"\" bar\"\t3\" pipe\r\"1.234,50\"\t\"a; b\"\t\"3\"\", 4\"\r");
}

// The firms sort by date and then by turnover, highest first. The dates add up to 20 and to 3000 +
// 100.5 = 3100.5, and the report to 3120.5. As the first column doesn't repeat, Rio's line leaves
// out the date that it shares with Oslo above it.
TEST_F(ReportRunTest, RecordsInTheirOrderWithGroupsAndTotals) {
  CQR_Document report =
      ReportOf(kFirms, {"[Firms]Since", "[Firms]Name", "[Firms]Turnover"}, {1, -3});
  report.columns[0].repeats = false;
  for (int row = 0; row < 3; ++row) report.CellAt(2, row)->statistics = kQRSum;
  // Row 0 belongs to the turnover groups, row 1 to the dates and row 2 to the whole report.
  // <Value> is replaced by the value that the records of the group share.
  report.CellAt(0, 0)->text = "each <Value>";
  report.CellAt(0, 1)->text = "<Value>";
  report.CellAt(0, 2)->text = "All";
  report.HideLine(1, true);
  EXPECT_EQ(TextOfReport(report),
            "Since|Name|Turnover|\n"
            "12/31/99|Avila|20|\n"
            "12/31/99||20|\n"
            "02/03/01|Oslo|3000|\n"
            "|Rio|100.5|\n"
            "02/03/01||3100.5|\n"
            "All||3120.5|\n");
  // The kind of output changes the text as well: years have four digits in a text file and two on
  // the screen's text above.
  report.output.kind = kQRToTextFile;
  EXPECT_NE(TextOfReport(report).find("12/31/1999||20|\n02/03/2001|Oslo"), std::string::npos);
  report.output.kind = kQRToPrinter;
  report.HideLine(1, false);
  // Now the dates lose their line and the turnovers have theirs, so Oslo's own group shows with
  // its sum of 3000.
  report.HideLine(2, true);
  EXPECT_NE(TextOfReport(report).find("each 3000||3000|\n"), std::string::npos);
}

TEST_F(ReportRunTest, LongTextsHaveAnOrderToo) {
  // Descending order puts the firm without notes last.
  EXPECT_EQ(TextOfReport(ReportOf(kFirms, {"[Firms]Notes", "[Firms]Name"}, {-1})),
            "Notes|Name|\ncold and far away|Oslo|\nab|Rio|\n|Avila|\n");
}

// Groups neither come late nor twice.
TEST_F(ReportRunTest, AnyNumberOfRecords) {
  for (int records = 0; records <= 3; ++records) {
    // The round before has cut the selection short, so it has to be filled again before it is cut
    // to the next size.
    SelectAllRecords(kFirms);
    SetSelectionSize(kFirms, records);
    CQR_Document report = ReportOf(kFirms, {"[Firms]Active", "[Firms]Size"}, {1, 2});
    for (int row = 0; row < 3; ++row) report.CellAt(1, row)->statistics = kQRCount;
    const std::string text = TextOfReport(report);
    const auto lines = std::count(text.begin(), text.end(), '\n');
    const int groups = records == 3 ? 2 : records;
    // Titles and total are 2 lines. Each record has its own line and one for its size group, since
    // no two sizes are equal, and the groups of Active come on top. Three records give 2 + 6 + 2 =
    // 10 lines, and none give 2.
    EXPECT_EQ(lines, 2 + records * 2 + groups) << text;
    EXPECT_TRUE(text.ends_with("|" + std::to_string(records) + "|\n")) << text;
  }
}

TEST_F(ReportRunTest, ARecordThatOthersHaveDeletedIsNoRow) {
  OtherClient other;
  // For the last column each record has to be read.
  for (const char* last : {"[Firms]Name", "Record number([Firms])"}) {
    CQR_Document report = ReportOf(kFirms, {"[Firms]Active", "[Firms]Size", last});
    report.HideLine(kQRRecords, true);
    report.CellAt(1, 0)->statistics = kQRCount;
    SelectAllRecords(kFirms);
    // Counted anew in each round, because the one before has deleted a firm: 3 selected records
    // give a total of 2, and the next round's 2 give 1.
    const int32_t count = StateOfTable(kFirms)->selectionCount;
    const int32_t gone = *GetSelectedRecordNumber(0, kFirms);
    UnloadCurrentRecord(kFirms);
    // This comes after the selection was made, which therefore still lists a record that the
    // server no longer has.
    other.Do([=] { EXPECT_TRUE(DeleteRecordOnServer(kFirms, gone)); });
    const std::string text = TextOfReport(report);
    // Compared from the end of the title line on, as the titles differ with the last column.
    EXPECT_EQ(text.substr(text.find('\n')), "\n|" + std::to_string(count - 1) + "||\n") << last;
  }
}

TEST_F(ReportRunTest, StatisticsOfNumbersAndDates) {
  CQR_Document report = ReportOf(kFirms, {"[Firms]Size", "[Firms]Since", "[Firms]Name"});
  report.HideLine(kQRRecords, true);
  report.columns[0].format = "##0.00";
  const auto totals = [&](uint8_t statistics) {
    for (int column = 0; column < 3; ++column) report.CellAt(column, 0)->statistics = statistics;
    const std::string text = TextOfReport(report);
    return text.substr(text.find('\n') + 1);
  };
  // 7 + 0 + 300. Dates and names have no sum, so their cells stay empty instead of showing 0.
  EXPECT_EQ(totals(kQRSum), "307.00|||\n");
  EXPECT_EQ(totals(kQRAverage), "102.33|||\n");
  EXPECT_EQ(totals(kQRMinimum), "0.00|12/31/99||\n");
  EXPECT_EQ(totals(kQRMaximum), "300.00|02/03/01||\n");
  // Every type of column can be counted, and the number format of the first one doesn't apply to
  // its count.
  EXPECT_EQ(totals(kQRCount), "3|3|3|\n");
  // The divisor is one less than the number of values. The squared distances of 7, 0 and 300 from
  // 102.33 add up to about 58632.7; half of that is 29316.3, and its root is 171.22.
  EXPECT_EQ(totals(kQRDeviation), "171.22|||\n");
  // Without records the sum is 0 in the column's format and not an empty cell.
  SetSelectionSize(kFirms, 0);
  EXPECT_EQ(totals(kQRSum), "0.00|||\n");
}

TEST_F(ReportRunTest, FieldsOfRelatedRecordsFormulasAndWhatIsGone) {
  // Dan has no firm. His cell has to be empty and must not keep Oslo from the line of Cid before
  // him.
  EXPECT_EQ(TextOfReport(ReportOf(kPeople, {"[People]Name", "[Firms]Name"})),
            "Name|Name|\nAnn|Rio|\nBob|Rio|\nCid|Oslo|\nDan||\n");
  // A field that doesn't exist still makes a column, with ? as its title and empty cells, so the
  // columns beside it keep their places and values.
  CQR_Document report = ReportOf(kFirms, {"[Firms]Name", "[Firms]Size*2", "[Firms]Nothing"});
  report.columns[1].title = "Twice";
  EXPECT_EQ(TextOfReport(report), "Name|Twice|?|\nRio|14||\nAvila|0||\nOslo|600||\n");
}

// 0 would pass for a number that the user may not read.
TEST_F(ReportRunTest, FormulasOfClosedTablesShowNothing) {
  constexpr int16_t kClosedGroup = 7;
  // The table entries follow the StructurePrefs header in the same resource. Tables count from 1,
  // so the entry of Firms is at kFirms - 1.
  auto* tables =
      reinterpret_cast<TableEntry*>(HPtr<StructurePrefs>(gStructure.GetResource("PRZv"_4, 0)) + 1);
  tables[kFirms - 1].accessGroups[static_cast<int>(RecordAccess::kLoad)] = kClosedGroup;
  gUserHost.BelongsToGroup = [](int16_t group) { return group != kClosedGroup; };
  // Says that the formula reads Firms. The report itself is on people, whose table stays open, so
  // only this answer ties the formula to the closed one.
  gLanguageHost.NeedsOfFormula = [](int16_t, Handle) {
    return FormulaNeeds{.fields = {{kFirms, 0}}, .areAll = true};
  };
  EXPECT_EQ(TextOfReport(ReportOf(kPeople, {"[People]Name", "[Firms]Size+1"})),
            "Name|?|\nAnn||\nBob||\nCid||\nDan||\n");
  ChartChoice choice{.table = kPeople, .categories = {}, .rows = {}, .values = {}};
  choice.categories.field = 1;
  choice.values = {{.field = 0, .formula = "[Firms]Size+1"}};
  ChartRecord chart;
  // The chart is refused as a whole, where the report leaves the cells of that column empty.
  EXPECT_EQ(BuildChart(choice, {0, 0, 200, 300}, chart),
            static_cast<ChartError>(kAccessRefusedError));
}

TEST_F(ReportRunTest, AMissingDateIsNotTheFirst) {
  QRStatisticsOf days;
  // The empty DateRecord is the missing date; the others are given as day, month, year. It counts
  // as one of the 3 values but must not win as the minimum.
  for (const DateRecord& date : {DateRecord{}, DateRecord{3, 2, 2001}, DateRecord{31, 12, 1999}}) {
    TypedValue value{.type = kZvDate};
    value.date = date;
    days.Add(value);
  }
  EXPECT_EQ(days.Get(kQRMinimum).date, (DateRecord{31, 12, 1999}));
  EXPECT_EQ(days.Get(kQRCount).longint, 3);
}

// One that is longer than all of the first records have.
TEST_F(ReportRunTest, ColumnsAreWideEnoughForAllNumbers) {
  constexpr int32_t kMore = 120;
  // These IDs run from 101 to 220, so until one is changed below none has more than three digits.
  for (int32_t i = 1; i <= kMore; ++i) {
    LoadRecord(kNewRecord, kFirms);
    SetLongint(kFirms, 1, 100 + i);
    ASSERT_TRUE(SaveCurrentRecord(kFirms));
  }
  SelectAllRecords(kFirms);
  // The second column has the same numbers but gets them by a formula, and its width has to allow
  // for the long one too.
  const CQR_Document report = ReportOf(kFirms, {"[Firms]ID", "[Firms]ID*1"});
  const auto widths = [&] {
    // Made anew for each measurement, so the second can't reuse samples taken before the change.
    QRSamples samples([](int32_t, int32_t) { return true; });
    std::vector<int16_t> found;
    for (const QRColumnFit& fit : FitColumns(report, samples)) found.push_back(fit.width);
    return found;
  };
  const std::vector<int16_t> before = widths();
  // Positions count from 0 and 123 firms are selected, so this is the 122nd, far behind the first
  // ones.
  LoadRecord(GetSelectedRecordNumber(kMore + 1, kFirms), kFirms);
  SetLongint(kFirms, 1, 123456789);
  ASSERT_TRUE(SaveCurrentRecord(kFirms));
  UnloadCurrentRecord(kFirms);
  const std::vector<int16_t> after = widths();
  const int32_t longer = QRFont::Of(report.columns[0].recordLook.font).WidthOf("123456789");
  for (const int16_t width : after) EXPECT_GT(width, longer);
  // Shows that the width follows the new number and wasn't ample from the start.
  EXPECT_GT(after[0], before[0]);
}

// Some are longer than that of all records.
TEST_F(ReportRunTest, ColumnsAreWideEnoughForTheTotalsOfGroups) {
  CQR_Document report = ReportOf(kFirms, {"[Firms]Size", "[Firms]Turnover"}, {1});
  // With the records hidden and a title of one letter, the statistics alone have to make the
  // column wide. Sorting by size makes each firm a group of its own: the smallest turnover of all
  // is 20, but that of Rio's group is 100.5, which is longer.
  report.HideLine(kQRRecords, true);
  report.columns[1].title = "T";
  const std::pair<QRStatistic, const char*> longest[] = {
      {kQRMinimum, "100.5"}, {kQRAverage, "100.33333333333333"}, {kQRDeviation, "100.3333333333"}};
  for (const auto& [statistic, text] : longest) {
    QRCell& cell = report.columns[1].cells[0];
    cell.statistics = statistic;
    QRSamples samples([](int32_t, int32_t) { return true; });
    EXPECT_GT(FitColumns(report, samples)[1].width, QRFont::Of(cell.look.font).WidthOf(text))
        << text;
  }
}

// The user decides once for all records.
class FailingReportTest : public ReportRunTest {
 protected:
  std::string AnswerWith(const char* button) {
    InstallTestDialogs();
    gTestDialogs = {.hits = {button}};
    CurrentTaskUser()->isInteractive = true;
    // There are two names, and Oslo's ID is 3, so the formula fails for that row alone. Sorting
    // the names in descending order puts Oslo between Rio and Avila, which shows whether the run
    // goes on after the failure.
    Set("aNames", TextArray({"one", "two"}));
    CQR_Document report = ReportOf(kFirms, {"[Firms]Name", "aNames{[Firms]ID}"});
    report.columns[1].title = "Named";
    report.SetSortOrder({-1});
    return TextOfReport(report);
  }
};
TEST_F(FailingReportTest, GoesOnWithTheValuesOfTheOthers) {
  EXPECT_EQ(AnswerWith("bContinue"), "Name|Named|\nRio|one|\nOslo||\nAvila|two|\n");
  EXPECT_EQ(gTestDialogs.shown.size(), 1u);
}
TEST_F(FailingReportTest, EndsWhenTheUserAborts) {
  EXPECT_TRUE(AnswerWith("bAbort").starts_with("error "));
  EXPECT_EQ(gTestDialogs.shown.size(), 1u);
}

// The total without that row would look right.
TEST_F(ReportRunTest, EndsWhereTheServerRefusesWhatAFormulaAsksFor) {
  RegisterCommand(kRecordsInTableCommand, [](CommandParams& params) {
    // When the count is missing, the command sets no result.
    if (const auto count = CountRecordsOnServer(kPeople)) SetResultNumber(params, *count);
  });
  CQR_Document report = ReportOf(kFirms, {"[Firms]Name", "Records in table([People])"});
  report.columns[1].title = "All";
  report.CellAt(1, 0)->statistics = kQRSum;
  const std::string right = TextOfReport(report);
  ASSERT_EQ(right, "Name|All|\nRio|4|\nAvila|4|\nOslo|4|\n|12|\n");
  // With one refused count left out, the total would be 8 and not 12, so a run that meets a
  // refusal has to end with an error.
  ExpectAllOrNothing(18, right, [&] { return TextOfReport(report); });
}

// The first row would take the refusal for one of its formula.
TEST_F(ReportRunTest, EndsWhereTheServerRefusesToKeepOtherRecords) {
  // Three names for the IDs 1 to 3, so the formula has an element for each firm and the errors can
  // come from refusals alone.
  Set("aNames", TextArray({"one", "two", "three"}));
  const CQR_Document report = ReportOf(kFirms, {"[Firms]Name", "aNames{[Firms]ID}"});
  const std::string right = TextOfReport(report);
  ExpectAllOrNothing(83, right, [&] {
    // Gives the run a full selection of another table to keep, whatever the round before has left
    // of it.
    SelectAllRecords(kPeople);
    return TextOfReport(report);
  });
}

std::string ChartTexts(const ChartValueList& values) {
  std::string texts;
  for (size_t i = 0; i < values.Count(); ++i) texts += ValueText(values, i, {}) + "|";
  return texts;
}

// Categories, then each series with its name.
std::string ChartOf(const CQR_Document& report) {
  CQR_ChartOutput output;
  const int16_t error = RunReport(report, output);
  // A run that succeeds but makes no chart gives "error 0", which can't be mistaken for a chart
  // without categories.
  if (error != 0 || !output.chart) return "error " + std::to_string(error);
  const ChartData& data = output.chart->Data();
  std::string text = ChartTexts(data.categories);
  for (size_t i = 0; i < data.SeriesCount(); ++i)
    text += "\n" + ValueText(data.names, i, {}) + ": " + ChartTexts(data.series[i].values);
  return text;
}

// The column of the outermost group names the categories, wherever it stands, and in the order of
// the report.
TEST_F(ReportRunTest, ChartsShowTheGroups) {
  // Since is only the second column, yet it names the categories. Avila alone is of 1999 and gives
  // 0; Rio and Oslo give 7 + 300 = 307.
  CQR_Document report = ReportOf(kFirms, {"[Firms]ID", "[Firms]Since", "[Firms]Size"}, {2});
  report.columns[2].cells[0].statistics = kQRSum;
  EXPECT_EQ(ChartOf(report), "12/31/99|02/03/01|\nSize: 0|307|");
  report.columns[1].isHidden = true;
  EXPECT_EQ(ChartOf(report), "12/31/99|02/03/01|\nSize: 0|307|");
  // The dates are now the outer of two groups, so their statistics are those of row 1, while row 0
  // belongs to the IDs.
  report.SetSortOrder({-2, 1});
  report.columns[2].cells[1].statistics = kQRSum;
  EXPECT_EQ(ChartOf(report), "02/03/01|12/31/99|\nSize: 307|0|");
  // Row 0 still asks for a sum, so 300 in place of 307 shows that the chart follows the row of the
  // outermost group.
  report.columns[2].cells[1].statistics = kQRMaximum;
  EXPECT_EQ(ChartOf(report), "02/03/01|12/31/99|\nSize: 300|0|");
  report.SetSortOrder({});
  EXPECT_TRUE(ChartOf(report).starts_with("1|2|3|")) << "the first one that shows";
}

// Charts of records have no such categories, so the report reads them.
TEST_F(ReportRunTest, ChartsNameRelatedFieldsAndCountRecords) {
  // Dan has no firm and so makes a category with an empty name, which comes first in ascending and
  // last in descending order. Ann and Bob share Rio, hence its 2.
  CQR_Document report = ReportOf(kPeople, {"[Firms]Name", "[People]Name"}, {1});
  for (QRCell& cell : report.columns[1].cells) cell.statistics = kQRCount;
  EXPECT_EQ(ChartOf(report), "|Oslo|Rio|\nName: 1|1|2|");
  report.SetSortOrder({-1});
  EXPECT_EQ(ChartOf(report), "Rio|Oslo||\nName: 2|1|1|");

  // The category is a field of the report's own table here, so the choice carries no values copied
  // from the report.
  EXPECT_FALSE(ChartOfReport(ReportOf(kFirms, {"[Firms]Name", "[Firms]Size"}, {1}))->copied);

  report = ReportOf(kFirms, {"[Firms]Active"}, {1});
  ChartRecord chart;
  // The only column names the categories and has no statistics, which leaves nothing to plot.
  EXPECT_EQ(BuildChart(*ChartOfReport(report), {0, 0, 300, 400}, chart), kTooFewSeries);
  report.columns[0].cells[0].statistics = kQRCount;
  EXPECT_EQ(ChartOf(report), "False|True|\nActive: 1|2|") << "in the group's own column";
}

// And no sums in place of what the report tells.
TEST_F(ReportRunTest, ChartsOfUnreadRecordsShowNothing) {
  CQR_Document report = ReportOf(kFirms, {"[Firms]Since", "[Firms]Size"}, {1});
  report.columns[1].cells[0].statistics = kQRAverage;
  const std::string right = ChartOf(report);
  ASSERT_EQ(right, "12/31/99|02/03/01|\nSize: 0|153.5|");
  // The average of 7 and 300 is 153.5. A chart that fell back on sums would show 307 under the
  // same name, so a refusal has to give an error.
  ExpectAllOrNothing(91, right, [&] { return ChartOf(report); });
}

TEST_F(ReportRunTest, ChartsSumFormulasAndTimes) {
  CQR_Document report =
      ReportOf(kFirms, {"[Firms]Active", "[Firms]Size*2", "?01:30:00?", "[Firms]Name"}, {1});
  report.columns[1].title = "Twice";
  report.columns[2].title = "Spent";
  // All four columns ask for a sum, but the group's own column and the names make no series. Twice
  // the sizes is 14 + 600 = 614, and one firm spends 01:30 where two spend 03:00.
  for (QRColumn& column : report.columns) column.cells[0].statistics = kQRSum;
  EXPECT_EQ(ChartOf(report), "False|True|\nTwice: 0|614|\nSpent: 01:30:00|03:00:00|");
}

// The line of the total may tell something else.
TEST_F(ReportRunTest, ChartsShowWhatTheGroupsTell) {
  CQR_Document report = ReportOf(kFirms, {"[Firms]Active", "[Firms]Size"}, {1});
  QRColumn& sizes = report.columns[1];
  // With one group, row 1 is the total. It keeps its sum while row 0 changes below, so a chart
  // that read the wrong row would show 307 each time.
  sizes.cells[1].statistics = kQRSum;
  const auto shown = [&](uint8_t statistics) {
    sizes.cells[0].statistics = statistics;
    return ChartOf(report);
  };
  EXPECT_EQ(shown(kQRSum), "False|True|\nSize: 0|307|");
  EXPECT_EQ(shown(kQRAverage), "False|True|\nSize: 0|153.5|");
  // Of two statistics in one cell the chart shows one: the minimum 7, not the maximum 300.
  EXPECT_EQ(shown(kQRMinimum | kQRMaximum), "False|True|\nSize: 0|7|");
  EXPECT_EQ(shown(kQRCount), "False|True|\nSize: 1|2|");
}

TEST_F(ReportRunTest, TheListStaysAsItWas) {
  LoadRecord(1, kFirms);
  // Typed but not saved, so it would be lost if the run loaded its records over the current one.
  SetAlpha(kFirms, 2, "typed");
  TableState& state = State(kFirms);
  state.sortCriteria.push_back({.field = 3});
  // Copied before the run, because state is a reference and shows later changes.
  const int32_t changes = state.selectionChanges, position = state.position;
  TextOfReport(ReportOf(kFirms, {"[Firms]Name", "[Firms]Size*2"}, {-1, 2}));
  EXPECT_EQ(RecordsTest::Text(kFirms, 2), "typed");
  EXPECT_EQ(state.record, 1);
  EXPECT_EQ(state.position, position);
  EXPECT_EQ(state.selectionChanges, changes);
  ASSERT_EQ(state.sortCriteria.size(), 1u);
  EXPECT_EQ(state.sortCriteria[0].field, 3);
  std::string order;
  for (int32_t i = 0; i < 3; ++i) order += std::to_string(*GetSelectedRecordNumber(i, kFirms));
  // By descending names the report went through the records as 0, 2, 1; the list has to have its
  // own order afterwards.
  EXPECT_EQ(order, "012");
}

// Ends after a few lines, as when the disk is full or the user has seen enough.
class ShortOutput final : public CQR_Output {
 public:
  bool Begin(const QRTable&) override { return true; }
  // Returns true for the first line and false for the second, after which no further line may
  // come.
  bool Write(const QRLine&) override { return ++lines < 2; }
  int16_t End(bool isComplete) override {
    wasComplete = isComplete;
    // Reports no error of its own, so kReportStopped can only come from RunReport.
    return 0;
  }
  int lines = 0;
  // Starts as true, so the test passes only if End is called, and with false.
  bool wasComplete = true;
};

TEST_F(ReportRunTest, StoppedInTheMiddle) {
  ShortOutput output;
  EXPECT_EQ(RunReport(ReportOf(kFirms, {"[Firms]Name"}, {-1}), output), kReportStopped);
  EXPECT_EQ(output.lines, 2);
  EXPECT_FALSE(output.wasComplete);
  EXPECT_EQ(GetSelectedRecordNumber(0, kFirms), 0);
}

TEST_F(ReportRunTest, TwoFieldsAgainstEachOther) {
  CQR_Document report(kFirms);
  report.SetKind(CQR_Document::kCrossTable);
  EXPECT_FALSE(report.CanRun());
  const char* sources[] = {"[Firms]Active", "[Firms]Since", "[Firms]Size"};
  // The first source goes across the top, the second down the side, and the third fills the cells.
  for (size_t i = 0; i < 3; ++i)
    report.columns[i].source = CQR_Data_Ref::FromText(kFirms, sources[i]);
  ASSERT_TRUE(report.CanRun());
  // These are the inner cells, the totals at the right and those at the bottom.
  for (const auto& [column, row] : {std::pair{1, 1}, {2, 1}, {1, 2}})
    report.CellAt(column, row)->statistics = kQRAverage;
  report.CellAt(2, 0)->text = report.CellAt(0, 2)->text = "all";
  report.columns[2].format = "##0.0";
  // A crossing without records, such as 1999 with True, stays empty. The corner is the average of
  // the records, 307 / 3 = 102.3; averaging the totals 0 and 153.5 would give about 76.8.
  EXPECT_EQ(TextOfReport(report),
            "|False|True|all|\n"
            "12/31/99|0.0||0.0|\n"
            "02/03/01||153.5|153.5|\n"
            "all|0.0|153.5|102.3|\n");
}

// Each is 0.3 but for a trace of its calculation.
TEST_F(ReportRunTest, NumbersThatLookAlikeAreOneGroup) {
  // For size 0 this is 0.30000000000000004 in doubles, and the other sizes leave other last
  // digits, so comparing them exactly would make three groups.
  const std::string rate = "0.1*([Firms]Size+3)-(0.1*[Firms]Size)";
  CQR_Document groups = ReportOf(kFirms, {rate, "[Firms]Name"}, {1, 2});
  groups.HideLine(1, true);
  groups.CellAt(1, 1)->statistics = kQRCount;
  // The names ascend through the one group, and its count is 3. Separate groups would count 1
  // each.
  EXPECT_EQ(TextOfReport(groups), rate + "|Name|\n0.3|Avila|\n0.3|Oslo|\n0.3|Rio|\n|3|\n");
  CQR_Document table(kFirms);
  table.SetKind(CQR_Document::kCrossTable);
  const std::string sources[] = {rate, "[Firms]Active", "[Firms]Size"};
  for (size_t i = 0; i < 3; ++i)
    table.columns[i].source = CQR_Data_Ref::FromText(kFirms, sources[i]);
  table.CellAt(1, 1)->statistics = kQRSum;
  EXPECT_EQ(TextOfReport(table), "|0.3|\nFalse|0|\nTrue|307|\n");
}

// Both ascend, as in the table, though the first firm has the middle size.
TEST_F(ReportRunTest, ChartsOfCrossTablesHaveBothSides) {
  CQR_Document report(kFirms);
  report.SetKind(CQR_Document::kCrossTable);
  const auto shown = [&](const std::vector<std::string>& sources, uint8_t statistic) {
    for (size_t i = 0; i < 3; ++i)
      report.columns[i].source = CQR_Data_Ref::FromText(kFirms, sources[i]);
    report.CellAt(1, 1)->statistics = statistic;
    return ChartOf(report);
  };
  // The first source gives the series and the second the categories. Crossings without records are
  // 0 here, where the text of the table leaves them empty.
  EXPECT_EQ(shown({"[Firms]Size", "[Firms]Since", "[Firms]Turnover"}, kQRSum),
            "12/31/99|02/03/01|\n0: 20|0|\n7: 0|100.5|\n300: 0|3000|");
  EXPECT_EQ(shown({"[Firms]Size*2", "[Firms]Name", "[Firms]Size"}, kQRSum),
            "Avila|Oslo|Rio|\n0: 0|0|0|\n14: 0|0|7|\n600: 0|300|0|");
}

// Equal texts are one value, and dates don't begin in 1904.
TEST_F(ReportRunTest, ValuesCountAsTheDatabaseComparesThem) {
  QRStatisticsOf days;
  // The earliest year is added second, so it can't win by being the first or the last.
  for (const int16_t year : {1899, 1850, 2001}) {
    OwnedValue date;
    date.type = kZvDate;
    date.date = {31, 12, year};
    days.Add(date);
  }
  EXPECT_EQ(days.Get(kQRMinimum).date.year, 1850);
  EXPECT_EQ(days.Get(kQRMaximum).date.year, 2001);
}

TEST_F(ReportRunTest, CodesOfEighteenDigitsAddUp) {
  QRStatisticsOf codes;
  // The first number is beyond 2 to the power of 53. Doubles of that size are 16 apart, so adding
  // 1 to one would change nothing.
  for (const int64_t number : {int64_t{123456789012345678}, int64_t{1}}) {
    OwnedValue code;
    code.type = kZvInteger64;
    code.integer64 = number;
    codes.Add(code);
  }
  codes.Add(TypedValue{.type = kZvText});  // what a column's method answers for some records
  EXPECT_EQ(ReportStatisticsText(codes, kQRSum, {}), "123456789012345679");
}

}  // namespace
}  // namespace zv
