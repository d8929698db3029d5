/*
 * Turns reads and writes of typed values into raw byte transfers, and carries these out on a
 * handle or on a plain block of memory. A call first asks MayTransfer, then goes through Receive
 * or Send to the derived stream's DoGetData or DoPutData; numbers have their bytes reversed on the
 * way if IsReversed says so. All layers share fError: it starts as kStreamNotOpen, opening clears
 * it, and closing hands it out and sets it back. A handle stream is open for one direction at a
 * time and refuses the other.
 */
#include "toolbox/core/stream.h"

#include <algorithm>
#include <cstring>
#include <span>
#include <string_view>

#include "platform/base/numbers.h"

namespace zv {
namespace {

constexpr int32_t kChunk = 4096;  // bytes; a multiple of every element size

// Formats may come negated: -2 counts as 2, kLittleEndian. kKeepFormat is itself negative, so it
// must be tested before the sign is dropped.
constexpr int16_t KnownFormat(int16_t before, int16_t code) {
  if (code == kKeepFormat) return before;
  return code < 0 ? static_cast<int16_t>(-code) : code;
}

}  // namespace

void VStream::SetFormat(int16_t from, int16_t to) {
  fFrom = KnownFormat(fFrom, from);
  fTo = KnownFormat(fTo, to);
}

// Gate before every transfer: an earlier error is left as it is, and a new refusal is recorded in
// fError. The progress is asked once with the whole byte count, even where the data then go out in
// chunks.
bool VStream::MayTransfer(int64_t bytes) {
  if (fError) return false;
  if (bytes < 0 || bytes > INT32_MAX) {
    fError = kStreamNoMemory;
  } else if (fProgress && fProgress->IsCancelled(static_cast<int32_t>(bytes))) {
    fError = kStreamCancelled;
  }
  return fError == 0;
}

// A refusal must not pass for a success: here it becomes the stream's error.
int16_t VStream::Receive(void* bytes, int32_t& count) {
  const int16_t error = DoGetData(bytes, count);
  if (!fError) fError = error;
  return fError;
}

int16_t VStream::Send(const void* bytes, int32_t count) {
  const int16_t error = DoPutData(bytes, count);
  if (!fError) fError = error;
  return fError;
}

// Numbers lie big-endian outside, and the other way round when the formats say so.
bool VStream::IsReversed() const {
  // With both formats big-endian NeedsSwap is false; on a little-endian machine the comparison is
  // then false == false, so bytes are reversed. If just one format is little-endian there, they
  // stay as they lie.
  return NeedsSwap() == (std::endian::native == std::endian::big);
}

template <class T>
T VStream::GetNumber() {
  T value{};
  int32_t count = sizeof value;
  // Even the soft kStreamEnd gives 0 here, so a number of which only some bytes were there is
  // never returned.
  if (!MayTransfer(count) || Receive(&value, count)) return T{};
  return IsReversed() ? ReverseBytes(value) : value;
}

template <class T>
int16_t VStream::PutNumber(T value) {
  if (!MayTransfer(sizeof value)) return fError;
  if (IsReversed()) value = ReverseBytes(value);
  return Send(&value, sizeof value);
}

template <class T>
int16_t VStream::GetNumbers(T* values, int32_t& count) {
  const int64_t wanted = int64_t{count} * sizeof(T);
  count = 0;
  if (!MayTransfer(wanted)) return fError;
  int32_t bytes = static_cast<int32_t>(wanted);
  Receive(values, bytes);
  if (IsHardError()) return fError;
  // After a soft end the whole elements still count. With 10 bytes left and 4 longs wanted, bytes
  // is 10 and count becomes 2; the last 2 bytes have been passed over.
  count = bytes / static_cast<int32_t>(sizeof(T));
  if (IsReversed()) std::transform(values, values + count, values, ReverseBytes<T>);
  return fError;
}

template <class T>
int16_t VStream::PutNumbers(const T* values, int32_t count) {
  const int64_t bytes = int64_t{count} * sizeof(T);
  if (!MayTransfer(bytes)) return fError;
  if (!IsReversed()) return Send(values, static_cast<int32_t>(bytes));
  // The caller's values are const, so they are reversed in a buffer, piece by piece. A failed Send
  // sets fError, which ends the loop.
  T chunk[kChunk / sizeof(T)];
  for (std::span left(values, count); !left.empty() && !fError;) {
    const size_t now = std::min(left.size(), std::size(chunk));
    std::ranges::transform(left.first(now), chunk, ReverseBytes<T>);
    Send(chunk, static_cast<int32_t>(now * sizeof(T)));
    left = left.subspan(now);
  }
  return fError;
}

uint8_t VStream::GetByte() { return GetNumber<uint8_t>(); }
int16_t VStream::GetShort() { return GetNumber<int16_t>(); }
int32_t VStream::GetLong() { return GetNumber<int32_t>(); }

double VStream::GetReal() {
  double value = 0;
  int32_t count = 1;
  // Goes through the array call, since that one knows the reals of 10 bytes.
  GetRealArray(&value, count);
  return count == 1 ? value : 0.0;
}

int16_t VStream::GetData(void* bytes, int32_t& count) {
  if (MayTransfer(count)) return Receive(bytes, count);
  count = 0;
  return fError;
}

int16_t VStream::GetUniChars(UniChar* characters, int32_t& count) {
  return GetNumbers(characters, count);
}
int16_t VStream::GetWordArray(int16_t* values, int32_t& count) { return GetNumbers(values, count); }
int16_t VStream::GetLongArray(int32_t* values, int32_t& count) { return GetNumbers(values, count); }

int16_t VStream::GetRealArray(double* values, int32_t& count) {
  if (fFrom != kBigEndianExtendedReals) return GetNumbers(values, count);
  // The count grows only as reals are converted, so after an error it tells how many of the values
  // are valid.
  const int32_t wanted = count;
  count = 0;
  if (!MayTransfer(int64_t{wanted} * sizeof(be80))) return fError;
  be80 chunk[kChunk / sizeof(be80)];
  while (count < wanted && !fError) {
    int32_t bytes =
        std::min(wanted - count, int32_t{std::size(chunk)}) * static_cast<int32_t>(sizeof(be80));
    Receive(chunk, bytes);
    // A soft end doesn't break here: what arrived is still converted, and the loop condition then
    // stops on fError.
    if (IsHardError()) break;
    for (const be80& extended : std::span(chunk, bytes / sizeof(be80))) {
      const double value = x80tod(&extended);
      // x80tod has already made a native double, so NeedsSwap alone decides here, not IsReversed,
      // which also allows for the machine's own order.
      values[count++] = NeedsSwap() ? ReverseBytes(value) : value;
    }
  }
  return fError;
}

int16_t VStream::PutByte(uint8_t value) { return PutNumber(value); }
int16_t VStream::PutShort(int16_t value) { return PutNumber(value); }
int16_t VStream::PutLong(int32_t value) { return PutNumber(value); }
int16_t VStream::PutReal(double value) { return PutRealArray(&value, 1); }

int16_t VStream::PutData(const void* bytes, int32_t count) {
  return MayTransfer(count) ? Send(bytes, count) : fError;
}

int16_t VStream::PutUniChars(const UniChar* characters, int32_t count) {
  return PutNumbers(characters, count);
}
int16_t VStream::PutWordArray(const int16_t* values, int32_t count) {
  return PutNumbers(values, count);
}
int16_t VStream::PutLongArray(const int32_t* values, int32_t count) {
  return PutNumbers(values, count);
}

int16_t VStream::PutRealArray(const double* values, int32_t count) {
  if (fTo != kBigEndianExtendedReals) return PutNumbers(values, count);
  if (!MayTransfer(int64_t{count} * sizeof(be80))) return fError;
  be80 chunk[kChunk / sizeof(be80)];
  for (std::span left(values, count); !left.empty() && !fError;) {
    const size_t now = std::min(left.size(), std::size(chunk));
    for (size_t i = 0; i < now; ++i) {
      // Undoes a reversed order in memory first, because dtox80 needs a native double.
      const double value = NeedsSwap() ? ReverseBytes(left[i]) : left[i];
      dtox80(&value, &chunk[i]);
    }
    Send(chunk, static_cast<int32_t>(now * sizeof(be80)));
    left = left.subspan(now);
  }
  return fError;
}

int16_t VStream::PutHex(const void* bytes, int32_t count) {
  // Each byte becomes two characters, high half first: 0x3F is sent as "3F". The limit is
  // therefore checked for twice the count.
  if (!MayTransfer(int64_t{count} * 2)) return fError;
  static constexpr char kDigits[] = "0123456789ABCDEF";
  for (const uint8_t byte : std::span(static_cast<const uint8_t*>(bytes), count)) {
    const char digits[] = {kDigits[byte >> 4], kDigits[byte & 15]};
    if (Send(digits, sizeof digits)) break;
  }
  return fError;
}

int16_t VStream::ReadObject(VObject& object) {
  if (!fError) object.ReadFromStream(*this);
  return fError;
}

int16_t VStream::WriteObject(const VObject& object, bool withValueKind) {
  if (!fError) object.WriteToStream(*this, withValueKind ? kWithValueKind : 0);
  return fError;
}

int64_t VStream::FindWord(int16_t value) const {
  // The pattern is big-endian on every machine, and SetFormat has no influence on it.
  const be16 stored(value);
  return Find(&stored, sizeof stored);
}

int64_t VStream::FindLong(int32_t value) const {
  const be32 stored(value);
  return Find(&stored, sizeof stored);
}

int16_t VMemoryStream::SetPos(int64_t position) {
  // Hard errors stay, among them kStreamNotOpen, so a closed stream can't be positioned. A
  // position behind the end is accepted here; a handle stream that writes there fills the gap.
  if (IsHardError()) return fError;
  if (position < 0) return fError = kStreamEnd;
  fPosition = position;
  return fError = 0;
}

int64_t VMemoryStream::Find(const void* pattern, size_t length) const {
  if (fError || fPosition >= fSize) return 0;
  const std::string_view data(Data(), fSize);
  const size_t found = data.find(static_cast<const char*>(pattern), fPosition, length);
  // The 1 added keeps a match at offset 0 apart from none. A match at offset 8 gives 9, and
  // SetPos(9) lets the next search begin just behind the start of that match.
  return found == std::string_view::npos ? 0 : static_cast<int64_t>(found) + 1;
}

int16_t VMemoryStream::CopyOut(void* bytes, int32_t& count) {
  // The position may lie behind the end, hence the 0. With size 10, position 8 and count 4, 2
  // bytes are copied, count becomes 2 and the error kStreamEnd.
  const int64_t left = std::max(int64_t{0}, fSize - fPosition);
  if (count > left) {
    fError = kStreamEnd;
    count = static_cast<int32_t>(left);
  }
  if (count > 0) std::memcpy(bytes, Data() + fPosition, count);
  fPosition += count;
  return fError;
}

VHandleStream::VHandleStream(Handle handle) : fHandle(handle) {
  if (!fHandle) {
    // Only a handle made here is held in fOwn; one passed in stays with its owner. If none can be
    // made, fHandle is null and opening answers kStreamNothingThere.
    fOwn = gMemoryMgr.NewEmptyHandle();
    fHandle = fOwn.get();
  }
  if (fHandle) fSize = gMemoryMgr.GetHandleSize(fHandle);
}

VHandleStream::VHandleStream(OwnedHandle& owner)
    : VHandleStream((owner ? owner : owner = gMemoryMgr.NewEmptyHandle()).get()) {}

VHandleStream::~VHandleStream() {
  if (fOpen) gMemoryMgr.UnlockHandle(fHandle);
}

int16_t VHandleStream::Open(bool writing) {
  if (fOpen) return kStreamAlreadyOpen;
  if (!fHandle) return kStreamNothingThere;
  // Writing may have to resize the handle, for which it must be unlocked, so a handle that is
  // already locked is refused.
  if (writing && gMemoryMgr.IsHandleLocked(fHandle)) return kStreamLocked;
  gMemoryMgr.LockHandle(fHandle);
  // Read again, as the handle may have changed its size since the stream was made or last open.
  fSize = gMemoryMgr.GetHandleSize(fHandle);
  fPosition = 0;
  fWriting = writing;
  fOpen = true;
  return fError = 0;
}

int16_t VHandleStream::DoOpenReading() { return Open(false); }
int16_t VHandleStream::DoOpenWriting() { return Open(true); }

int16_t VHandleStream::Close() {
  gMemoryMgr.UnlockHandle(fHandle);
  fOpen = fWriting = false;
  fPosition = 0;
  return std::exchange(fError, kStreamNotOpen);
}

int16_t VHandleStream::DoCloseReading() {
  if (!fOpen) return fError;
  // Closing for the wrong direction is refused and leaves the stream open.
  return fWriting ? int16_t{kStreamIsWriting} : Close();
}

int16_t VHandleStream::DoCloseWriting(bool trim) {
  if (!fOpen) return fError;
  if (!fWriting) return kStreamIsReading;
  // Gives back the room that Reserve took in advance. After a hard error the handle keeps its
  // size.
  if (trim && !IsHardError()) Resize(fSize);
  return Close();
}

// The handle is unlocked only for the change and locked again even when that fails. Its block may
// have moved, so pointers into it from before must not be used afterwards.
bool VHandleStream::Resize(int64_t size) {
  if (size > INT32_MAX) return false;
  gMemoryMgr.UnlockHandle(fHandle);
  const bool done = gMemoryMgr.SetHandleSize(fHandle, static_cast<Size>(size));
  gMemoryMgr.LockHandle(fHandle);
  return done;
}

// Grows by half, so that many small writes cost little.
bool VHandleStream::Reserve(int64_t size) {
  if (size <= gMemoryMgr.GetHandleSize(fHandle)) return true;
  // For 10000 bytes it asks for 15000, for 100 it asks for 1124. If that much can't be had or
  // exceeds INT32_MAX, the exact size is tried.
  return Resize(size + std::max(int64_t{1024}, size / 2)) || Resize(size);
}

int16_t VHandleStream::SetSize(int64_t size) {
  if (fError) return fError;
  if (!fWriting) return kStreamIsReading;
  if (size < 0 || !Resize(size)) return fError = kStreamCantGrow;
  // A larger size only reserves room, while a smaller one cuts the data. The position isn't moved,
  // so it may end up behind the new end.
  fSize = std::min(fSize, size);
  return 0;
}

int16_t VHandleStream::DoPutData(const void* bytes, int32_t count) {
  if (fError) return fError;
  if (!fWriting) return kStreamIsReading;
  const int64_t end = fPosition + count;
  // Must come before *fHandle is read, since growing can move the block.
  if (!Reserve(end)) return fError = kStreamCantGrow;
  // With size 4 and position 10, offsets 4 to 9 become zero before the new bytes are written.
  if (fPosition > fSize) std::memset(*fHandle + fSize, 0, fPosition - fSize);
  if (count > 0) std::memcpy(*fHandle + fPosition, bytes, count);
  fPosition = end;
  fSize = std::max(fSize, end);
  return 0;
}

int16_t VHandleStream::DoGetData(void* bytes, int32_t& count) {
  if (fError || fWriting) {
    count = 0;
    return fError ? fError : int16_t{kStreamIsWriting};
  }
  return CopyOut(bytes, count);
}

VPtrStream::VPtrStream(const void* bytes, int64_t length)
    : fBytes(static_cast<const char*>(bytes)) {
  // A negative length makes an empty stream.
  fSize = std::max(int64_t{0}, length);
}

int16_t VPtrStream::DoOpenReading() {
  if (fOpen) return kStreamAlreadyOpen;
  fOpen = true;
  fPosition = 0;
  return fError = 0;
}

int16_t VPtrStream::DoCloseReading() {
  if (!fOpen) return fError;
  fOpen = false;
  return std::exchange(fError, kStreamNotOpen);
}

int16_t VPtrStream::SetPos(int64_t position) {
  // The position itself is kept, but the soft error blocks reads until the next SetPos. Exactly at
  // the end is still allowed: with size 10, 10 is accepted and 11 gives kStreamEnd.
  if (VMemoryStream::SetPos(position) == 0 && position > fSize) fError = kStreamEnd;
  return fError;
}

int16_t VPtrStream::DoGetData(void* bytes, int32_t& count) {
  if (!fError) return CopyOut(bytes, count);
  count = 0;
  return fError;
}

}  // namespace zv
