// A form and a row in it that show different records of the same related table.
#include "data/records/record_save.h"
#include "data/records/selection.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/list/list_context.h"
#include "forms/runtime/list/subform_object.h"
#include "tests/forms/runtime/colleague.h"
#include "tests/forms/runtime/database_forms.h"

namespace zv {
namespace {

constexpr char kDatabase[] = R"(
database "Trade"
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Country" longint -> 3.1 auto-one
table 2 "People"
  field 1 "Name" alpha 20
  field 2 "Firm" longint indexed -> 1.1 auto-one auto-many
  field 3 "Country" longint -> 3.1 auto-one
  field 4 "Paid" boolean
table 3 "Countries"
  field 1 "ID" longint unique
  field 2 "Land" alpha 20
form 1 "Entry" input from firm.form
form 2 "List" output from people.form
user 1 "Designer"
user 2 "Administrator"
data 1 from firms.csv
data 2 from people.csv
data 3 from countries.csv
)";

class RelatedFieldsTest : public DatabaseFormsTest {
 protected:
  void InstallLists() override { InstallSubforms(); }
  void SetUp() override {
    Serve(kDatabase,
          {{"firm.form",
            "form \"Entry\"\nfield ID at 10,10 60x20\nfield [Countries]Land at 10,40 130x20\n"
            "subform People at 10,70 300x110 table=People list=\"List\" detail=\"List\"\n"},
           {"people.form",
            "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\n"
            "field Name at 2,2 100x16\nmethod Name <<\nAlert(\"count\")\n>>\n"
            "field [Countries]Land at 110,2 100x16 readonly\n"
            "field Paid at 220,2 60x16 format=\"Paid\"\n"},
           {"firms.csv", "ID,Country\n1,1\n"},
           {"people.csv", "Name,Firm,Country\nAnn,1,2\n"},
           {"countries.csv", "ID,Land\n1,Brazil\n2,Spain\n"}});
    SelectAllRecords(1);
    UnloadCurrentRecord(1);
    entry = std::make_unique<saisierec>(GetTable(1));
    entry->GetTableContext()->LoadRecordAt(0, {.manyToOne = true, .oneToMany = true});
    entry->recordNumber = State(1).record;
    entry->SetWindow(std::make_unique<VFormWindow>(window));
    RecordEntrySendMessage(*entry, kFormOpened);
  }
  void TearDown() override {
    gInMethod = nullptr;
    RecordEntrySendMessage(*entry, kFormClosed);
    entry.reset();
    DatabaseFormsTest::TearDown();
  }
  EntryList& Rows() { return *ListOfSubform(&Object("People")); }

  std::unique_ptr<saisierec> entry;
};

TEST_F(RelatedFieldsTest, AFormShowsItsOwnWhileARowInItIsEntered) {
  const auto shown = [this] {
    VMacText text;
    Object("Land").GetValueText(text);
    return std::string(text.GetView());
  };
  EXPECT_EQ(shown(), "Brazil");
  ASSERT_TRUE(Rows().EnterRowWithFocus(0));
  EXPECT_EQ(FieldText(3, 2), "Spain");
  EXPECT_EQ(shown(), "Brazil");
  EXPECT_TRUE(entry->focus.ValidateFocus(true));
  EXPECT_EQ(FieldText(3, 2), "Brazil");
}

TEST_F(RelatedFieldsTest, ARowIsStoredWithWhatItHasCountedWhenOthersAreDoneWithThat) {
  gInMethod = [](PView text, int32_t event) {
    if (text != "count" || event != kEventDataChange) return;
    SetRecordFieldValue(GetTable(3), *State(3).buffer, 2, AlphaValue(FieldText(3, 2) + "+"));
  };
  const auto stored = [](int16_t table, int32_t record, int16_t field) {
    TypedValue value;
    const auto copy = LoadRecordCopy(record, table);
    GetRecordFieldValue(GetTable(table), copy.get(), field, value);
    return std::string(ValueText(value));
  };
  Colleague colleague;
  colleague.Do([] { LoadRecord(1, 3); });
  ASSERT_TRUE(Rows().EnterRowWithFocus(0));
  UiType("Amy");
  Feed(*entry);
  EXPECT_FALSE(entry->focus.ValidateFocus(true));
  EXPECT_EQ(stored(2, 0, 1) + stored(3, 1, 2), "AnnSpain");
  colleague.Do([] { UnloadCurrentRecord(3); });
  EXPECT_TRUE(entry->focus.ValidateFocus(true));
  EXPECT_EQ(stored(2, 0, 1) + stored(3, 1, 2), "AmySpain+");
}

// It isn't locked before the click, which was meant for what its box showed.
TEST_F(RelatedFieldsTest, AClickIntoARowTakesNoTickBackThatAColleagueHasMade) {
  const auto isPaid = [] {
    TypedValue value{};
    const auto copy = LoadRecordCopy(0, 2);
    GetRecordFieldValue(GetTable(2), copy.get(), 4, value);
    return value.boolean != 0;
  };
  const auto clickBox = [this] {
    const Rect row = static_cast<VFormListContext&>(Rows()).GetRowBounds(0);
    UiClick(window, {static_cast<int16_t>(row.top + 10), static_cast<int16_t>(row.left + 226)});
    Feed(*entry);
    TestAdvance(60);  // it could still become a double click
    RecordEntrySendMessage(*entry, kFormIdle);
    DrawFormFrameNow(*entry);
  };
  DrawFormFrameNow(*entry);
  clickBox();
  EXPECT_EQ(Rows().GetEnteredRow(), kNoRow) << "the first one chooses the row";
  Colleague().Do([] {
    LoadRecord(0, 2);
    TypedValue value{};
    value.type = kZvBoolean;
    value.boolean = true;
    SetRecordFieldValue(GetTable(2), *State(2).buffer, 4, value);
    EXPECT_TRUE(UpdateRecord(2));
    UnloadCurrentRecord(2);
  });
  clickBox();
  EXPECT_TRUE(entry->focus.ValidateFocus(true));
  EXPECT_TRUE(isPaid());
  clickBox();
  EXPECT_TRUE(entry->focus.ValidateFocus(true));
  EXPECT_FALSE(isPaid());
}

}  // namespace
}  // namespace zv
