/*
 * Gives the chunk code one interface to bytes in a memory handle or an open file. The handle
 * version keeps its own position and length, and grows the handle with room to spare.
 * IFFCloseStream has to be called at the end: destroying a stream neither cuts the handle nor
 * closes the file.
 */
#include "iff/iff_stream.h"

#include <algorithm>
#include <cstring>

#include "platform/files/file_types.h"
#include "platform/files/forks.h"

namespace zv {
namespace {

constexpr int32_t kGrowth = 4000;  // documents are written in many small pieces

class HandleStream final : public IFFStream {
 public:
  HandleStream(Handle handle, int32_t start)
      : fHandle(handle),
        fStart(start),
        fLength(std::max(GetHandleSize(handle) - start, 0)),
        fCapacity(fLength) {}

  int32_t Read(void* buffer, int32_t count) override {
    count = std::clamp(count, 0, fLength - fPosition);
    // The handle is dereferenced at each use, because resizing can move its block. At the end
    // fewer bytes are answered, without an error.
    std::memcpy(buffer, *fHandle + fStart + fPosition, count);
    fPosition += count;
    return count;
  }

  OSErr Write(const void* bytes, int32_t count) override {
    if (int64_t{fPosition} + count > fCapacity) {
      // A first write of 8 bytes to an empty handle makes room for 4008, so the next 4000 bytes
      // need no resizing.
      if (OSErr error = Grow(int64_t{fPosition} + count + kGrowth)) return error;
    }
    std::memcpy(*fHandle + fStart + fPosition, bytes, count);
    fPosition += count;
    // Writing a size into an earlier header must not shorten the document, hence the maximum.
    fLength = std::max(fLength, fPosition);
    return 0;
  }

  // A target outside the document moves to the nearer end and still fails: from 15 of 20 bytes, 10
  // further stops at 20 with kErrEndOfFile.
  OSErr Seek(int32_t offset, IFFSeek mode) override {
    int64_t position = offset;
    if (mode == IFFSeek::kStay) position = fPosition;
    if (mode == IFFSeek::kFromEnd) position += fLength;
    if (mode == IFFSeek::kFromHere) position += fPosition;
    fPosition = static_cast<int32_t>(std::clamp<int64_t>(position, 0, fLength));
    if (position > fLength) return kErrEndOfFile;
    return position < 0 ? kErrPosition : OSErr{0};
  }

  int32_t Length() override { return fLength; }

  OSErr Close() override {
    if (GetHandleSize(fHandle) != fStart + fLength) SetHandleSize(fHandle, fStart + fLength);
    return 0;
  }

 private:
  OSErr Grow(int64_t capacity) {
    if (fStart + capacity > INT32_MAX) return kMemoryFull;
    SetHandleSize(fHandle, static_cast<int32_t>(fStart + capacity));
    if (OSErr error = MemError()) return error;
    // Set only once the memory is there, so a failed growth leaves the stream usable at its old
    // capacity.
    fCapacity = static_cast<int32_t>(capacity);
    return 0;
  }

  const Handle fHandle;
  const int32_t fStart;
  int32_t fPosition = 0, fLength, fCapacity;
};

class FileStream final : public IFFStream {
 public:
  explicit FileStream(int16_t file) : fFile(file) {}

  int32_t Read(void* buffer, int32_t count) override {
    int64_t read = count;
    OSErr error = FSRead(fFile, &read, buffer);
    // Reaching the end isn't a failure; the caller sees it from the smaller count.
    return error && error != kErrEndOfFile ? error : static_cast<int32_t>(read);
  }
  OSErr Write(const void* bytes, int32_t count) override {
    int64_t written = count;
    return FSWrite(fFile, &written, bytes);
  }
  OSErr Seek(int32_t offset, IFFSeek mode) override {
    // The numbers of IFFSeek are passed on as the File Manager's positioning modes, so they can't
    // be changed freely.
    return SetFPos(fFile, static_cast<uint16_t>(mode), offset);
  }
  int32_t Length() override {
    int64_t length = 0;
    OSErr error = GetEOF(fFile, &length);
    return error ? error : static_cast<int32_t>(std::min<int64_t>(length, INT32_MAX));
  }
  OSErr Close() override { return FSClose(fFile); }

 private:
  const int16_t fFile;
};

}  // namespace

std::unique_ptr<IFFStream> IFFOpenHandleStream(Handle handle, int32_t start) {
  return std::make_unique<HandleStream>(handle, start);
}

std::unique_ptr<IFFStream> IFFOpenFileStream(int16_t file) {
  return std::make_unique<FileStream>(file);
}

OSErr IFFCloseStream(std::unique_ptr<IFFStream> stream) { return stream ? stream->Close() : 0; }

}  // namespace zv
