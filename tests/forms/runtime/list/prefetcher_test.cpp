/*
 * Checks that the rows of a list look the same whether their fields are fetched row by row or a
 * page at a time. Most tests draw the window, take a hash of its picture, then tamper with the
 * learned list of fields, the answers of the server or the records, and draw again. The learned
 * list is the pseudo resource LAYc under the number of the form; one drawing leaves it behind and
 * the next ones use it.
 */
#include "forms/runtime/list/prefetcher.h"

#include "data/records/record_save.h"
#include "net/link/link_host.h"
#include "platform/draw/draw_test.h"
#include "tests/forms/runtime/list/list_fixture.h"
#include "tests/support/damage.h"

namespace zv {
namespace {

class PrefetcherTest : public ListWindowTest {
 protected:
  // Answers how many requests it took.
  uint64_t DrawAnew() {
    // An unchanged window has nothing to draw and would ask for nothing, so it is invalidated
    // before the count is taken.
    list->window.Invalidate();
    const uint64_t before = gLinkHost.Current().requestCount;
    DrawFormFrameNow(*list);
    return gLinkHost.Current().requestCount - before;
  }
  uint64_t Picture() {
    Rect content;
    return DrawTestHash(GetWindowPort(window), *GetWindowPortBounds(window, &content));
  }
};

// The first display has learned what the rows read.
TEST_F(PrefetcherTest, APageComesWithOneRequestAndLooksTheSame) {
  const uint64_t singly = Picture();
  EXPECT_EQ(DrawAnew(), 1u);
  EXPECT_EQ(Picture(), singly);
  const Handle learned = GetPseudoResource("LAYc"_4, list->GetFormId());
  ASSERT_TRUE(learned);
  EXPECT_GE(GetHandleSize(learned), 10 + 2 * 6);
  (*learned)[7] = 9;  // another version is none that this client can read
  DrawAnew();
  EXPECT_EQ(Picture(), singly);
}

TEST_F(PrefetcherTest, TheFirstRowOfANewFormTellsWhatTheOthersRead) {
  for (int32_t i = 0; i < 5; ++i) {
    LoadRecord(kNewRecord, kFirms);
    RecordBuffer& firm = *State(kFirms).buffer;
    SetRecordFieldValue(GetTable(kFirms), firm, kID, LongValue(10 + i));
    SetRecordFieldValue(GetTable(kFirms), firm, kName, AlphaValue("Lima"));
    ASSERT_TRUE(SaveCurrentRecord(kFirms));
  }
  SelectAllRecords(kFirms);
  UnloadCurrentRecord(kFirms);
  list->Refresh();
  DrawAnew();
  const uint64_t known = Picture();
  // With the list of fields gone the drawing must learn it again: one request for the first row,
  // one for the rows after it and one for what was learned, 3 in all.
  ASSERT_TRUE(RemovePseudoResourceById("LAYc"_4, list->GetFormId()));
  constexpr uint64_t kFirstRow = 1, kOthers = 1, kLearned = 1;
  EXPECT_EQ(DrawAnew(), kFirstRow + kOthers + kLearned);
  EXPECT_EQ(Picture(), known);
}

TEST_F(PrefetcherTest, ADamagedListOfFieldsLeavesTheRowsAsTheyAre) {
  const uint64_t singly = Picture();
  DrawAnew();
  const Handle learned = GetPseudoResource("LAYc"_4, list->GetFormId());
  ASSERT_TRUE(learned);
  // A copy, since the loop replaces the resource. Each attempt damages this sound text and not the
  // result of the attempt before.
  const std::string stored(*learned, static_cast<size_t>(GetHandleSize(learned)));
  std::mt19937 random(25);
  for (int attempt = 0; attempt < 200; ++attempt) {
    std::ignore = PutPseudoResource(Damaged(stored, random), "LAYc"_4, list->GetFormId());
    DrawAnew();
    ASSERT_EQ(Picture(), singly) << attempt;
  }
}

TEST_F(PrefetcherTest, AListOfFieldsIsTakenAsAWholeOrNotAtAll) {
  const auto describe = [](std::initializer_list<int16_t> numbers) {
    ByteWriter bytes;
    for (const int16_t number : numbers) bytes.U16(static_cast<uint16_t>(number));
    return std::string(bytes.View());
  };
  const auto isValid = [](const std::string& stored) {
    return IsValidPrefetchDescription(stored, kFirms);
  };
  constexpr int16_t kVersion = 1, kBeyond = 1000;
  // Four numbers of 16 bits come first. The first of them counts the groups of three at the end,
  // the second the tables in between: 4 + 1 + 3 makes 8 numbers here, 4 + 1 makes 5 in the next
  // case. One byte more, or a cut after the fourth number, is refused.
  const std::string sound = describe({1, 1, kFirms, kVersion, kFirms, kFirms, 0, 0});
  EXPECT_TRUE(isValid(sound));
  EXPECT_TRUE(isValid(describe({0, 1, kFirms, kVersion, -kFirms})));
  EXPECT_FALSE(isValid(sound + '\0'));
  EXPECT_FALSE(isValid(sound.substr(0, 8)));
  EXPECT_FALSE(isValid(describe({0, 0, kFirms, kVersion}))) << "no table";
  EXPECT_FALSE(isValid(describe({0, 1, kFirms, kVersion, 0})));
  EXPECT_FALSE(isValid(describe({1, 1, kFirms, kVersion, kFirms, kFirms, kBeyond, 0})));
  EXPECT_FALSE(isValid(describe({0, 1, kFirms, kVersion + 1, kFirms})));
}

class DamagedPagesTest : public PrefetcherTest {
 protected:
  DamagedPagesTest() { serverOptions = {"--damage=1", "--damage-only=189"}; }
};

// Wrong values can't be told from right ones, but a page that makes no sense is asked for row by
// row.
TEST_F(DamagedPagesTest, AreNoHarm) {
  const uint64_t singly = Picture();
  int refused = 0;
  for (int page = 0; page < 300; ++page) {
    // One request means that the page was accepted, more that the rows were asked for singly. Over
    // 30 of the 300 pages must end so, or the damage has hardly been tried.
    if (DrawAnew() > 1) {
      ++refused;
      SelectAllRecords(kFirms);  // numbers of records were damaged with others
      DrawAnew();
    }
  }
  EXPECT_GT(refused, 30);
  EXPECT_NE(singly, 0u);
}

TEST_F(PrefetcherTest, WhatAMethodOfARowSavesIsStored) {
  // Records count from 0, so only the second row saves, in the middle of the drawing. Its name
  // must be stored, and no lock may be left behind.
  gInMethod = [](PView, int32_t event) {
    if (event != kEventRow || State(kFirms).record != 1) return;
    LoadRecord(1, kFirms);
    SetRecordFieldValue(GetTable(kFirms), *State(kFirms).buffer, kName, AlphaValue("Lima"));
    EXPECT_TRUE(UpdateRecord(kFirms));
  };
  DrawAnew();
  gInMethod = nullptr;
  EXPECT_EQ(Names(kFirms), "Rio Lima Oslo");
  EXPECT_FALSE(IsLocked(kFirms, 1));
}

}  // namespace
}  // namespace zv
