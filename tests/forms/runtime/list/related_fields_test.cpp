// A form and a row in it that show different records of the same related table.
#include "data/records/selection.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/list/list_context.h"
#include "forms/runtime/list/subform_object.h"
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
};

TEST_F(RelatedFieldsTest, AFormShowsItsOwnWhileARowInItIsEntered) {
  Serve(kDatabase,
        {{"firm.form",
          "form \"Entry\"\nfield ID at 10,10 60x20\nfield [Countries]Land at 10,40 130x20\n"
          "subform People at 10,70 300x110 table=People list=\"List\" detail=\"List\"\n"},
         {"people.form",
          "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\n"
          "field Name at 2,2 100x16\nfield [Countries]Land at 110,2 100x16 readonly\n"},
         {"firms.csv", "ID,Country\n1,1\n"},
         {"people.csv", "Name,Firm,Country\nAnn,1,2\n"},
         {"countries.csv", "ID,Land\n1,Brazil\n2,Spain\n"}});
  SelectAllRecords(1);
  UnloadCurrentRecord(1);
  saisierec entry(GetTable(1));
  entry.GetTableContext()->LoadRecordAt(0, {.manyToOne = true, .oneToMany = true});
  entry.recordNumber = State(1).record;
  entry.SetWindow(std::make_unique<VFormWindow>(window));
  RecordEntrySendMessage(entry, kFormOpened);
  const auto shown = [&entry] {
    VMacText text;
    ObjectOf(FormFindObjectByName(*entry.GetForm(), "Land"))->GetValueText(text);
    return std::string(text.GetView());
  };
  EXPECT_EQ(shown(), "Brazil");
  EntryList* rows = ListOfSubform(ObjectOf(FormFindObjectByName(*entry.GetForm(), "People")));
  ASSERT_TRUE(rows && rows->EnterRowWithFocus(0));
  EXPECT_EQ(FieldText(3, 2), "Spain");
  EXPECT_EQ(shown(), "Brazil");
  EXPECT_TRUE(entry.focus.ValidateFocus(true));
  EXPECT_EQ(FieldText(3, 2), "Brazil");
  RecordEntrySendMessage(entry, kFormClosed);
}

}  // namespace
}  // namespace zv
