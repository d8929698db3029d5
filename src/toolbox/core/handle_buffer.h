// A handle that grows: for building what is sent or stored, and for reading it back.
//
// Numbers lie big-endian, in a buffer that swaps little-endian. The first error stays, and from
// then on nothing is appended or read: so a whole block can be built, and the error asked once.
#pragma once

#include <span>
#include <string_view>

#include "toolbox/core/last_error.h"
#include "toolbox/core/typed_value.h"

namespace zv {

class VString;

// Read the fields as you like; only the functions below change them.
struct HBuf {
  OwnedHandle own;          // none: somebody else's handle
  Handle handle = nullptr;  // what is worked on
  int32_t capacity = 0;
  int32_t length = 0;    // bytes appended, or to be read
  int32_t position = 0;  // where reading goes on
  bool swaps = false;
  bool mayUseReserve = true;  // growing may take the emergency reserve of memory
  OSErr error = 0;
};

constexpr OSErr kHBufEnd = -1;  // more was asked than is there

// Over a new handle; kHBufEnd without memory for it.
OSErr HBufInit(HBuf& buffer, bool swaps, bool mayUseReserve = true);
// Over a handle that the caller keeps: to read it, to read it from a position on, or to append
// behind its first `length` bytes.
void HBufInitFromHandle(HBuf& buffer, bool swaps, Handle handle);
void HBufInitReader(HBuf& buffer, bool swaps, Handle handle, int32_t position);
void HBufInitAppendAt(HBuf& buffer, bool swaps, Handle handle, int32_t length);

inline void HBufSetSwap(HBuf& buffer, bool swaps) { buffer.swaps = swaps; }
inline int32_t HBufLength(const HBuf& buffer) { return buffer.length; }
inline int32_t HBufReadPos(const HBuf& buffer) { return buffer.position; }
// Good until something is appended.
inline char* HBufLockedData(const HBuf& buffer) { return buffer.handle ? *buffer.handle : nullptr; }

// Cuts the handle to what was appended and leaves the buffer empty. The caller's own handle isn't
// handed out again: the answer is then null.
OwnedHandle HBufDetachHandle(HBuf& buffer);
void HBufDispose(HBuf& buffer);

// Appending answers the buffer's error. Without a handle nothing happens.

OSErr HBufAppend(HBuf& buffer, const void* bytes, int32_t count);
OSErr HBufAppendByte(HBuf& buffer, uint8_t value);
OSErr HBufAppendWord(HBuf& buffer, int16_t value);
OSErr HBufAppendLong(HBuf& buffer, int32_t value);
inline OSErr HBufAppendText(HBuf& buffer, std::string_view text) {
  return HBufAppend(buffer, text.data(), static_cast<int32_t>(text.size()));
}
inline OSErr HBufAppendCString(HBuf& buffer, const char* text) {
  return HBufAppendText(buffer, text);
}
OSErr HBufAppendPString(HBuf& buffer, PView text);  // with its length byte
// For XML and HTML: with entities, and without control characters.
OSErr HBufAppendEscaped(HBuf& buffer, std::string_view text);
inline OSErr HBufAppendEscapedCString(HBuf& buffer, const char* text) {
  return HBufAppendEscaped(buffer, text);
}
// In the Mac set, escaped unless `raw`.
OSErr HBufAppendString(HBuf& buffer, const VString& text, bool raw);
// The eight numbers of a field reference.
OSErr HBufAppendBlock88(HBuf& buffer, const ZvFieldReference& field);
// A record of `be` fields, see swap_templates.h.
OSErr HBufAppendSwapped(HBuf& buffer, const void* record, int32_t size, int32_t swapTemplate);

// Reading more than is left reads nothing and is the error kHBufEnd. Numbers are then 0.

OSErr HBufGetBytes(HBuf& buffer, void* bytes, int32_t count);
OSErr HBufGetPString(HBuf& buffer, PBuffer text);
int16_t HBufGetWord(HBuf& buffer, OSErr& error);
int32_t HBufGetLong(HBuf& buffer, OSErr& error);
OSErr HBufGetSwapped(HBuf& buffer, void* record, int32_t size, int32_t swapTemplate);

// Values of the language, as they are sent and kept in BLOBs: a type, then the datum. Of a type
// without a stored form only the type is written. Whatever the bytes say, a value that was read is
// sound; on an error, kHBufEnd or kMemoryFull, it is undefined and owns nothing. What the value
// held before is not released.
OSErr HBufPutValue(HBuf& buffer, const TypedValue& value);
OSErr HBufGetValue(HBuf& buffer, TypedValue& value);
// A variable, and a value behind it when one is given. References into compiled variables travel as
// offsets; one that leads elsewhere is refused.
OSErr HBufPutRecordHeader(HBuf& buffer, const VariableRef& variable,
                          const TypedValue* value = nullptr);
OSErr HBufGetRecordHeader(HBuf& buffer, VariableRef& variable, TypedValue* value = nullptr);

PStr<2> ByteToHex(uint8_t byte);
uint8_t HexPairToByte(const char* digits);

}  // namespace zv
