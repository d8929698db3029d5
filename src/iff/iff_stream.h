// The bytes of a document made of chunks: in a handle, or in an open file.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/base/memory.h"
#include "platform/base/types.h"

namespace zv {

class IFFStream;

// `start`: where the document begins in the handle, which stays the caller's.
std::unique_ptr<IFFStream> IFFOpenHandleStream(Handle handle, int32_t start = 0);
std::unique_ptr<IFFStream> IFFOpenFileStream(int16_t file);  // open; closing the stream closes it
// Cuts the handle to what was written.
OSErr IFFCloseStream(std::unique_ptr<IFFStream> stream);

enum class IFFSeek : int16_t { kStay = 0, kFromStart = 1, kFromEnd = 2, kFromHere = 3 };

class IFFStream {
 public:
  virtual ~IFFStream() = default;

  virtual int32_t Read(void* buffer, int32_t count) = 0;  // answers how many, or an error
  virtual OSErr Write(const void* bytes, int32_t count) = 0;
  virtual OSErr Seek(int32_t offset, IFFSeek mode) = 0;  // not past the end
  virtual int32_t Length() = 0;                          // or an error
  virtual OSErr Close() = 0;
};

}  // namespace zv
