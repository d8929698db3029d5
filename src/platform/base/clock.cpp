/*
 * Answers ticks, up time and dates from the machine's clocks or from gVirtual, the state that
 * tests share with every call. Up time runs on the monotonic clock, so setting the machine's date
 * doesn't move it, while dates come from the wall clock. With gVirtual on, both follow from its
 * tick count and advance together.
 */
#include "platform/base/clock.h"

#include <ctime>

#include <algorithm>

namespace zv {
namespace {

constexpr uint64_t kNanosecondsPerSecond = 1000000000;
constexpr uint32_t kFirstTick = 1000000;

// The earliest nanosecond at which the tick count has this value.
constexpr uint64_t TicksToNanoseconds(uint64_t ticks) {
  // Rounded up because TickCount rounds down: tick 1 becomes 16666667 ns, which gives 1 again,
  // where 16666666 would give 0.
  return (ticks * kNanosecondsPerSecond + kTicksPerSecond - 1) / kTicksPerSecond;
}

uint64_t Monotonic() {
  timespec now;
  clock_gettime(CLOCK_MONOTONIC, &now);
  return static_cast<uint64_t>(now.tv_sec) * kNanosecondsPerSecond +
         static_cast<uint64_t>(now.tv_nsec);
}

struct VirtualClock {
  bool on = false;
  int64_t startDate = 0;  // seconds since 1970
  uint64_t startTick = 0;
  uint64_t ticks = 0;

  timespec WallTime() const {
    // 90 ticks after the start are 1 s and 500000000 ns.
    const uint64_t passed = ticks - startTick;
    return {
        startDate + static_cast<int64_t>(passed / kTicksPerSecond),
        static_cast<int32_t>(passed % kTicksPerSecond * kNanosecondsPerSecond / kTicksPerSecond)};
  }
};
VirtualClock gVirtual;

timespec WallTime() {
  if (gVirtual.on) return gVirtual.WallTime();
  timespec now;
  clock_gettime(CLOCK_REALTIME, &now);
  return now;
}

tm LocalTime(time_t seconds) {
  tzset();  // the machine may have another zone now
  tm local{};
  localtime_r(&seconds, &local);
  return local;
}

}  // namespace

uint64_t UpTime() {
  if (gVirtual.on) return TicksToNanoseconds(gVirtual.ticks);
  // Set by the first call, which therefore answers about 1000000 ticks. If the machine has been up
  // for less, the subtraction wraps, and the one below undoes that.
  static const uint64_t start = Monotonic() - TicksToNanoseconds(kFirstTick);
  return Monotonic() - start;
}

uint32_t TickCount() {
  const uint64_t time = UpTime();
  // Seconds and remainder are converted apart, since the whole time multiplied by 60 would
  // overflow 64 bits after some ten years.
  return static_cast<uint32_t>(time / kNanosecondsPerSecond * kTicksPerSecond +
                               time % kNanosecondsPerSecond * kTicksPerSecond /
                                   kNanosecondsPerSecond);
}

void Microseconds(uint64_t* time) { *time = UpTime() / 1000; }

uint64_t AddDurationToAbsolute(int32_t duration, uint64_t time) {
  // 5 gives 5000000 ns and -5 gives 5000 ns; 64-bit factors hold even the lowest duration.
  const int64_t nanoseconds =
      duration >= 0 ? duration * int64_t{1000000} : duration * int64_t{-1000};
  return time + static_cast<uint64_t>(nanoseconds);
}

void GetDateTime(uint32_t* seconds) {
  const time_t now = WallTime().tv_sec;
  *seconds = static_cast<uint32_t>(now + LocalTime(now).tm_gmtoff + kSecondsFrom1904To1970);
}

OSErr ReadDateTime(uint32_t* seconds) {
  GetDateTime(seconds);
  return 0;
}

void ReadLocation(int32_t* location) {
  const tm local = LocalTime(WallTime().tv_sec);
  // The mask keeps the sign out of the top byte: 7200 s east with daylight saving is 0x80001C20,
  // 18000 s west without it 0x00FFB9B0.
  const uint32_t daylight = local.tm_isdst > 0 ? 0x80000000 : 0;
  *location =
      static_cast<int32_t>(daylight | (static_cast<uint32_t>(local.tm_gmtoff) & 0x00FFFFFF));
}

UTCDateTime CurrentUTCDateTime() {
  const timespec now = WallTime();
  UTCDateTime time = SecondsToUTC(now.tv_sec + kSecondsFrom1904To1970);
  time.fraction =
      static_cast<uint16_t>((static_cast<uint64_t>(now.tv_nsec) << 16) / kNanosecondsPerSecond);
  return time;
}

int64_t UTCToSeconds(const UTCDateTime& time) {
  return static_cast<int64_t>(time.highSeconds) << 32 | time.lowSeconds;
}

UTCDateTime SecondsToUTC(int64_t seconds) {
  return {static_cast<uint16_t>(seconds >> 32), static_cast<uint32_t>(seconds), 0};
}

void TestClock(const char* localDate, uint32_t ticks) {
  gVirtual = {};
  if (!localDate) return;
  tm date{};
  strptime(localDate, "%Y-%m-%d %H:%M:%S", &date);
  // Lets mktime find out whether daylight saving holds at that date.
  date.tm_isdst = -1;
  gVirtual = {true, mktime(&date), ticks, ticks};
}

void TestAdvance(uint32_t ticks) { gVirtual.ticks += ticks; }

bool TestClockIsOn() { return gVirtual.on; }

}  // namespace zv
