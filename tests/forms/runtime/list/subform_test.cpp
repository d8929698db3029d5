#include "data/structure/structure_prefs.h"
#include "platform/draw_test.h"
#include "tests/forms/runtime/list/list_fixture.h"

namespace zv {
namespace {

// In the form of the first firm.
class SubformTest : public ListWindowTest {
 protected:
  // `change`: of each stored object, when its form is read.
  void OpenFirm(void (*change)(FormObjectRecord&) = [](FormObjectRecord&) {}) {
    static const FormReaderHook read = gFormReader;
    static void (*changeObject)(FormObjectRecord&);
    changeObject = change;
    gFormReader = [](Handle data, bool isProgramForm) {
      std::unique_ptr<FormPageTable> form = read(data, isProgramForm);
      for (const FormPart& part : form->parts)
        for (const auto& record : part) changeObject(*record);
      return form;
    };
    ASSERT_TRUE(list->OpenRecord(0, true, 1));
    firm = list->childEntry.get();
    Draw();
  }
  VFormObject& Subform() { return *ObjectOf(FormFindObjectByName(*firm->GetForm(), "People")); }
  VFormListContext& Rows() { return *ListOfSubform(&Subform()); }
  bool RowShowsText(int32_t row) {
    return DrawTestText(GetWindowPort(window), Rows().GetRowBounds(row)).find('#') !=
           std::string::npos;
  }

  saisierec* firm = nullptr;
};

TEST_F(SubformTest, ShowsThePeopleOfEachFirm) {
  OpenFirm();
  Shot("subform.png");
  EXPECT_TRUE(RowShowsText(0) && RowShowsText(1));
  EXPECT_FALSE(RowShowsText(2));
  EXPECT_EQ(FieldText(kFirms, kName), "Rio");
  EXPECT_TRUE(IsLocked(kFirms, 0)) << "the relation of the rows leaves the firm alone";

  ClickRow(Rows(), 1);
  Shot("subform_highlighted.png");
  EXPECT_EQ(Focus(), "People");
  EXPECT_TRUE(Rows().IsRowHighlighted(1));
  ClickOn("bNext");
  EXPECT_FALSE(RowShowsText(0));
  ClickOn("bNext");
  EXPECT_TRUE(RowShowsText(0));
  EXPECT_TRUE(Rows().IsHighlightEmpty());
}

TEST_F(SubformTest, StaysEmptyWithoutASource) {
  OpenFirm([](FormObjectRecord& record) {
    if (SubformRecord* subform = AsSubformRecord(&record)) subform->source = 0;
  });
  EXPECT_EQ(ListOfSubform(&Subform()), nullptr);
  EXPECT_FALSE(Subform().HitTest({60, 100}));
  EXPECT_TRUE(Subform().LeaveFocus(true, false));
  EXPECT_FALSE(Subform().GetEditStatus().selectAll);
}

TEST_F(SubformTest, TabEntersOneRowAfterTheOther) {
  OpenFirm();
  Enter("ID", "1");
  UiKey("tab");
  Play();
  ASSERT_EQ(Rows().GetEnteredRow(), 0);
  UiType("Amy");
  UiKey("tab");
  UiType("Ben");
  Play();
  Shot("subform_entered.png");
  EXPECT_EQ(Rows().GetEnteredRow(), 1);
  EXPECT_FALSE(IsLocked(kPeople, 0));
  ClickOn("Name");
  EXPECT_EQ(Rows().GetEnteredRow(), kNoRow);
  EXPECT_EQ(Names(kPeople), "Amy Ben");
}

TEST_F(SubformTest, OpensAddsAndDeletesPeople) {
  OpenFirm();
  Enter("Name", "Lima");
  ClickRow(Rows(), 1, 2);
  ASSERT_TRUE(firm->childEntry);
  Enter("Name", "Ben");
  ClickOn("bOK");
  ASSERT_EQ(&Shown(), firm);
  EXPECT_EQ(FieldText(kFirms, kName), "Lima") << "the firm is still being entered";

  ASSERT_TRUE(Rows().OpenNewRecord(1));
  EXPECT_EQ(FieldText(kPeople, 3), "1") << "of this firm";
  Enter("Name", "Carl");
  ClickOn("bOK");
  ClickOn("bCancel");
  EXPECT_EQ(Names(kPeople), "Ann Ben Carl");
  EXPECT_TRUE(RowShowsText(2));

  ClickRow(Rows(), 0);
  EXPECT_TRUE(Subform().GetEditStatus().clear);
  UiKey("del");
  Play();
  EXPECT_EQ(Names(kPeople), "Ben Carl");
  EXPECT_FALSE(RowShowsText(2));
}

TEST_F(SubformTest, AutomaticTransactionsEndWithTheFirm) {
  HPtr<StructurePrefs>(GetPseudoResource("PRZv"_4, 0))->options[1] |= 0x80;
  for (const auto& [button, names] : {std::pair{"bCancel", "Ann Bob"}, {"bOK", "Ann Ben"}}) {
    OpenFirm();
    ASSERT_TRUE(Rows().OpenRecord(1, true, 1));
    Enter("Name", "Ben");
    ClickOn("bOK");
    EXPECT_TRUE(gRecordHost.Current().inTransaction);
    ClickOn(button);
    EXPECT_FALSE(gRecordHost.Current().inTransaction);
    EXPECT_EQ(Names(kPeople), names);
  }
}

TEST_F(SubformTest, MakesScrollBarsOnlyWhenOthersAreAskedFor) {
  OpenFirm();
  const Counted<VFormScroller> before = Rows().GetScroller();
  Subform().SetScrollBars(true, true);
  EXPECT_EQ(Rows().GetScroller().get(), before.get());
  Subform().SetScrollBars(false, true);
  EXPECT_FALSE(Rows().GetScroller()->HasHorizontalBar());
}

// The branches of the firm, in the forms of the people.
class SubrecordsTest : public SubformTest {
 protected:
  void SetUp() override {
    SubformTest::SetUp();
    Branches()->forms = GetTable(kPeople)->forms;
    OpenFirm([](FormObjectRecord& record) {
      if (SubformRecord* subform = AsSubformRecord(&record)) subform->source = kBranches;
      if (FieldObjectRecord* field = AsFieldRecord(&record)) field->table = 0;
    });
  }
  static TableDefinition Branches() { return GetTable(kFirms).Subtable(kBranches); }
  static std::string BranchesIn(RecordBuffer* record) {
    std::string names;
    for (RecordBuffer* branch : GetSubrecordOfField(GetTable(kFirms), record, kBranches)->selection)
      names += NameIn(Branches(), branch) + ";";
    return names;
  }
};

TEST_F(SubrecordsTest, CancellingTakesChangesBack) {
  ASSERT_TRUE(Rows().OpenNewRecord(1));
  for (const char* name : {"North", "South"}) {
    Enter("Name", name);
    ClickOn("bOK");
  }
  ClickOn("bCancel");  // the third one
  EXPECT_EQ(BranchesIn(State(kFirms).buffer.get()), "North;South;");
  EXPECT_TRUE(RowShowsText(1));

  for (const auto& [row, button] : {std::pair{0, "bCancel"}, {1, "bOK"}}) {
    ClickRow(Rows(), row, 2);
    Enter("Name", "West");
    ASSERT_TRUE(RecordEntryCanLeaveFocus(Shown()));
    ClickOn(button);
  }
  EXPECT_EQ(BranchesIn(State(kFirms).buffer.get()), "North;West;");
  ClickOn("bOK");
  EXPECT_EQ(BranchesIn(LoadRecordCopy(0, kFirms).get()), "North;West;");
}

}  // namespace
}  // namespace zv
