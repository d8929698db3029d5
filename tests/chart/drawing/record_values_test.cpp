/*
 * Checks how fields and formulas over the selected records of a table become the categories and
 * series of a chart. A category is a record, and a series has either a field number or a formula.
 * Reading must leave the selection and the current record as they were. The last test runs a
 * method for tips, which has to be allowed for formulas first.
 */
#include "chart/drawing/data/record_values.h"

#include <fstream>

#include "chart/drawing/data/tip_method.h"
#include "chart/drawing/plot/chart_text.h"
#include "data/records/current_record.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/dispatcher.h"
#include "lang/tokens/command_enabler.h"
#include "resources/lang/text_commands.h"
#include "tests/data/records/records_fixture.h"
#include "tests/lang/interp/run/record_methods.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

class RecordValues : public WithRecordMethods<RecordsTest> {
 protected:
  void SetUp() override {
    RecordsTest::SetUp();
    StartLanguage();
    SelectAllRecords(kFirms);
  }

  static ChartSeries SeriesOf(int16_t field, std::string formula = {}) {
    ChartSeries series;
    series.field = field;
    series.formula = std::move(formula);
    return series;
  }
};

TEST_F(RecordValues, FieldsAndFormulasOfTheSelection) {
  enum Field : int16_t { kName = 2, kSince = 3, kTurnover = 4, kActive = 6 };
  // Reading goes through the whole selection, so the end of the test checks that the same record
  // is current again.
  const int32_t current = State(kFirms).record;
  ChartData data;
  ASSERT_EQ(
      ReadCategoriesAndSeries(kFirms, kName,
                              {SeriesOf(kTurnover), SeriesOf(0, "[Firms]Turnover*2+1"),
                               SeriesOf(kSince), SeriesOf(0, "[Firms]Since+1"), SeriesOf(kActive)},
                              data),
      kChartOk);
  ASSERT_EQ(data.CategoryCount(), 3u);
  ASSERT_EQ(data.SeriesCount(), 5u);
  EXPECT_EQ(data.categories.Text(1), "Avila");
  EXPECT_EQ(data.Value(0, 0), 100.5);
  // Value takes the category, then the series: the third record's turnover of 3000, doubled and
  // one more.
  EXPECT_EQ(data.Value(2, 1), 6001);
  ASSERT_TRUE(data.series[2].values.HasDates() && data.series[3].values.HasDates());
  EXPECT_EQ(data.Value(1, 3), data.Value(1, 2) + 1);
  EXPECT_EQ(data.Value(0, 4), 1);
  EXPECT_EQ(data.Value(1, 4), 0);
  EXPECT_EQ(State(kFirms).record, current);
}

// As in the list of the user, where no record is the current one.
TEST_F(RecordValues, FormulasWithoutACurrentRecord) {
  UnloadCurrentRecord(kFirms);
  ChartData data;
  ASSERT_EQ(ReadCategoriesAndSeries(kFirms, 2, {SeriesOf(0, "[Firms]Turnover*2")}, data), kChartOk);
  EXPECT_EQ(data.CategoryCount(), 3u);
  EXPECT_FALSE(State(kFirms).isLoaded);
}

// As the formula editor writes them.
TEST_F(RecordValues, TextsInFormulasHaveEscapes) {
  // Gives the real size of the argument. Each formula below has an escape of two characters that
  // must become one, so the result is 1.
  RegisterCommand(kLengthCommand, [](CommandParams& params) {
    SetResultNumber(params, static_cast<double>(ArgText(params, 1).size()));
  });
  for (const char* formula : {R"(Length("\\"))", R"(Length("\""))", R"(Length("\r"))"}) {
    ChartData data;
    ASSERT_EQ(ReadCategoriesAndSeries(kFirms, 2, {SeriesOf(0, formula)}, data), kChartOk)
        << formula;
    EXPECT_EQ(data.Value(0, 0), 1) << formula;
  }
}

TEST_F(RecordValues, FormulasThatMakeNoSenseOrAreForbidden) {
  ChartData data;
  // A text as the value, an unfinished formula, an assignment and a command that would delete. The
  // last checks show that no data were left and no record went.
  for (const char* formula : {"[Firms]Name", "[Firms]Turnover*", "t:=1", "Delete record([Firms])"})
    EXPECT_EQ(ReadCategoriesAndSeries(kFirms, 2, {SeriesOf(0, formula)}, data), kWrongValueForChart)
        << formula;
  EXPECT_EQ(data.CategoryCount(), 0u);
  EXPECT_EQ(State(kFirms).selectionCount, 3);
}

class CallsInCharts : public RecordsTest {
 protected:
  CallsInCharts() : RecordsTest(WithCalls()) {}

 private:
  static const char* WithCalls() {
    // This runs while the argument for the base class is worked out, so the file is there before
    // RecordsTest gets the description that names it.
    std::ofstream(TestHomeFolder() + "/calls.csv")
        << "At,Code\n01:02:03,900000000000000001\n01:02:04,900000000000000002\n";
    return "database \"Calls\"\ntable 1 \"Calls\"\n  field 1 \"At\" time\n"
           "  field 2 \"Code\" int64\n"
           "user 1 \"Designer\"\nuser 2 \"Administrator\"\ndata 1 from calls.csv\n";
  }
};

TEST_F(CallsInCharts, AreNamedByTheirTimesAndWholeCodes) {
  SelectAllRecords(1);
  std::vector<ChartValueList> values;
  ASSERT_EQ(ReadFieldValues(1, {1, 2, 2}, 2, values), kChartOk);
  EXPECT_EQ(ValueText(values[0], 0, {}), "01:02:03");
  EXPECT_EQ(ValueText(values[1], 0, {}), "900000000000000001");
  EXPECT_EQ(ValueText(values[1], 1, {}), "900000000000000002");
  // The same field as a number. Doubles near 9e17 lie 128 apart, so the last digit is lost, which
  // is why names need the whole codes.
  EXPECT_EQ(values[2].Number(1), 9e17);
}

class TipMethod : public MethodsTest {};

TEST_F(TipMethod, RunsWhereFormulasMayCallIt) {
  AddMethod("Tell", "told:=($1*1000)+($2*100)+($3*10)+$4");
  DataTips tips;
  tips.method = "Tell";
  Run("told:=0");
  // Tell isn't in the table of allowed methods yet, so it doesn't run and told stays 0.
  CallTipMethod(tips, 7, 8, {.category = 2, .series = 3});
  EXPECT_EQ(Number("told"), 0);
  GetFormulaCommandEnabler().SetTable({{"Tell"}});
  CallTipMethod(tips, 7, 8, {.category = 2, .series = 3});
  // 7, 8, category 2 and series 3 arrive as $1 to $4: 7000 + 800 + 20 + 3.
  EXPECT_EQ(Number("told"), 7823);
}

}  // namespace
}  // namespace zv
