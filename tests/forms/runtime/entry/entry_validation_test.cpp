/*
 * Puts values through the check that runs when the user leaves a field, and compares the outcome
 * with the buffer of the current record. A test makes a record current and adds its fields, then
 * Show builds the form, and only after that can objects be found and entered. Enter replaces the
 * text of an object and commits it. Other tests store a value, activate the field and commit it
 * untouched, which must change nothing. The last ones go on to the record that the entered value
 * refers to.
 */
#include "forms/runtime/entry/entry_validation.h"
#include "forms/model/runtime/text_entry.h"

#include "data/records/record_host.h"
#include "data/structure/tables.h"
#include "forms/model/records/form_lookup.h"
#include "tests/forms/runtime/records_form.h"
#include "toolbox/controls/text/filtered_text_edit.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

// A form with fields of the current records.
class EntryValidationTest : public RecordsFormTest {
 protected:
  void TearDown() override {
    // The context refers to the window of the base class, so it goes before that class cleans up.
    context.reset();
    RecordsFormTest::TearDown();
  }

  // The fields must have been added by now, since the form is offered and loaded here. The
  // function returns nothing because the ASSERT macros need that.
  void Show() {
    OfferForm();
    context = std::make_unique<TestContext>();
    context->forcedActive = true;
    OSErr error;
    ASSERT_TRUE(context->LoadDialogForm(kForm, 0, error));
    context->SetWindow(std::make_unique<VFormWindow>(window));
    context->ForEachObject([](VFormObject& object) {
      object.Attach(0);
      return false;
    });
    context->RefreshObjects();
    context->DrawInRect(nullptr);
  }

  VFormObject& Object(PView name) {
    return *ObjectOf(FormFindObjectByName(*context->GetForm(), name));
  }
  // Tells whether the value was accepted. The object keeps the focus either way, so a test can
  // enter something else at once.
  bool Enter(PView name, const char* typed) {
    VFormObject& object = Object(name);
    context->host.ActivateObject(&object, FocusReason::kKeyboard);
    VText text;
    text.FromCString(typed);
    object.SetEditText(text);
    return CommitEntryText(object, EntryMessages::kShown);
  }

  std::unique_ptr<TestContext> context;
};

TEST_F(EntryValidationTest, FieldsShowAndTakeTheValuesOfTheRecord) {
  GotoRecordNumber(0, kFirms, true);
  AddField("Name", kFirms, 2);
  AddField("Since", kFirms, 3);
  AddField("Turnover", kFirms, 4).format = "###,##0.00";
  AddField("Active", kFirms, 6).format = "Active";
  AddField("Size", kFirms, 7);
  Show();
  if (const char* folder = getenv("ZV_SHOTS")) UiShot(std::string(folder) + "/fields.png");

  EXPECT_TRUE(Enter("Name", "Lima"));
  EXPECT_EQ(Text(kFirms, 2), "Lima");
  // 40000 is more than the 32767 that fit into 16 bits with a sign. The field refuses it and still
  // gives the 7 of the record.
  EXPECT_FALSE(Enter("Size", "40000"));
  EXPECT_EQ(Object("Size").GetLongValue(), 7);
  EXPECT_TRUE(State(kFirms).isModified);
}

TEST_F(EntryValidationTest, ReadsOnlyThePlacesOfATemplateThatWereFilled) {
  GotoRecordNumber(0, kFirms, true);
  AddField("Since", kFirms, 3).entry.emplace().filter = "!-&9##/##/####";
  AddField("Size", kFirms, 7).entry.emplace().filter = "!-&9####";
  Show();
  // Two of the four places stay empty and must not count as digits or as a fault.
  EXPECT_TRUE(Enter("Size", "12"));
  EXPECT_EQ(Object("Size").GetLongValue(), 12);
  Object("Size").GetEditFrame()->Clear(true);
  // A template with no place filled is accepted as 0.
  EXPECT_TRUE(CommitEntryText(Object("Size"), EntryMessages::kShown));
  EXPECT_EQ(Object("Size").GetLongValue(), 0);
  // The slashes belong to the template. Eight digits are enough and fill it as 12/31/2004.
  EXPECT_TRUE(Enter("Since", "12312004"));
}

TEST_F(EntryValidationTest, ATemplateGivesWayToAStoredTextThatItCantHold) {
  constexpr int16_t kName = 2;
  GotoRecordNumber(0, kFirms, true);
  // Stores a text in the record and returns what the field then offers for editing.
  const auto shown = [&](const char* stored) {
    TypedValue name{.type = kZvAlpha};
    PBuffer(name.alpha).Assign(stored);
    SetRecordFieldValue(GetTable(kFirms), *State(kFirms).buffer, kName, name);
    // Giving up the focus first makes the next activation a new one, which fetches the text from
    // the record again.
    context->host.ActivateObject(nullptr, FocusReason::kKeyboard);
    context->host.ActivateObject(&Object("Name"), FocusReason::kKeyboard);
    VText text;
    Object("Name").GetEditFrame()->GetText(text);
    return std::string(ByteView(text).operator std::string_view());
  };
  AddField("Name", kFirms, kName).entry.emplace().filter = "&9###-####";
  Show();
  // The template has seven places. Ten digits can't fit and show as they are stored, while seven
  // get the hyphen after the third.
  EXPECT_EQ(shown("2025550114"), "2025550114");
  EXPECT_EQ(shown("5550114"), "555-0114");
}

// What was only looked at, and then stored as it shows.
TEST_F(EntryValidationTest, ANumberBehindAMaskStaysWhatItIs) {
  constexpr int16_t kTurnover = 4;
  GotoRecordNumber(0, kFirms, true);
  // The reference is kept because the mask changes while the form is open. Each mask is set before
  // the field is activated again.
  DisplayAttributes& entry = AddField("Turnover", kFirms, kTurnover).entry.emplace();
  Show();
  for (const char* mask : {"&9###.##", "###.##", "!0&9#,###.##", "&9####", "!0&9####", "&9"}) {
    entry.filter = mask;
    // The numbers strain the masks in different ways: 12.345 has more decimals than ###.## has
    // places for, 1e20 has far more digits, and -12.5 needs a sign. None was edited, so each must
    // come back exactly and not as the text shows it.
    for (const double number : {0.0, 12.0, 12.5, 1.25, 0.05, 123.45, 1234.5, -12.5, 12.345, 1e20}) {
      TypedValue turnover{.type = kZvReal};
      turnover.real = number;
      SetRecordFieldValue(GetTable(kFirms), *State(kFirms).buffer, kTurnover, turnover);
      context->host.ActivateObject(nullptr, FocusReason::kKeyboard);
      context->host.ActivateObject(&Object("Turnover"), FocusReason::kKeyboard);
      EXPECT_TRUE(CommitEntryText(Object("Turnover"), EntryMessages::kShown));
      EXPECT_EQ(Object("Turnover").GetRealValue(), number) << mask;
    }
  }
}

TEST_F(EntryValidationTest, ADateFitsIntoTemplatesOfOtherDesktops) {
  constexpr int16_t kSince = 3;
  GotoRecordNumber(0, kFirms, true);
  DisplayAttributes& entry = AddField("Since", kFirms, kSince).entry.emplace();
  Show();
  for (const DateOrder order : {kMonthDayYear, kDayMonthYear, kYearMonthDay}) {
    gSettings.dateOrder = order;
    for (const char* mask : {"&9##/##/####", "&9####-##-##", "&9##.##.##", ""}) {
      entry.filter = mask;
      // The day comes first. 5 March would turn into 3 May if day and month changed places, and 31
      // December 1905 also shows a lost century.
      for (const DateRecord& day : {DateRecord{5, 3, 2024}, DateRecord{31, 12, 1905}}) {
        TypedValue since{.type = kZvDate};
        since.date = day;
        SetRecordFieldValue(GetTable(kFirms), *State(kFirms).buffer, kSince, since);
        context->host.ActivateObject(nullptr, FocusReason::kKeyboard);
        context->host.ActivateObject(&Object("Since"), FocusReason::kKeyboard);
        EXPECT_TRUE(CommitEntryText(Object("Since"), EntryMessages::kShown)) << order << mask;
        // Reads back into the same variable, so that the comparison is with the record and not
        // with what was put in.
        GetRecordFieldValue(GetTable(kFirms), State(kFirms).buffer.get(), kSince, since);
        EXPECT_EQ(since.date, day) << order << mask;
      }
    }
  }
}

TEST_F(EntryValidationTest, TwoDigitsOfAYearKeepItsCentury) {
  constexpr int16_t kSince = 3;
  GotoRecordNumber(0, kFirms, true);
  TypedValue since{.type = kZvDate};
  since.date = {4, 3, 1925};
  SetRecordFieldValue(GetTable(kFirms), *State(kFirms).buffer, kSince, since);
  AddField("Since", kFirms, kSince).entry.emplace().filter = "&9##/##/##";
  Show();
  // The digits stand for 5 March and a year of 25. The stored date is from 1925, so the new one is
  // 1925, too, and not 2025.
  EXPECT_TRUE(Enter("Since", "030525"));
  GetRecordFieldValue(GetTable(kFirms), State(kFirms).buffer.get(), kSince, since);
  EXPECT_EQ(since.date, (DateRecord{5, 3, 1925}));

  // Also when the user takes back another one.
  since.date = {5, 3, 2030};
  SetRecordFieldValue(GetTable(kFirms), *State(kFirms).buffer, kSince, since);
  context->host.ActivateObject(&Object("Since"), FocusReason::kKeyboard);
  EnteredValue before{.text = u"03/04/29", .date = {4, 3, 1929}, .whole = {}};
  // The exchange works both ways: the record gets the date that was handed in, and the variable
  // receives the one that stood there. The text says only 29, so 1929 can come only from the date
  // beside it.
  dynamic_cast<VFormObject_TextEntry&>(Object("Since")).ExchangeEntered(before);
  GetRecordFieldValue(GetTable(kFirms), State(kFirms).buffer.get(), kSince, since);
  EXPECT_EQ(since.date, (DateRecord{4, 3, 1929}));
  EXPECT_EQ(before.date, (DateRecord{5, 3, 2030}));
}

TEST_F(EntryValidationTest, RefusesTheKeyOfAnotherRecord) {
  GotoRecordNumber(0, kFirms, true);
  AddField("ID", kFirms, 1);
  Show();
  EXPECT_FALSE(Enter("ID", "2"));
  // A record may keep its own key. Only one that another record uses is refused, and 77 is free.
  EXPECT_TRUE(Enter("ID", "1"));
  EXPECT_TRUE(Enter("ID", "77"));
}

// Choices and dropped texts may be longer than what can be typed.
TEST_F(EntryValidationTest, RefusesWhatIsLongerThanTheField) {
  GotoRecordNumber(0, kFirms, true);
  AddField("Name", kFirms, 2);
  Show();
  // These are 28 characters. They are refused as a whole and not cut, so Rio stays. The text below
  // has exactly 20 and is accepted.
  EXPECT_FALSE(Enter("Name", "Chairs for children, indoors"));
  EXPECT_EQ(Text(kFirms, 2), "Rio");
  EXPECT_TRUE(Enter("Name", "Chairs for children,"));
}

TEST_F(EntryValidationTest, LoadsTheRecordThatAFieldNames) {
  GotoRecordNumber(0, kPeople, true);
  AddField("Firm", kPeople, 2);
  Show();
  ASSERT_TRUE(Enter("Firm", "3"));
  EXPECT_EQ(FollowRelationAfterEntry(Object("Firm")), true);
  EXPECT_EQ(Text(kFirms, 2), "Oslo");
  // The entry itself is accepted although no firm has this ID; only following the relation tells
  // that.
  ASSERT_TRUE(Enter("Firm", "99"));
  EXPECT_EQ(FollowRelationAfterEntry(Object("Firm")), false);

  ASSERT_TRUE(Enter("Firm", "3"));
  fServer.Refuse("79 -10605");
  // An error of the server is no proof that the record is missing, so the answer is neither true
  // nor false. Asked again later, the same entry finds Oslo.
  EXPECT_EQ(FollowRelationAfterEntry(Object("Firm")), std::nullopt) << "nobody knows";
  fServer.Refuse("");
  EXPECT_EQ(FollowRelationAfterEntry(Object("Firm")), true);
}

TEST_F(EntryValidationTest, OnlyALoadedRecordCompletesWhatWasTyped) {
  constexpr uint16_t kByWildcard = 0x8000;
  // The structure can't be changed through its own interface. The test relates the name of a
  // person to the name of a firm, so that the key is a text which can be completed.
  auto& name = const_cast<FieldRecord&>(GetTable(kPeople).Field(3));
  name.related.table = int16_t{kFirms};
  name.related.field = int16_t{2};
  name.display = kByWildcard;
  gRecordHost.Current().allManyToOneAutomatic = true;
  GotoRecordNumber(0, kFirms, true);
  GotoRecordNumber(1, kPeople, true);
  AddField("Name", kPeople, 3);
  Show();
  ASSERT_TRUE(Enter("Name", "Os"));
  EXPECT_EQ(FollowRelationAfterEntry(Object("Name")), true);
  EXPECT_EQ(Text(kPeople, 3), "Oslo");
  // A wildcard at the end finds Avila as the mere beginning would. Inside the text it is an
  // ordinary character, no firm matches, and the entry stays as typed.
  ASSERT_TRUE(Enter("Name", "Av@"));
  EXPECT_EQ(FollowRelationAfterEntry(Object("Name")), true);
  EXPECT_EQ(Text(kPeople, 3), "Avila");
  ASSERT_TRUE(Enter("Name", "A@la"));
  EXPECT_EQ(FollowRelationAfterEntry(Object("Name")), false) << "that \"@\" is no wildcard";
  EXPECT_EQ(Text(kPeople, 3), "A@la");

  gRecordHost.Current().tablesLeftAlone.Add(kFirms);  // it is being entered
  ASSERT_TRUE(Enter("Name", "Os"));
  // No record is loaded for a table that is left alone. That counts as success, but nothing
  // completes the text.
  EXPECT_EQ(FollowRelationAfterEntry(Object("Name")), true);
  EXPECT_EQ(Text(kPeople, 3), "Os") << "that table's record has nothing to do with it";
}

}  // namespace
}  // namespace zv
