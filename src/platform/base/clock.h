// Time: ticks, up time, the date of the wall clock. All calls read one source, which tests replace.
#pragma once

#include "platform/base/types.h"

namespace zv {

// Universal time since 1904.
struct UTCDateTime {
  uint16_t highSeconds;
  uint32_t lowSeconds;
  uint16_t fraction;  // 1/65536 s
  bool operator==(const UTCDateTime&) const = default;
};

constexpr int64_t kSecondsFrom1904To1970 = 2082844800;
constexpr uint32_t kTicksPerSecond = 60;

// Starts at 1000000, as on a machine that has been on for hours, and wraps.
uint32_t TickCount();
// Nanoseconds on the same clock.
uint64_t UpTime();
void Microseconds(uint64_t* time);

// Durations are milliseconds when positive, microseconds when negative.
uint64_t AddDurationToAbsolute(int32_t duration, uint64_t time);

// Local seconds since 1904, modulo 2^32.
void GetDateTime(uint32_t* seconds);
OSErr ReadDateTime(uint32_t* seconds);

// The low 24 bits are the signed offset from Greenwich in seconds, east positive, daylight saving
// included; the top byte is not 0 during daylight saving.
void ReadLocation(int32_t* location);

UTCDateTime CurrentUTCDateTime();
int64_t UTCToSeconds(const UTCDateTime& time);
UTCDateTime SecondsToUTC(int64_t seconds);

// Makes all clocks stand still at a local date, "2024-02-29 13:05:00", until TestAdvance; a null
// date brings the real clocks back.
void TestClock(const char* localDate = "2001-02-03 04:05:06", uint32_t ticks = 1000000);
void TestAdvance(uint32_t ticks);
bool TestClockIsOn();

}  // namespace zv
