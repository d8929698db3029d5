// What other processes and clients do to tables and records.

#include "data/pseudores/pseudo_res_manager.h"
#include "data/records/current_record.h"
#include "data/records/form_settings.h"
#include "data/structure/tables.h"
#include "lang/interp/scheduler/record_locks.h"
#include "lang/interp/scheduler/table_edit_access.h"
#include "net/link/link_host.h"
#include "tests/app/program_fixture.h"
#include "tests/app/sample_server.h"
#include "tests/lang/interp/process/test_dialogs.h"

namespace zv {
namespace {

// The number of the sample's table of companies. The tests go from it to the table's definition
// resource and to its state in a process.
constexpr int16_t kCompanies = 1;

class SharingTest : public ProgramTest {
 protected:
  void SetUp() override {
    ProgramTest::SetUp();
    // Set up behind the base fixture, so that an alert is noted in gTestDialogs.shown, where the
    // last test reads its form and texts.
    InstallTestDialogs();
  }
};

// Access is counted. Two begins need two ends: the first end leaves the lock in place and the
// second gives it back, so code that nests its access doesn't lose the right halfway.
TEST_F(SharingTest, GivesTheRightToChangeATableBackAtTheLastEnd) {
  const SampleServer server;
  RunApplication(server, [] {
    const TableDefinition table = GetTable(kCompanies);
    const int16_t definition = GetDefinitionResource(table);
    // The lock is held on the definition resource of the table, and an owner of 0 means that
    // nobody has it.
    const auto isLocked = [=] { return GetPseudoResourceLockOwner("FIZv"_4, definition) != 0; };
    EXPECT_TRUE(BeginTableStructureAccess(table));
    EXPECT_TRUE(BeginTableStructureAccess(table));
    EndTableStructureAccess(table);
    EXPECT_TRUE(isLocked());
    EndTableStructureAccess(table);
    EXPECT_FALSE(isLocked());
  });
}

// A process that was there before gets them too.
TEST_F(SharingTest, MakesNewFieldsKnownToAllProcesses) {
  const SampleServer server;
  RunApplication(server, [] {
    // The other process just waits, so that it has its own state of the tables from before the
    // change. It lives until it gets kQuitMessage at the end.
    const ProcessNumber other = StartProcess({.main = [] { WaitForQuit(); }, .name = "Other"});
    const int16_t definition = GetDefinitionResource(GetTable(kCompanies));
    const int16_t fields = GetTable(kCompanies).FieldCount();

    // A copy of the stored definition is made longer by one field: the header is followed by the
    // field records, and the third of them is added once more at the end.
    const Handle stored = GetPseudoResource("FIZv"_4, definition);
    std::string bytes(*stored, static_cast<size_t>(GetHandleSize(stored)));
    constexpr size_t kSince = 2;  // no field that must be unique
    bytes += bytes.substr(sizeof(TableRecord) + kSince * sizeof(FieldRecord), sizeof(FieldRecord));
    // The count in the header has to grow with the records behind it, or the added field would be
    // left out.
    reinterpret_cast<TableRecord*>(bytes.data())->fieldCount = fields + 1;
    ASSERT_TRUE(PutPseudoResource(bytes, "FIZv"_4, definition));
    gLinkHost.ReloadStructure();

    EXPECT_EQ(GetTable(kCompanies).FieldCount(), fields + 1);
    // This looks at the records of the other process, not at those of the running one, which line
    // up with the new structure anyway.
    const TableState* state = StateOfTable(GetTaskUser(other)->records, kCompanies);
    EXPECT_EQ(std::ssize(state->forms->fields), fields + 1);
    PostProcessMessage(other, kQuitMessage);
  });
}

TEST_F(SharingTest, TellsWhoIsWorkingOnARecord) {
  const SampleServer server;
  RunApplication(server, [] {
    SelectAllRecords(kCompanies);
    const int32_t record = StateOfTable(kCompanies)->record;
    // Being static, it can be used in the lambda without a capture, and it is still there when the
    // other process runs.
    static int32_t lockedRecord;
    lockedRecord = record;
    // With a connection of its own the process counts as another client. This one has the record
    // loaded already, so the other gets it without a lock and can tell who holds it.
    StartProcess({.main =
                      [] {
                        LoadRecord(lockedRecord, kCompanies);
                        EXPECT_TRUE(StateOfTable(kCompanies)->withoutLock);
                        ShowRecordLockedAlert(kCompanies);
                      },
                  .name = "Other",
                  .ownConnection = true});
    // The other process must have come to its end before its alert is looked for.
    WaitYielding([] { return !IsProcessInUse(2); }, 600);
    ASSERT_EQ(gTestDialogs.shown.size(), 1u);
    EXPECT_EQ(gTestDialogs.shown[0].form, "messdejaoccupe");
    EXPECT_EQ(gTestDialogs.shown[0].texts["mess1"], "Designer");
    EXPECT_EQ(gTestDialogs.shown[0].texts["mess3"], "Application");
    EXPECT_NE(WhoLockedRecord(kCompanies, record), 0);
    // The sample has far fewer companies than 100000. A record that doesn't exist is told apart
    // from one that nobody has locked.
    EXPECT_EQ(WhoLockedRecord(kCompanies, 100000), kRecordIsGone);
  });
}

}  // namespace
}  // namespace zv
