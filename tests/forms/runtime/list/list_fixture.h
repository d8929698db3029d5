// The list of the firms in a window, from which their records and those of their people are opened.
#pragma once

#include "data/records/selection.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/list/list_records.h"
#include "forms/runtime/list/subform_object.h"
#include "lang/interp/scheduler/record_locks.h"
#include "lang/interp/scheduler/window_updates.h"
#include "tests/forms/runtime/database_forms.h"

namespace zv {

// Runs a real list with its child forms against a served database. Events go to the list even
// while a record is open, whereas Shown() gives the form that is on top: the child if there is
// one, else the list.
class ListWindowTest : public DatabaseFormsTest {
 protected:
  enum Table : int16_t { kFirms = 1, kPeople = 2 };
  static constexpr int16_t kID = 1, kName = 2;  // in both, and in the subtable
  static constexpr int16_t kBranches = 3;       // a subtable of the firms

  void InstallLists() override { InstallSubforms(); }

  // The records have to be served and selected before the list is made. The log is emptied last,
  // so that a test finds only the events it caused itself.
  void SetUp() override {
    Serve(kDatabase, {{"firms.form", kFirmsForm},
                      {"firm.form", kFirmForm},
                      {"people.form", kPeopleForm},
                      {"person.form", kPersonForm},
                      {"firms.csv", "ID,Name\n1,Rio\n2,Avila\n3,Oslo\n"},
                      {"people.csv", "ID,Name,Firm\n1,Ann,1\n2,Bob,1\n3,Cid,3\n"}});
    SelectAllRecords(kFirms);
    list = std::make_unique<saisierec_list>(GetTable(kFirms));
    list->highlightMode = HighlightMode::kSeveral;
    list->showScrollBars = true;
    list->SetWindow(std::make_unique<VFormWindow>(window));
    RecordEntrySendMessage(*list, kFormOpened);
    Draw();
    gLog.clear();
  }
  void TearDown() override {
    // The function may refer to locals of the test, which are gone by now, and closing the form
    // may still run a method.
    gInMethod = nullptr;
    RecordEntrySendMessage(*list, kFormClosed);
    // Whatever a test did, the list must end up idle and no table may still be marked as left
    // alone.
    EXPECT_FALSE(list->IsBusy());
    EXPECT_EQ(gRecordHost.Current().tablesLeftAlone, TableSet());
    list.reset();
    DatabaseFormsTest::TearDown();
  }

  void Draw() {
    RecordEntrySendMessage(*list, kFormRedraw);
    DrawFormFrameNow(Shown());
  }
  void Shot(const char* name) {
    Draw();
    if (const char* folder = getenv("ZV_SHOTS")) UiShot(std::string(folder) + "/" + name, window);
  }

  // Handles clicks and keys until 40 turns in a row bring none; each one handled starts the count
  // anew. Other events count as quiet.
  void Play() {
    constexpr int kQuietTicks = 40;  // so that the next click is no double click
    for (int quiet = 0; quiet < kQuietTicks; ++quiet) {
      if (WindowHasPendingUpdate(window)) Draw();
      EventRecord event{};
      // Update events are masked out, since the loop draws by itself whenever the window has an
      // update pending.
      WaitNextEvent(kEveryEvent & ~(1 << kUpdateEvent), &event, 1, nullptr);
      if (event.what != kMouseDown && event.what != kKeyDown) continue;
      RecordEntryHandleEvent(*list, event);
      quiet = 0;
    }
    Draw();
  }
  void ClickOn(PView name) {
    QueueClick(name);
    Play();
  }
  void ClickRow(const VFormListContext& rows, int32_t row, int clicks = 1) {
    const Rect area = rows.GetRowBounds(row);
    // 70 from the left falls into Name, which runs from 56 to 176, and 9 from the top is about the
    // middle of a row of 20.
    UiClick(window, {static_cast<int16_t>(area.top + 9), static_cast<int16_t>(area.left + 70)}, 0,
            clicks);
    Play();
  }
  // In place of what the field holds.
  void Enter(PView field, std::string_view text) {
    ASSERT_TRUE(Shown().focus.ActivateObject(&Object(field), FocusReason::kKeyboard));
    // With all of the old text selected, the first typed character replaces it.
    Object(field).SelectAll();
    UiType(text);
    Play();
  }

  // Of the selection, as the server has them.
  static std::string Names(int16_t table) {
    std::string names;
    for (int32_t row = 0; row < State(table).selectionCount; ++row) {
      // Works on copies, so the current record and what was changed in it stay as they are. An
      // empty selection gives an empty string.
      const auto record = LoadRecordCopy(*GetSelectedRecordNumber(row, table), table);
      names += (row > 0 ? " " : "") + NameIn(GetTable(table), record.get());
    }
    return names;
  }
  static std::string NameIn(TableDefinition table, RecordBuffer* record) {
    TypedValue name;
    GetRecordFieldValue(table, record, kName, name);
    return std::string(ValueText(name));
  }
  // Takes the number of a record, not a row. They begin at 0, so record 1 is Avila, whose ID is 2.
  static bool IsLocked(int16_t table, int32_t record) { return WhoLockedRecord(table, record) > 0; }

  std::unique_ptr<saisierec_list> list;

 private:
  // Ann and Bob belong to Rio, Cid to Oslo, and nobody to Avila. The unique ID is what lets tests
  // provoke a record that can't be saved.
  static constexpr char kDatabase[] = R"(
database "Lists"
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
  field 3 "Branches" subtable { field 1 "ID" longint; field 2 "Name" alpha 20 }
table 2 "People"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
  field 3 "Firm" longint indexed -> 1.1 auto-one auto-many copy
form 1 "List" output from firms.form
form 1 "Entry" input from firm.form
form 2 "List" output from people.form
form 2 "Entry" input from person.form
user 1 "Designer"
user 2 "Administrator"
data 1 from firms.csv
data 2 from people.csv
)";
  // Rows are 42 - 22 = 20 high, with no footer. Between ID, which ends at 46, and Name, which
  // begins at 56, lies only the invisible vSplit. The tests meet this method under the text of its
  // alert, as "list5" in the log.
  static constexpr char kFirmsForm[] = R"(form "List"
markers header 22 detail 42 break 42 footer 42
text - "Firms" at 6,3 40x16
field ID at 6,24 40x16 readonly border=none
field Name at 56,24 120x16 readonly border=none
invisible vSplit at 48,0 6x42 action=16
method <<
Alert("list")
>>
)";
  // The method tells of itself as "firm", which sets its events apart from those of the list.
  static constexpr char kFirmForm[] = R"(form "Entry"
field Name at 10,10 200x22
field ID at 220,10 60x22
subform People at 10,50 250x110 table=People list="List" detail="Entry"
button bNext "Next" at 10,200 70x20 action=3
button bBack "Back" at 90,200 70x20 action=4
button bDelete "Delete" at 170,200 70x20 action=7
button bCancel "Cancel" at 10,230 70x20 action=cancel
default bOK "OK" at 90,230 70x20 action=accept
method <<
Alert("firm")
>>
)";
  // Without a method, this form adds nothing to the log.
  static constexpr char kPeopleForm[] = R"(form "List"
markers header 22 detail 42 break 42 footer 42
text - "People" at 6,3 100x16
field ID at 6,24 40x16 readonly border=none default="#N"
field Name at 56,24 120x16 border=none
)";
  static constexpr char kPersonForm[] = R"(form "Entry"
field Name at 10,10 200x22
button bDelete "Delete" at 170,50 70x20 action=7
button bCancel "Cancel" at 10,50 70x20 action=cancel
default bOK "OK" at 90,50 70x20 action=accept
)";
};

}  // namespace zv
