// The whole program against a real server, without a window: it opens the sample database, works
// with its records and quits.

#include "data/records/current_record.h"
#include "data/structure/tables.h"
#include "lang/values/value_ops.h"
#include "tests/app/program_fixture.h"
#include "tests/app/sample_server.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr int16_t kCompanies = 1, kName = 2;

using SessionTest = ProgramTest;

TEST_F(SessionTest, OpensTheSampleAndQuits) {
  const SampleServer server;
  RunApplication(server, [] {
    EXPECT_EQ(CountTables(), 2);
    EXPECT_EQ(GetTableName(kCompanies), "Companies");
    EXPECT_EQ(GetCurrentUserId(), 1);
    EXPECT_TRUE(HasDesignAccess());

    SelectAllRecords(kCompanies);
    const TableState& companies = *StateOfTable(kCompanies);
    EXPECT_EQ(companies.selectionCount, 120);
    EXPECT_TRUE(companies.isLoaded);
    TypedValue name{};
    GetRecordFieldValue(GetTable(kCompanies), companies.buffer.get(), kName, name);
    EXPECT_EQ(ValueText(name), "Firm 001");
  });
  EXPECT_TRUE(gOpened);
  EXPECT_EQ(CountTables(), 0);
}

}  // namespace
}  // namespace zv
