/*
 * Builds and reads back byte sequences in a resizable handle. The init functions set the buffer
 * over a new or a borrowed handle; after that the append functions end in HBufAppend, which calls
 * Grow when the capacity is too small, and the reading functions end in HBufGetBytes, which moves
 * the position. Both check the error kept in the buffer first, so callers may chain calls and look
 * at the last result.
 */
#include "toolbox/core/handle_buffer.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "toolbox/core/string.h"
#include "toolbox/core/swap_templates.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr int32_t kBlock = 4096;  // capacities are multiples of it

// Resets all fields first, which drops a handle the buffer owned and an old error. Fields such as
// `own` and `mayUseReserve` must therefore be set after this call.
void InitOver(HBuf& buffer, bool swaps, Handle handle) {
  buffer = {};
  buffer.swaps = swaps;
  buffer.handle = handle;
  buffer.capacity = handle ? GetHandleSize(handle) : 0;
}

// Doubles the capacity, adds the bytes that are missing and rounds up to whole blocks: with
// capacity 4096, length 4000 and 4200 needed, 200 + 8192 becomes 12288. On failure the capacity
// stays as it was and the error remains in the buffer.
bool Grow(HBuf& buffer, int64_t needed) {
  if (needed > INT32_MAX) {
    buffer.error = kMemoryFull;
    return false;
  }
  const int64_t wanted =
      (needed - buffer.length + 2 * int64_t{buffer.capacity} + kBlock - 1) / kBlock * kBlock;
  const Size capacity = static_cast<Size>(std::min<int64_t>(wanted, INT32_MAX));
  buffer.error = buffer.mayUseReserve ? SetHandleSizeErr(buffer.handle, capacity)
                                      : SetHandleSizeKeepReserve(buffer.handle, capacity);
  if (buffer.error == 0) buffer.capacity = capacity;
  return buffer.error == 0;
}

template <class T>
T Ordered(const HBuf& buffer, T value) {
  const std::endian order = buffer.swaps ? std::endian::little : std::endian::big;
  return order == std::endian::native ? value : ReverseBytes(value);
}

template <class T>
OSErr AppendNumber(HBuf& buffer, T value) {
  value = Ordered(buffer, value);
  return HBufAppend(buffer, &value, sizeof value);
}

template <class T>
T GetNumber(HBuf& buffer, OSErr& error) {
  T value = 0;
  error = HBufGetBytes(buffer, &value, sizeof value);
  return error ? T{0} : Ordered(buffer, value);
}

// Null: the character stands for itself. Empty: it can't be shown.
const char* EntityOf(uint8_t character) {
  switch (character) {
    case '\t': return "&#009;";
    case '"': return "&quot;";
    case '&': return "&amp;";
    case '\'': return "&apos;";
    case '<': return "&lt;";
    case '>': return "&gt;";
    case '\n':
    case '\r': return nullptr;
    default: return character < ' ' ? "" : nullptr;
  }
}

// Expects a hex digit: whatever is neither 0-9 nor A-F is reckoned as a lower-case letter.
uint8_t HexDigit(char digit) {
  if (digit >= '0' && digit <= '9') return static_cast<uint8_t>(digit - '0');
  if (digit >= 'A' && digit <= 'F') return static_cast<uint8_t>(digit - 'A' + 10);
  return static_cast<uint8_t>(digit - 'a' + 10);
}

}  // namespace

OSErr HBufInit(HBuf& buffer, bool swaps, bool mayUseReserve) {
  OwnedHandle handle = mayUseReserve ? NewHandleErr(kBlock) : NewHandleKeepReserve(kBlock);
  InitOver(buffer, swaps, handle.get());
  buffer.own = std::move(handle);
  buffer.mayUseReserve = mayUseReserve;
  // The caller is told kHBufEnd, while the buffer keeps the allocator's own error.
  if (!buffer.handle) buffer.error = LastError;
  return buffer.handle ? OSErr{0} : kHBufEnd;
}

void HBufInitFromHandle(HBuf& buffer, bool swaps, Handle handle) {
  InitOver(buffer, swaps, handle);
  buffer.length = buffer.capacity;
}

void HBufInitReader(HBuf& buffer, bool swaps, Handle handle, int32_t position) {
  HBufInitFromHandle(buffer, swaps, handle);
  // A position equal to the length is accepted; the first read then answers kHBufEnd.
  if (position < 0 || position > buffer.length) {
    buffer.error = kHBufEnd;
  } else {
    buffer.position = position;
  }
}

void HBufInitAppendAt(HBuf& buffer, bool swaps, Handle handle, int32_t length) {
  InitOver(buffer, swaps, handle);
  buffer.length = std::clamp(length, 0, buffer.capacity);
}

OwnedHandle HBufDetachHandle(HBuf& buffer) {
  // A borrowed handle is cut as well, though only an owned one is handed out.
  if (buffer.handle) SetHandleSizeErr(buffer.handle, buffer.length);
  OwnedHandle handle = std::move(buffer.own);
  HBufDispose(buffer);
  return handle;
}

void HBufDispose(HBuf& buffer) {
  buffer.own.reset();
  buffer.handle = nullptr;
  buffer.capacity = buffer.length = buffer.position = 0;
}

OSErr HBufAppend(HBuf& buffer, const void* bytes, int32_t count) {
  if (buffer.error || !buffer.handle || count <= 0) return buffer.error;
  // Reckoned in 64 bits, so that a sum beyond INT32_MAX reaches Grow, which refuses it with
  // kMemoryFull.
  const int64_t end = int64_t{buffer.length} + count;
  if (end > buffer.capacity && !Grow(buffer, end)) return buffer.error;
  // The handle is dereferenced only after growing, which may move the block. For the same reason
  // `bytes` must not point into this buffer.
  std::memcpy(*buffer.handle + buffer.length, bytes, count);
  buffer.length = static_cast<int32_t>(end);
  return 0;
}

OSErr HBufAppendByte(HBuf& buffer, uint8_t value) { return HBufAppend(buffer, &value, 1); }
OSErr HBufAppendWord(HBuf& buffer, int16_t value) { return AppendNumber(buffer, value); }
OSErr HBufAppendLong(HBuf& buffer, int32_t value) { return AppendNumber(buffer, value); }

OSErr HBufAppendPString(HBuf& buffer, PView text) {
  const PStr<255> characters = text;
  return HBufAppend(buffer, characters.bytes, 1 + characters.Length());
}

// Copies stretches of plain characters whole and puts an entity between them. For "a<b" the loop
// stops at index 1, appends "a" and "&lt;" and sets `copied` to 2; the last line then appends "b".
// An empty entity drops its character.
OSErr HBufAppendEscaped(HBuf& buffer, std::string_view text) {
  size_t copied = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const char* entity = EntityOf(static_cast<uint8_t>(text[i]));
    // A byte that looks like '<' may be half of a two-byte character, and replacing it would break
    // that character.
    if (!entity || !IsSingleByteAt(text, i)) continue;
    HBufAppendText(buffer, text.substr(copied, i - copied));
    HBufAppendCString(buffer, entity);
    copied = i + 1;
  }
  return HBufAppendText(buffer, text.substr(copied));
}

OSErr HBufAppendString(HBuf& buffer, const VString& text, bool raw) {
  const ByteView view(text, kMacCharSet);
  const std::string_view characters = view;
  const std::string_view shown = characters.substr(0, characters.find('\0'));
  return raw ? HBufAppendText(buffer, shown) : HBufAppendEscaped(buffer, shown);
}

OSErr HBufAppendBlock88(HBuf& buffer, const ZvFieldReference& field) {
  for (const int16_t number : {field.field, field.table, field.depth}) {
    HBufAppendWord(buffer, number);
  }
  for (const int16_t step : field.path) HBufAppendWord(buffer, step);
  return buffer.error;
}

OSErr HBufAppendSwapped(HBuf& buffer, const void* record, int32_t size, int32_t swapTemplate) {
  const int32_t start = buffer.length;
  HBufAppend(buffer, record, size);
  // The length has grown only if the record was really appended. The swap then works on the copy
  // in the buffer, and the caller's record stays as it is.
  if (buffer.swaps && buffer.length > start) {
    SwapDataByTemplateOut(swapTemplate, {*buffer.handle + start, static_cast<size_t>(size)});
  }
  return buffer.error;
}

OSErr HBufGetBytes(HBuf& buffer, void* bytes, int32_t count) {
  if (buffer.error || count <= 0) return buffer.error;
  // Comparing with what is left avoids a sum of position and count that could overflow.
  if (count > buffer.length - buffer.position) return buffer.error = kHBufEnd;
  std::memcpy(bytes, *buffer.handle + buffer.position, count);
  buffer.position += count;
  return 0;
}

OSErr HBufGetPString(HBuf& buffer, PBuffer text) {
  uint8_t length = 0;
  // Room for the longest text a length byte can announce. When that byte can't be read, `length`
  // stays 0 and the second read only answers the error.
  char characters[255];
  HBufGetBytes(buffer, &length, 1);
  HBufGetBytes(buffer, characters, length);
  text.Assign(std::string_view(characters, buffer.error ? 0 : length));
  return buffer.error;
}

int16_t HBufGetWord(HBuf& buffer, OSErr& error) { return GetNumber<int16_t>(buffer, error); }
int32_t HBufGetLong(HBuf& buffer, OSErr& error) { return GetNumber<int32_t>(buffer, error); }

OSErr HBufGetSwapped(HBuf& buffer, void* record, int32_t size, int32_t swapTemplate) {
  if (HBufGetBytes(buffer, record, size) == 0 && buffer.swaps && size > 0) {
    SwapDataByTemplate(swapTemplate, {static_cast<char*>(record), static_cast<size_t>(size)});
  }
  return buffer.error;
}

PStr<2> ByteToHex(uint8_t byte) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  return std::string{kDigits[byte >> 4], kDigits[byte & 15]};
}

// "3C" gives 3 * 16 + 12 = 60.
uint8_t HexPairToByte(const char* digits) {
  return static_cast<uint8_t>(HexDigit(digits[0]) * 16 + HexDigit(digits[1]));
}

}  // namespace zv
