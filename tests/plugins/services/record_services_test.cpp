/*
 * Moves through, changes, queries and sorts records by calling the services as a plug-in would,
 * with one block that carries both the question and the answer. The tests prepare their state with
 * commands through Run, ask with Ask and look at the returned copy or at the name of the current
 * firm. Selection, current record and sets stay in the host between calls, so the order of steps
 * within a test matters.
 */
#include "net/link/user_host.h"
#include "net/protocol/query_records.h"
#include "net/protocol/result_codes.h"
#include "tests/plugins/services/services_fixture.h"

namespace zv {
namespace {

using RecordServices = ServicesTest;

TEST_F(RecordServices, WalkThroughTheSelection) {
  Run("Select all records");
  // Moves, then reads field 2. Ask returns a copy of the block, so the error of the reading
  // survives the later question for the position.
  const auto at = [](int16_t selector) {
    Ask(selector, OfTable(kFirms));
    const HostCallBlock name = Ask(kZvReadField, OfTable(kFirms, 2));
    return std::to_string(Ask(kZvSelectedPosition, OfTable(kFirms)).long1) + " " +
           (name.error ? std::to_string(name.error) : TextIn(name.name));
  };
  EXPECT_EQ(at(kZvFirstRecord), "0 Rio");
  EXPECT_EQ(at(kZvNextRecord), "1 Avila");
  EXPECT_EQ(at(kZvNextRecord), "2 Oslo");
  // Positions count from 0, so 3 is one behind the last of three firms and there is no record to
  // read.
  EXPECT_EQ(at(kZvNextRecord), "3 4004");
  EXPECT_EQ(Ask(kZvIsBehindSelection, OfTable(kFirms)).long1, 1);
  EXPECT_EQ(at(kZvFirstRecord), "0 Rio");
  EXPECT_EQ(at(kZvPreviousRecord), "17000000 4004");
  // From before the selection, the next record doesn't lead back in. First record is what brings
  // it back, as it did above from behind the end.
  EXPECT_EQ(at(kZvNextRecord), "17000000 4004");
  EXPECT_EQ(Ask(kZvIsBeforeSelection, OfTable(kFirms)).long1, 1);

  HostCallBlock place = OfTable(kFirms);
  place.longArg0 = 2;
  EXPECT_EQ(Ask(kZvGoToPosition, place).error, 0);
  EXPECT_EQ(FirmName(), "Oslo");
  place.longArg0 = 3;
  EXPECT_EQ(Ask(kZvGoToPosition, place).error, kZvNoSuchRecord);
  // Here longArg0 is a record number and no longer a position, and the selection shrinks to that
  // one record.
  place.longArg0 = 1;
  EXPECT_EQ(Ask(kZvGoToRecord, place).error, 0);
  EXPECT_EQ(Ask(kZvCountSelection, place).long1, 1);
  EXPECT_EQ(Ask(kZvRecordNumber, place).longArg0, 1);
  for (const int16_t table : {-1, 0, 3})
    EXPECT_EQ(Ask(kZvFirstRecord, OfTable(table)).error, kZvNoSuchTable);
}

TEST_F(RecordServices, CreateStoreAndDelete) {
  Ask(kZvCreateRecord, OfTable(kFirms));
  HostCallBlock value = OfTable(kFirms, 1);
  value.long5 = 9;
  EXPECT_EQ(Ask(kZvWriteField, value).error, 0);
  EXPECT_EQ(Ask(kZvStoreRecord, OfTable(kFirms)).error, 0);
  // Storing a new record makes it the whole selection, while the table grows from three records to
  // four.
  EXPECT_EQ(Ask(kZvCountSelection, OfTable(kFirms)).long1, 1);
  EXPECT_EQ(Evaluate("Records in table"), 4);

  // The number is taken.
  Ask(kZvCreateRecord, OfTable(kFirms));
  Ask(kZvWriteField, value);
  EXPECT_NE(Ask(kZvStoreRecord, OfTable(kFirms)).error, 0);

  Run("Select all records");
  gUserHost.BelongsToGroup = [](int16_t) { return false; };
  EXPECT_EQ(Ask(kZvDeleteSelection, OfTable(kFirms)).error, kZvNoAccess);
  // A refused deletion still empties the selection although the records stay, so they must be
  // selected again before the second attempt.
  EXPECT_EQ(Ask(kZvCountSelection, OfTable(kFirms)).long1, 0);
  gUserHost.BelongsToGroup = [](int16_t) { return true; };
  EXPECT_EQ(Evaluate("Records in table"), 4);
  Run("Select all records");
  EXPECT_EQ(Ask(kZvDeleteSelection, OfTable(kFirms)).error, 0);
  EXPECT_EQ(Evaluate("Records in table"), 0);
}

TEST_F(RecordServices, TellWhoStoresWhatOthersHold) {
  OtherClient other;
  other.Do([] { LoadRecord(0, kFirms); });
  Run("Select all records");
  HostCallBlock value = OfTable(kFirms, 1);
  value.long5 = 9;
  Ask(kZvWriteField, value);
  // The other client has record 0 loaded, and the server's own result code reaches the plug-in
  // unchanged.
  EXPECT_EQ(Ask(kZvStoreRecord, OfTable(kFirms)).error, ServerResult::kRecordInUse);
  Run("Next record");
  EXPECT_EQ(Ask(kZvStoreRecord, OfTable(kFirms)).error, 0);
}

TEST_F(RecordServices, FollowRelations) {
  Run("Select all records([People])");
  HostCallBlock first = OfTable(kPeople);
  // With this flag the firm of the first person is loaded too, so its name can be read though no
  // firm was selected.
  first.flag1 = 1;
  Ask(kZvFirstRecord, first);
  EXPECT_EQ(FirmName(), "Rio");
  Ask(kZvSelectRelatedMany, OfTable(kFirms));
  EXPECT_EQ(Ask(kZvCountSelection, OfTable(kPeople)).long1, 2);
}

TEST_F(RecordServices, QueryAndSort) {
  // Ask would copy the block alone and lose the criteria that lie behind it, so this passes the
  // address within the larger struct. There is room for four criteria, and the copying doesn't
  // check that.
  const auto run = [](int16_t selector, const std::vector<ZvCriterion>& criteria) {
    BlockWithCriteria call{.block = OfTable(kFirms), .count = int16_t(criteria.size())};
    std::ranges::copy(criteria, call.criteria);
    PluginCallback(static_cast<int16_t>(-selector), &call.block);
    return call.block.error;
  };
  ZvCriterion turnover{.field = 4, .op = kIsGreater, .value = {}};
  const double least = 50;
  std::memcpy(turnover.value, &least, sizeof least);
  EXPECT_EQ(run(kZvQueryTable, {turnover}), 0);
  EXPECT_EQ(Ask(kZvCountSelection, OfTable(kFirms)).long1, 2);
  EXPECT_EQ(FirmName(), "Rio");

  ZvCriterion name{.conjunction = kAndLine, .field = 2, .op = kIsEqual, .value = {}};
  // Texts go in as Pascal strings. The @ stands for any ending and case doesn't count, so of the
  // two firms above 50 only Oslo is left.
  PBuffer(name.value).Assign("os@");
  EXPECT_EQ(run(kZvQueryTable, {turnover, name}), 0);
  EXPECT_EQ(FirmName(), "Oslo");
  name.value[0] = 255;  // more than there can be
  EXPECT_EQ(run(kZvQueryTable, {name}), 0);
  EXPECT_EQ(run(kZvQueryTable, {{.field = 99, .value = {}}}), kZvNoSuchField);

  Run("Select all records");
  // In sorting, op gives the direction: 5 puts Rio first, so it is descending, and 0 puts Avila
  // first.
  EXPECT_EQ(run(kZvSortSelection, {{.field = 2, .op = 5, .value = {}}}), 0);
  EXPECT_EQ(FirmName(), "Rio");
  EXPECT_EQ(run(kZvSortSelection, {{.field = 2, .op = 0, .value = {}}}), 0);
  EXPECT_EQ(FirmName(), "Avila");
}

TEST_F(RecordServices, KeepRecordsInSets) {
  Run("Select all records\nNext record");
  const HostCallBlock all = Named("all", OfTable(kFirms)), one = Named("one", OfTable(kFirms));
  EXPECT_EQ(Ask(kZvMakeSet, all).error, 0);
  EXPECT_EQ(Ask(kZvMakeEmptySet, one).error, 0);
  // Adds just the current record, Avila, whereas making a set above took the whole selection.
  EXPECT_EQ(Ask(kZvAddToSet, one).error, 0);
  EXPECT_EQ(Ask(kZvUseSet, one).error, 0);
  EXPECT_EQ(FirmName(), "Avila");
  EXPECT_EQ(Ask(kZvUseSet, all).error, 0);
  EXPECT_EQ(Ask(kZvCountSelection, OfTable(kFirms)).long1, 3);
  EXPECT_EQ(Ask(kZvDeleteSet, all).error, 0);
  EXPECT_NE(Ask(kZvUseSet, all).error, 0);
  // Using a set that is gone fails and leaves the selection of three as it was.
  EXPECT_EQ(Ask(kZvCountSelection, OfTable(kFirms)).long1, 3);
}

}  // namespace
}  // namespace zv
