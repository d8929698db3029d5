/*
 * Plays a beep and sampled sounds from 'snd ' resources through SDL's audio queue. SndPlay parses
 * the resource with ReadSound, then Queue converts the samples to the device's format and queues
 * them in one piece; WaitForEnd polls the queue while events go on. Device 0 stands for silence: a
 * headless run gets channels with it, and SndPlay notes the sound in gLog instead. SndPlay without
 * a channel makes one of its own and disposes of it at the end.
 */
#include "platform/ui/sound.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/ui/outer.h"
#include "platform/ui/ui_host.h"

namespace zv {

struct SndChannel {
  SDL_AudioDeviceID device = 0;  // 0: nobody listens
};

namespace {

constexpr int kDeviceRate = 44100;
constexpr int kDeviceChannels = 2;
constexpr int kDeviceFrames = 2048;

int32_t gBeeps = 0;
std::vector<std::string> gLog;

struct SampledSound {
  int rate = 0;
  int bits = 0;
  int channels = 0;
  std::string_view samples;  // 8 bits unsigned, 16 bits signed big-endian

  int FrameSize() const { return bits / 8 * channels; }
};

// Where the sampled sound begins, as the resource's only buffer command says; 0: there is none.
size_t FindSoundHeader(ByteReader reader) {
  // The reader is a copy, so the caller's position stays put. Format 1 has a counted list of
  // 6-byte entries before the commands, format 2 a single 2-byte field.
  constexpr uint16_t kSoundCommand = 0x8050, kBufferCommand = 0x8051;
  const int format = reader.U16();
  if (format == 1) {
    reader.Skip(size_t{reader.U16()} * 6);  // synthesizers asked for
  } else if (format == 2) {
    reader.Skip(2);
  } else {
    return 0;
  }
  for (int commands = reader.U16(); commands > 0 && reader.Ok(); --commands) {
    const uint16_t command = reader.U16();
    reader.Skip(2);
    const uint32_t offset = reader.U32();
    if (command == kSoundCommand || command == kBufferCommand) return offset;
  }
  return 0;
}

bool ReadSound(Handle handle, SampledSound* sound) {
  ByteReader reader(*handle, static_cast<size_t>(GetHandleSize(handle)));
  const size_t header = FindSoundHeader(reader);
  if (header == 0) return false;
  constexpr uint8_t kPlain = 0, kExtended = 0xFF;
  reader.Seek(header + 4);
  // The meaning depends on the encoding read below: a count of samples in a plain header, the
  // number of channels in an extended one, which has its frame count further on.
  const uint32_t lengthOrChannels = reader.U32();
  // The rate is 16.16 fixed point: 0x56220000 gives 22050, and a fraction is dropped.
  sound->rate = static_cast<int>(reader.U32() >> 16);
  reader.Skip(8);  // loop
  const uint8_t encoding = reader.U8();
  reader.Skip(1);  // base note
  uint64_t frames = lengthOrChannels;
  if (encoding == kPlain) {
    sound->bits = 8;
    sound->channels = 1;
  } else if (encoding == kExtended) {
    frames = reader.U32();
    reader.Skip(22);
    sound->bits = reader.U16();
    reader.Skip(14);
    if (lengthOrChannels < 1 || lengthOrChannels > 2) return false;
    sound->channels = static_cast<int>(lengthOrChannels);
  }
  // Another encoding left bits at 0 and is refused here. What passes has a frame size of 1 to 4
  // bytes, so LogSound can divide by it.
  if ((sound->bits != 8 && sound->bits != 16) || sound->rate == 0) return false;
  // A view into the handle's memory, which must stay in place until the sound is queued or logged.
  sound->samples = reader.Bytes(frames * sound->FrameSize());
  return reader.Ok();
}

SDL_AudioDeviceID OpenDevice() {
  if (IsHeadless() || SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return 0;
  SDL_AudioSpec wanted = {};
  wanted.freq = kDeviceRate;
  wanted.format = AUDIO_S16SYS;
  wanted.channels = kDeviceChannels;
  wanted.samples = kDeviceFrames;
  // No callback makes SDL take queued audio; no allowed changes make it convert when the hardware
  // differs from the wanted format.
  const SDL_AudioDeviceID device = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
  if (device) SDL_PauseAudioDevice(device, 0);
  return device;
}

bool Queue(SDL_AudioDeviceID device, const SampledSound& sound) {
  const SDL_AudioFormat format = sound.bits == 8 ? AUDIO_U8 : AUDIO_S16MSB;
  SDL_AudioStream* stream =
      SDL_NewAudioStream(format, static_cast<Uint8>(sound.channels), sound.rate, AUDIO_S16SYS,
                         kDeviceChannels, kDeviceRate);
  if (!stream) return false;
  SDL_AudioStreamPut(stream, sound.samples.data(), static_cast<int>(sound.samples.size()));
  // Without the flush the resampler would keep back the last samples, and the count below would
  // miss them.
  SDL_AudioStreamFlush(stream);
  std::vector<char> converted(SDL_AudioStreamAvailable(stream));
  const int size = SDL_AudioStreamGet(stream, converted.data(), static_cast<int>(converted.size()));
  SDL_FreeAudioStream(stream);
  return size >= 0 && SDL_QueueAudio(device, converted.data(), size) == 0;
}

void WaitForEnd(SDL_AudioDeviceID device) {
  while (SDL_GetQueuedAudioSize(device) > 0)
    if (HostWait(10000)) SDL_Delay(5);            // input that waits for others doesn't let us rest
  SDL_Delay(kDeviceFrames * 1000 / kDeviceRate);  // what the device has taken already
}

void LogSound(const SampledSound& sound) {
  gLog.push_back(std::to_string(sound.rate) + " Hz, " + std::to_string(sound.bits) + " bits, " +
                 std::to_string(sound.channels) + " channel" + (sound.channels > 1 ? "s, " : ", ") +
                 std::to_string(sound.samples.size() / sound.FrameSize()) + " samples");
}

}  // namespace

void SysBeep(int16_t) {
  ++gBeeps;
  // Opened at the first beep and kept for the later ones. A beep while another is still queued is
  // counted but not heard.
  static const SDL_AudioDeviceID device = OpenDevice();
  if (!device || SDL_GetQueuedAudioSize(device) > 0) return;
  constexpr int kFrames = kDeviceRate / 6;
  std::vector<int16_t> tone;
  for (int frame = 0; frame < kFrames; ++frame) {
    // 7350 frames, a sixth of a second, fade evenly from full volume to nearly nothing, so the
    // tone doesn't end in a click.
    const double fade = 1 - static_cast<double>(frame) / kFrames;
    const double wave = std::sin(frame * 2 * M_PI * 880 / kDeviceRate);
    tone.insert(tone.end(), kDeviceChannels, static_cast<int16_t>(wave * fade * 9000));
  }
  SDL_QueueAudio(device, tone.data(), static_cast<Uint32>(tone.size() * sizeof(int16_t)));
}

int32_t TestBeepCount() { return gBeeps; }

OSErr SndNewChannel(SndChannel** channel) {
  *channel = nullptr;
  const SDL_AudioDeviceID device = OpenDevice();
  if (!device && !IsHeadless()) return kSoundNoDevice;
  *channel = new SndChannel{device};
  return 0;
}

OSErr SndPlay(SndChannel* channel, Handle handle, bool async) {
  SampledSound sound;
  if (!handle || !ReadSound(handle, &sound)) return kSoundBadFormat;
  if (IsHeadless()) {
    LogSound(sound);
    return 0;
  }
  if (channel) {
    if (!Queue(channel->device, sound)) return kSoundNoDevice;
    if (!async) WaitForEnd(channel->device);
    return 0;
  }
  SndChannel* own;
  if (const OSErr error = SndNewChannel(&own)) return error;
  const bool played = Queue(own->device, sound);
  // False makes it wait, as closing the device at once would cut the sound off; `async` has no
  // effect here.
  SndDisposeChannel(own, false);
  return played ? 0 : kSoundNoDevice;
}

OSErr SndDisposeChannel(SndChannel* channel, bool quietNow) {
  if (!channel) return 0;
  if (channel->device) {
    if (!quietNow) WaitForEnd(channel->device);
    SDL_CloseAudioDevice(channel->device);
  }
  delete channel;
  return 0;
}

const std::vector<std::string>& TestSoundLog() { return gLog; }

}  // namespace zv
