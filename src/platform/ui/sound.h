#pragma once

// Beeps and sampled sounds.

#include <string>
#include <vector>

#include "platform/base/types.h"

namespace zv {

void SysBeep(int16_t duration);  // ticks; the host decides
int32_t TestBeepCount();

constexpr OSErr kSoundNoDevice = -200;
constexpr OSErr kSoundBadFormat = -206;

struct SndChannel;

// A channel plays one sound after the other.
OSErr SndNewChannel(SndChannel** channel);
// Plays an 'snd ' resource of format 1 or 2 with one uncompressed sampled sound. Without a channel,
// or unless `async`, it waits for the end, while the event wait goes on.
OSErr SndPlay(SndChannel* channel, Handle sound, bool async);
// `quietNow` cuts off what still plays; otherwise it is awaited.
OSErr SndDisposeChannel(SndChannel* channel, bool quietNow);

// What was played without a sound device, each as "22050 Hz, 8 bits, 1 channel, 11025 samples".
const std::vector<std::string>& TestSoundLog();

// No program of ours plays movies.
inline OSErr EnterMovies() { return 0; }
inline void ExitMovies() {}

}  // namespace zv
