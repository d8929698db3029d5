// Streams of 16-bit and 32-bit numbers and texts, which say in their header in what byte order they
// were written. Objects keep their state in them: break lists, arrays of objects.
#pragma once

#include "toolbox/containers/element_block.h"
#include "toolbox/core/object.h"
#include "toolbox/core/pstring.h"

namespace zv {

enum TypedStreamError : int32_t {
  kTypedStreamEnd = -39,  // the data ended; what was there has been transferred
  kTypedStreamNoMemory = -108,
  kTypedStreamAppendsOnly = -1,  // a write that isn't at the end
};

// All operations answer 0 or an error.
class VStreamVIT : public VObject {
 public:
  virtual int32_t Read(void* bytes, int32_t count) = 0;
  virtual int32_t Write(const void* bytes, int32_t count) = 0;

  // The header. Writing is always big-endian; both orders are read.
  int32_t OpenReading();
  int32_t OpenWriting();
  int16_t GetVersion() const { return fVersion; }
  void SetVersion(int16_t version) { fVersion = version; }  // before OpenWriting

  int32_t PutWord(int16_t value);
  int32_t PutLong(int32_t value);
  int32_t PutRect(const Rect& rect);
  int32_t PutPString(PView text);

  // After an error the value is 0, or empty.
  int32_t GetWord(int16_t& value);
  int32_t GetLong(int32_t& value);
  int32_t GetRect(Rect& rect);
  int32_t GetPString(PBuffer text);  // what doesn't fit is skipped

 private:
  template <class T>
  int32_t Put(T value);
  template <class T>
  int32_t Get(T& value);

  int16_t fVersion = 5;
  bool fBigEndian = true;
};

// In memory.
class VHandleStreamVIT final : public VStreamVIT {
 public:
  int32_t Read(void* bytes, int32_t count) override;
  int32_t Write(const void* bytes, int32_t count) override;

  // The data to read, from their start.
  void SetHandle(OwnedHandle data);
  // What was written or set. The stream is empty afterwards.
  OwnedHandle DetachHandle();

 private:
  ElementBlock fBytes{1};
  int32_t fPosition = 0;
};

// An object with a form of its own in these streams. By itself it writes and reads nothing.
class VStreamableObject : public VObject {
 public:
  // Containers pass the context on to the elements that they read.
  virtual int32_t ReadFrom(VStreamVIT& stream, int32_t context);
  virtual int32_t WriteTo(VStreamVIT& stream) const;

  // With the header of the stream.
  int32_t SaveToHandleVIT(OwnedHandle& saved) const;
  int32_t LoadFromHandleVIT(Handle saved);
};

}  // namespace zv
