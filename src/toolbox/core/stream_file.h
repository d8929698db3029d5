// A file as streams see it.
#pragma once

#include <cstdint>

namespace zv {

class VFileStream;

// A file as streams use it. Results are 0 or file error codes.
class StreamFile {
 public:
  enum Permission : int16_t { kRead = 1, kWrite = 2, kReadWrite = 3, kSharedReadWrite = 4 };

  virtual bool IsOpen() = 0;
  virtual bool MayWrite() = 0;  // open with write access
  virtual int32_t Open(int16_t permission, bool resourceFork) = 0;
  virtual int32_t Close() = 0;

  virtual int64_t GetSize() = 0;
  virtual int32_t SetSize(int64_t size) = 0;
  virtual int32_t SetPosition(int64_t position) = 0;
  virtual int32_t GetData(void* bytes, int32_t& count) = 0;  // 200: fewer bytes were there
  virtual int32_t PutData(const void* bytes, int32_t count) = 0;

  // The one stream that writes the file, if any. The file flushes it before it reads, and answers
  // its size. Attaching none always works; 202: another one is attached.
  virtual VFileStream* AttachedStream() = 0;
  virtual int32_t AttachStream(VFileStream* stream) = 0;

 protected:
  ~StreamFile() = default;
};

}  // namespace zv
