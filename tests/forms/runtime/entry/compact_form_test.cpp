/*
 * Draws the same objects from two stored forms, one of them marked compact, and expects equal
 * pictures. Each form is opened in an entry on the same window, drawn, hashed and closed. Only the
 * two hashes are compared, so a change that affects both formats alike goes unnoticed.
 */
#include "platform/draw/draw_test.h"
#include "tests/forms/runtime/database_forms.h"

namespace zv {
namespace {

// Without texts, which old forms paint on white.
constexpr char kObjects[] = R"(page 1
field Name at 118,21 200x20 border=none
entry vSum at 118,53 80x20 border=none type=real format="##0"
rect - at 10,10 330x70 pen=1
line - at 10,90 330x1
oval - at 20,100 40x30
check vPaid "Paid" at 118,110 100x18
button bDelete "Delete" at 20,140 74x20 action=7
default bOK "OK" at 118,140 74x20 action=accept
)";

TEST_F(DatabaseFormsTest, AFormLooksTheSameInTheFormatOfOldDatabases) {
  Serve(R"(
database "Formats"
table 1 "Firms"
  field 1 "Name" alpha 20
form 1 "New" input from new.form
form 1 "Old" none from old.form
user 1 "Designer"
user 2 "Administrator"
data 1 from firms.csv
)",
        {{"new.form", std::string("form \"New\"\n") + kObjects},
         {"old.form", std::string("form \"Old\"\ncompact\n") + kObjects},
         {"firms.csv", "Name\nRio\n"}});
  uint64_t pictures[2];
  for (const int16_t form : {1, 2}) {
    SelectAllRecords(1);
    saisierec entry(GetTable(1));
    // Picks form 1, "New", and then form 2, "Old", on the same record.
    entry.formIndex = form;
    entry.recordNumber = State(1).record;
    entry.SetWindow(std::make_unique<VFormWindow>(window));
    RecordEntrySendMessage(entry, kFormOpened);
    ASSERT_TRUE(entry.formLoaded);
    DrawFormFrameNow(entry);
    // The area is 200 high and 380 wide and holds every object: the widest ends at 10 + 330 = 340,
    // the lowest at 140 + 20 = 160.
    pictures[form - 1] = DrawTestHash(GetWindowPort(window), {0, 0, 200, 380});
    if (const char* folder = getenv("ZV_SHOTS"))
      UiShot(folder + std::string("/format") + std::to_string(form) + ".png", window);
    // Frees the window for the next entry.
    RecordEntrySendMessage(entry, kFormClosed);
  }
  EXPECT_EQ(pictures[0], pictures[1]);
}

}  // namespace
}  // namespace zv
