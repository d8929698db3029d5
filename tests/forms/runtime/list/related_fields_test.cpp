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

// Ann works for firm 1, whose country is 1, Brazil, while her own country is 2, Spain. Both
// relations lead to table 3, so the form and its row want different current records of it.
constexpr char kDatabase[] = R"(
database "Trade"
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Country" longint -> 3.1 auto-one
table 2 "People"
  field 1 "Name" alpha 20
  field 2 "Firm" longint indexed -> 1.1 auto-one auto-many
  field 3 "Country" longint -> 3.1 auto-one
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

// Opens the entry form of the only firm by hand, without a list window around it. The firm is
// loaded first, then its number and the window are handed to the entry, and the opening message
// comes last.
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
            "field [Countries]Land at 110,2 100x16 readonly\n"},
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

// Table 3 has one current record. Entering the row makes it Spain, yet the object of the form goes
// on showing Brazil; leaving the row makes Brazil current again.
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
  // Adds a plus sign to the current country when the name changes, so saving the row has to save
  // the country as well.
  gInMethod = [](PView text, int32_t event) {
    if (text != "count" || event != kEventDataChange) return;
    SetRecordFieldValue(GetTable(3), *State(3).buffer, 2, AlphaValue(FieldText(3, 2) + "+"));
  };
  // Reads a copy of the record, so what is typed but not saved doesn't show. Records count from 0:
  // stored(3, 1, 2) is the land of the second country, Spain.
  const auto stored = [](int16_t table, int32_t record, int16_t field) {
    TypedValue value;
    const auto copy = LoadRecordCopy(record, table);
    GetRecordFieldValue(GetTable(table), copy.get(), field, value);
    return std::string(ValueText(value));
  };
  Colleague colleague;
  // While the colleague has the country it can't be saved, and then the name mustn't be saved
  // alone: both stay as they were. After he lets go, the second try stores both, with a single
  // plus sign although the row was validated twice.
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

}  // namespace
}  // namespace zv
