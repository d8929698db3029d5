// Pictures as values: of fields and variables, on forms, in streams and on the clipboard.
#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include "platform/draw/draw_types.h"
#include "toolbox/core/memory.h"
#include "toolbox/core/value.h"

namespace zv {

// Stored with the values.
enum ImageKind : int32_t { kPictureImage = 1 };

// A value that holds one image. The data are its own, or borrowed: then whoever lent them disposes
// of them, after this object.
class VImageData : public VValueSingle {
 public:
  ~VImageData() override { Release(); }
  VImageData(const VImageData&) = delete;
  VImageData& operator=(const VImageData&) = delete;

  int32_t GetKind() const override { return kPictureValue; }
  bool IsComparable() const override { return false; }
  int32_t CompareTo(const VValue&, bool = false, int32_t = kCurrentElement) const override {
    return kNotComparable;
  }

  virtual ImageKind GetImageKind() const = 0;
  virtual void GetSize(int32_t& width, int32_t& height) const = 0;  // 0 without data
  int32_t GetWidth() const;
  int32_t GetHeight() const;

  bool HasData() const { return fData != nullptr; }
  int32_t GetDataSize() const override;
  Handle GetHandle() const { return fData; }  // null: it is empty
  OwnedHandle DetachHandle();                 // a copy, if it was borrowed; empty afterwards
  void SetHandle(OwnedHandle data);
  void BorrowHandle(Handle data);
  void SetFromBuffer(const void* bytes, int32_t length);  // empty when memory is short
  virtual void SetFromImage(const VImageData& other);     // of another kind: empty

  // The first and the last that was noted; 0 notes nothing.
  void SetErrorCode(int32_t code);
  int32_t GetFirstError() const { return fFirstError; }
  int32_t GetLastError() const { return fLastError; }

  // Behind the size of the data. Data that the stream doesn't have, or that memory can't hold,
  // leave the value as it was.
  int32_t ReadFromStream(VStream& stream, int32_t tag = 0) override;
  int32_t WriteToStream(VStream& stream, int32_t tag = 0) const override;

  // As hexadecimal digits, in any number of lines; reading ends behind the terminator.
  void WriteHex(VStream& stream) const;
  void ReadHex(VStream& stream, char terminator);

 protected:
  VImageData() = default;

 private:
  void Release();

  Handle fData = nullptr;
  bool fIsOwned = false;
  int32_t fFirstError = 0, fLastError = 0;
};

// What the platform records and draws.
class VPictData final : public VImageData {
 public:
  VPictData() = default;
  explicit VPictData(OwnedHandle picture) { SetHandle(std::move(picture)); }

  PicHandle GetPicture() const { return reinterpret_cast<PicHandle>(GetHandle()); }

  std::unique_ptr<VValue> Clone() const override;
  ImageKind GetImageKind() const override { return kPictureImage; }
  void GetSize(int32_t& width, int32_t& height) const override;
};

}  // namespace zv
