/*
 * Moves bytes between a process and its channel, and holds the state that needs: the open channel
 * with its timeout, and a part of a document read ahead for finding line ends. Callers open a
 * channel, then pass a copy of it to the read and write functions, which branch on its kind. Port
 * transfers loop until done and let other processes run while they wait, whereas documents are
 * read and written in one call. Errors are reported to the user here, so callers need only stop
 * when they get false or nothing.
 */
#include "lang/commands/channel_io.h"

#include <algorithm>

#include "lang/interp/process/character_maps.h"
#include "lang/interp/process/error_dialogs.h"
#include "platform/base/clock.h"
#include "platform/files/forks.h"
#include "platform/ui/ui_events.h"
#include "toolbox/core/run_state.h"
#include "toolbox/system/host/serial_ports.h"

namespace zv {
namespace {

enum Message : int16_t { kNotReceived = 41, kNotSent = 42, kTransferFailed = 52 };
constexpr int16_t kNoChannelError = -28, kTooLongError = -108, kTimeoutError = -9990,
                  kAbortedError = -9994;

// The timeout belongs to the process rather than to the open channel, so it outlasts closing and
// reopening.
struct OwnChannel : Channel {
  int32_t timeout = 0;
};
PerRequest<OwnChannel> gChannel;

// Runs for the current process on request and for an ending one, so it must use the number passed
// in. Marking the channel closed makes a second call harmless to a document number that may have
// been reused.
void CloseChannelOf(ProcessNumber process) {
  OwnChannel* channel = gChannel.Of(process);
  if (!channel) return;
  if (channel->kind == Channel::kDocument) FSClose(channel->document);
  if (channel->kind == Channel::kPort) SerialClose(static_cast<int16_t>(process));
  channel->kind = Channel::kClosed;
}

// Ports are addressed by process, not by port number, so port calls reach the port of whichever
// process is current.
int16_t PortKey() { return static_cast<int16_t>(gProcesses.Current()); }

// Returns false so that a caller can report and give up in one expression.
bool Fail(Message message, int16_t error) {
  ReportError(message, error);
  return false;
}

bool PortIsWell() {
  const SerialState state = SerialGetState();
  return !state.IsFailure() ||
         Fail(kTransferFailed, static_cast<int16_t>(state.code ? state.code : state.subCode));
}

// Command, Option and Shift together.
bool AbortKeysAreDown() {
  // Each key is one bit in the map: 55 is bit 7 of byte 6, 56 is bit 0 of byte 7, 58 is bit 2 of
  // byte 7.
  constexpr int kAbortKeys[] = {55, 56, 58};
  KeyMap keys;
  GetKeys(keys);
  return std::ranges::all_of(kAbortKeys, [&](int key) { return keys[key / 8] >> key % 8 & 1; });
}

// Others run for a while. False: the wait is over, because of the user, the time or the process.
bool MayWaitOn(uint32_t start) {
  constexpr int32_t kRest = 10;
  if (AbortKeysAreDown()) return Fail(kTransferFailed, kAbortedError);
  const int32_t timeout = gChannel->timeout;
  if (timeout > 0 && TickCount() - start > static_cast<uint32_t>(timeout))
    return Fail(kTransferFailed, kTimeoutError);
  gProcesses.Delay(gProcesses.Current(), kRest);
  gProcesses.Yield();
  // A process that has to stop ends the wait without an error message, unlike the two cases above.
  return !gProcesses.MustStop();
}

bool WriteToPort(std::string_view bytes) {
  // Set once, so the timeout covers the whole text and not each piece of it.
  const uint32_t start = TickCount();
  while (!bytes.empty()) {
    const int32_t written =
        SerialWrite(PortKey(), bytes.data(), static_cast<int32_t>(bytes.size()));
    if (!PortIsWell()) return false;
    // The port may take only a part: if 60 of 100 bytes go, the loop waits and offers the other
    // 40. A negative result counts as 0, since as a size it would be huge.
    bytes.remove_prefix(static_cast<size_t>(std::max(written, 0)));
    if (!bytes.empty() && !MayWaitOn(start)) return false;
  }
  return true;
}

// The time counts from the last byte.
std::optional<std::string> ReadFromPort(size_t count) {
  // Gives exactly the count or nothing: bytes that came before a timeout or an abort are dropped.
  // A count of 0 returns at once.
  std::string bytes;
  uint32_t start = TickCount();
  while (bytes.size() < count) {
    const int32_t waiting = SerialRead(PortKey());
    if (!PortIsWell()) return std::nullopt;
    if (waiting < 1) {
      if (!MayWaitOn(start)) return std::nullopt;
      continue;
    }
    std::string part(std::min(static_cast<size_t>(waiting), count - bytes.size()), '\0');
    SerialReadBuffer(PortKey(), part.data(), static_cast<int32_t>(part.size()));
    bytes += part;
    start = TickCount();
  }
  return bytes;
}

// Lines are read from a part of the document that is kept. The document's mark is always behind
// what was taken, and whatever changes a document makes the part void.
struct ReadAhead {
  // Positions in the text are used as positions in the document, which holds only while the map
  // turns one byte into one character. The map is kept as well, so that choosing another makes the
  // part void.
  int16_t document = 0;
  int64_t start = 0;
  uint32_t changes = 0;
  CharacterMap map;
  std::string text;  // through the map
};
PerRequest<ReadAhead> gReadAhead;
// One counter serves all documents, so a write to any of them voids every part read ahead.
uint32_t gChanges = 0;

std::optional<std::string> ReadFromDocument(int16_t document, int64_t count) {
  std::string bytes(static_cast<size_t>(count), '\0');
  int64_t read = 0;
  const OSErr error = FSReadFork(document, count, bytes.data(), &read);
  // Reaching the end is no failure; the result is just shorter, down to empty.
  if (error && error != kErrEndOfFile) {
    Fail(kNotReceived, error);
    return std::nullopt;
  }
  bytes.resize(static_cast<size_t>(read));
  return bytes;
}

// What lies from the position on, as much as a text can hold. False: it can't be read.
bool TextFrom(int16_t document, int64_t position, size_t needed, std::string_view& text) {
  constexpr int64_t kPart = 65536;
  ReadAhead& ahead = *gReadAhead;
  const CharacterMap& map = GetCharacterMaps().input;
  // With a part starting at 1000, position 1010 has offset 10, and needing 1 character requires at
  // least 11 in the part. A fresh, empty part never qualifies, as callers need at least 1.
  const int64_t offset = position - ahead.start;
  const bool isThere = ahead.document == document && ahead.changes == gChanges &&
                       ahead.map == map && offset >= 0 &&
                       offset + static_cast<int64_t>(needed) <= std::ssize(ahead.text);
  if (!isThere) {
    // An earlier read may have moved the mark beyond the position, so it is set again first.
    SetFPos(document, kPosFromStart, position);
    const auto bytes = ReadFromDocument(document, kPart);
    if (!bytes) return false;
    ahead = {document, position, gChanges, map, MapCharacters(*bytes, map)};
  }
  // The view points into the kept part and is good only until that is next replaced.
  text = std::string_view(ahead.text).substr(static_cast<size_t>(position - ahead.start));
  return true;
}

constexpr size_t kLongestText = 31999;

std::optional<ReceivedText> TextFromDocument(int16_t document, std::string_view terminator) {
  int64_t position = 0;
  GetFPos(document, &position);
  std::string_view rest;
  size_t end = std::string_view::npos;
  // The first round makes do with what is already held, so reading many short lines seldom touches
  // the document. Only if no terminator is found there does the second ask for enough to hold the
  // longest text and its terminator.
  for (const size_t needed : {size_t{1}, kLongestText + terminator.size()}) {
    if (!TextFrom(document, position, needed, rest)) return std::nullopt;
    end = rest.find(terminator);
    if (end != rest.npos) break;
  }
  const bool isFound = end != rest.npos;
  // Without a terminator, everything up to the end of the document counts as the text.
  const size_t length = isFound ? end : rest.size();
  const bool isTooLong = length > kLongestText;
  // The terminator is passed over but not returned: for "ab" and a return, 2 characters are handed
  // out and the mark moves 3. A text that is too long moves it 31999, so the next call continues
  // from there.
  const size_t taken = isTooLong ? kLongestText : length + (isFound ? terminator.size() : 0);
  SetFPos(document, kPosFromStart, position + static_cast<int64_t>(taken));
  if (isTooLong) Fail(kTransferFailed, kTooLongError);
  return ReceivedText{std::string(rest.substr(0, std::min(length, kLongestText))),
                      isFound && !isTooLong};
}

std::optional<ReceivedText> TextFromPort(std::string_view terminator) {
  std::string text;
  while (!text.ends_with(terminator)) {
    if (text.size() > kLongestText) {
      Fail(kTransferFailed, kTooLongError);
      return ReceivedText{text.substr(0, kLongestText)};
    }
    // Reads one byte at a time, because bytes after the terminator couldn't be put back for the
    // next command.
    const auto byte = ReadFromPort(1);
    if (!byte) return std::nullopt;
    text += MapCharacters(*byte, GetCharacterMaps().input);
  }
  text.resize(text.size() - terminator.size());
  return ReceivedText{text, true};
}

}  // namespace

Channel ProcessChannel() { return *gChannel; }
void CloseProcessChannel() { CloseChannelOf(gProcesses.Current()); }

// Takes over the open fork; closing the channel closes it.
void OpenDocumentChannel(int16_t document) {
  CloseProcessChannel();
  gChannel->kind = Channel::kDocument;
  gChannel->document = document;
}

bool OpenPortChannel(int32_t port, int32_t configuration) {
  CloseProcessChannel();
  SerialOpen(PortKey(), port, configuration);
  if (!PortIsWell()) return false;
  // The kind is set only once the port has opened well, so after a failure the channel counts as
  // closed.
  gChannel->kind = Channel::kPort;
  return true;
}

// Has to be called for a change to a document, or TextFrom may go on serving the old text.
void NoteDocumentsChanged() { ++gChanges; }

void SetChannelTimeout(int32_t ticks) { gChannel->timeout = ticks; }

bool WriteToChannel(const Channel& channel, std::string_view bytes) {
  if (channel.kind == Channel::kClosed) return Fail(kTransferFailed, kNoChannelError);
  if (channel.kind == Channel::kPort) return WriteToPort(bytes);
  // Comes before the write, since one that fails may still have changed something.
  NoteDocumentsChanged();
  const OSErr error = FSWriteFork(channel.document, std::ssize(bytes), bytes.data());
  return error == 0 || Fail(kNotSent, error);
}

// A document may give fewer bytes than asked for, even none, while a port gives all of them or
// fails.
std::optional<std::string> ReadFromChannel(const Channel& channel, int32_t count) {
  if (channel.kind == Channel::kDocument) return ReadFromDocument(channel.document, count);
  if (channel.kind == Channel::kPort) return ReadFromPort(static_cast<size_t>(count));
  Fail(kTransferFailed, kNoChannelError);
  return std::nullopt;
}

std::optional<ReceivedText> ReadTextFromChannel(const Channel& channel,
                                                std::string_view terminator) {
  // An empty terminator is met at once, so nothing is read and no channel is needed.
  if (terminator.empty()) return ReceivedText{{}, true};
  if (channel.kind == Channel::kDocument) return TextFromDocument(channel.document, terminator);
  if (channel.kind == Channel::kPort) return TextFromPort(terminator);
  Fail(kTransferFailed, kNoChannelError);
  return std::nullopt;
}

void InstallChannels() { AtProcessEnd(kCloseDocumentsStep, CloseChannelOf); }

std::optional<std::string> ReadWaitingBytes() {
  const int32_t waiting = SerialRead(PortKey());
  // Asks only for what has already arrived, so with nothing waiting it returns an empty text
  // without a pause.
  return PortIsWell() ? ReadFromPort(static_cast<size_t>(std::max(waiting, 0))) : std::nullopt;
}

}  // namespace zv
