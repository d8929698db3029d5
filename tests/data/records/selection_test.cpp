/*
 * Checks how the numbers of the selected records are kept on the client, and when the server has
 * to be asked for them. The tests count requests, so they fail when a number is right but was
 * fetched once too often. The numbers come in blocks of 64, which are read when needed, given up
 * when memory is short and read again when the selection has outgrown them. Further tests cover
 * the tables left alone, and the bit sets that can become a selection.
 */
#include "data/records/selection.h"

#include <optional>
#include <tuple>

#include "data/records/current_record.h"
#include "data/records/record_bits.h"
#include "tests/data/records/records_fixture.h"
#include "toolbox/core/grow_zone.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

class SelectionTest : public RecordsTest {
 protected:
  // The selection becomes the numbers 0, 10, 20 and so on. Nothing checks that these records exist.
  void SelectNumbers(int32_t count) {
    SetSelectionSize(kFirms, count);
    // Ten times the position makes each number tell its place: 630 can only be at position 63.
    for (int32_t i = 0; i < count; ++i) SetSelectedRecordNumber(i, kFirms, 10 * i);
  }
  // How many requests the work takes.
  template <class Work>
  static uint64_t RequestsOf(const Work& work) {
    const uint64_t before = gLinkHost.Current().requestCount;
    work();
    return gLinkHost.Current().requestCount - before;
  }
  // Checks the number at this position as well as the requests it took to get it.
  static void Expect(int32_t position, uint64_t requests) {
    std::optional<int32_t> record;
    EXPECT_EQ(RequestsOf([&] { record = GetSelectedRecordNumber(position, kFirms); }), requests);
    EXPECT_EQ(record, 10 * position);
  }
};

TEST_F(SelectionTest, NumbersComeInBlocks) {
  SelectNumbers(100);
  Expect(63, 1);
  Expect(64, 1);
  // 63 brought positions 0 to 63, and 64 brought the rest, so these four are known already.
  for (const int32_t position : {0, 62, 65, 99}) Expect(position, 0);
  EXPECT_EQ(GetSelectedRecordNumber(100, kFirms), -1);
  EXPECT_EQ(GetSelectedRecordNumber(-1, kFirms), -1);

  SetSelectedRecordNumber(64, kFirms, 7);
  EXPECT_EQ(GetSelectedRecordNumber(64, kFirms), 7);
  // Puts the regular number back, because Expect relies on ten times the position.
  SetSelectedRecordNumber(64, kFirms, 640);

  // The last block was fetched when it was shorter.
  SetSelectionSize(kFirms, 101);
  SetSelectedRecordNumber(100, kFirms, 1000);
  // Position 100 belongs to the block that starts at 64, which is read again as a whole; 99 then
  // costs nothing.
  Expect(100, 1);
  Expect(99, 0);
  EXPECT_GT(DisposeSelectionCache(kFirms), 0);
  EXPECT_EQ(DisposeSelectionCache(kFirms), 0);
}

TEST_F(SelectionTest, NobodyAsksForThePlaceOfAKnownNumber) {
  SelectNumbers(100);
  Expect(0, 1);
  const auto find = [](int32_t record, int32_t position, uint64_t requests) {
    int32_t found = 0;
    EXPECT_EQ(RequestsOf([&] { found = FindSelectedRecord(record, kFirms); }), requests) << record;
    EXPECT_EQ(found, position) << record;
  };
  find(630, 63, 0);
  find(640, 64, 2);  // its place, and the numbers around it
  find(990, 99, 0);
  // A number that isn't in the blocks at hand may still be selected, so it takes one request to
  // learn that it isn't.
  find(5, -1, 1);
}

TEST_F(SelectionTest, NumbersGiveWayWhenMemoryIsShort) {
  SelectNumbers(100);
  Expect(0, 1);
  Expect(1, 0);
  InstallGrowZone();
  TestMemoryLimit(0);
  // The allocation fails even so, but on the way the cached numbers are given up, which is why
  // position 1 has to be fetched again.
  EXPECT_FALSE(NewHandleKeepReserve(10));
  TestMemoryLimit(-1);
  Expect(1, 1);
  Expect(0, 0);
}

TEST_F(SelectionTest, GrowsPastBlocksThatNobodyRead) {
  SelectNumbers(250);
  SetSelectionSize(kFirms, 100);
  Expect(99, 1);
  SetSelectionSize(kFirms, 250);
  for (int32_t i = 100; i < 250; ++i) SetSelectedRecordNumber(i, kFirms, 10 * i);
  Expect(249, 1);
  // The block from 64 on was read when it ended at 99. It must not be used for 120 without another
  // request.
  Expect(120, 1);
  Expect(130, 1);
  SetSelectionSize(0, 0);
  EXPECT_EQ(State(kFirms).selectionCount, 0);
}

TEST_F(SelectionTest, TablesLeftAloneAreSentUntilTheServerKnowsThem) {
  gRecordHost.Current().tablesLeftAlone.Add(kPeople);
  gLinkHost.Current().alertShowing = true;  // requests fail meanwhile
  SendPeutLoadRec();
  gLinkHost.Current().alertShowing = false;
  // The failed attempt must not count as sent, so the list goes out now, and once it has arrived
  // it isn't sent again.
  EXPECT_EQ(RequestsOf(SendPeutLoadRec), 1u);
  EXPECT_EQ(RequestsOf(SendPeutLoadRec), 0u);
}

TEST_F(SelectionTest, CountsFollowTheServer) {
  EXPECT_EQ(GetRecordsInTable(kPeople), 4);
  OtherClient other;
  other.Do([] {
    LoadRecord(kNewRecord, kFirms);
    SetLongint(kFirms, 1, 9);
  });
  SelectAllRecords(kFirms);
  Expect(0, 0);
  SelectOneRecord(kFirms, 2);
  EXPECT_EQ(GetSelectedRecordNumber(0, kFirms), 2);
  EXPECT_EQ(State(kFirms).selectionCount, 1);
}

TEST_F(SelectionTest, BitsBecomeTheSelection) {
  RecordBits bits;
  struct {
    int32_t records;
    size_t bytes;
  } const sizes[] = {{0, 2}, {1, 4}, {8, 4}, {9, 4}, {16, 4}, {17, 6}};
  for (const auto& [records, bytes] : sizes) {
    ResizeRecordBits(bits, records);
    EXPECT_EQ(bits.size(), bytes) << records;
  }
  bits.assign(bits.size(), 0xFF);
  EXPECT_EQ(CountRecordBits(bits, kFirms), 3) << "bits behind the last record mean nothing";
  EXPECT_EQ(FindNextRecordBit(bits, 2, kFirms), 2);
  EXPECT_EQ(FindNextRecordBit(bits, 3, kFirms), -1);

  // The lowest bit is record 0, so this selects records 0 and 2. The other bytes are still full of
  // ones, but they lie behind the last of the three firms.
  bits[0] = 0b101;
  std::ignore = SendRecordBitsAsSelection(bits, kFirms);
  EXPECT_EQ(State(kFirms).selectionCount, 2);
  EXPECT_EQ(GetSelectedRecordNumber(1, kFirms), 2);
  SizeRecordBitsToTable(bits, kFirms);
  ClearRecordBits(bits, kFirms);
  EXPECT_EQ(CountRecordBits(bits, kFirms), 0);
}

}  // namespace
}  // namespace zv
