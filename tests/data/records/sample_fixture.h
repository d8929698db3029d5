/*
 * Lets tests work on a copy of the sample database through a real server process and the program's
 * own opening steps. The server member is built before SetUp, which loads resources and network
 * components, installs the handlers and then opens the database; TearDown goes the opposite way.
 * The static helpers read and write fields in the buffer of a table's current record, so a record
 * must be loaded before they are used. The test parameter is passed to the server as its option.
 */
#pragma once

#include <filesystem>
#include <sstream>
#include <tuple>

#include "data/pseudores/pseudo_res_manager.h"
#include "net/link/database_open.h"
#include "net/link/database_steps.h"
#include "net/link/query_lines.h"
#include "platform/files/resources.h"
#include "tests/data/records/records_fixture.h"
#include "toolbox/core/swap_templates.h"

namespace zv {

// With numbered firms ("Firm 007") in place of its own.
inline std::string SampleDatabase() {
  const std::string folder = TestSourceFolder() + "/sample/";
  using enum std::filesystem::copy_options;
  std::filesystem::copy(folder, TestHomeFolder(), recursive | overwrite_existing);
  // Comes second, because it overwrites the data that the first copy has just put there.
  std::filesystem::copy(TestSourceFolder() + "/tests/support/firms", TestHomeFolder() + "/data",
                        recursive | overwrite_existing);
  std::stringstream text;
  text << std::ifstream(folder + "contacts.zvt").rdbuf();
  return text.str();
}

// The sample database, opened as the program does, on a server with this option.
class SampleTest : public testing::TestWithParam<const char*> {
 protected:
  enum Table : int16_t { kCompanies = 1, kPeople = 2 };

  void SetUp() override {
    ASSERT_NE(OpenProgramResources(), -1);
    ASSERT_EQ(LoadByteSwapTemplates(), 0);
    // SetUp runs for each test, but a static is initialized once per process, so the handlers are
    // installed a single time. InstallRooms returns a value just to serve as this initializer.
    [[maybe_unused]] static const bool isInstalled = InstallRooms();
    gUserHost.Identity = [](ProcessNumber) { return UserIdentity{"Designer", ""}; };
    ASSERT_TRUE(LoadNetworkComponents());
    Open();
  }
  void TearDown() override {
    Close();
    // The session is closed by now. The address is set to 0 as it is freed, so that no stale one
    // remains, and it goes before the components that made it.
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
  // Virtual, so that a derived fixture can open the database in another way as the last step of
  // SetUp.
  virtual void Open() {
    ASSERT_TRUE(OpenDatabase({"", fServer.Address(), kZvNetTcpKind}));
    ASSERT_GE(CountTables(), 2);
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
    // The string copies the text while the temporary value still exists; a view of it would
    // dangle.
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
    // The count equals the ID only if the IDs run from 1 without gaps: up to 5 there must be five
    // records.
    EXPECT_EQ(SendQuery(table, true), id);
    // Sorted downwards by field 1, position 0 holds the given ID itself.
    AddQueryLine(table, 0, 1, kSortDown);
    std::ignore = SendSort(table);
  }

  // SampleDatabase runs before the server is constructed, so the files are in place when it
  // starts.
  ServerProcess fServer{SampleDatabase(), {GetParam()}};
};

}  // namespace zv
