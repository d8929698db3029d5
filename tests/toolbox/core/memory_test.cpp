/*
 * Checks handle allocation when memory suffices and when TestMemoryLimit makes it run out. The
 * first tests follow the error kept by gMemoryMgr and the one kept in LastError. The grow zone
 * tests then record in one string who is asked for memory and in which order: caches first, then
 * the dialog and the reserve.
 */
#include "toolbox/core/memory.h"

#include <gtest/gtest.h>

#include <string_view>

#include "platform/base/clock.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/grow_zone.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/memory_pressure.h"

namespace zv {
namespace {

// Takes the length from the handle, so zero bytes inside the block are compared too.
std::string_view BytesOf(Handle handle) {
  return {*handle, static_cast<size_t>(GetHandleSize(handle))};
}

TEST(MemoryTest, GrowsWithZerosAndNotesFailures) {
  OwnedHandle handle = gMemoryMgr.NewHandleFromData("abc", 3);
  ASSERT_TRUE(gMemoryMgr.SetHandleSizeClear(handle.get(), 6));
  EXPECT_EQ(BytesOf(handle.get()), std::string_view("abc\0\0\0", 6));

  // A limit of 0 makes growth and duplication fail, and -1 lifts it; the handle must keep its 6
  // bytes after the failed growth.
  TestMemoryLimit(0);
  EXPECT_FALSE(gMemoryMgr.SetHandleSize(handle.get(), 1 << 20));
  EXPECT_EQ(gMemoryMgr.GetLastError(), kMemoryFull);
  EXPECT_EQ(gMemoryMgr.GetHandleSize(handle.get()), 6);
  EXPECT_FALSE(gMemoryMgr.DuplicateHandle(handle.get()));
  TestMemoryLimit(-1);
  EXPECT_EQ(BytesOf(gMemoryMgr.DuplicateHandle(handle.get()).get()), BytesOf(handle.get()));
  EXPECT_EQ(gMemoryMgr.GetLastError(), 0);
}

TEST(LastErrorTest, KeepsTheResultOfEachCall) {
  EXPECT_FALSE(NewHandleErr(-1));
  EXPECT_EQ(LastError, kMemoryFull);

  OwnedHandle handle = NewHandleErr(4);
  EXPECT_EQ(LastError, 0);
  std::fill_n(*handle, 4, 'a');
  // Only the bytes gained, 4 to 7, get the blank; the four letters stay.
  SetHandleSizeZeroFill(handle.get(), 8, ' ');
  EXPECT_EQ(BytesOf(handle.get()), "aaaa    ");
  EXPECT_EQ(BytesOf(CopyHandleErr(handle.get()).get()), "aaaa    ");

  LastError = 5;
  // Disposing of a null handle succeeds and does not touch LastError, hence the 5 remains.
  Handle none = nullptr;
  EXPECT_EQ(DisposeHandleVar(none), 0);
  EXPECT_EQ(LastError, 5);
  // Ownership is given up first, or the handle would be disposed of a second time when its owner
  // ends.
  Handle raw = handle.release();
  EXPECT_EQ(DisposeHandleVar(raw), 0);
  EXPECT_EQ(raw, nullptr);
  EXPECT_EQ(LastError, 0);
}

// Plays the caches of higher rooms and the dialog that says that memory is low.
class GrowZoneTest : public testing::Test {
 protected:
  static inline std::string gAsked;
  static inline int32_t gPicturesFree;

  void SetUp() override {
    gAsked.clear();
    gPicturesFree = 0;
    AtMemoryPressure(kFreePictures, [](int32_t) {
      gAsked += "pictures ";
      return gPicturesFree;
    });
    AtMemoryPressure(kFreeWebPages, [](int32_t) {
      gAsked += "web ";
      return 0;
    });
    gDialogHost.MemoryIsLow = [](int16_t dialog) { gAsked += std::to_string(dialog); };
    TestClock();
    InstallGrowZone();
    // Set last, so that the steps before it still get memory.
    TestMemoryLimit(0);
  }
  void TearDown() override {
    // The limit and the hold on the reserve must be gone, and the clock moved on, before the
    // reserve is asked to come back; the next test needs it whole.
    TestMemoryLimit(-1);
    gReserveIsHeld = false;
    TestAdvance(600);
    RestoreEmergencyReserve();
    EXPECT_FALSE(ReserveReleased());
    TestClock(nullptr);
  }
};

TEST_F(GrowZoneTest, UsesTheReserveOnlyWhenCachesGaveTooLittle) {
  // The picture cache claims 100000 bytes, more than the 70000 wanted, so neither web pages nor
  // the reserve are tried. The limit still stands, and the allocation fails all the same.
  gPicturesFree = 100000;
  EXPECT_FALSE(NewHandleErr(70000));  // nothing was really freed
  EXPECT_EQ(gAsked.substr(0, 9), "pictures ");
  EXPECT_EQ(gAsked.find("web"), std::string::npos);
  EXPECT_FALSE(ReserveReleased());

  gPicturesFree = 0;
  gAsked.clear();
  EXPECT_TRUE(NewHandleErr(10));
  // With both caches giving 0, dialog 900 is shown and the reserve supplies the 10 bytes.
  EXPECT_EQ(gAsked, "pictures web 900");
  EXPECT_TRUE(ReserveReleased());
}

TEST_F(GrowZoneTest, SparesTheReserveForWhoeverAsksFor) {
  EXPECT_FALSE(NewHandleKeepReserve(10));
  EXPECT_EQ(LastError, kMemoryFull);
  gReserveIsHeld = true;
  EXPECT_FALSE(NewHandleErr(10));
  EXPECT_FALSE(ReserveReleased());
}

}  // namespace
}  // namespace zv
