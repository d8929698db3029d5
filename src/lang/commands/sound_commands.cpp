// Sounds of the database and of the program.
#include "lang/commands/sound_commands.h"

#include <array>
#include <memory>

#include "lang/interp/process/resource_files.h"
#include "lang/interp/run/command_args.h"
#include "net/link/database_steps.h"
#include "platform/ui/sound.h"
#include "resources/lang/sound_commands.h"
#include "toolbox/core/memory.h"
#include "toolbox/core/pstring.h"

namespace zv {
namespace {

// Passing true makes SndDisposeChannel quiet the channel at once, so resetting or overwriting an
// OwnedChannel also cuts off what it is playing.
struct SilenceChannel {
  void operator()(SndChannel* channel) const { SndDisposeChannel(channel, true); }
};
using OwnedChannel = std::unique_ptr<SndChannel, SilenceChannel>;

// Kept from one command to the next, so that they play side by side.
std::array<OwnedChannel, 10> gChannels;

// The resource is copied while `database` is still in scope, so the handle returned belongs to the
// caller. Null means that no sound has that name.
OwnedHandle FindSound(std::string_view name) {
  const StStructureResFile database;
  const Handle sound = GetNamedResource("snd "_4, PStr<255>(name));
  return sound ? gMemoryMgr.NewHandleFromData(*sound, GetHandleSize(sound)) : nullptr;
}

void PlaySound(CommandParams& params) {
  SetOK(false);
  const std::string_view name = ArgText(params, 1);
  const int32_t number = ArgLongint(params, 2);
  // Channels run from 0 to 9. With -1, 10 or no number, `channel` stays null and the sound plays
  // synchronously.
  const bool hasChannel = HasArg(params, 2) && number >= 0 && number < std::ssize(gChannels);
  OwnedChannel* const channel = hasChannel ? &gChannels[static_cast<size_t>(number)] : nullptr;
  if (name.empty()) {
    // An empty name silences the channel. OK then tells only whether a valid channel was given.
    if (channel) channel->reset();
    return SetOK(hasChannel);
  }
  const OwnedHandle sound = FindSound(name);
  if (!sound) return;
  if (channel && !*channel) {
    SndChannel* made = nullptr;
    // If no channel can be made, the slot stays empty and the sound plays synchronously instead.
    if (SndNewChannel(&made) == 0) channel->reset(made);
  }
  const bool isAsync = channel && *channel;
  SetOK(SndPlay(isAsync ? channel->get() : nullptr, sound.get(), isAsync) == 0);
}

}  // namespace

void InstallSoundCommands() {
  RegisterCommand(kPlaySoundCommand, PlaySound);
  AtDatabaseClose(kFlushVolumes, [](bool) { gChannels = {}; });
}

}  // namespace zv
