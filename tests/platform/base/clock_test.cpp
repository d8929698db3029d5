/*
 * Checks the program's clock both stopped, where only TestAdvance moves it, and real. Ticks,
 * uptime, local dates and UTC must agree with each other and follow the machine's time zone. The
 * fixture restores the real clock and UTC after each test, since both are shared by the whole
 * process.
 */
#include "platform/base/clock.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <time.h>

namespace zv {
namespace {

class Clock : public testing::Test {
 protected:
  void SetZone(const char* zone) {
    setenv("TZ", zone, 1);
    tzset();
  }
  void TearDown() override {
    TestClock(nullptr);
    SetZone("UTC");
  }
};

TEST_F(Clock, StandsStillUntilAdvanced) {
  TestClock("2024-02-29 23:59:59", 100);
  uint32_t before, after;
  GetDateTime(&before);
  const uint64_t up = UpTime();
  EXPECT_EQ(TickCount(), 100u);
  EXPECT_EQ(UpTime(), up);
  // Sixty ticks make one second, which carries the date over the end of a leap day; uptime counts
  // the same second in nanoseconds.
  for (uint32_t ticks = 101; ticks <= 160; ++ticks) {
    TestAdvance(1);
    ASSERT_EQ(TickCount(), ticks);
  }
  EXPECT_EQ(UpTime() - up, 1000000000u);
  EXPECT_EQ(ReadDateTime(&after), 0);
  EXPECT_EQ(after - before, 1u);
  EXPECT_EQ(after % 86400, 0u) << "midnight";
}

TEST_F(Clock, RealOneRunsOn) {
  const uint32_t ticks = TickCount();
  EXPECT_GE(ticks, 1000000u);
  uint64_t microseconds;
  Microseconds(&microseconds);
  // Each clock is read after the one it is compared with, so it can only be equal or ahead. The 1
  // below makes up for rounding.
  EXPECT_GE(UpTime() / 1000, microseconds);
  EXPECT_GE(microseconds * 60 / 1000000 + 1, ticks);
}

TEST_F(Clock, TicksWrap) {
  TestClock("2024-01-01 00:00:00", UINT32_MAX);
  TestAdvance(2);
  EXPECT_EQ(TickCount(), 1u);
}

TEST_F(Clock, DatesAreLocal) {
  // 2024-07-01 12:00 is 3802680000 seconds after the start of 1904.
  const struct {
    const char* zone;
    int32_t offset;
    bool daylight;
  } cases[] = {
      {"UTC", 0, false}, {"CET-1CEST,M3.5.0,M10.5.0/3", 7200, true}, {"NST3:30", -12600, false}};
  for (const auto& [zone, offset, daylight] : cases) {
    SetZone(zone);
    TestClock("2024-07-01 12:00:00");
    uint32_t local;
    GetDateTime(&local);
    EXPECT_EQ(local, 3802680000u) << zone;
    EXPECT_EQ(UTCToSeconds(CurrentUTCDateTime()), int64_t{3802680000} - offset) << zone;
    int32_t location;
    ReadLocation(&location);
    // The low 24 bits hold the signed offset, and shifting up and down again extends its sign. The
    // top byte tells whether it is daylight time.
    EXPECT_EQ(location << 8 >> 8, offset) << zone;
    EXPECT_EQ(location >> 24 != 0, daylight) << zone;
  }
}

// As when somebody travels with the program open.
TEST_F(Clock, FollowsTheZoneOfTheMachine) {
  SetZone("UTC");
  TestClock("2024-07-01 12:00:00");
  uint32_t before, after;
  GetDateTime(&before);
  // No tzset here, unlike in SetZone: the clock has to notice the change by itself within a
  // second.
  setenv("TZ", "EST5", 1);
  TestAdvance(kTicksPerSecond);
  GetDateTime(&after);
  EXPECT_EQ(after, before + 1 - 5 * 3600);
}

TEST_F(Clock, Durations) {
  // Positive durations are milliseconds and negative ones microseconds: 2 becomes 2000000 and -2
  // becomes 2000 nanoseconds, added to 1000.
  EXPECT_EQ(AddDurationToAbsolute(2, 1000), 2001000u);
  EXPECT_EQ(AddDurationToAbsolute(-2, 1000), 3000u);
}

TEST_F(Clock, FileDatesReachBeyond32Bits) {
  const int64_t seconds = (int64_t{1} << 32) + 5;
  const UTCDateTime time = SecondsToUTC(seconds);
  // The upper half counts units of 2^32 seconds, so the sum splits into 1 and 5, with no fraction.
  EXPECT_EQ(time, (UTCDateTime{1, 5, 0}));
  EXPECT_EQ(UTCToSeconds(time), seconds);
}

}  // namespace
}  // namespace zv
