/*
 * Sends and receives texts, tagged values and whole records through a process's channel, which is
 * an open document or a serial port. OpenChannel replaces that channel, and the later commands
 * fetch it again on each call, though the two that send and receive texts accept a document as
 * first argument instead. Texts pass through the character maps, while values and records skip
 * them and go out with a length in front. What was sent as a record must be received as a record,
 * because nothing in the stream tells it from a value. Commands that report through OK clear it
 * first, so an early return means failure.
 */
#include "lang/commands/channel_commands.h"

#include <algorithm>

#include "data/records/current_record.h"
#include "data/records/record_stream.h"
#include "data/structure/tables.h"
#include "lang/commands/channel_io.h"
#include "lang/commands/language_documents.h"
#include "lang/commands/table_args.h"
#include "lang/commands/value_stream.h"
#include "lang/interp/process/character_maps.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/document_choice.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "platform/files/forks.h"
#include "resources/lang/channel_commands.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

constexpr int16_t kNoSuchChannelError = 29;
// Three of these, 41, 42 and 52, stand again in channel_io.cpp for the failures reported there, so
// both lists must agree.
constexpr int16_t kNotCreated = 26, kNotOpened = 27, kMapNotRead = 33, kNotReceived = 41,
                  kNotSent = 42, kTransferFailed = 52;

// --- Opening and closing ---

enum ChannelAction : int32_t {
  // Callers pass these numbers as the first argument, so they must keep their values and stay
  // outside what IsPort accepts.
  kOpenDocument = 10,
  kCloseChannel = 11,
  kCreateDocument = 12,
  kOpenText = 13,
};

// Anything accepted here is opened as a port before the actions are looked at. The range leaves
// out its ends: 101 and 499 are ports, 100 and 500 are not.
bool IsPort(int32_t number) {
  constexpr int32_t kFirstDevice[] = {0, 1, 20, 21, 30, 31, 40, 41};
  return std::ranges::count(kFirstDevice, number) || (number > 100 && number < 500);
}

// The fork is opened for both directions because one channel serves sending and receiving. From
// OpenDocumentChannel on, the channel owns the fork and closes it.
bool OpenChosenDocument(const std::optional<ChosenDocument>& document) {
  if (!document) return false;
  int16_t fork = 0;
  if (const OSErr error = FSpOpenDF(document->file, kPermReadWrite, &fork)) {
    ReportFileError(kNotOpened, error, document->path);
    return false;
  }
  OpenDocumentChannel(fork);
  return true;
}

// The document is first written empty, then opened by its path like an existing one. If the
// opening fails, the empty document stays on disk.
bool CreateAndOpen(PView path) {
  const auto document = ChooseNewDocument({.path = path}, kNotCreated);
  if (!document) return false;
  if (const OSErr error = WriteDocument(document->path, "TEXT"_4, {})) {
    ReportFileError(kNotCreated, error, document->path);
    return false;
  }
  return OpenChosenDocument(SelectDocumentToOpen({.path = document->path}));
}

void OpenChannel(CommandParams& params) {
  gDebugger.CloseTraceWindow();
  SetOK(false);
  // The old channel goes before the arguments are examined, so a failed or unknown action also
  // leaves the process without one. This is why kCloseChannel has nothing left to do but set OK.
  CloseProcessChannel();
  const int32_t action = ArgLongint(params, 1);
  const std::string_view path = ArgText(params, 2);
  if (IsPort(action))
    return SetOK(params.Count() == 2 && OpenPortChannel(action, ArgLongint(params, 2)));
  switch (action) {
    case kCloseChannel: return SetOK(true);
    case kOpenDocument:
      return SetOK(OpenChosenDocument(ChooseDocument({.path = path}, kNotOpened)));
    case kOpenText:
      return SetOK(
          OpenChosenDocument(ChooseDocument({.path = path, .kind = "TEXT"_4}, kNotOpened)));
    case kCreateDocument: return SetOK(CreateAndOpen(path));
    default: return RaiseError(params, kNoSuchChannelError);
  }
}

void SetTimeout(CommandParams& params) {
  // The argument is multiplied by 60 to get ticks, so it is limited first to keep the product
  // within 32 bits: 5 becomes 300, and the largest, 35791394, becomes 2147483640. Negative values
  // become 0, which means no time limit.
  constexpr int32_t kLongest = INT32_MAX / 60;
  SetChannelTimeout(std::clamp(ArgLongint(params, 1), 0, kLongest) * 60);
}

// Texts. A document may stand before the other arguments, in place of the channel.

struct ChannelArgument {
  // The channel to use, and the number of the argument that follows the optional document.
  Channel channel;
  int next = 1;
};
std::optional<ChannelArgument> ArgChannel(const CommandParams& params, int16_t message) {
  // Only a first argument of type kZvTime is taken as a document number. With one, the text is
  // argument 2; without one, it is argument 1. The channel built from it is never stored, so the
  // document stays open after the command.
  if (ArgValue(params, 1).type != kZvTime) return ChannelArgument{ProcessChannel(), 1};
  const int32_t number = ArgLongint(params, 1);
  if (const OSErr error = CheckDocument(number)) {
    ReportError(message, error);
    return std::nullopt;
  }
  return ChannelArgument{{Channel::kDocument, static_cast<int16_t>(number)}, 2};
}

void SendText(CommandParams& params) {
  SetOK(false);
  const auto to = ArgChannel(params, kNotSent);
  if (!to) return;
  const std::string_view text = ArgText(params, to->next);
  // An empty text succeeds without touching the channel, even if none is open.
  SetOK(text.empty() ||
        WriteToChannel(to->channel, MapCharacters(text, GetCharacterMaps().output)));
}

void ReceiveText(CommandParams& params) {
  constexpr int32_t kLongest = 32000;
  constexpr int16_t kTooLongError = -108;
  SetOK(false);
  const auto from = ArgChannel(params, kNotReceived);
  if (!from) return;
  // The type of the last argument chooses the way of reading: a text or string is a terminator to
  // read up to, anything else is a number of characters.
  const TypedValue& end = ArgValue(params, from->next + 1);
  if (end.type == kZvText || end.type == kZvString) {
    const auto received = ReadTextFromChannel(from->channel, ValueText(end));
    if (!received) return;
    // The text is stored even when no terminator was found; OK alone tells the two cases apart. It
    // has been through the input map already, so it must not be mapped again here.
    SetVariableArgumentString(params, from->next, received->text);
    return SetOK(received->isTerminated);
  }
  const int32_t count = ValueToLongint(end);
  if (count > kLongest) return ReportError(kTransferFailed, kTooLongError);
  // A count below 1 reads nothing, empties the variable and still succeeds.
  const auto received = count < 1 ? std::string() : ReadFromChannel(from->channel, count);
  if (!received) return;
  SetVariableArgumentString(params, from->next, MapCharacters(*received, GetCharacterMaps().input));
  // A document may give fewer characters than asked for. If 10 are wanted and 4 are left, those 4
  // arrive with OK set; the next call gets none and OK stays false.
  SetOK(count < 1 || !received->empty());
}

void ReceiveWaitingText(CommandParams& params) {
  // Leaves OK alone. With nothing waiting the variable becomes empty; after a port failure it
  // keeps its old value.
  if (const auto received = ReadWaitingBytes())
    SetVariableArgumentString(params, 1, MapCharacters(*received, GetCharacterMaps().input));
}

void UseCharacterMap(CommandParams& params) {
  SetOK(false);
  CharacterMaps& maps = GetCharacterMaps();
  // A second argument below 1 picks the map for sending, any other the map for receiving. The
  // reference leads to the map in use, so writing to it takes effect at once.
  CharacterMap& map = ForThisRun(ArgLongint(params, 2) < 1 ? maps.output : maps.input);
  if (HasStar(params, 1)) {
    map = PlainCharacterMap();
    return SetOK(true);
  }
  const auto document = ChooseDocument({.path = ArgText(params, 1), .kind = "FILT"_4}, kMapNotRead);
  if (!document) return;
  std::string bytes;
  OSErr error = ReadDocument(document->file, bytes);
  // The size is checked before anything is copied, so a document that is too short leaves the
  // present map whole. Bytes beyond the map's size are ignored.
  if (!error && bytes.size() < map.size()) error = kErrEndOfFile;
  if (error) return ReportFileError(kMapNotRead, error, document->path);
  std::copy_n(bytes.begin(), map.size(), map.begin());
  SetOK(true);
}

// Values: a tag, a length and the bytes. On a port each byte of the last two is two characters, so
// that nothing on the way takes one for a control character.

constexpr struct {
  // The tags are part of the stored format: changing one makes documents already written
  // unreadable. Tag 0 must stay free, since SendValues writes it for types not listed here.
  uint8_t tag, type;
} kTags[] = {{2, kZvReal},    {3, kZvDate}, {4, kZvText},   {5, kZvBoolean}, {6, kZvPicture},
             {7, kZvLongint}, {8, kZvTime}, {9, kZvString}, {16, kZvBlob}};
// Sender and receiver both take the width of the length from here. It isn't in the stream, so a
// change on one side alone would put every later byte out of step.
constexpr size_t LengthSize(uint8_t type) { return type == kZvPicture || type == kZvBlob ? 4 : 2; }

// Each half of a byte becomes a character from 0x40 to 0x4F, the high half first: 0x1F is sent as
// 0x41 0x4F.
std::string AsNibbles(std::string_view bytes) {
  std::string text;
  for (const char byte : bytes) {
    text += static_cast<char>(0x40 + (static_cast<uint8_t>(byte) >> 4));
    text += static_cast<char>(0x40 + (byte & 0xF));
  }
  return text;
}

// Undoes AsNibbles. For 0x41 0x4F the sum is 0x410 + 0x4F - 0x40 = 0x41F, and the cast to one byte
// drops the 4, leaving 0x1F. An odd last character is ignored.
std::string FromNibbles(std::string_view text) {
  std::string bytes;
  for (size_t i = 0; i + 1 < text.size(); i += 2)
    bytes += static_cast<char>(text[i] * 16 + text[i + 1] - 0x40);
  return bytes;
}

// The length in front counts what follows it, as it is sent.
std::string Framed(const Channel& channel, std::string_view bytes, size_t lengthSize) {
  // Three bytes with a length of two take 5 bytes in a document, the length being 3. On a port
  // they take 10 characters: four for the length, which says 6, and six for the bytes.
  const bool isPort = channel.kind == Channel::kPort;
  const std::string sent = isPort ? AsNibbles(bytes) : std::string(bytes);
  ByteWriter length;
  if (lengthSize == 4)
    length.U32(static_cast<uint32_t>(sent.size()));
  else
    length.U16(static_cast<uint16_t>(sent.size()));
  return (isPort ? AsNibbles(length.View()) : std::string(length.View())) + sent;
}

// So many bytes, or nothing: it failed, or the document ends too early.
std::optional<std::string> ReadBlock(const Channel& channel, int64_t size) {
  // The size counts what is on the channel, so on a port the result is half as long.
  const bool isPort = channel.kind == Channel::kPort;
  std::string block;
  while (std::ssize(block) < size) {  // however long it claims to be, memory grows with what comes
    constexpr int64_t kPart = 1 << 20;
    const auto part =
        ReadFromChannel(channel, static_cast<int32_t>(std::min(size - std::ssize(block), kPart)));
    // An empty part means the end of the document; without this test the loop would never finish.
    if (!part || part->empty()) return std::nullopt;
    block += *part;
  }
  return isPort ? FromNibbles(block) : block;
}

std::optional<std::string> ReadFramed(const Channel& channel, size_t lengthSize) {
  const bool isPort = channel.kind == Channel::kPort;
  // Only the size of the length field is doubled for a port. The number it holds counts characters
  // already and is passed on as it is.
  const auto length = ReadBlock(channel, static_cast<int64_t>(lengthSize) * (isPort ? 2 : 1));
  if (!length) return std::nullopt;
  ByteReader reader(*length);
  return ReadBlock(channel, lengthSize == 4 ? reader.U32() : reader.U16());
}

void SendValues(CommandParams& params) {
  SetOK(false);
  if (!HaveStoredBytes(params, 1)) return;
  const Channel channel = ProcessChannel();
  for (int n = 1; n <= params.Count(); ++n) {
    const OwnedValue value = GetArgumentValue(params, n);
    const auto entry =
        std::ranges::find(kTags, value.type, [](const auto& known) { return known.type; });
    const bool isKnown = entry != std::end(kTags);
    // The tag goes out as a single plain byte even on a port; only the length and the bytes are
    // split into halves. A type without a tag sends just the 0, which keeps its place in the
    // sequence.
    std::string sent(1, isKnown ? static_cast<char>(entry->tag) : '\0');
    if (isKnown) sent += Framed(channel, BytesOfValue(value), LengthSize(value.type));
    // Values sent before a failure can't be taken back, so the other side may hold the first few
    // although OK is false.
    if (!WriteToChannel(channel, sent)) return;
  }
  SetOK(true);
}

void ReceiveValues(CommandParams& params) {
  SetOK(false);
  const Channel channel = ProcessChannel();
  for (int n = 1; n <= params.Count(); ++n) {
    const auto tag = ReadFromChannel(channel, 1);
    if (!tag || tag->empty()) return;
    const auto entry = std::ranges::find(kTags, static_cast<uint8_t>((*tag)[0]),
                                         [](const auto& known) { return known.tag; });
    OwnedValue value;  // other tags stand for what had none
    if (entry != std::end(kTags)) {
      const auto bytes = ReadFramed(channel, LengthSize(entry->type));
      // The type comes from the stream, not from the variable that is to receive it.
      if (!bytes || !ReadValueBytes(entry->type, *bytes, value)) return;
    }
    if (!TakeReceivedValue(params, n, std::move(value))) return;
  }
  SetOK(true);
}

// --- Records ---

void SendRecord(CommandParams& params) {
  SetOK(false);
  const TableState* state = ArgTableState(params);
  if (!state) return;
  // Having no current record counts as success, but nothing is sent, so the receiver finds no
  // empty record in its place.
  if (!state->isLoaded || !state->buffer) return SetOK(true);
  const TableDefinition definition = GetTable(state->table);
  // One that came along a relation may be only its number as yet.
  if (!LoadStubRecordBuffer(definition, *state->buffer)) return;
  ByteWriter record;
  // The record is put together completely before the first byte is sent, so an error here leaves
  // the channel untouched.
  if (const int16_t error = WriteRecordStream(definition, *state->buffer, record))
    return ReportError(kNotSent, error);
  const Channel channel = ProcessChannel();
  SetOK(WriteToChannel(channel, Framed(channel, record.View(), 4)));
}

void ReceiveRecord(CommandParams& params) {
  SetOK(false);
  TableState* state = ArgTableState(params);
  if (!state) return;
  UnloadCurrentRecord(state->table);  // who goes on without a record must not change this one
  const auto bytes = ReadFramed(ProcessChannel(), 4);
  if (!bytes || bytes->empty()) return;
  ByteReader reader(*bytes);
  // The bytes are decoded before a new record is made, so damaged input leaves the table with no
  // current record instead of a half-filled one.
  RecordReading reading = ReadRecordStream(GetTable(state->table), reader);
  if (!reading.buffer) return ReportError(kNotReceived, reading.error);
  LoadRecord(kNewRecord, state->table);
  if (!state->isLoaded || !state->buffer) return;
  state->buffer = std::move(reading.buffer);
  // The buffer was swapped in whole, past any tracking of single fields, so the fields and the
  // record are marked as changed by hand.
  MarkAllFieldsChanged(*state->buffer);
  state->isModified = true;
  SetOK(true);
}

}  // namespace

void InstallChannelCommands() {
  // Sets up the closing of channels when a process ends.
  InstallChannels();
  RegisterCommand(kOpenChannelCommand, OpenChannel);
  RegisterCommand(kSetChannelTimeoutCommand, SetTimeout);
  RegisterCommand(kSendTextCommand, SendText);
  RegisterCommand(kReceiveTextCommand, ReceiveText);
  RegisterCommand(kReceiveWaitingTextCommand, ReceiveWaitingText);
  RegisterCommand(kUseCharacterMapCommand, UseCharacterMap);
  RegisterCommand(kSendValuesCommand, SendValues);
  RegisterCommand(kReceiveValuesCommand, ReceiveValues);
  RegisterCommand(kSendRecordToChannelCommand, SendRecord);
  RegisterCommand(kReceiveRecordFromChannelCommand, ReceiveRecord);
}

}  // namespace zv
