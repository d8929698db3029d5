/*
 * Tests how SortSelection orders the selection of a table by fields, by formulas and by both.
 * Criteria collect in the table's state, the first being the highest level, and the result is read
 * as names or record numbers in selection order. Formulas come from gLanguageHost: PrepareFormula
 * returns a function that is called with a record and fills in its value, or returns false to
 * stop. SetUp selects the firms and resets the count of formula calls, and TearDown removes the
 * hooks so that they don't reach the next test.
 */
#include "data/records/client_sort.h"

#include "data/records/data_host.h"
#include "data/records/named_selections.h"
#include "data/records/record_save.h"
#include "platform/files/resources.h"
#include "tests/data/records/records_fixture.h"

namespace zv {
namespace {

class ClientSortTest : public RecordsTest {
 protected:
  void SetUp() override {
    ASSERT_NE(OpenProgramResources(), -1);
    RecordsTest::SetUp();
    SelectAllRecords(kFirms);
    gFormulas = 0;
  }
  void TearDown() override {
    gLanguageHost = {};
    RecordsTest::TearDown();
  }

  // Loads one record after the other in the new order, so the last of them is the current one
  // afterwards.
  static std::string Sorted() {
    EXPECT_TRUE(SortSelection(kFirms));
    std::string text;
    for (int32_t i = 0; i < State(kFirms).selectionCount; ++i) {
      LoadRecord(GetSelectedRecordNumber(i, kFirms), kFirms);
      text += Text(kFirms, 2) + " ";
    }
    return text;
  }
  static void AddField(int16_t field, bool ascending = true) {
    AddSortCriterion(kFirms, {.ascending = ascending, .field = field});
  }
  static void AddFormula(bool ascending = true) {
    // The contents of the handle don't matter: the hooks of these tests ignore it and choose the
    // value themselves.
    AddSortCriterion(kFirms, {.ascending = ascending, .formula = OwnedHandle(NewHandle(4))});
  }
  static inline int gFormulas;
};

TEST_F(ClientSortTest, ServerSortsByFields) {
  AddField(5);  // a text
  EXPECT_TRUE(State(kFirms).sortCriteria.empty());
  AddField(3);
  // Rio and Oslo have the same value in field 3, so field 2 decides between them, and descending
  // puts Rio first.
  AddField(2, false);
  EXPECT_EQ(Sorted(), "Avila Rio Oslo ");
  AddField(2);
  EXPECT_EQ(State(kFirms).sortCriteria.size(), 1u) << "a new list";
  EXPECT_EQ(Sorted(), "Avila Oslo Rio ");
}

TEST_F(ClientSortTest, FormulasAreWorkedOutOncePerRecord) {
  gLanguageHost.PrepareFormula = [](int16_t table, Handle) -> LanguageHost::RecordFormula {
    return [table](int32_t, TypedValue& result) {
      ++gFormulas;
      result.type = kZvLongint;
      result.longint = static_cast<int32_t>(Text(table, 2).size());  // 3, 5, 4
      return true;
    };
  };
  AddFormula(false);
  EXPECT_EQ(Sorted(), "Avila Oslo Rio ");
  // One call for each of the three records, however often the sort compares them.
  EXPECT_EQ(gFormulas, 3);
  AddField(3);  // the same day for two
  // Avila has a day of its own. Rio with 3 letters and Oslo with 4 share one, so the formula
  // orders just these two, and the descending one below swaps them.
  AddFormula();
  EXPECT_EQ(Sorted(), "Avila Rio Oslo ");
  AddField(3);
  AddFormula(false);
  EXPECT_EQ(Sorted(), "Avila Oslo Rio ") << "each level has its own direction";
  EXPECT_FALSE(State(kFirms).isReadOnly);
}

TEST_F(ClientSortTest, FormulasThatStayInTheirTableLoadNoRecords) {
  // Static, so that the hook can use it without capturing anything.
  static std::string seen;
  gLanguageHost.PrepareFormula = [](int16_t table, Handle) -> LanguageHost::RecordFormula {
    return [table](int32_t record, TypedValue& result) {
      TypedValue since, turnover, notes, active, size;
      int16_t field = 3;
      for (TypedValue* value : {&since, &turnover, &notes, &active, &size})
        GetRecordFieldValue(GetTable(table), State(table).buffer.get(), field++, *value);
      // Notes what the formula could read of each record, to compare both ways of getting the
      // values.
      seen += Text(table, 1) + Text(table, 2) + std::string(ValueText(notes));
      for (const double number :
           std::initializer_list<double>{1.0 * State(table).record, 1.0 * since.date.year,
                                         turnover.real, 1.0 * active.boolean, 1.0 * size.integer})
        seen += " " + std::to_string(number);
      result = Longint(record % 2);
      return true;
    };
  };
  const auto sort = [] {
    // Each record is selected twice, and the sort must keep both. The formula gives 0 for records
    // 0 and 2 and 1 for record 1; then the name puts Oslo (2) before Rio (0), hence 2, 2, 0, 0, 1,
    // 1.
    EXPECT_EQ(RecordNumbersToSelectionOrSet(kFirms, {}, RecordNumberTarget::kSelection,
                                            std::vector{1, 2, 0, 2, 1, 0}),
              0);
    seen.clear();
    AddFormula();
    AddField(2);
    const uint64_t before = gRequestStatistics.requests;
    EXPECT_TRUE(SortSelection(kFirms));
    const uint64_t requests = gRequestStatistics.requests - before;
    EXPECT_EQ(GetSelectionRecordNumbers(kFirms, {}), (std::vector{2, 2, 0, 0, 1, 1}));
    EXPECT_FALSE(State(kFirms).isLoaded);
    return requests;
  };
  const uint64_t byRecords = sort();
  const std::string ofRecords = seen;
  gLanguageHost.NeedsOfFormula = [](int16_t table, Handle) {
    // Says that the listed fields are everything the formula needs, so their values can be fetched
    // without loading records.
    FormulaNeeds needs{.areAll = true};
    for (int16_t field = 1; field <= 7; ++field) needs.fields.push_back({table, field});
    return needs;
  };
  // The six requests for the six selected entries are saved, and one for the values may be added.
  // The formula must have seen the same values as before.
  EXPECT_LE(sort(), byRecords - 6 + 1) << "the values in place of each record";
  EXPECT_EQ(seen, ofRecords);
}

TEST_F(ClientSortTest, NamesThatCountAsEqualStayTogether) {
  gLanguageHost.PrepareFormula = [](int16_t, Handle) -> LanguageHost::RecordFormula {
    return [](int32_t record, TypedValue& result) {
      result = Longint(record);
      return true;
    };
  };
  for (const int32_t record : {0, 1, 2}) {
    LoadRecord(record, kFirms);
    // The names become b, B and b. They count as equal, so the formula orders them by record
    // number; if case mattered, record 1 would not stay in the middle.
    SetAlpha(kFirms, 2, record == 1 ? "B" : "b");
    State(kFirms).isModified = true;
    EXPECT_TRUE(SaveCurrentRecord(kFirms));
  }
  SelectAllRecords(kFirms);
  AddField(2);
  AddFormula();
  EXPECT_TRUE(SortSelection(kFirms));
  EXPECT_EQ(GetSelectionRecordNumbers(kFirms, {}), (std::vector{0, 1, 2}));
}

TEST_F(ClientSortTest, EqualRecordsAndUndefinedValues) {
  gLanguageHost.PrepareFormula = [](int16_t, Handle) -> LanguageHost::RecordFormula {
    return [](int32_t record, TypedValue& result) {
      // Record 1, Avila, has no defined value and comes first. The other two tie at 2^60, and
      // record 2 comes out before record 0.
      result.type = record == 1 ? kZvUndefined : kZvInteger64;
      result.integer64 = int64_t{1} << 60;
      return true;
    };
  };
  AddFormula();
  EXPECT_EQ(Sorted(), "Avila Oslo Rio ");
}

// Reports would show two groups with the same value.
TEST_F(ClientSortTest, WhoRelatesToNoneStandsWithEmptyValues) {
  gLanguageHost.PrepareFormula = [](int16_t, Handle) -> LanguageHost::RecordFormula {
    return [](int32_t record, TypedValue& result) {
      result = Longint(record);
      return true;
    };
  };
  LoadRecord(0, kPeople);
  SetLongint(kPeople, 2, 2);
  State(kPeople).isModified = true;
  EXPECT_TRUE(SaveCurrentRecord(kPeople));
  SelectAllRecords(kPeople);
  // Field 7 belongs to the firm that a person relates to, so the sort has to follow the relation
  // for each person.
  AddSortCriterion(kPeople, {.field = 7, .fieldTable = kFirms});
  // Breaks ties by record number. The expected order therefore shows that people with the same
  // value form one group, whether it is stored in a firm or stands for a missing one.
  AddSortCriterion(kPeople, {.formula = OwnedHandle(NewHandle(4))});
  EXPECT_TRUE(SortSelection(kPeople));
  EXPECT_EQ(GetSelectionRecordNumbers(kPeople, {}), (std::vector{0, 3, 1, 2}));
}

TEST_F(ClientSortTest, StoppedSortChangesNothing) {
  gLanguageHost.PrepareFormula = [](int16_t, Handle) -> LanguageHost::RecordFormula {
    // The third call returns false, so the sort stops after two values were worked out.
    return [](int32_t, TypedValue&) { return ++gFormulas < 3; };
  };
  // An order that isn't the natural one, so that an untouched selection can be told from one that
  // was made again.
  EXPECT_EQ(RecordNumbersToSelectionOrSet(kFirms, {}, RecordNumberTarget::kSelection,
                                          std::vector{2, 0, 1}),
            0);
  AddFormula();
  EXPECT_FALSE(SortSelection(kFirms));
  EXPECT_EQ(ProcessOK(), 0);
  EXPECT_EQ(GetSelectionRecordNumbers(kFirms, {}), (std::vector{2, 0, 1}));

  // A stop while the criteria are edited ends the sort too, and the flag must be down afterwards
  // so that it doesn't stop what comes next.
  gDataHost.EditSortCriteria = [](int16_t) { StopFlag() = true; };
  EXPECT_FALSE(SortSelection(kFirms));
  EXPECT_FALSE(StopFlag());
  gDataHost = {};
}

TEST_F(ClientSortTest, AnOrderThatIsNotStoredIsAFailure) {
  static ServerProcess* server;
  server = &fServer;
  gLanguageHost.PrepareFormula = [](int16_t, Handle) -> LanguageHost::RecordFormula {
    return [](int32_t, TypedValue& result) {
      result = Longint(1);
      // The server goes away with the last value. The values are complete by then, but the new
      // order can't be stored any more, and that must not pass for success.
      if (++gFormulas == 3) server->Kill();
      return true;
    };
  };
  AddFormula();
  EXPECT_FALSE(SortSelection(kFirms));
  EXPECT_EQ(ProcessOK(), 0);
}

}  // namespace
}  // namespace zv
