#include "forms/runtime/userenv/formula_editor.h"

#include "data/records/current_record.h"
#include "data/records/user_set.h"
#include "forms/runtime/userenv/formula_scan.h"
#include "lang/tokens/token_text.h"
#include "tests/forms/runtime/userenv/editor_fixture.h"
#include "toolbox/core/dialog_host.h"

namespace zv {
namespace {

class FormulaEditorTest : public EditorTest {
 protected:
  void SetUp() override {
    EditorTest::SetUp();
    FakeForm::Install({"Calc Editor"});
  }

  static FakeForm::Step Write(const char* formula) {
    return {"vFormula", 20, [=](DialogContext& dialog) {
              SetDialogTextHandle(dialog, "vFormula",
                                  OwnedHandle(NewHandleOf(formula, std::strlen(formula))));
            }};
  }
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
  FakeForm::gSteps = {Write("Size:=1"), Expect("nothing", false), Write("Save record([Firms])"),
                      Expect("bCancel", false)};
  EXPECT_FALSE(QueryByFormulaEditor(kFirms));
  EXPECT_EQ(Names(), "Rio Avila Oslo ");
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
  gDialogHost.UpdateProgress = [](int32_t value, int32_t) { return (done = value) < 3; };
  const OwnedHandle tokens = NewTokenStream();
  TokenizeLine(GetTable(kFirms), tokens.get(), "Size>1");
  QueryByFormula(tokens.get(), kFirms);
  EXPECT_EQ(ProcessOK(), 1);
  EXPECT_EQ(Names(), "Rio ") << "what was found so far";

  SelectAllRecords(kFirms);
  TokenizeLine(GetTable(kFirms), tokens.get(), "Name:=\"x\"");
  ApplyFormulaToSelection(tokens.get(), kFirms);
  EXPECT_EQ(ProcessOK(), 0);
  EXPECT_EQ(Names(), "x x Oslo ") << "what was saved stays";
  gDialogHost = {};
}

TEST_F(FormulaEditorTest, WhoStopsChangesHearsHowFarTheyAreAndMayGoOn) {
  FakeForm::Install({"Calc Editor", "daccord"});
  gDialogHost.UpdateProgress = [](int32_t value, int32_t) { return value < 2; };
  StateOfTable(kFirms)->userSet = MakeCounted<VUserSet>(kFirms);
  FakeForm::gSteps = {Write("Name:=\"x\""), {"bOK"}, {"bCancel"}, {"bOK"}};
  EXPECT_TRUE(ApplyFormulaEditor(kFirms));
  EXPECT_EQ(Names(), "x x Oslo ");
  const VUserSet& left = *StateOfTable(kFirms)->userSet;
  EXPECT_EQ(left.Count(), 1);
  EXPECT_TRUE(left.Contains(2));
}

TEST_F(FormulaEditorTest, TellsThatRecordsOfOthersStayAsTheyAre) {
  FakeForm::Install({"Calc Editor", "attention"});
  OtherClient other;
  LoadRecord(0, kFirms);
  FakeForm::gSteps = {Write("Name:=\"x\""), {"bOK"}, {"bOK"}};  // the last one is the alert's
  other.Do([] {
    SelectAllRecords(kFirms);
    EXPECT_TRUE(ApplyFormulaEditor(kFirms));
    EXPECT_EQ(Names(), "Rio x x ");
  });
}

}  // namespace
}  // namespace zv
