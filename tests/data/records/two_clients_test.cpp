// Work with the sample database: two clients at once on one server.

#include <filesystem>
#include <sstream>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/records/record_save.h"
#include "data/records/relations.h"
#include "data/records/table_context.h"
#include "data/records/transaction.h"
#include "net/link/database_open.h"
#include "platform/resources.h"
#include "tests/data/records/records_fixture.h"
#include "toolbox/core/swap_templates.h"

namespace zv {
namespace {

enum Table : int16_t { kCompanies = 1, kPeople = 2 };

std::string SampleDatabase() {
  const std::string folder = TestSourceFolder() + "/sample/";
  using enum std::filesystem::copy_options;
  std::filesystem::copy(folder, TestHomeFolder(), recursive | overwrite_existing);
  std::stringstream text;
  text << std::ifstream(folder + "contacts.zvt").rdbuf();
  return text.str();
}

class TwoClientsTest : public testing::TestWithParam<const char*> {
 protected:
  void SetUp() override {
    ASSERT_NE(OpenProgramResources(), -1);
    ASSERT_EQ(LoadByteSwapTemplates(), 0);
    [[maybe_unused]] static const bool isInstalled = InstallRooms();
    gUserHost.Identity = [](ProcessNumber) { return UserIdentity{"Designer", ""}; };
    ASSERT_TRUE(LoadNetworkComponents());
    Open();
  }
  void TearDown() override {
    Close();
    FreeServerAddress(std::exchange(gCurrentServer.address, 0), DefaultNetworkComponent());
    UnloadNetworkComponents();
  }

  static bool InstallRooms() {
    InstallTcpComponent();
    InstallRequestLink();
    InstallPseudoResources();
    InstallTables();
    InstallRecords();
    return true;
  }
  void Open() {
    ASSERT_TRUE(OpenDatabase({"", fServer.Address(), kZvNetTcpKind}));
    ASSERT_EQ(CountTables(), 2);
  }
  static void Close() {
    RunDatabaseCloseSteps(kReleaseSemaphores, kUnloadNetwork, false);
    CloseServerSession();
  }

  static TableState& State(int16_t table) { return *StateOfTable(table); }
  static TypedValue Value(int16_t table, int16_t field) {
    TypedValue value;
    GetRecordFieldValue(GetTable(table), State(table).buffer.get(), field, value);
    return value;
  }
  static std::string Name(int16_t table, int16_t field) {
    return std::string(PView(Value(table, field).alpha));
  }
  static void Set(int16_t table, int16_t field, PView text) {
    TypedValue value{};
    value.type = kZvAlpha;
    PBuffer(value.alpha).Assign(text);
    SetRecordFieldValue(GetTable(table), *State(table).buffer, field, value);
  }
  static void Set(int16_t table, int16_t field, int32_t number) {
    TypedValue value{};
    value.type = kZvLongint;
    value.longint = number;
    SetRecordFieldValue(GetTable(table), *State(table).buffer, field, value);
  }
  // Selects the records up to an ID, the highest one first.
  static void SelectUpTo(int16_t table, int32_t id) {
    TypedValue value{};
    value.type = kZvLongint;
    value.longint = id;
    AddQueryLine(table, 0, 1, kIsLessOrEqual, &value);
    EXPECT_EQ(SendQuery(table, true), id);
    AddQueryLine(table, 0, 1, kSortDown);
    SendSort(table);
  }

  ServerProcess fServer{SampleDatabase(), {GetParam()}};
};

INSTANTIATE_TEST_SUITE_P(Servers, TwoClientsTest,
                         testing::Values("--push", "--order=little", "--mask=A1B2C3D4"));

TEST_P(TwoClientsTest, QuerySortRelateChangeAndDelete) {
  OtherClient other;
  SelectUpTo(kCompanies, 70);
  EXPECT_EQ(GetSelectedRecordNumber(0, kCompanies), 69);
  EXPECT_EQ(GetSelectedRecordNumber(69, kCompanies), 0);

  const Counted<VDBTableContext> companies = VDBTableContext::Make(GetTable(kCompanies));
  ASSERT_TRUE(companies->LoadRecordAt(69, {.oneToMany = true}));
  EXPECT_EQ(Name(kCompanies, 2), "Firm 001");
  EXPECT_EQ(Value(kCompanies, 3).date.year, 1986);
  EXPECT_EQ(Value(kCompanies, 5).real, 12000);
  const int32_t employees = State(kPeople).selectionCount;
  EXPECT_GT(employees, 0);

  LoadRecord(GetSelectedRecordNumber(0, kPeople), kPeople, {.manyToOne = true});
  EXPECT_EQ(State(kCompanies).record, 0);
  other.Do([&] {
    LoadRecord(0, kCompanies, {.oneToMany = true});
    EXPECT_TRUE(State(kCompanies).lockedByOther);
    EXPECT_EQ(State(kPeople).selectionCount, employees);
  });

  Set(kCompanies, 2, "Renamed, and much longer");
  EXPECT_TRUE(SaveCurrentRecordAndRelated(kPeople, {}, true));
  UnloadCurrentRecord(kPeople);
  UnloadCurrentRecord(kCompanies);
  other.Do([] {
    LoadRecord(0, kCompanies);
    EXPECT_FALSE(State(kCompanies).lockedByOther);
    EXPECT_EQ(Name(kCompanies, 2), "Renamed, and much longer");
    EXPECT_TRUE(DeleteRecordOnServer(kCompanies, 0, true));
  });
  SelectAllRecords(kCompanies);
  EXPECT_EQ(GetSelectedRecordNumber(0, kCompanies), 1);

  GotoRecordNumber(1, kCompanies, true);
  EXPECT_TRUE(JoinSelections(kCompanies, kPeople));
  EXPECT_GT(State(kPeople).selectionCount, 0);
}

TEST_P(TwoClientsTest, TransactionsAndTheEndOfTheServer) {
  {
    OtherClient other;
    SelectAllRecords(kCompanies);
    const int32_t before = State(kCompanies).selectionCount;
    ASSERT_TRUE(StartTransaction());
    LoadRecord(kNewRecord, kCompanies);
    Set(kCompanies, 1, 5000);
    Set(kCompanies, 2, "New firm");
    EXPECT_TRUE(SaveCurrentRecord(kCompanies));
    EXPECT_EQ(State(kCompanies).record, kFirstTransactionRecord);
    ValidateTransaction();
    EXPECT_EQ(ProcessOK(), 1);
    EXPECT_EQ(Name(kCompanies, 2), "New firm");
    other.Do([&] {
      SelectAllRecords(kCompanies);
      EXPECT_EQ(State(kCompanies).selectionCount, before + 1);
    });
  }
  const int32_t record = State(kCompanies).record;
  fServer.Kill();
  LoadRecord(0, kCompanies);
  EXPECT_FALSE(State(kCompanies).isLoaded);
  EXPECT_TRUE(RecordAbortFlag());
  Close();

  fServer.Restart();
  Open();
  LoadRecord(record, kCompanies);
  EXPECT_EQ(Name(kCompanies, 2), "New firm");
}

}  // namespace
}  // namespace zv
