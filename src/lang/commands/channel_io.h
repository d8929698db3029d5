// Documents and serial ports as methods write to them and read from them.
//
// Each process has at most one channel, which ends with it. Documents that methods hold open by
// their numbers serve in its place. Failures have been reported when a function returns.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace zv {

struct Channel {
  enum Kind : uint8_t { kClosed, kDocument, kPort };
  Kind kind = kClosed;
  int16_t document = 0;
};
Channel ProcessChannel();
void CloseProcessChannel();
void OpenDocumentChannel(int16_t document);  // which is open, and closes with the channel
bool OpenPortChannel(int32_t port, int32_t configuration);

void InstallChannels();

// How long a port may be silent; 0: for ever.
void SetChannelTimeout(int32_t ticks);

bool WriteToChannel(const Channel& channel, std::string_view bytes);
// Lines are read ahead. Whoever changes an open document in another way has to say so.
void NoteDocumentsChanged();

// Fewer bytes: the document ends there. Nothing: it failed.
std::optional<std::string> ReadFromChannel(const Channel& channel, int32_t count);
// Through the input map, up to the terminator, which is taken and left out.
struct ReceivedText {
  std::string text;
  bool isTerminated = false;  // else the document ended, or the text is as long as texts can be
};
std::optional<ReceivedText> ReadTextFromChannel(const Channel& channel,
                                                std::string_view terminator);
// What a port has received so far.
std::optional<std::string> ReadWaitingBytes();

}  // namespace zv
