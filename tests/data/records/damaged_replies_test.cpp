// A server whose replies are cut short and have wrong bytes, each time in another way. Whatever the
// client makes of them, it stays within its memory and comes to an end.

#include <tuple>

#include "data/records/client_sort.h"
#include "data/records/named_selections.h"
#include "data/records/named_sets.h"
#include "data/records/record_save.h"
#include "data/records/relations.h"
#include "data/records/selection_arrays.h"
#include "data/records/transaction.h"
#include "data/records/user_set.h"
#include "shell/base/locations.h"
#include "tests/data/records/sample_fixture.h"
#include "toolbox/core/dialog_host.h"

namespace zv {
namespace {

// Each case opens the database again and again and drives records, sets and arrays over the
// connection. What the calls return is mostly thrown away, since a damaged reply may make them
// fail; what matters is that they return.
class DamagedRepliesTest : public SampleTest {
 protected:
  // Errors are counted instead of shown, and notes are silenced so that a run needs nobody to
  // answer them. One lambda serves both error hooks; it needs no capture because gFailures is
  // static.
  void Open() override {
    static constexpr auto kCount = [](int16_t, int16_t, int16_t, int32_t) { ++gFailures; };
    gLanguageHost.ReportDatabaseError = gLanguageHost.ReportRecordAccessError = kCount;
    gDialogHost.Note = [](PView) {};
  }

  // Contents of the client's local folder are deleted so that an attempt can't live on what an
  // earlier one stored there. Two tables are the least the work afterwards needs: kCompanies and
  // kPeople.
  bool TryToOpen() {
    Close();
    if (const auto cache = GetSpecialLocation(kClientLocalFolder, false))
      cache->DeleteContents(true);
    return OpenDatabase({"", fServer.Address(), kZvNetTcpKind}) && CountTables() >= 2;
  }

  static void WorkWithRecords() {
    SelectAllRecords(kCompanies);
    LoadRecord(GetSelectedRecordNumber(70, kCompanies), kCompanies, {.oneToMany = true});
    LoadRecord(5, kPeople, {.manyToOne = true, .oneToMany = true});
    // Fields count from 1, up to what the client's own table definition says.
    for (const int16_t table : {kCompanies, kPeople})
      for (int16_t field = 1; field <= GetTable(table).FieldCount(); ++field) Value(table, field);
    // The steps follow each other whatever they return, so saving and validating are also tried
    // after a start that failed.
    std::ignore = StartTransaction();
    LoadRecord(kNewRecord, kPeople, {.manyToOne = true});
    std::ignore = SaveCurrentRecordAndRelated(kPeople, {}, true);
    std::ignore = ValidateTransaction();
    RefreshAllTableCounts();
  }

  static void WorkWithSets() {
    // Plain names are sets on the server, names with "$" are sets of the process. Copying "far" to
    // "$copy" therefore brings a set across the connection.
    std::ignore = CreateSetFromSelection("far", kCompanies, 0);
    std::ignore = CreateSetFromSelection("$near", kCompanies, 0);
    std::ignore = CopySet("far", "$copy");
    std::ignore = CombineSets(SetOperation::kDifference, "$near", "$copy", "$rest");
    std::ignore = AddToNamedSet("$copy", kCompanies, true);
    std::ignore = CountRecordsInSet("$copy");
    UseNamedSet("$copy");
    bool isThere = false;
    std::ignore = FindRecordInSet("far", kNoRecord, isThere);
    VUserSet& highlighted = *State(kCompanies).userSet;
    std::ignore = LoadNamedSetIntoUserSet(highlighted, "far");
    highlighted.LoadRange(3, 20);
    std::ignore = SendUserSetAsSelection(highlighted);
    UseNamedSet("far");
    std::ignore = CopyNamedSelection("kept", kCompanies);
    std::ignore = UseNamedSelection("kept");
  }

  static void WorkWithArrays() {
    ACVCritArray arrays(kCompanies);
    for (int16_t field = 1; field <= 8; ++field) arrays.AddValueEntry({}, 0, field);
    arrays.SelectionToArrays(0, 3);
    SetSelectionSize(kCompanies, 3);
    // The sort formula below is an empty handle, so these two hooks answer for it: one names the
    // fields to have at hand, the other returns a function that succeeds without touching the
    // value.
    gLanguageHost.NeedsOfFormula = [](int16_t table, Handle) {
      FormulaNeeds needs{.areAll = true};
      for (const int16_t field : {1, 2, 3, 5, 6, 8}) needs.fields.push_back({table, field});
      return needs;
    };
    gLanguageHost.PrepareFormula = [](int16_t, Handle) -> LanguageHost::RecordFormula {
      return [](int32_t, TypedValue&) { return true; };
    };
    AddSortCriterion(kCompanies, {.formula = OwnedHandle(NewHandle(0))});
    std::ignore = SortSelection(kCompanies);
    GetAllIndPseudoResources("FIZv"_4, 2);
    GetPseudoResIDByName("FOZv"_4, "List");
  }

  static inline int gFailures = 0;
};

INSTANTIATE_TEST_SUITE_P(Servers, DamagedRepliesTest, testing::Values("--damage=8", "--damage=17"));

// At most 25 times 12 rounds are run. More than three openings must succeed, or the work would
// hardly have been tried, and at least one reported error shows that damage reached the client.
TEST_P(DamagedRepliesTest, EndInErrors) {
  int opened = 0;
  for (int attempt = 0; attempt < 25; ++attempt) {
    if (!TryToOpen()) continue;
    ++opened;
    for (int round = 0; round < 12; ++round) {
      WorkWithRecords();
      WorkWithSets();
      WorkWithArrays();
    }
  }
  EXPECT_GT(opened, 3);
  EXPECT_GT(gFailures, 0);
}

}  // namespace
}  // namespace zv
