#include "toolbox/core/file_stream.h"

#include <algorithm>
#include <cstring>
#include <string_view>
#include <utility>

namespace zv {
namespace {

constexpr int32_t kBufferSize = 65536;

enum FileStreamError : int16_t {
  kCantOpen = 211,
  kIsReadOnly = 213,
};

}  // namespace

VFileStream::~VFileStream() {
  if (!fOpen) return;
  if (fWriting) {
    DoCloseWriting(false);
  } else {
    DoCloseReading();
  }
}

int16_t VFileStream::Fail(int32_t error) { return fError = static_cast<int16_t>(error); }

int16_t VFileStream::Open(bool writing) {
  if (fFile->IsOpen()) {
    if (writing && !fFile->MayWrite()) return kIsReadOnly;
  } else {
    if (Fail(fFile->Open(writing ? StreamFile::kWrite : StreamFile::kRead, fResourceFork)))
      return kCantOpen;
    fOwnsOpen = true;
  }
  fOpen = true;
  fWriting = writing;
  fPosition = fBufferStart = 0;
  fFill = 0;
  fSize = fFile->GetSize();
  fError = 0;
  AllocateBuffer();
  return fError;
}

int16_t VFileStream::DoOpenReading() {
  if (fOpen) return kStreamAlreadyOpen;
  return fFile ? Open(false) : int16_t{kStreamNothingThere};
}

int16_t VFileStream::DoOpenWriting() {
  if (fOpen) return kStreamAlreadyOpen;
  if (!fFile) return kCantOpen;
  if (fFile->AttachedStream()) return kStreamAlreadyOpen;
  const int16_t error = Open(true);
  if (fOpen) fFile->AttachStream(this);
  return error;
}

// Takes less when memory is short. Without any, every transfer goes to the file.
void VFileStream::AllocateBuffer() {
  fCapacity = fWriting ? kBufferSize : static_cast<int32_t>(std::min<int64_t>(kBufferSize, fSize));
  while (fCapacity > 0 && !(fBuffer = gMemoryMgr.NewPtr(fCapacity))) fCapacity /= 2;
}

int16_t VFileStream::Close() {
  fBuffer.reset();
  fOpen = false;
  const int32_t closeError = fOwnsOpen ? fFile->Close() : 0;
  fOwnsOpen = false;
  const int16_t error = std::exchange(fError, kStreamNotOpen);
  return error ? error : static_cast<int16_t>(closeError);
}

int16_t VFileStream::DoCloseReading() {
  if (!fOpen) return fError;
  return fWriting ? int16_t{kStreamIsWriting} : Close();
}

int16_t VFileStream::DoCloseWriting(bool trim) {
  if (!fOpen) return fError;
  if (!fWriting) return kStreamIsReading;
  FlushBuffer();
  fFile->AttachStream(nullptr);
  if (trim && !fError) Fail(fFile->SetSize(fSize));
  return Close();
}

int16_t VFileStream::WriteAt(int64_t position, const void* bytes, int32_t count) {
  const int32_t error = fFile->SetPosition(position);
  return Fail(error ? error : fFile->PutData(bytes, count));
}

int16_t VFileStream::FlushBuffer() {
  if (fError || !fWriting || fFill == 0) return fError;
  WriteAt(fBufferStart, fBuffer.get(), std::exchange(fFill, 0));
  return fError;
}

int16_t VFileStream::DoPutData(const void* bytes, int32_t count) {
  if (fError) return fError;
  if (!fWriting) return kStreamIsReading;
  const bool touchesBuffer = fPosition >= fBufferStart && fPosition <= BufferEnd() &&
                             fPosition + count <= fBufferStart + fCapacity;
  if (!touchesBuffer) {
    if (FlushBuffer()) return fError;
    fBufferStart = fPosition;
  }
  if (count > fCapacity) {
    if (WriteAt(fPosition, bytes, count)) return fError;
  } else if (count > 0) {
    std::memcpy(&fBuffer[fPosition - fBufferStart], bytes, count);
    fFill = std::max(fFill, static_cast<int32_t>(fPosition + count - fBufferStart));
  }
  fPosition += count;
  fSize = std::max(fSize, fPosition);
  return 0;
}

// 0, also at the end of the file; the count tells how much was there.
int32_t VFileStream::ReadAt(int64_t position, void* bytes, int32_t& count) const {
  int32_t error = fFile->SetPosition(position);
  if (!error) {
    error = fFile->GetData(bytes, count);
  } else {
    count = 0;
  }
  return error == kStreamEnd ? 0 : error;
}

int16_t VFileStream::DoGetData(void* bytes, int32_t& count) {
  const int32_t wanted = std::exchange(count, 0);
  if (fError) return fError;
  if (fWriting) return kStreamIsWriting;

  VFileStream* writer = fFile->AttachedStream();
  if (writer) {
    writer->FlushBuffer();  // now, for it moves the file's position
    fSize = fFile->GetSize();
    fFill = 0;
  }
  const bool isBuffered = fPosition >= fBufferStart && fPosition + wanted <= BufferEnd();
  if (writer || wanted > fCapacity) {
    count = wanted;
    Fail(ReadAt(fPosition, bytes, count));
  } else {
    if (!isBuffered) {
      fBufferStart = fPosition;
      fFill = fCapacity;
      if (Fail(ReadAt(fPosition, fBuffer.get(), fFill))) fFill = 0;
    }
    count = static_cast<int32_t>(std::min<int64_t>(wanted, BufferEnd() - fPosition));
    if (count > 0) std::memcpy(bytes, &fBuffer[fPosition - fBufferStart], count);
  }
  fPosition += count;
  if (!fError && count < wanted) fError = kStreamEnd;
  return fError;
}

int16_t VFileStream::SetPos(int64_t position) {
  if (IsHardError()) return fError;
  if (position < 0) return fError = kStreamEnd;
  fError = 0;
  fPosition = position;
  if (position <= fSize) return 0;
  return fWriting ? SetSize(position) : Fail(kStreamEnd);
}

int16_t VFileStream::SetSize(int64_t size) {
  if (fError) return fError;
  if (!fWriting) return kStreamIsReading;
  if (FlushBuffer() || Fail(fFile->SetSize(size))) return fError;
  fSize = size;
  return 0;
}

int64_t VFileStream::Find(const void* pattern, size_t length) const {
  if (fError || fWriting) return 0;
  char window[4096];
  for (int64_t at = fPosition;;) {
    int32_t count = sizeof window;
    if (ReadAt(at, window, count) || count < static_cast<int32_t>(length)) return 0;
    const size_t found = std::string_view(window, count)
                             .find(std::string_view(static_cast<const char*>(pattern), length));
    if (found != std::string_view::npos) return at + static_cast<int64_t>(found) + 1;
    at += count - static_cast<int64_t>(length) + 1;  // a match may lie across two windows
  }
}

}  // namespace zv
