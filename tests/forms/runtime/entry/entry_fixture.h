// A firm in an input form that the test has written.
#pragma once

#include "forms/runtime/entry/saisierec.h"
#include "tests/forms/runtime/database_forms.h"

namespace zv {

// ServeFirms comes first, since Open takes its table and record from the served database. Open
// builds the entry on the fixture's window and tells it that the form has opened. The helpers for
// keys, text, clicks and drags queue input and let the entry handle it before they return, so a
// test can check results right after the call.
class RecordEntryTest : public DatabaseFormsTest {
 protected:
  enum Table : int16_t { kFirms = 1, kPeople = 2 };
  static constexpr int16_t kName = 2;  // in both

  // The lines of the input forms. "Rows" is a form of the people for subforms; the method "Noted"
  // tells when it runs.
  void ServeFirms(const std::string& firmForm, const std::string& personForm = kPersonForm) {
    // Callers pass only the lines of the objects; the heading that names each form is added here.
    // Records count from 0 in the order of the lines, so Rio is record 0 though its ID is 1.
    Serve(kDatabase, {{"firm.form", "form \"Entry\"\n" + firmForm},
                      {"person.form", "form \"Entry\"\n" + personForm},
                      {"rows.form", kRowsForm},
                      {"noted.txt", "Alert(\"project\")\n"},
                      {"firms.csv", "ID,Name,Size\n1,Rio,7\n2,Avila,0\n3,Oslo,300\n"},
                      {"people.csv", "Firm,Name\n1,Ann\n1,Bob\n3,Cid\n"}});
  }
  void TearDown() override {
    // Closing the form may run methods, which must not reach into a test that is over.
    gInMethod = nullptr;
    if (entry) Close();
    DatabaseFormsTest::TearDown();
  }

  // A record by its position among all, or kNewRecord.
  void Open(int32_t position, void (*prepare)(saisierec&) = nullptr, Table table = kFirms) {
    entry = std::make_unique<saisierec>(GetTable(table));
    SelectAllRecords(table);
    // Nothing is current when the wanted record is loaded, whatever the selection has left behind.
    UnloadCurrentRecord(table);
    if (position == kNewRecord) {
      LoadRecord(kNewRecord, table);
    } else {
      entry->GetTableContext()->LoadRecordAt(position, {.manyToOne = true, .oneToMany = true});
    }
    entry->recordNumber = State(table).record;
    entry->SetWindow(std::make_unique<VFormWindow>(window));
    // This is the last chance to change the entry before its form hears that it has opened.
    if (prepare) prepare(*entry);
    RecordEntrySendMessage(*entry, kFormOpened);
  }
  // Whatever has happened, nothing may be left raised or taken.
  void Close() {
    RecordEntrySendMessage(*entry, kFormClosed);
    // The entry has to be asked between the closing message and its reset, as it is gone
    // afterwards.
    EXPECT_FALSE(entry->IsBusy());
    EXPECT_EQ(gRecordHost.Current().tablesLeftAlone, TableSet());
    EXPECT_EQ(EntryOfWindow(window), nullptr);
    if (const WindowEntry* served = FindWindowEntry(window)) {
      EXPECT_EQ(served->updateNesting, 0);
      EXPECT_EQ(served->update.function, nullptr);
    }
    entry.reset();
  }

  // All keys are queued before the first one is handled.
  void Keys(std::initializer_list<std::string_view> keys) {
    for (const std::string_view key : keys) UiKey(key);
    Feed(*entry);
  }
  void Type(std::string_view text) {
    UiType(text);
    Feed(*entry);
  }
  void ClickOn(PView name) {
    QueueClick(name);
    Feed(*entry);
    TestAdvance(60);  // so that the next one is no double click
  }
  Point MiddleOf(PView name) {
    const Rect area = Object(name).GetWindowRect();
    // This is a fixed step from the corner, not the true middle. An object at 10,10 gives 70
    // across and 19 down, which in a list falls into one of the upper rows.
    Point middle{static_cast<int16_t>(area.top + 9), static_cast<int16_t>(area.left + 60)};
    // LocalToGlobal converts from the current port, so the window's port must be the current one.
    const StPort port(GetWindowPort(window));
    LocalToGlobal(&middle);
    return middle;
  }
  void Drag(PView from, PView to) {
    constexpr uint16_t kOptionKey = 0x800;
    UiDrag(MiddleOf(from), MiddleOf(to), kOptionKey);
    Feed(*entry);
    // One idle message follows, so that a test sees the form after its idle work.
    RecordEntrySendMessage(*entry, kFormIdle);
  }
  // The result is empty, too, when no object is current.
  std::string EditedText() {
    VText edited;
    if (entry->GetCurrentObject()) entry->GetCurrentObject()->GetEditText(edited);
    PStr<255> text;
    edited.ToPString(text);
    return std::string(text.View());
  }

  // Open makes it and Close destroys it. TearDown closes only what is still here, so a test that
  // resets it itself must have closed the form or mean to skip that.
  std::unique_ptr<saisierec> entry;

 private:
  // The Firm of a person points to the ID of a firm. Ann and Bob therefore belong to Rio and Cid
  // to Oslo, while Avila has nobody.
  static constexpr char kDatabase[] = R"(
database "Entries"
choices "Towns" "Lima" "Quito"
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20 indexed mandatory
  field 3 "Size" integer
  field 4 "Worth" int64
  field 5 "Paid" boolean
  field 6 "Checked" boolean
table 2 "People"
  field 1 "Firm" longint indexed -> 1.1 auto-one auto-many
  field 2 "Name" alpha 20
  field 3 "Town" alpha 20 indexed
form 1 "Entry" input from firm.form
form 2 "Entry" input from person.form
form 2 "Rows" output from rows.form
method "Noted" from noted.txt
user 1 "Designer"
user 2 "Administrator"
data 1 from firms.csv
data 2 from people.csv
)";
  static constexpr char kPersonForm[] = "field Name at 10,10 200x20\n";
  static constexpr char kRowsForm[] =
      "form \"Rows\"\n"
      "limits 0..900 x 0..900\n"
      "markers header 0 detail 20 break 20 footer 20\n"
      "field Name at 2,1 100x18\n"
      "field Town at 110,1 100x18 h=grow\n";
};

}  // namespace zv
