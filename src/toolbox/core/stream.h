// Byte streams: what is stored or sent goes through one.
//
// The first error stays until the stream is closed; from then on nothing is transferred. So a whole
// sequence of calls can be made and the error asked once.
#pragma once

#include <cstdint>
#include <utility>

#include "platform/base/types.h"
#include "toolbox/core/memory.h"
#include "toolbox/core/object.h"

namespace zv {

// How numbers lie in a stream. Stored with archives and preferences.
enum StreamFormat : int16_t {
  kBigEndianExtendedReals = 0,  // reals take 10 bytes
  kBigEndian = 1,
  kLittleEndian = 2,
  kKeepFormat = -3,  // for SetFormat alone
};

// 200 and below are soft: the stream can go on after SetPos.
enum StreamError : int16_t {
  kStreamNoMemory = 100,
  kStreamNoData = 103,
  kStreamEnd = 200,  // fewer bytes than asked were there
  kStreamNotOpen = 201,
  kStreamAlreadyOpen = 202,
  kStreamCantGrow = 203,
  kStreamLocked = 204,
  kStreamNotSupported = 205,
  kStreamIsWriting = 206,
  kStreamIsReading = 207,
  kStreamNothingThere = 208,  // no handle, no file
  kStreamCancelled = 218,
};

// May end a transfer, such as when the user cancels.
class TransferProgress {
 public:
  virtual bool IsCancelled(int32_t bytesToCome) = 0;

 protected:
  ~TransferProgress() = default;
};

class VStream : public VObject {
 public:
  // Each answers 0 or an error; refusals leave the stream as it is. Closing answers the error that
  // the stream had, and it can be opened again.
  virtual int16_t DoOpenReading() = 0;
  virtual int16_t DoOpenWriting() = 0;
  virtual int16_t DoCloseReading() = 0;
  virtual int16_t DoCloseWriting(bool trim) = 0;  // trim: cut the storage to the stream's size

  int16_t GetError() const { return fError; }

  // Data come from the first format and go to the second. When reading, the first is the stream's
  // and the second that of the values in memory; when writing the other way round. Values in memory
  // are always native numbers: their side only says whether the bytes are reversed, which happens
  // when exactly one of the two is little-endian.
  void SetFormat(int16_t from, int16_t to);
  bool NeedsSwap() const { return (fFrom == kLittleEndian) != (fTo == kLittleEndian); }

  // Asked before each transfer; the owner keeps it.
  void SetProgress(TransferProgress* progress) { fProgress = progress; }

  // 0 after an error.
  uint8_t GetByte();
  int16_t GetShort();
  int32_t GetLong();
  double GetReal();
  // The count comes back as what was read; at the end of the data that may be less.
  int16_t GetData(void* bytes, int32_t& count);
  int16_t GetUniChars(UniChar* characters, int32_t& count);
  int16_t GetWordArray(int16_t* values, int32_t& count);
  int16_t GetLongArray(int32_t* values, int32_t& count);
  int16_t GetRealArray(double* values, int32_t& count);

  int16_t PutByte(uint8_t value);
  int16_t PutShort(int16_t value);
  int16_t PutLong(int32_t value);
  int16_t PutReal(double value);
  int16_t PutData(const void* bytes, int32_t count);
  int16_t PutUniChars(const UniChar* characters, int32_t count);
  int16_t PutWordArray(const int16_t* values, int32_t count);
  int16_t PutLongArray(const int32_t* values, int32_t count);
  int16_t PutRealArray(const double* values, int32_t count);
  int16_t PutHex(const void* bytes, int32_t count);  // two digits a byte

  int16_t ReadObject(VObject& object);
  int16_t WriteObject(const VObject& object, bool withValueKind = false);

  virtual int64_t GetSize() const = 0;
  virtual int64_t GetPos() const = 0;  // -1: not open, or a hard error
  virtual int16_t SetSize(int64_t size) = 0;
  virtual int16_t SetPos(int64_t position) = 0;  // clears a soft error
  int16_t SetPosBy(int64_t offset) { return SetPos(GetPos() + offset); }

  // 1 + the offset of the first match at or behind the position, 0 when there is none. Numbers are
  // looked for big-endian, at any offset.
  int64_t FindByte(int8_t value) const { return Find(&value, sizeof value); }
  int64_t FindWord(int16_t value) const;
  int64_t FindLong(int32_t value) const;

 protected:
  // The raw transfers. The count comes back as what was read.
  virtual int16_t DoPutData(const void* bytes, int32_t count) = 0;
  virtual int16_t DoGetData(void* bytes, int32_t& count) = 0;
  virtual int64_t Find(const void* pattern, size_t length) const = 0;

  bool IsHardError() const { return fError > kStreamEnd; }

  int16_t fError = kStreamNotOpen;

 private:
  template <class T>
  T GetNumber();
  template <class T>
  int16_t PutNumber(T value);
  template <class T>
  int16_t GetNumbers(T* values, int32_t& count);
  template <class T>
  int16_t PutNumbers(const T* values, int32_t count);
  bool IsReversed() const;
  bool MayTransfer(int64_t bytes);
  int16_t Receive(void* bytes, int32_t& count);
  int16_t Send(const void* bytes, int32_t count);

  int16_t fFrom = kBigEndian, fTo = kBigEndian;
  TransferProgress* fProgress = nullptr;
};

// Over the bytes of memory, for both streams below.
class VMemoryStream : public VStream {
 public:
  int64_t GetSize() const override { return fSize; }
  int64_t GetPos() const override { return fOpen && !IsHardError() ? fPosition : -1; }
  int16_t SetPos(int64_t position) override;

 protected:
  virtual const char* Data() const = 0;
  int16_t CopyOut(void* bytes, int32_t& count);
  int64_t Find(const void* pattern, size_t length) const override;

  bool fOpen = false;
  int64_t fPosition = 0, fSize = 0;
};

// Over a handle, which grows as needed. Writing starts at the beginning and keeps what it doesn't
// reach; a gap behind the old end is filled with zeros.
class VHandleStream final : public VMemoryStream {
 public:
  // Over somebody's handle; null: over a new one of its own.
  explicit VHandleStream(Handle handle = nullptr);
  // An empty owner receives a new handle.
  explicit VHandleStream(OwnedHandle& owner);
  ~VHandleStream() override;

  // The stream's own handle, once it is closed.
  OwnedHandle TakeHandle() { return std::move(fOwn); }

  int16_t DoOpenReading() override;
  int16_t DoOpenWriting() override;
  int16_t DoCloseReading() override;
  int16_t DoCloseWriting(bool trim) override;
  int16_t SetSize(int64_t size) override;  // of the handle; the stream's own only when it is cut

 protected:
  const char* Data() const override { return *fHandle; }
  int16_t DoPutData(const void* bytes, int32_t count) override;
  int16_t DoGetData(void* bytes, int32_t& count) override;

 private:
  int16_t Open(bool writing);
  int16_t Close();
  bool Resize(int64_t size);
  bool Reserve(int64_t size);

  OwnedHandle fOwn;
  Handle fHandle;
  bool fWriting = false;
};

// Reads a block of memory, which must stay.
class VPtrStream final : public VMemoryStream {
 public:
  VPtrStream(const void* bytes, int64_t length);

  int16_t DoOpenReading() override;
  int16_t DoOpenWriting() override { return kStreamNotSupported; }
  int16_t DoCloseReading() override;
  int16_t DoCloseWriting(bool) override { return kStreamNotSupported; }
  int16_t SetSize(int64_t) override { return kStreamNotSupported; }
  int16_t SetPos(int64_t position) override;

 protected:
  const char* Data() const override { return fBytes; }
  int16_t DoPutData(const void*, int32_t) override { return kStreamNotSupported; }
  int16_t DoGetData(void* bytes, int32_t& count) override;

 private:
  const char* fBytes;
};

}  // namespace zv
