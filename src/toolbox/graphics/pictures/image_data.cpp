/*
 * Keeps the bytes of an image in a handle that the value either owns or borrows, and moves them to
 * and from streams. Changes of the handle go through Release, which disposes of it only if it is
 * owned. The width and height come from GetSize, which the derived class answers.
 */
#include "toolbox/graphics/pictures/image_data.h"

#include "platform/draw/draw_picture.h"
#include "toolbox/core/stream.h"
#include "toolbox/core/value_text.h"

namespace zv {

int32_t VImageData::GetWidth() const {
  int32_t width, height;
  GetSize(width, height);
  return width;
}

int32_t VImageData::GetHeight() const {
  int32_t width, height;
  GetSize(width, height);
  return height;
}

int32_t VImageData::GetDataSize() const { return fData ? GetHandleSize(fData) : 0; }

void VImageData::Release() {
  if (fIsOwned) DisposeHandle(fData);
  fData = nullptr;
  fIsOwned = false;
}

OwnedHandle VImageData::DetachHandle() {
  OwnedHandle data = fIsOwned ? OwnedHandle(fData) : gMemoryMgr.DuplicateHandle(fData);
  // Without this, Release would dispose of the handle that is being handed over.
  fIsOwned = false;
  Release();
  return data;
}

void VImageData::SetHandle(OwnedHandle data) {
  Release();
  fData = data.release();
  fIsOwned = fData != nullptr;
}

void VImageData::BorrowHandle(Handle data) {
  // Borrowing the handle that is already held changes nothing; if it is owned, Release would
  // dispose of it and leave a dangling one.
  if (data == fData) return;
  Release();
  fData = data;
}

void VImageData::SetFromBuffer(const void* bytes, int32_t length) {
  SetHandle(gMemoryMgr.NewHandleFromData(bytes, length));
}

void VImageData::SetFromImage(const VImageData& other) {
  if (&other == this) return;
  const bool isSameKind = other.GetImageKind() == GetImageKind() && other.HasData();
  // The duplicate is made before SetHandle releases the old data, so the other value may even have
  // borrowed them from this one.
  SetHandle(isSameKind ? gMemoryMgr.DuplicateHandle(other.GetHandle()) : nullptr);
}

void VImageData::SetErrorCode(int32_t code) {
  if (code == 0) return;
  if (fFirstError == 0) fFirstError = code;
  fLastError = code;
}

int32_t VImageData::ReadFromStream(VStream& stream, int32_t) {
  int32_t size = stream.GetLong();
  if (stream.GetError()) return stream.GetError();
  // A length beyond the rest of the stream is refused before any memory is asked for.
  if (size < 0 || size > stream.GetSize() - stream.GetPos()) return kStreamNoMemory;
  OwnedHandle data = gMemoryMgr.NewHandle(size);
  if (!data) return kStreamNoMemory;
  // A size of 0 gives no handle rather than an empty one, so that HasData is false.
  if (stream.GetData(*data.get(), size) == 0) SetHandle(size ? std::move(data) : nullptr);
  return stream.GetError();
}

int32_t VImageData::WriteToStream(VStream& stream, int32_t tag) const {
  // ReadFromStream begins at the size, so its caller must have read the kinds that are written
  // before it.
  PutKind(stream, tag);
  if (tag == kWithValueKind) stream.PutLong(GetImageKind());
  const int32_t size = GetDataSize();
  stream.PutLong(size);
  if (size) stream.PutData(*GetHandle(), size);
  return stream.GetError();
}

void VImageData::WriteHex(VStream& stream) const {
  if (fData) stream.PutHex(*fData, GetDataSize());
}

// Other characters, such as line breaks, are passed over. "4A 7" gives the one byte 0x4A, as the 7
// has no second digit. After a stream error the bytes read so far are still taken.
void VImageData::ReadHex(VStream& stream, char terminator) {
  std::string bytes;
  int high = -1;  // the first digit of a byte
  for (;;) {
    const char character = static_cast<char>(stream.GetByte());
    if (stream.GetError() || character == terminator) break;
    const int32_t digit = HexDigitValue(character);
    if (digit < 0) continue;
    if (high >= 0) bytes += static_cast<char>(high << 4 | digit);
    high = high >= 0 ? -1 : digit;
  }
  SetFromBuffer(bytes.data(), static_cast<int32_t>(bytes.size()));
}

std::unique_ptr<VValue> VPictData::Clone() const {
  auto copy = std::make_unique<VPictData>();
  copy->SetFromImage(*this);
  return copy;
}

void VPictData::GetSize(int32_t& width, int32_t& height) const {
  Rect frame;
  QDGetPictureBounds(GetPicture(), &frame);
  width = frame.right - frame.left;
  height = frame.bottom - frame.top;
}

}  // namespace zv
