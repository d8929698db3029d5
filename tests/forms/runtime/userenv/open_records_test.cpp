/*
 * Checks the text that TextOfOpenRecords gathers from records still open for entry. A record gives
 * the name of its table and then lines of name, tab and value, each ended by a return; several
 * open records follow one another, and with none open the text is empty. The tests type into
 * forms, rows and subforms without closing the outer record, then look for what was typed.
 */
#include "forms/runtime/userenv/open_records.h"

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/structure_prefs.h"
#include "forms/grid/form_grid.h"
#include "forms/grid/install_grids.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/entry_loop.h"
#include "tests/forms/runtime/entry/entry_fixture.h"
#include "tests/forms/runtime/list/list_fixture.h"

namespace zv {
namespace {

class OpenRecordsTest : public RecordEntryTest {};

// A method may show a second record while the first one waits with what was typed.
TEST_F(OpenRecordsTest, TellsWhatWasTypedInAllOfThem) {
  ServeFirms("field Name at 10,10 200x20\n");
  EXPECT_EQ(TextOfOpenRecords(), "");
  Open(0);
  Type("Lima");
  EXPECT_EQ(TextOfOpenRecords(), "Firms\rName\tLima\r");
  // The text above was asked for while Name still had the focus. Here the field gives it up before
  // a second record opens, and Lima has to be told in that state too.
  EXPECT_TRUE(entry->focus.CanLeaveFocus());
  {
    LoadRecord(kNewRecord, kPeople);
    const LoopedEntry second(std::make_unique<saisierec>(GetTable(kPeople)));
    UiType("Dan");
    Feed(*second);
    EXPECT_EQ(TextOfOpenRecords(), "Firms\rName\tLima\rPeople\rName\tDan\r");
  }
  UnloadCurrentRecord(kPeople);
}

// They are no part of the record, but typed like it.
TEST_F(OpenRecordsTest, TellsWhatStandsInVariablesAndListBoxes) {
  InstallGrids();
  ServeFirms(R"(field Name at 10,10 200x20
entry vNote at 10,40 200x20
entry vPassword at 220,40 90x20 font=102,12,0
listbox lRows at 10,70 200x100
  column aItem "Item" width=100
  column aCount "Count" width=50 type=longint
)");
  Open(0);
  Keys({"tab"});
  Type("by noon");
  Keys({"tab"});
  Type("secret");
  GridRows& rows = dynamic_cast<VFormGrid&>(Object("lRows")).Rows();
  rows.Insert(1);
  rows.Insert(2);
  OwnedValue item, count;
  SetValueFromText("Tea", item);
  count.type = kZvLongint;
  count.longint = 4;
  EXPECT_TRUE(rows.Store(1, 1, item));
  EXPECT_TRUE(rows.Store(2, 2, count));
  // Neither vPassword nor what was typed into it appears. The list box gives a line for each row:
  // the first has the item and a 0 that wasn't stored, the second an empty item and the 4.
  EXPECT_EQ(TextOfOpenRecords(), "Firms\rName\tRio\rvNote\tby noon\rTea\t0\t\r\t4\t\r");
}

class OpenRowsTest : public ListWindowTest {};

TEST_F(OpenRowsTest, TellsWhatIsBeingTypedIntoRows) {
  ASSERT_TRUE(list->OpenRecord(0, true, 1));
  Enter("ID", "1");
  UiKey("tab");  // to the first of the people
  UiType("Amy");
  Play();
  const std::string texts = TextOfOpenRecords();
  // Searched for rather than compared as a whole, because the form shows more than these fields.
  EXPECT_NE(texts.find("Firms\rName\tRio\r"), std::string::npos) << texts;
  EXPECT_NE(texts.find("Name\tAmy\r"), std::string::npos) << texts;
}

// Whoever has entered them has not stored them yet.
TEST_F(OpenRowsTest, TellsOfSubrecords) {
  ASSERT_TRUE(list->OpenRecord(0, true, 1));
  const TableDefinition firms = GetTable(kFirms), branches = firms.Subtable(kBranches);
  // The branch is added to the firm's buffer and not saved. Its ID isn't set here, hence the 0 in
  // the expected text.
  RecordBuffer* branch =
      AppendSubrecord(firms, *State(kFirms).buffer, kBranches, NewRecordBuffer(branches));
  TypedValue name{};
  name.type = kZvAlpha;
  PBuffer(name.alpha).Assign("Lima");
  SetRecordFieldValue(branches, *branch, kName, name);
  const std::string texts = TextOfOpenRecords();
  EXPECT_NE(texts.find("Branches\rID\t0\rName\tLima\r"), std::string::npos) << texts;
}

// They were confirmed, but are gone with the transaction of their firm.
TEST_F(OpenRowsTest, TellsWhatTheTransactionOfAFormHasSaved) {
  HPtr<StructurePrefs>(GetPseudoResource("PRZv"_4, 0))->options[1] |= 0x80;
  ASSERT_TRUE(list->OpenRecord(0, true, 1));
  saisierec& firm = *list->child;
  VFormObject& people = *ObjectOf(FormFindObjectByName(*firm.GetForm(), "People"));
  ASSERT_TRUE(static_cast<VFormListContext&>(*ListOfSubform(&people)).OpenRecord(1, true, 1));
  Enter("Name", "Ben");
  // Confirms the person while the firm's form stays open. The person's own form is done, yet its
  // record has to be told until the firm is cancelled too.
  ClickOn("bOK");
  const std::string texts = TextOfOpenRecords();
  EXPECT_NE(texts.find("People\rID\t2\rName\tBen\r"), std::string::npos) << texts;
  ClickOn("bCancel");
  EXPECT_EQ(TextOfOpenRecords(), "");
}

}  // namespace
}  // namespace zv
