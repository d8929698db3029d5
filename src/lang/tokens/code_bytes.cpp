/*
 * Writes the lines of a method into one block and reads them back. The block holds the editor
 * window, a signed line count and then each line behind its 16-bit length. The sign of the count
 * carries the kind of method, so packing and unpacking must agree on it.
 */
#include "lang/tokens/code_bytes.h"

#include <algorithm>

#include "lang/tokens/token_stream.h"
#include "platform/base/bytes.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

constexpr OSErr kDamagedCode = -1;

// What is stored of a line, beside its tokens.
constexpr int32_t kLineOverhead = sizeof(TokenStreamHeader) + 2;

OwnedHandle ReadLine(ByteReader& bytes, OSErr& error) {
  const int16_t length = bytes.S16();
  const std::string_view line = length < 1 ? std::string_view() : bytes.Bytes(length);
  if (line.empty()) {
    error = kDamagedCode;
    return nullptr;
  }
  // Room for a header that was cut off, so that nobody reads beyond the line.
  const Size size = std::max<Size>(length, sizeof(TokenStreamHeader));
  OwnedHandle handle = NewHandleKeepReserve(size);
  if (!handle) {
    error = LastError;
    return nullptr;
  }
  // Zeros fill what a short line leaves of the header, so its missing fields read as 0.
  std::fill_n(*handle, size, '\0');
  std::ranges::copy(line, *handle);
  return handle;
}

}  // namespace

// A line that can't be stored ends the work before `stored` is touched.
bool PackMethodCode(const StoredCode& code, std::string& stored) {
  if (code.lines.size() > kMostMethodLines) return false;
  const auto count = static_cast<int32_t>(code.lines.size());
  ByteWriter bytes;
  beRect window;
  window = code.editorWindow;
  bytes.Put(window);
  // A flowchart of 12 lines is stored as 12, a listing of 12 as -12.
  bytes.U16(static_cast<uint16_t>(code.isFlowchart ? count : -count));
  for (const OwnedHandle& line : code.lines) {
    // The length comes from the header, so unused room at the end of a handle isn't stored. It
    // must not exceed the handle, nor what the signed 16-bit length can hold.
    const int32_t length = HPtr<TokenStreamHeader>(line.get())->usedLength + kLineOverhead;
    if (length < kLineOverhead || length > INT16_MAX || length > GetHandleSize(line.get()))
      return false;
    bytes.U16(static_cast<uint16_t>(length));
    bytes.Bytes(*line, length);
  }
  stored = bytes.View();
  return bytes.Ok();
}

OSErr UnpackMethodCode(std::string_view stored, StoredCode& code) {
  ByteReader bytes(stored);
  code.editorWindow = bytes.Get<beRect>();
  const int32_t count = bytes.S16();  // below 0: a listing
  // A count of 0 has no sign, so a flowchart without lines comes back as a listing.
  code.isFlowchart = count > 0;
  if (!bytes.Ok() || !bytes.Expect(std::abs(count), sizeof(int16_t))) return kDamagedCode;
  std::vector<OwnedHandle> lines;
  OSErr error = 0;
  for (int32_t left = std::abs(count); left > 0 && error == 0; --left)
    lines.push_back(ReadLine(bytes, error));
  // Lines gathered before an error are dropped with the local vector, and code.lines keeps what it
  // had.
  if (error == 0) code.lines = std::move(lines);
  return error;
}

}  // namespace zv
