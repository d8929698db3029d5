// A byte stream over a file, with a buffer: many small transfers become few of the file.
#pragma once

#include <cstdint>

#include "toolbox/core/stream.h"
#include "toolbox/core/stream_file.h"

namespace zv {

// Opens the file when it isn't open yet, and then closes it too. Several streams may read a file
// that one is writing. Errors are those of streams, or of the file.
class VFileStream final : public VStream {
 public:
  // The file stays the caller's.
  explicit VFileStream(StreamFile* file, bool resourceFork = false)
      : fFile(file), fResourceFork(resourceFork) {}
  ~VFileStream() override;  // writes what is still in the buffer

  int16_t DoOpenReading() override;
  int16_t DoOpenWriting() override;
  int16_t DoCloseReading() override;
  int16_t DoCloseWriting(bool trim) override;

  int64_t GetSize() const override { return fSize; }
  int64_t GetPos() const override { return fOpen && !IsHardError() ? fPosition : -1; }
  int16_t SetSize(int64_t size) override;
  int16_t SetPos(int64_t position) override;  // writing beyond the end makes the file longer

  // Called by the file before it reads, so that readers see what was written here.
  int16_t FlushBuffer();

 protected:
  int16_t DoPutData(const void* bytes, int32_t count) override;
  int16_t DoGetData(void* bytes, int32_t& count) override;
  int64_t Find(const void* pattern, size_t length) const override;  // 0 while writing

 private:
  int16_t Open(bool writing);
  int16_t Close();
  void AllocateBuffer();
  int64_t BufferEnd() const { return fBufferStart + fFill; }
  int16_t Fail(int32_t error);
  int16_t WriteAt(int64_t position, const void* bytes, int32_t count);
  int32_t ReadAt(int64_t position, void* bytes, int32_t& count) const;

  StreamFile* fFile;
  bool fResourceFork;
  bool fOpen = false, fWriting = false, fOwnsOpen = false;
  int64_t fPosition = 0, fSize = 0;

  // The bytes of the file from the start on. While writing, the file doesn't have them yet.
  OwnedPtr fBuffer;
  int32_t fCapacity = 0, fFill = 0;
  int64_t fBufferStart = 0;
};

}  // namespace zv
