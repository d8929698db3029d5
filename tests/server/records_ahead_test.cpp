/*
 * Reads four hundred records in a row through RecordsAhead while the same Records object replaces
 * and deletes some of them, and checks that each Load gives what Records holds at that moment, not
 * what was fetched earlier.
 */
#include "server/records_ahead.h"

#include "tests/server/test_server.h"

namespace zv::server {
namespace {

constexpr int kTable = 9, kRecords = 400;

std::string TextOf(int32_t record) { return "record " + std::to_string(record); }

// While they are read in a row, so that the next ones are here already.
TEST(RecordsAhead, AreThoseOfTheDatabaseAfterEachChange) {
  Store store(MakeTestDatabase(), Store::kOpen);
  const Schema schema;
  Records records(store, schema);
  for (int32_t record = 0; record < kRecords; ++record) records.Create(kTable, TextOf(record));

  RecordsAhead ahead(records);
  int32_t next = 0;
  const auto readTo = [&](int32_t end) {
    for (; next < end; ++next) ASSERT_EQ(TextOf(next), ahead.Load(kTable, next));
  };
  readTo(100);
  records.Replace(kTable, 100, "changed");
  EXPECT_EQ("changed", ahead.Load(kTable, 100));
  records.Delete(kTable, 101);
  EXPECT_EQ("", ahead.Load(kTable, 101));
  next = 102;
  readTo(150);
  {
    // Ends with the block and takes both replacements back. Record 230 is not loaded in here, so
    // its first text must return when reading goes on at 229.
    const Change takenBack(store);
    records.Replace(kTable, 180, "never");
    readTo(180);
    EXPECT_EQ("never", ahead.Load(kTable, 180));
    records.Replace(kTable, 230, "never");
    next = 181;
    readTo(229);
  }
  readTo(kRecords);
  EXPECT_EQ("", ahead.Load(kTable, kRecords));
}

}  // namespace
}  // namespace zv::server
