// Subrecords that a method lets the user enter in a form.
#include "lang/commands/subrecord_commands.h"

#include "data/records/kept_records.h"
#include "data/records/record_save.h"
#include "tests/forms/runtime/database_forms.h"
#include "tests/lang/values/test_values.h"

namespace zv {
namespace {

// Entry is a form of table 2 and not of the subtable, which is declared here without forms of its
// own.
constexpr char kDatabase[] =
    "database \"Branches\"\n"
    "table 1 \"Firms\"\n"
    "  field 1 \"ID\" longint unique\n"
    "  field 2 \"Branches\" subtable { field 1 \"Name\" alpha 20 }\n"
    "table 2 \"People\"\n"
    "  field 1 \"Name\" alpha 20\n"
    "form 2 \"Entry\" input from entry.form\n"
    "user 1 \"Designer\"\n"
    "user 2 \"Administrator\"\n"
    "data 1 from firms.csv\n";
constexpr char kForm[] =
    "form \"Entry\"\n"
    "button bDelete \"Delete\" at 10,60 70x20 action=7\n"
    "button bCancel \"Cancel\" at 10,90 70x20 action=cancel\n"
    "default bOK \"OK\" at 90,90 70x20 action=accept\n";

class SubrecordFormsTest : public DatabaseFormsTest {
 protected:
  static constexpr int16_t kFirms = 1, kPeople = 2, kBranches = 2;
  // A Point names the vertical place first. {65, 20} lies 65 down and 20 across, within bDelete,
  // which spans 10 to 80 across and 60 to 80 down. Whoever moves a button in kForm has to move its
  // point too.
  static constexpr Point kDelete{65, 20}, kCancel{95, 20}, kOK{95, 100};

  void SetUp() override {
    Serve(kDatabase, {{"entry.form", kForm}, {"firms.csv", "ID\n1\n2\n"}});
    InstallSubrecordCommands();
    // Lends the forms of People to the subtable, so that the commands find "Entry" when they are
    // given Branches.
    GetTable(kFirms).Subtable(kBranches)->forms = GetTable(kPeople)->forms;
    SelectAllRecords(kFirms);
  }
  // How many branches the firm has, and whether the command was accepted.
  static std::pair<size_t, double> After(const char* command) {
    // The command has to run first, since the count and OK are read from what it leaves. The
    // branches come from the record in memory, which needn't be saved.
    EXPECT_EQ(ErrorOf(command), 0) << command;
    const Subrecords* branches =
        GetSubrecordOfField(GetTable(kFirms), State(kFirms).buffer.get(), kBranches);
    return {branches->all.size(), Number("OK")};
  }
};

TEST_F(SubrecordFormsTest, StayWhenTheUserAcceptsThem) {
  using Answer = std::pair<size_t, double>;
  // The click is made before the command that shows the form, so that it is waiting when the form
  // asks for events.
  UiClick(window, kCancel);
  EXPECT_EQ(After("Add subrecord([Firms]Branches;\"Entry\")"), Answer(0, 0));
  UiClick(window, kOK);
  EXPECT_EQ(After("Add subrecord([Firms]Branches;\"Entry\")"), Answer(1, 1));
  // A form that doesn't exist sets OK to 0 without raising an error, and the branch added before
  // stays.
  EXPECT_EQ(After("Add subrecord([Firms]Branches;\"Missing\")"), Answer(1, 0));
  UiClick(window, kCancel);
  EXPECT_EQ(After("Modify subrecord([Firms]Branches;\"Entry\")"), Answer(1, 0));
  // Delete takes the branch away although OK becomes 0, as after Cancel.
  UiClick(window, kDelete);
  EXPECT_EQ(After("Modify subrecord([Firms]Branches;\"Entry\")"), Answer(0, 0));
}

// The debugger, say, or a method beside the form.
TEST_F(SubrecordFormsTest, AreGivenUpAlsoWhenSomethingHasLoadedAnotherFirmMeanwhile) {
  const TableDefinition firms = GetTable(kFirms), branches = firms.Subtable(kBranches);
  // Looks the subrecord up anew each time, as loading a record may replace the buffer that an
  // older pointer leads into.
  const auto current = [&] {
    return GetSubrecordOfField(firms, State(kFirms).buffer.get(), kBranches)->current;
  };
  const auto name = [&](const char* text) {
    SetRecordFieldValue(branches, *current(), 1, AlphaValue(text));
  };
  AppendSubrecord(firms, *State(kFirms).buffer, kBranches, NewRecordBuffer(branches));
  name("Rio");
  State(kFirms).isModified = true;
  // The first round has the firm only in memory, the second has it stored as well.
  for (const bool isStored : {false, true}) {
    if (isStored) {
      ASSERT_TRUE(SaveCurrentRecord(kFirms));
    }
    std::unique_ptr<RecordBuffer> before = CopyRecordBuffer(branches, *current());
    {
      // The braces matter: firm 1 is loaded while the records are kept, and the firm with Rio is
      // back once the block ends.
      const KeptRecords form;
      LoadRecord(1, kFirms);
    }
    ASSERT_TRUE(current()) << isStored;
    name("typed");
    // Puts the copy from before the typing in place of the branch, as giving up a form must.
    ReplaceSubrecord(firms, *State(kFirms).buffer, kBranches, std::move(before));
    TypedValue value;
    GetRecordFieldValue(branches, current(), 1, value);
    EXPECT_EQ(PView(value.alpha), "Rio") << isStored;
  }
}

}  // namespace
}  // namespace zv
