/*
 * Runs formulas as queries and as changes over a selection, through the dialog or straight from
 * tokens. A script in FakeForm::gSteps plays the user: it writes into vFormula, looks at vMessage
 * and bOK, and answers the windows that follow. The outcome is read from ProcessOK, from the
 * stored fields and from the table's userSet, which holds the records that a change has left out.
 * Progress and errors pass through global host callbacks, which tests replace to stop a run at a
 * chosen record.
 */
#include "forms/runtime/userenv/formula_editor.h"

#include "data/records/current_record.h"
#include "data/records/entered_record.h"
#include "data/records/named_selections.h"
#include "data/records/named_sets.h"
#include "data/records/record_save.h"
#include "data/records/selection_moves.h"
#include "data/records/user_set.h"
#include "forms/runtime/userenv/formula_scan.h"
#include "lang/interp/run/command_args.h"
#include "lang/tokens/token_text.h"
#include "tests/forms/runtime/userenv/editor_fixture.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

class FormulaEditorTest : public EditorTest {
 protected:
  void SetUp() override {
    EditorTest::SetUp();
    FakeForm::Install({"Calc Editor"});
    gDialogHost.UpdateProgress = [](int32_t, int32_t) { return true; };  // it shows after a second
  }

  // The lambda keeps the pointer, not the text, so the formula has to live until the step has run,
  // as literals do. The handle takes the bytes without the closing zero.
  static FakeForm::Step Write(const char* formula) {
    return {"vFormula", 20, [=](DialogContext& dialog) {
              SetDialogTextHandle(dialog, "vFormula",
                                  OwnedHandle(NewHandleOf(formula, std::strlen(formula))));
            }};
  }
  // Button and message must agree: an accepted formula has no message, a refused one has a message
  // and can't be confirmed. The look comes before the step's own event, so it sees what the last
  // Write led to.
  static FakeForm::Step Expect(const char* button, bool mayAccept) {
    return {button, 4, [=](DialogContext& dialog) {
              EXPECT_EQ(IsDialogVariableEnabled(dialog, "bOK"), mayAccept);
              EXPECT_EQ(GetDialogTextVariable(dialog, "vMessage").IsEmpty(), mayAccept);
            }};
  }
  static std::string TextOf(Handle tokens) { return TokensToText(GetTable(kFirms), tokens).text; }
};

TEST_F(FormulaEditorTest, SearchesForWhatTheUserHasWritten) {
  FakeForm::gSteps = {Write("Size>"), Write("(Size>1"), Expect("nothing", false), Write("Size>1"),
                      Expect("bOK", true)};
  EXPECT_TRUE(QueryByFormulaEditor(kFirms));
  EXPECT_EQ(Names(), "Rio Oslo ");
}

TEST_F(FormulaEditorTest, RefusesWhatASearchMustNotDo) {
  // Both would change data during a search, one by an assignment and the other by a command.
  FakeForm::gSteps = {Write("Size:=1"), Expect("nothing", false), Write("Save record([Firms])"),
                      Expect("bCancel", false)};
  EXPECT_FALSE(QueryByFormulaEditor(kFirms));
  EXPECT_EQ(Names(), "Rio Avila Oslo ");
}

TEST_F(FormulaEditorTest, RefusesSlipsThatWouldSpoilRecordsOrChangeNone) {
  FakeForm::gSteps = {Write("Sise:=Size*2"), Expect("bCancel", false)};
  EXPECT_FALSE(ApplyFormulaEditor(kFirms));
  // vSum has to exist before the dialog opens: an unknown name such as Sise is refused, while a
  // known variable may be assigned.
  OwnedValue sum;
  sum.type = kZvLongint;
  SetVariableByName(kProcessScope, "vSum", std::move(sum));
  FakeForm::gSteps = {Write("Size:=Sise*2"),    Expect("nothing", false), Write("Size=2"),
                      Expect("nothing", false), Write("[People]ID:=1"),   Expect("nothing", false),
                      Write("vSum:=vSum+Size"), Expect("nothing", true),  Write("Size:=2"),
                      Expect("bCancel", true)};
  EXPECT_FALSE(ApplyFormulaEditor(kFirms));
  // A query needs a condition: Size alone is a number and is refused, Active is taken as it
  // stands.
  FakeForm::gSteps = {Write("Size"), Expect("nothing", false), Write("Active"),
                      Expect("bCancel", true)};
  EXPECT_FALSE(QueryByFormulaEditor(kFirms));
}

TEST_F(FormulaEditorTest, TellsHowNumbersAreWrittenHere) {
  // With the separators exchanged the comma marks the decimals, so 1.5 is refused and 1,5 is read
  // as one and a half.
  std::swap(gSettings.decimalSeparator, gSettings.thousandsSeparator);
  const auto expect = [](const char* formula, const char* message) {
    return [=](DialogContext& dialog) {
      EXPECT_EQ(GetDialogTextVariable(dialog, "vFormula").View(), std::string_view(formula));
      EXPECT_EQ(GetDialogTextVariable(dialog, "vMessage").View(), std::string_view(message));
    };
  };
  FakeForm::gSteps = {
      Write("Size>1.5"),
      {"nothing", 4,
       expect("Size>1.5", "Numbers are written as 1.234,5 here, and dates as !12/31/2024!.")},
      Write("Size>1,5"),
      {"bOK", 4, expect("Size>1,5", "")}};
  EXPECT_TRUE(QueryByFormulaEditor(kFirms));
  EXPECT_EQ(Names(), "Rio Oslo ");
}

TEST_F(FormulaEditorTest, WhatIsGivenUpIsThereTheNextTime) {
  const auto expect = [](const char* formula) {
    return [=](DialogContext& dialog) {
      EXPECT_EQ(GetDialogTextVariable(dialog, "vFormula").View(), std::string_view(formula));
    };
  };
  // Size> can't be confirmed, yet the cancelled dialog keeps it as a draft. bOK in the second
  // dialog uses the draft up, so the third one starts empty.
  FakeForm::gSteps = {Write("Size>"), {"bCancel"}};
  EXPECT_FALSE(QueryByFormulaEditor(kFirms));
  FakeForm::gSteps = {{"nothing", 4, expect("Size>")}, Write("Size>1"), {"bOK"}};
  EXPECT_TRUE(QueryByFormulaEditor(kFirms));
  FakeForm::gSteps = {{"bCancel", 4, expect("")}};
  EXPECT_FALSE(QueryByFormulaEditor(kFirms)) << "it has done its work";
}

TEST_F(FormulaEditorTest, CancellingLeavesTheFormulaAsItWas) {
  const OwnedHandle tokens = NewTokenStream();
  TokenizeLine(GetTable(kFirms), tokens.get(), "Size+1");
  const std::string before = TextOf(tokens.get());
  FakeForm::gSteps = {Write("Size+2"), {"bCancel"}};
  EXPECT_FALSE(OpenFormulaEditor(GetTable(kFirms), tokens.get(), FormulaUse::kValue));
  EXPECT_EQ(TextOf(tokens.get()), before);
}

TEST_F(FormulaEditorTest, WhatIsStoppedChangesNothingMore) {
  static int32_t done;
  // The value counts from 1 and comes before its record is worked on, so false at 3 leaves out the
  // third. Rio is found, Avila doesn't match, and Oslo isn't looked at.
  gDialogHost.UpdateProgress = [](int32_t value, int32_t) { return (done = value) < 3; };
  const OwnedHandle tokens = NewTokenStream();
  TokenizeLine(GetTable(kFirms), tokens.get(), "Size>1");
  QueryByFormula(tokens.get(), kFirms);
  EXPECT_EQ(ProcessOK(), 1);
  EXPECT_EQ(Names(), "Rio ") << "what was found so far";

  SelectAllRecords(kFirms);
  TokenizeLine(GetTable(kFirms), tokens.get(), "Name:=\"x\"");
  FakeForm::Install({"goon"});
  // A stopped change asks in goon whether to go on, which the query above didn't. bCancel ends it
  // with two records saved and OK at 0.
  FakeForm::gSteps = {{"bCancel"}};
  ApplyFormulaToSelection(tokens.get(), kFirms);
  EXPECT_EQ(ProcessOK(), 0);
  EXPECT_EQ(Names(), "x x Oslo ") << "what was saved stays";
  gDialogHost = {};
}

TEST_F(FormulaEditorTest, WhoStopsChangesHearsHowFarTheyAreAndMayGoOn) {
  FakeForm::Install({"Calc Editor", "goon"});
  // False from the second record on. bOK in goon lets record 1 through, the question comes again
  // before record 2, and bCancel leaves that one, so userSet holds record 2 alone.
  gDialogHost.UpdateProgress = [](int32_t value, int32_t) { return value < 2; };
  StateOfTable(kFirms)->userSet = MakeCounted<VUserSet>(kFirms);
  FakeForm::gSteps = {Write("Name:=\"x\""), {"bOK"}, {"bOK"}, {"bCancel"}};
  EXPECT_TRUE(ApplyFormulaEditor(kFirms));
  EXPECT_EQ(Names(), "x x Oslo ");
  const VUserSet& left = *StateOfTable(kFirms)->userSet;
  EXPECT_EQ(left.Count(), 1);
  EXPECT_TRUE(left.Contains(2));
}

// Methods cut it there.
TEST_F(FormulaEditorTest, StopsAtTheFirstValueThatItsFieldCantHold) {
  StateOfTable(kFirms)->userSet = MakeCounted<VUserSet>(kFirms);
  // Each formula fails at Oslo, record 2. With a Size of 300 the first makes a name of 4 + 20 * 4
  // = 84 letters, the second divides by zero, and the third gives 60000, more than a signed 16-bit
  // integer holds.
  for (const char* formula :
       {"Name:=Name+(\"Oslo\"*(Size/15))", "Turnover:=Turnover/(Size-300)", "Size:=Size*200"}) {
    SelectAllRecords(kFirms);
    // An error left by the formula before must not carry over into this round.
    PendingRuntimeError() = 0;
    FakeForm::gSteps = {Write(formula), {"bOK"}, {"bOK"}};  // the last one is the alert's
    EXPECT_TRUE(ApplyFormulaEditor(kFirms)) << formula;
    EXPECT_EQ(ProcessOK(), 0);
    const VUserSet& left = *StateOfTable(kFirms)->userSet;
    EXPECT_EQ(left.Count(), 1) << formula;
    EXPECT_TRUE(left.Contains(2)) << formula;
    LoadRecord(2, kFirms);
    EXPECT_EQ(RecordsTest::Text(kFirms, 2), "Oslo");
  }
}

TEST_F(FormulaEditorTest, WhoGoesOnAfterAnErrorHearsThatTheRestStays) {
  // For an interactive user the error has a window of its own, hence bContinue, which the test
  // before does without. Going on doesn't store the value that failed.
  CurrentTaskUser()->isInteractive = true;
  StateOfTable(kFirms)->userSet = MakeCounted<VUserSet>(kFirms);
  FakeForm::gSteps = {
      Write("Size:=Size*200"), {"bOK"}, {"bContinue"}, {"bOK"}};  // the last one is the alert's
  EXPECT_TRUE(ApplyFormulaEditor(kFirms));
  const VUserSet& left = *StateOfTable(kFirms)->userSet;
  EXPECT_EQ(left.Count(), 1);
  EXPECT_TRUE(left.Contains(2));
}

TEST_F(FormulaEditorTest, DoesntCallItDoneWhereTheTableIsReadOnly) {
  // The first formula puts its three records into LockedSet and sets OK to 0. The second assigns a
  // variable, so it doesn't matter to it that the table is read-only.
  SetReadOnly(*StateOfTable(kFirms), true);
  const OwnedHandle tokens = NewTokenStream();
  TokenizeLine(GetTable(kFirms), tokens.get(), "Name:=\"x\"");
  ApplyFormulaToSelection(tokens.get(), kFirms);
  EXPECT_EQ(ProcessOK(), 0);
  EXPECT_EQ(CountRecordsInSet("LockedSet"), 3);
  EXPECT_EQ(Names(), "Rio Avila Oslo ");
  TokenizeLine(GetTable(kFirms), tokens.get(), "vSum:=Size");
  ApplyFormulaToSelection(tokens.get(), kFirms);
  EXPECT_EQ(ProcessOK(), 1) << "it changes none";
}

// There it changes none.
TEST_F(FormulaEditorTest, HighlightsAllRecordsWhenNoRelationLeadsWhereTheFormulaReads) {
  CurrentTaskUser()->isInteractive = true;
  StateOfTable(kFirms)->userSet = MakeCounted<VUserSet>(kFirms);
  gLanguageHost.NeedsOfFormula = [](int16_t, Handle) {
    return FormulaNeeds{.fields = {{kPeople, 3}}, .areAll = true, .assigns = true};
  };
  FakeForm::gSteps = {
      Write("Name:=[People]Name"), {"bOK"}, {"bContinue"}, {"bOK"}};  // the last one is the alert's
  EXPECT_TRUE(ApplyFormulaEditor(kFirms));
  EXPECT_EQ(StateOfTable(kFirms)->userSet->Count(), 3);
}

// Empty values would take the place of what is there.
TEST_F(FormulaEditorTest, StopsAtARecordWhoseRelatedOneIsRefused) {
  gLanguageHost.NeedsOfFormula = [](int16_t, Handle) {
    return FormulaNeeds{.fields = {{kFirms, 2}}, .areAll = true, .assigns = true};
  };
  SelectAllRecords(kPeople);
  fServer.Refuse("79 -10605 1");
  // The last two are those of the alerts.
  FakeForm::gSteps = {Write("Name:=[Firms]Name"), {"bOK"}, {"bOK"}, {"bOK"}};
  EXPECT_TRUE(ApplyFormulaEditor(kPeople));
  EXPECT_EQ(ProcessOK(), 0);
  fServer.Refuse("");
  std::string names;
  for (const int32_t record : {0, 1, 2}) {
    LoadRecord(record, kPeople);
    names += RecordsTest::Text(kPeople, 3) + " ";
  }
  // The first person got the name of a firm, the second met the refusal and kept Bob, and the
  // third wasn't reached.
  EXPECT_EQ(names, "Rio Bob Cid ");
}

// As in a query that the formula begins.
TEST_F(FormulaEditorTest, WhoStopsWithinARecordAndGoesOnHasItChanged) {
  constexpr CommandNumber kSineCommand{17};
  FakeForm::Install({"Calc Editor", "goon"});
  static int records = 0;
  // Takes the place of Sine: the result is a fixed 1000, and the second call raises the stop flag
  // in the middle of record 1. That record must still go from 2 to 1002.
  RegisterCommand(kSineCommand, [](CommandParams& params) {
    SetResultNumber(params, 1000);
    StopFlag() = ++records == 2;
  });
  FakeForm::gSteps = {Write("ID:=ID+Sine(0)"), {"bOK"}, {"bOK"}};
  EXPECT_TRUE(ApplyFormulaEditor(kFirms));
  for (const int32_t record : {0, 1, 2}) {
    LoadRecord(record, kFirms);
    EXPECT_EQ(RecordsTest::Text(kFirms, 1), std::to_string(1001 + record));
  }
}

// A formula that looks at the record alone changes many at once; one that may look at others
// changes one after the other.
class ManyChangesTest : public FormulaEditorTest, public testing::WithParamInterface<const char*> {
 protected:
  // Records 0 to 2 come from the fixture. The new ones are 3 to 62 with the IDs 100 to 159, so
  // record n has the ID n + 97, and kLocked, record 20, has 117.
  static constexpr int32_t kFirst = 100, kCount = 60, kLocked = 20, kInitial = 3;

  void SetUp() override {
    FormulaEditorTest::SetUp();
    // Told that the formula reads just a field of its own table, the run can change records
    // together. For the other parameter the callback stays as it was installed.
    if (TravelsTogether()) {
      gLanguageHost.NeedsOfFormula = [](int16_t table, Handle) {
        return FormulaNeeds{.fields = {{table, 1}}, .areAll = true, .assigns = true};
      };
    }
    gLanguageHost.ReportDatabaseError = [](int16_t message, int16_t code, int16_t, int32_t) {
      gReports.emplace_back(message, code);
    };
    for (int32_t i = 0; i < kCount; ++i) {
      LoadRecord(kNewRecord, kFirms);
      SetLongint(kFirms, 1, kFirst + i);
      SetAlpha(kFirms, 2, "new");
      ASSERT_TRUE(SaveCurrentRecord(kFirms));
    }
    SelectAllRecords(kFirms);
    StateOfTable(kFirms)->userSet = MakeCounted<VUserSet>(kFirms);
  }
  void TearDown() override {
    // The progress callbacks of some tests point to a client that is gone with the test's body.
    gDialogHost = {};
    FormulaEditorTest::TearDown();
  }
  // With a formula that needs nothing but its record.
  static bool TravelsTogether() { return std::string_view(GetParam()).empty(); }
  static void Apply(const char* formula) {
    const OwnedHandle tokens = NewTokenStream();
    // The parameter adds zero or nothing, so both formulas give the same values and differ in what
    // they read.
    ASSERT_TRUE(TokenizeLine(GetTable(kFirms), tokens.get(), std::string(formula) + GetParam()));
    ApplyFormulaToSelection(tokens.get(), kFirms);
    // Lets go of the last record, which another client would otherwise find locked when it counts.
    UnloadCurrentRecord(kFirms);
  }
  // Counts the new records whose ID has grown from three digits to four, as from 100 to 1100. The
  // changed ones must follow each other without a gap, except at kLocked: a run that ends early
  // may have changed nothing behind its end. No other client may hold one of these records
  // meanwhile.
  static int32_t CountChanged() {
    int32_t changed = 0;
    bool hasEnded = false;
    for (int32_t i = kInitial; i < kInitial + kCount; ++i) {
      LoadRecord(i, kFirms);
      EXPECT_FALSE(State(kFirms).lockedByOther);
      const bool isChanged = RecordsTest::Text(kFirms, 1).size() > 3;
      EXPECT_FALSE(isChanged && hasEnded) << "those behind " << i;
      hasEnded |= !isChanged && i != kLocked;
      changed += isChanged;
    }
    UnloadCurrentRecord(kFirms);
    return changed;
  }
};

INSTANTIATE_TEST_SUITE_P(Formulas, ManyChangesTest, testing::Values("", "+(0*[People]ID)"));

TEST_P(ManyChangesTest, LeaveOutWhatOthersHold) {
  OtherClient other;
  other.Do([] { LoadRecord(kLocked, kFirms); });
  Apply("ID:=ID+1000");
  EXPECT_EQ(ProcessOK(), 1);
  EXPECT_EQ(gReports.size(), 0u);
  other.Do([] {
    UnloadCurrentRecord(kFirms);
    EXPECT_EQ(CountChanged(), kCount - 1);
  });
}

TEST_P(ManyChangesTest, ReachARecordThatOthersHaveLeftByThen) {
  static OtherClient* other;
  OtherClient holder;
  (other = &holder)->Do([] { LoadRecord(kLocked, kFirms); });
  gDialogHost.UpdateProgress = [](int32_t value, int32_t) {
    // Record 20 is the 21st of the selection, so at value 18 its turn hasn't come yet and it is
    // changed like the rest.
    if (value == kLocked - 2) other->Do([] { UnloadCurrentRecord(kFirms); });
    return true;
  };
  Apply("ID:=ID+1000");
  holder.Do([] { EXPECT_EQ(CountChanged(), kCount); });
}

// A second try must not run what a formula does beside its record.
TEST_P(ManyChangesTest, ComeBackToWhatOthersHeldForAMoment) {
  static OtherClient* other;
  OtherClient holder;
  (other = &holder)->Do([] { LoadRecord(kLocked, kFirms); });
  gDialogHost.UpdateProgress = [](int32_t value, int32_t total) {
    // Let go at the last value, when record 20 has been passed. Changes made together try it
    // again, those made one after the other don't, hence the two counts below.
    if (value == total) other->Do([] { UnloadCurrentRecord(kFirms); });
    return true;
  };
  Apply("ID:=ID+1000");
  static int32_t changed;
  holder.Do([] { changed = CountChanged(); });
  EXPECT_EQ(changed, TravelsTogether() ? kCount : kCount - 1);
}

TEST_P(ManyChangesTest, EndAtTheRecordThatIsRefused) {
  // A method that takes the error looks at the record as it was to be stored.
  static std::string refused;
  gLanguageHost.ReportDatabaseError = [](int16_t, int16_t, int16_t, int32_t record) {
    EXPECT_EQ(State(kFirms).record, record);
    refused += RecordsTest::Text(kFirms, 1) + " ";
  };
  Apply("ID:=(ID%41)+1000");  // 124 would be 1001, which 1 is by then
  EXPECT_EQ(ProcessOK(), 0);
  EXPECT_EQ(refused, "1001 ");
  // The IDs 100 to 122 become 1018 to 1040 and 123 becomes 1000, which makes 24 before 124 is
  // refused.
  OtherClient().Do([] { EXPECT_EQ(CountChanged(), 24); });
}

TEST_P(ManyChangesTest, EndBeforeARecordThatWouldMakeRoom) {
  // These records hold the IDs 3, 158 and 159. The first changes freely; the second meets its
  // neighbour's number before that one has moved on to 160.
  ASSERT_EQ(RecordNumbersToSelectionOrSet(kFirms, {}, RecordNumberTarget::kSelection,
                                          std::vector<int32_t>{2, 61, 62}),
            0);
  Apply("ID:=ID+1");  // 158 would be the next one's 159
  EXPECT_EQ(ProcessOK(), 0);
  std::string numbers;
  for (const int32_t record : {2, 61, 62}) {
    LoadRecord(record, kFirms);
    numbers += RecordsTest::Text(kFirms, 1) + " ";
  }
  EXPECT_EQ(numbers, "4 158 159 ");
}

TEST_P(ManyChangesTest, TakeWhatAFormIsEnteringAlong) {
  LoadRecord(kLocked, kFirms);
  SetAlpha(kFirms, 2, "typed");
  State(kFirms).isModified = true;
  TableSet tables;
  tables.Add(kFirms);
  {
    // Puts the half-entered record aside while the run uses the table's current record. BringBack
    // makes record 20 current again, with the ID 117 + 1000 and the typed name.
    EnteredRecords entered(tables);
    Apply("ID:=ID+1000");
    entered.BringBack();
    EXPECT_EQ(State(kFirms).record, kLocked);
    EXPECT_FALSE(State(kFirms).withoutLock);
    EXPECT_EQ(RecordsTest::Text(kFirms, 1) + RecordsTest::Text(kFirms, 2), "1117typed");
    // Another client reads the typed name too, so it has been stored, and finds the record locked,
    // so the form still holds it.
    OtherClient().Do([] {
      LoadRecord(kLocked, kFirms);
      EXPECT_TRUE(State(kFirms).lockedByOther);
      EXPECT_EQ(RecordsTest::Text(kFirms, 1) + RecordsTest::Text(kFirms, 2), "1117typed");
      UnloadCurrentRecord(kFirms);
    });
  }
  UnloadCurrentRecord(kFirms);
  OtherClient().Do([] { EXPECT_EQ(CountChanged(), kCount); });
}

TEST_P(ManyChangesTest, EndWhereTheUserStops) {
  // Value 37 is the first to stop the run. By then 36 records are done: the three of the fixture
  // and 33 new ones.
  gDialogHost.UpdateProgress = [](int32_t value, int32_t) { return value <= kInitial + 33; };
  FakeForm::Install({"goon"});
  FakeForm::gSteps = {{"bCancel"}};
  Apply("ID:=ID+1000");
  EXPECT_EQ(ProcessOK(), 0);
  OtherClient().Do([] { EXPECT_EQ(CountChanged(), 33); });
}

TEST_F(FormulaEditorTest, TellsThatRecordsOfOthersStayAsTheyAre) {
  FakeForm::Install({"Calc Editor", "attention"});
  OtherClient other;
  LoadRecord(0, kFirms);
  FakeForm::gSteps = {Write("Name:=\"x\""), {"bOK"}, {"bOK"}};  // the last one is the alert's
  other.Do([] {
    // Called in the other client, so the change runs over that client's selection, while record 0
    // is held here and keeps its name.
    SelectAllRecords(kFirms);
    EXPECT_TRUE(ApplyFormulaEditor(kFirms));
    EXPECT_EQ(Names(), "Rio x x ");
  });
}

}  // namespace
}  // namespace zv
