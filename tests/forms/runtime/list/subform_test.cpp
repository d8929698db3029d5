/*
 * Drives a list of people inside the form of a firm as a user would, with clicks, keys and typed
 * text, and checks what is shown, entered, locked and stored. A test usually opens a firm from the
 * list window, works in the rows and leaves by a button; the names in the current selection then
 * tell what has been kept. Later fixtures start from a new firm, from a user with fewer rights, or
 * from rows that are subrecords of the firm itself.
 */
#include "data/records/current_record.h"
#include "data/records/record_save.h"
#include "data/records/selection_moves.h"
#include "data/structure/structure_prefs.h"
#include "forms/runtime/entry/standard_actions.h"
#include "platform/draw/draw_geometry.h"
#include "platform/draw/draw_test.h"
#include "shell/app_window.h"
#include "tests/forms/runtime/list/list_fixture.h"

namespace zv {
namespace {

// In the form of the first firm.
class SubformTest : public ListWindowTest {
 protected:
  // `change`: of each stored object, when its form is read.
  void OpenFirm(void (*change)(FormObjectRecord&) = [](FormObjectRecord&) {}) {
    // Set on the first call only. A later call could otherwise find the hook below in gFormReader
    // and make it call itself without end. Both variables are static because a lambda that serves
    // as a plain hook can't capture.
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
    firm = list->child.Get();
    Draw();
  }
  VFormObject& Subform() { return *ObjectOf(FormFindObjectByName(*firm->GetForm(), "People")); }
  // Needs a subform that has a list, as ListOfSubform answers null for the others; tests of those
  // ask that function instead.
  VFormListContext& Rows() { return static_cast<VFormListContext&>(*ListOfSubform(&Subform())); }
  // Black, but white in a highlighted row while the keys belong to the subform.
  bool RowShowsText(int32_t row) {
    const char ink = Focus() == "People" && Rows().IsRowHighlighted(row) ? '.' : '#';
    return DrawTestText(GetWindowPort(window), Rows().GetRowBounds(row)).find(ink) !=
           std::string::npos;
  }

  // Borrowed from the list, and valid while that form is open. After it has closed only the
  // address may be compared, as with Shown().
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
  // The firm after Rio has no people, so the first row is blank. The one after that has Cid, and
  // the highlight from the rows of Rio mustn't be carried over.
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

TEST_F(SubformTest, SaysThatItsFormCantBeRead) {
  static const FormReaderHook read = gFormReader;
  static bool isRefused = true;
  gFormReader = [](Handle data, bool isProgramForm) {
    std::unique_ptr<FormPageTable> form = read(data, isProgramForm);
    // Only the form of the rows lacks the button bOK, so the form of the firm is still read and
    // opens around the empty subform.
    const bool listsRows = FormFindObjectByName(*form, "bOK") == nullptr;
    return listsRows && isRefused ? nullptr : std::move(form);
  };
  // The refusal comes first: the second pass shows that a failed reading isn't remembered.
  for (const bool refuses : {true, false}) {
    isRefused = refuses;
    gAlerts.clear();
    ASSERT_TRUE(list->OpenRecord(0, true, 1));
    firm = list->child.Get();
    EXPECT_EQ(gAlerts, std::vector<std::string>(refuses ? 1 : 0, "The form can't be loaded."));
    EXPECT_EQ(ListOfSubform(&Subform()) == nullptr, refuses);
    ClickOn("bCancel");
  }
}

TEST_F(SubformTest, TabEntersOneRowAfterTheOther) {
  OpenFirm();
  Enter("ID", "1");
  // Tab goes from the number of the firm into the first row, and from there to the second, which
  // stores Amy and gives up her lock. The click into the name of the firm stores Ben.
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

// What it showed is forgotten, and the server refuses its record.
TEST_F(SubformTest, ARowStaysEnteredWhileAMessageTellsThatAnotherCannotBeRead) {
  OpenFirm();
  Enter("ID", "1");
  UiKey("tab");
  UiType("Amy");
  Play();
  ASSERT_EQ(Rows().GetEnteredRow(), 0);
  // With the cached values gone, drawing has to ask the server, whose refusal then brings the
  // message while the first row is still entered.
  Rows().ForEachObject([](VFormObject& object) {
    const_cast<VCVCache&>(object.GetValueCache()).Forget(1);
    return false;
  });
  server->Refuse("2 -10605");
  gAlerts.clear();
  // The window is activated in the middle of drawing, while the message is up. That mustn't end
  // the entry of the row.
  gWhileAlertShows = [this] {
    firm->window.DoActivate(
        {.what = kActivateEvent, .message = reinterpret_cast<intptr_t>(window)});
  };
  InvalWindowBounds(window);
  Draw();
  gWhileAlertShows = nullptr;
  EXPECT_FALSE(gAlerts.empty());
  EXPECT_EQ(Rows().GetEnteredRow(), 0);
  server->Refuse("");
  ClickOn("Name");
  EXPECT_EQ(Names(kPeople), "Amy Bob");
}

TEST_F(SubformTest, ARowKeepsItsMandatoryFields) {
  GetTable(kPeople).Field(kName).attributes |= kFieldMandatory;
  OpenFirm();
  ASSERT_TRUE(Rows().EnterRowWithFocus(0));
  UiKey("cmd+a");
  UiKey("del");
  Play();
  gAlerts.clear();
  // A mandatory field may be empty while the row is entered: leaving the field or committing an
  // object says nothing. The check comes when the row itself is to be left, by bOK or by a click
  // on another row.
  ASSERT_TRUE(firm->focus.CanLeaveFocus());
  firm->CommitObject(*firm->GetCurrentObject(), kEventClick);  // as a check box of the row does
  EXPECT_TRUE(gAlerts.empty());
  // Activation during the message mustn't check the row once more; the count of alerts stays at 1.
  gWhileAlertShows = [this] {
    const auto front = reinterpret_cast<intptr_t>(window);
    RecordEntryHandleEvent(*firm, {.what = kActivateEvent, .message = front});
  };
  ClickOn("bOK");
  gWhileAlertShows = nullptr;
  ASSERT_EQ(&Shown(), firm);
  EXPECT_EQ(gAlerts.size(), 1u);
  ClickRow(Rows(), 1);
  EXPECT_EQ(gAlerts.size(), 2u);
  EXPECT_EQ(Rows().GetEnteredRow(), 0);
  EXPECT_EQ(Focus(), "Name");
  ClickOn("bCancel");
  EXPECT_EQ(gAlerts.size(), 2u);
  EXPECT_EQ(Names(kPeople), "Ann Bob");
}

// Another one may end the entry, and its methods ask which one it was.
TEST_F(SubformTest, ButtonsThatWerePressedInVainAreOff) {
  GetTable(kFirms).Field(kName).attributes |= kFieldMandatory;
  OpenFirm();
  const auto pressInVain = [&](PView button) {
    gAlerts.clear();
    ClickOn(button);
    ASSERT_EQ(&Shown(), firm);
    EXPECT_EQ(gAlerts.size(), 1u);
    EXPECT_EQ(Object(button).GetLongValue(), 0) << button;
  };
  Enter("Name", " ");
  UiKey("backspace");
  Play();
  pressInVain("bOK");
  Enter("Name", "Rio");
  Enter("ID", "2");
  pressInVain("bOK");  // another firm has that
  pressInVain("bNext");
}

TEST_F(SubformTest, NoRowIsAddedToARecordThatIsOver) {
  OpenFirm();
  firm->EndEntryBy(kAcceptAction);  // as the method of a field does it
  EXPECT_FALSE(Rows().AddRowInPlace());
  EXPECT_EQ(Names(kPeople), "Ann Bob");
}

TEST_F(SubformTest, OKKeepsTheFormWhileARowIsRefused) {
  OpenFirm();
  ASSERT_TRUE(Rows().EnterRowWithFocus(0));
  // The number 2 is taken, so saving the row fails and bOK with it. With 7, which is free, the
  // same button closes the form.
  SetRecordFieldValue(GetTable(kPeople), *State(kPeople).buffer, kID, LongValue(2));  // Bob's
  ClickOn("bOK");
  ASSERT_EQ(&Shown(), firm);
  EXPECT_EQ(Rows().GetEnteredRow(), 0);
  SetRecordFieldValue(GetTable(kPeople), *State(kPeople).buffer, kID, LongValue(7));
  ClickOn("bOK");
  EXPECT_NE(&Shown(), firm);
}

// Also when no transaction does it: a designer may have switched them off since the form has
// opened.
TEST_F(SubformTest, CancellingTakesAnAddedRowBack) {
  for (const bool hadTransactions : {false, true}) {
    OpenFirm();
    Rows().ownTransaction = hadTransactions;
    ASSERT_TRUE(Rows().AddRowInPlace());
    ASSERT_EQ(State(kPeople).selectionCount, 3);
    ClickOn("bCancel");
    // Selecting all people finds a leftover row whichever firm it belongs to.
    SelectAllRecords(kPeople);
    EXPECT_EQ(Names(kPeople), "Ann Bob Cid");
  }
}

TEST_F(SubformTest, AddedRowsGetTheirDefaultValues) {
  LoadRecord(kNewRecord, kPeople);
  ASSERT_TRUE(SaveCurrentRecord(kPeople)) << "with the number 0, which no other may have";
  UnloadCurrentRecord(kPeople);
  OpenFirm();
  // Adding the second row leaves the first. A number left at 0 would clash with the stored one, so
  // both rows must get their own, 5 and 6.
  for (const char* number : {"5", "6"}) {
    ASSERT_TRUE(Rows().AddRowInPlace());
    EXPECT_EQ(FieldText(kPeople, kID), number);
  }
}

TEST_F(SubformTest, AnAddedRowCanBeDeletedBeforeItIsComplete) {
  GetTable(kPeople).Field(kName).attributes |= kFieldMandatory;
  OpenFirm();
  ASSERT_TRUE(Rows().AddRowInPlace());
  gAlerts.clear();
  EXPECT_TRUE(Rows().DeleteHighlighted(true));
  // Exactly one message: the empty mandatory name mustn't add a complaint of its own.
  EXPECT_EQ(gAlerts.size(), 1u);
  EXPECT_EQ(Rows().GetEnteredRow(), kNoRow);
  EXPECT_EQ(Names(kPeople), "Ann Bob");
}

// As when it adds up all of them.
TEST_F(SubformTest, DeletesTheRowThatIsTypedInWhateverItsMethodLoads) {
  OpenFirm([](FormObjectRecord& record) {
    if (SubformRecord* subform = AsSubformRecord(&record))
      subform->selection = SubformSettings::kOneRow;
  });
  ASSERT_TRUE(Rows().EnterRowWithFocus(1));
  // The row of Bob is entered, and then the current record is moved to Ann. Deletion must go by
  // the entered row and not by the current record, so Ann remains.
  BeginRecordChange(State(kPeople));
  firm->record.KeepDuring([] { MoveToPosition(State(kPeople), 0); });
  EXPECT_TRUE(Rows().DeleteHighlighted(true));
  EXPECT_EQ(Names(kPeople), "Ann");
}

TEST_F(SubformTest, OpensAddsAndDeletesPeople) {
  OpenFirm();
  Enter("Name", "Lima");
  ClickRow(Rows(), 1, 2);
  ASSERT_TRUE(firm->child);
  Enter("Name", "Ben");
  ClickOn("bOK");
  ASSERT_EQ(&Shown(), firm);
  EXPECT_EQ(FieldText(kFirms, kName), "Lima") << "the firm is still being entered";

  ASSERT_TRUE(Rows().OpenNewRecord(1));
  EXPECT_EQ(FieldText(kPeople, 3), "1") << "of this firm";
  Enter("Name", "Carl");
  // After storing a new record the form goes on to another empty one, which the first bCancel
  // closes.
  ClickOn("bOK");
  ClickOn("bCancel");
  EXPECT_EQ(Names(kPeople), "Ann Ben Carl");
  EXPECT_EQ(Focus(), "People");
  EXPECT_TRUE(Rows().IsRowHighlighted(2)) << "the one that was added last";
  EXPECT_TRUE(RowShowsText(2));

  ClickRow(Rows(), 0);
  EXPECT_TRUE(Subform().GetEditStatus().clear);
  UiKey("del");
  Play();
  EXPECT_EQ(Names(kPeople), "Ben Carl");
  EXPECT_FALSE(RowShowsText(2));
}

TEST_F(SubformTest, NewAddsToTheOnlyListWithoutAClickIntoIt) {
  OpenFirm();
  Enter("Name", "Lima");
  ASSERT_EQ(Focus(), "Name");
  RecordEntryPerformStandardAction(*firm, kOpenNewRecordAction2);
  ASSERT_TRUE(firm->child);
  Enter("Name", "Carl");
  ClickOn("bOK");
  ClickOn("bCancel");
  EXPECT_EQ(Names(kPeople), "Ann Bob Carl");
}

TEST_F(SubformTest, WhoMovesToAnotherFirmLeavesTheRows) {
  const auto moveTo = [](int32_t firm) {
    TypedValue value{};
    value.type = kZvLongint;
    value.longint = firm;
    SetRecordFieldValue(GetTable(kPeople), *State(kPeople).buffer, 3, value);
  };
  OpenFirm();
  ASSERT_TRUE(Rows().OpenRecord(0, true, 1));
  moveTo(3);
  // Ann goes to firm 3, and the selection shrinks to Bob, who moves up to row 0. When he goes to
  // firm 2 from within the list, no row is left.
  ClickOn("bOK");
  EXPECT_EQ(Names(kPeople), "Bob");
  EXPECT_TRUE(RowShowsText(0));
  EXPECT_FALSE(RowShowsText(1));
  ASSERT_TRUE(Rows().EnterRowWithFocus(0));
  moveTo(2);
  ClickOn("Name");
  EXPECT_EQ(Names(kPeople), "");
  EXPECT_EQ(FieldText(kFirms, kName), "Rio") << "the firm is still being entered";
}

TEST_F(SubformTest, AutomaticTransactionsEndWithTheFirm) {
  HPtr<StructurePrefs>(GetPseudoResource("PRZv"_4, 0))->options[1] |= 0x80;
  // Cancelling comes first and must undo Ben, so the second pass starts from the same two people.
  for (const auto& [button, names] : {std::pair{"bCancel", "Ann Bob"}, {"bOK", "Ann Ben"}}) {
    OpenFirm();
    ASSERT_TRUE(Rows().OpenRecord(1, true, 1));
    Enter("Name", "Ben");
    ClickOn("bOK");
    // Storing the person keeps the transaction open; the button of the firm is what ends it.
    EXPECT_TRUE(gRecordHost.Current().inTransaction);
    ClickOn(button);
    EXPECT_FALSE(gRecordHost.Current().inTransaction);
    EXPECT_EQ(Names(kPeople), names);
  }
}

// Escape would drop them without a question.
TEST_F(SubformTest, PeopleAddedInTheTransactionOfAFirmCountAsItsChanges) {
  HPtr<StructurePrefs>(GetPseudoResource("PRZv"_4, 0))->options[1] |= 0x80;
  OpenFirm();
  ASSERT_TRUE(Rows().EnterRowWithFocus(0));
  ASSERT_TRUE(Rows().EndRowEntry(true));
  EXPECT_FALSE(firm->record.HasUserChanged()) << "a row was only looked at";
  // Nothing is typed into the firm itself in this test; the added person alone makes it changed.
  ASSERT_TRUE(Rows().OpenNewRecord(1));
  Enter("Name", "Ben");
  ClickOn("bOK");
  ClickOn("bCancel");  // the next one
  ASSERT_EQ(&Shown(), firm);
  EXPECT_TRUE(firm->record.HasUserChanged());
  ClickOn("bCancel");
}

// A new firm is being entered, with the number 9. One of its people was entered in a form, the
// other in the list.
class NewFirmTest : public SubformTest {
 protected:
  void SetUp() override {
    SubformTest::SetUp();
    ASSERT_TRUE(list->OpenNewRecord(1));
    firm = list->child.Get();
    Enter("ID", "9");
    ASSERT_TRUE(Rows().OpenNewRecord(1));
    Enter("Name", "Dora");
    ClickOn("bOK");
    ClickOn("bCancel");  // the next one
    ASSERT_TRUE(Rows().AddRowInPlace());
    UiType("Emil");
    Play();
    // Leaving the row is what stores Emil. Both people now belong to a firm that isn't stored
    // itself.
    ClickOn("Name");
    ASSERT_EQ(Names(kPeople), "Dora Emil");
  }
  // Replaces the selection that the rows of the open firm show, so it belongs at the end of a
  // test.
  static std::string AllPeople() {
    SelectAllRecords(kPeople);
    return Names(kPeople);
  }
};

TEST_F(NewFirmTest, ItsPeopleGoWhenItIsGivenUp) {
  EXPECT_TRUE(firm->record.HasUserChanged()) << "Escape would drop them without a question";
  ClickOn("bCancel");
  EXPECT_EQ(AllPeople(), "Ann Bob Cid");
}

TEST_F(NewFirmTest, ItsPeopleStayWhenItIsStored) {
  ClickOn("bOK");
  ClickOn("bCancel");  // the next firm
  EXPECT_EQ(AllPeople(), "Ann Bob Cid Dora Emil");
}

TEST_F(NewFirmTest, ItsPeopleStayWhenTheFormHasNotHeardThatItIsStored) {
  // Stored without telling the form, so DeleteAdded has to find out itself that the firm exists
  // before it deletes any people.
  ASSERT_TRUE(SaveCurrentRecord(kFirms));
  firm->record.DeleteAdded();
  EXPECT_EQ(AllPeople(), "Ann Bob Cid Dora Emil");
}

TEST_F(NewFirmTest, ItsPeopleStayWhenNoIndexTellsThatItIsStored) {
  // Clearing the attributes takes the uniqueness from the number of the firm, so the stored firm
  // must be recognised in some other way.
  GetTable(kFirms).Field(kID).attributes = 0;
  ASSERT_TRUE(SaveCurrentRecord(kFirms));
  firm->record.DeleteAdded();
  EXPECT_EQ(AllPeople(), "Ann Bob Cid Dora Emil");
}

TEST_F(NewFirmTest, IsUntouchedWhenItsPeopleWereDeletedAgain) {
  // After this the typed number 9 no longer counts as a change. Only the two added people do, and
  // once both are deleted nothing is left to lose.
  firm->record.NoteChanges();
  ASSERT_TRUE(firm->record.HasUserChanged());
  for (int row = 0; row < 2; ++row)
    ASSERT_TRUE(Rows().DeleteRecord(Rows().GetTableContext()->IdentityAt(0)));
  EXPECT_FALSE(firm->record.HasUserChanged());
}

TEST_F(NewFirmTest, WhoHasLeftItStays) {
  // Dora goes to firm 3 and Emil to 0. Neither belongs to firm 9 any more, so giving that one up
  // mustn't delete them.
  for (const int other : {3, 0}) {  // the next one stands in the first row then
    ASSERT_TRUE(Rows().OpenRecord(0, true, 1));
    SetRecordFieldValue(GetTable(kPeople), *State(kPeople).buffer, 3, LongValue(other));
    ClickOn("bOK");
  }
  ClickOn("bCancel");
  EXPECT_EQ(AllPeople(), "Ann Bob Cid Dora Emil");
}

TEST_F(SubformTest, TheRowsFollowAMethodToAnotherFirm) {
  OpenFirm();
  // Record 2 is the third firm, whose only person is Cid. The rows are selected anew after the
  // method is over, in RecordEntryAfterExecute.
  firm->record.KeepDuring([] { LoadRecord(2, kFirms); });
  RecordEntryAfterExecute(*firm);
  EXPECT_EQ(Names(kPeople), "Cid");
}

TEST_F(SubformTest, MakesScrollBarsOnlyWhenOthersAreAskedFor) {
  OpenFirm();
  // Keeps a reference to the old scroller, so that a new one can't appear at the same address and
  // pass for it.
  const Counted<VFormScroller> before = Rows().GetScroller();
  Subform().SetScrollBars(true, true);
  EXPECT_EQ(Rows().GetScroller().get(), before.get());
  Subform().SetScrollBars(false, true);
  EXPECT_FALSE(Rows().GetScroller()->HasHorizontalBar());
}

// The user belongs to every group but one.
class SubformAccessTest : public SubformTest {
 protected:
  static constexpr int16_t kClosedGroup = 7;

  void SetUp() override {
    SubformTest::SetUp();
    gUserHost.BelongsToGroup = [](int16_t group) { return group != kClosedGroup; };
  }
  // With this table, and nothing else of it.
  static void Forbid(std::initializer_list<RecordAccess> accesses, int16_t table = kPeople) {
    // The entries of the tables lie directly behind the preferences in the same resource. Tables
    // count from 1, so table 3 is at index 2.
    auto* tables =
        reinterpret_cast<TableEntry*>(HPtr<StructurePrefs>(GetPseudoResource("PRZv"_4, 0)) + 1);
    auto& groups = tables[table - 1].accessGroups;
    // Group 0 leaves an access open. All of this table are reset first, so a call replaces the
    // bans of the call before instead of adding to them.
    for (be16& group : groups) group = 0;
    for (const RecordAccess access : accesses) groups[static_cast<int>(access)] = kClosedGroup;
  }
  static std::string AllPeople() {
    Forbid({});
    SelectAllRecords(kPeople);
    return Names(kPeople);
  }
  static bool WasRefused() {
    // A refusal leaves a pending error or an alert, and asking takes it away, so ask once after
    // each step that should be refused.
    return std::exchange(PendingRuntimeError(), int16_t{0}) != 0 ||
           !std::exchange(gAlerts, {}).empty();
  }

  void ExpectEmptySubform() {
    OpenFirm();
    ASSERT_EQ(ListOfSubform(&Subform()), nullptr);
    // Inset by 4, so that the frame of the subform isn't taken for text.
    Rect inside = Subform().GetWindowRect();
    InsetRect(&inside, 4, 4);
    EXPECT_EQ(DrawTestText(GetWindowPort(window), inside).find('#'), std::string::npos);
    // Neither a double click nor Tab may enter a subform without a list: no form opens, and the
    // keys go from the number past it to the name.
    UiClick(window, {80, 80}, 0, 2);
    Play();
    EXPECT_EQ(&Shown(), firm);
    Enter("ID", "1");
    UiKey("tab");
    Play();
    EXPECT_EQ(Focus(), "Name");
    ClickOn("bNext");
    EXPECT_EQ(FieldText(kFirms, kName), "Avila");
    EXPECT_EQ(ListOfSubform(&Subform()), nullptr);
    EXPECT_FALSE(WasRefused()) << "the firms are open to him";
  }
};

TEST_F(SubformAccessTest, ShowsNothingOfATableThatMayNotBeRead) {
  Forbid({RecordAccess::kLoad});
  ExpectEmptySubform();
}

// Its rows are drawn without a question for each; who opens one is told.
TEST_F(SubformAccessTest, AListThatMayNotBeReadStaysEmpty) {
  const auto showsText = [&] {
    return DrawTestText(GetWindowPort(window), list->GetRowBounds(0)).find('#') !=
           std::string::npos;
  };
  EXPECT_TRUE(showsText());
  Forbid({RecordAccess::kLoad}, kFirms);
  list->window.Invalidate();
  Draw();
  EXPECT_FALSE(showsText());
  EXPECT_FALSE(WasRefused());
  EXPECT_FALSE(list->OpenRecord(0, true, 1));
  EXPECT_TRUE(WasRefused());
}

TEST_F(SubformAccessTest, ShowsNothingInAFormOfAnotherGroup) {
  GetTable(kPeople).Form(FindTableFormByName(GetTable(kPeople), "List")).accessGroup = kClosedGroup;
  ExpectEmptySubform();
}

TEST_F(SubformAccessTest, OpensNoRecordInAFormOfAnotherGroup) {
  const TableDefinition people = GetTable(kPeople);
  people.Form(FindTableFormByName(people, "Entry")).accessGroup = kClosedGroup;
  OpenFirm();
  ClickRow(Rows(), 1, 2);
  ASSERT_EQ(&Shown(), firm);
  EXPECT_TRUE(WasRefused());
  EXPECT_EQ(Focus(), "People");
  EXPECT_FALSE(IsLocked(kPeople, 1));
  EXPECT_TRUE(RowShowsText(1));
}

TEST_F(SubformAccessTest, AReaderChangesNothing) {
  Forbid({RecordAccess::kModify, RecordAccess::kCreate, RecordAccess::kDelete});
  OpenFirm();
  EXPECT_TRUE(RowShowsText(0) && RowShowsText(1));
  EXPECT_FALSE(Subform().IsEnterable());
  Enter("ID", "1");
  UiKey("tab");
  Play();
  EXPECT_EQ(Rows().GetEnteredRow(), kNoRow);
  for (int click = 0; click < 2; ++click) ClickRow(Rows(), 0);
  EXPECT_EQ(Rows().GetEnteredRow(), kNoRow);

  UiKey("del");
  Play();
  EXPECT_TRUE(WasRefused());
  EXPECT_FALSE(Rows().DeleteRecord(Rows().GetTableContext()->IdentityAt(0)));
  EXPECT_TRUE(WasRefused());
  EXPECT_FALSE(Rows().AddRowInPlace());
  EXPECT_TRUE(WasRefused());

  // The forms do open and take text. The refusal comes with bOK, for a new person as for a stored
  // one, and bCancel must still lead back to the firm.
  for (const bool isNew : {false, true}) {
    ASSERT_TRUE(isNew ? Rows().OpenNewRecord(1) : Rows().OpenRecord(1, true, 1));
    Enter("Name", "Ben");
    ClickOn("bOK");
    EXPECT_TRUE(WasRefused());
    ClickOn("bCancel");
    ASSERT_EQ(&Shown(), firm);
  }
  EXPECT_EQ(Rows().CountRecords(), 2);
  ClickOn("bOK");
  EXPECT_EQ(AllPeople(), "Ann Bob Cid");
}

// He enters rows, for the new ones are his.
TEST_F(SubformAccessTest, WhoMayOnlyAddLeavesTheOthersAsTheyAre) {
  Forbid({RecordAccess::kModify});
  OpenFirm();
  Enter("ID", "1");
  UiKey("tab");
  UiType("Amy");
  Play();
  ASSERT_EQ(Rows().GetEnteredRow(), 0);
  // Leaving the row tries to store Amy over Ann, which is a change and is refused. Cancelling the
  // firm then drops the text and the lock.
  ClickOn("Name");
  EXPECT_TRUE(WasRefused());
  ClickOn("bCancel");
  EXPECT_EQ(&Shown(), list.get());
  EXPECT_FALSE(IsLocked(kPeople, 0));
  EXPECT_EQ(AllPeople(), "Ann Bob Cid");
}

TEST_F(SubformAccessTest, WhoMayOnlyAddFillsNewRecordsInTheirForm) {
  Forbid({RecordAccess::kModify});
  OpenFirm();
  // Without the right to change people, the new row isn't entered in the list: the call succeeds
  // by opening a form.
  ASSERT_TRUE(Rows().AddRowInPlace());
  ASSERT_NE(&Shown(), firm);
  Enter("Name", "Ben");
  ClickOn("bOK");
  EXPECT_FALSE(WasRefused());
  ClickOn("bCancel");
  EXPECT_EQ(AllPeople(), "Ann Bob Cid Ben");
}

// The branches of the firm, in the forms of the people.
class SubrecordsTest : public SubformTest {
 protected:
  void SetUp() override {
    SubformTest::SetUp();
    Branches()->forms = GetTable(kPeople)->forms;
    OpenFirm([](FormObjectRecord& record) {
      if (SubformRecord* subform = AsSubformRecord(&record)) subform->source = kBranches;
      // Fields bound to another table by number wouldn't read the branches; with 0 they follow the
      // record that their form shows.
      if (FieldObjectRecord* field = AsFieldRecord(&record)) field->table = 0;
    });
  }
  static TableDefinition Branches() { return GetTable(kFirms).Subtable(kBranches); }
  // Takes the buffer that is being entered as well as a copy of the stored firm, which is how the
  // tests tell branches that are only entered from stored ones. A semicolon closes each name, so a
  // nameless branch would show.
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

  // West is typed into both rows: cancelled in row 0, which stays North, and accepted in row 1,
  // where it replaces South.
  for (const auto& [row, button] : {std::pair{0, "bCancel"}, {1, "bOK"}}) {
    ClickRow(Rows(), row, 2);
    Enter("Name", "West");
    ASSERT_TRUE(Shown().focus.CanLeaveFocus());
    ClickOn(button);
  }
  EXPECT_EQ(BranchesIn(State(kFirms).buffer.get()), "North;West;");
  ClickOn("bOK");
  EXPECT_EQ(BranchesIn(LoadRecordCopy(0, kFirms).get()), "North;West;");
}

TEST_F(SubrecordsTest, KeepTheirMandatoryFields) {
  ASSERT_TRUE(Rows().OpenNewRecord(1));
  Enter("Name", "North");
  ClickOn("bOK");
  ClickOn("bCancel");  // the next one
  // Made mandatory only after North was accepted without a number, so the check has to come from
  // the bOK of the firm, and its message names the branches.
  Branches().Field(kID).attributes |= kFieldMandatory;
  gAlerts.clear();
  ClickOn("bOK");
  ASSERT_EQ(&Shown(), firm);
  ASSERT_EQ(gAlerts.size(), 1u);
  EXPECT_NE(gAlerts[0].find("Branches"), std::string::npos) << gAlerts[0];
  ClickOn("bCancel");
}

}  // namespace
}  // namespace zv
