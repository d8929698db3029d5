/*
 * Carries numbers, rectangles and short texts into a stream of bytes and back. Numbers are written
 * big-endian; reading follows the order that OpenReading took from the header, so the header has
 * to be read before the values. The stream in memory supplies Read and Write over one growing
 * block, and saving an object puts the header before what its WriteTo adds, as loading expects it.
 */
#include "toolbox/containers/typed_stream.h"

#include <algorithm>
#include <cstring>
#include <string>

namespace zv {

template <class T>
int32_t VStreamVIT::Put(T value) {
  const Field<T, std::endian::big> stored(value);
  return Write(&stored, sizeof stored);
}

template <class T>
int32_t VStreamVIT::Get(T& value) {
  Field<T, std::endian::big> stored{};
  const int32_t error = Read(&stored, sizeof stored);
  // The bytes are first taken as big-endian, then turned round for a little-endian stream: 05 00
  // is read as 0x0500 and becomes 5. The 0 after an error stays 0.
  value = error ? T{} : stored;
  if (!fBigEndian) value = ReverseBytes(value);
  return error;
}

int32_t VStreamVIT::OpenWriting() {
  constexpr uint8_t kMostSignificantFirst[] = {1, 0};
  const int32_t error = Write(kMostSignificantFirst, sizeof kMostSignificantFirst);
  return error ? error : PutWord(fVersion);
}

int32_t VStreamVIT::OpenReading() {
  uint8_t order[2] = {};
  const int32_t error = Read(order, sizeof order);
  // Set before the version is read, because that word is already in the stream's own order. A
  // first byte other than 1 means little-endian.
  fBigEndian = order[0] == 1;
  return error ? error : GetWord(fVersion);
}

int32_t VStreamVIT::PutWord(int16_t value) { return Put(value); }
int32_t VStreamVIT::PutLong(int32_t value) { return Put(value); }

int32_t VStreamVIT::PutRect(const Rect& rect) {
  beRect stored;
  stored = rect;
  return Write(&stored, sizeof stored);
}

int32_t VStreamVIT::PutPString(PView text) {
  const auto length = static_cast<int16_t>(std::min<size_t>(text.size(), 255));
  const int32_t error = PutWord(length);
  return error ? error : Write(text.data(), length);
}

int32_t VStreamVIT::GetWord(int16_t& value) { return Get(value); }
int32_t VStreamVIT::GetLong(int32_t& value) { return Get(value); }

int32_t VStreamVIT::GetRect(Rect& rect) {
  rect = {};
  int32_t error = 0;
  for (int16_t* side : {&rect.top, &rect.left, &rect.bottom, &rect.right})
    if (!error) error = GetWord(*side);
  return error;
}

int32_t VStreamVIT::GetPString(PBuffer text) {
  int16_t length = 0;
  int32_t error = GetWord(length);
  // Taken as unsigned, a length of -1 asks for 65535 characters and not for a huge size. All of
  // them are read, so the stream stands behind the text however little the buffer takes.
  std::string characters(static_cast<uint16_t>(length), '\0');
  if (!error) error = Read(characters.data(), static_cast<int32_t>(characters.size()));
  text.Assign(error ? PView() : PView(characters));
  return error;
}

int32_t VHandleStreamVIT::Read(void* bytes, int32_t count) {
  const int32_t there = std::min(count, fBytes.Count() - fPosition);
  if (there > 0) std::memcpy(bytes, fBytes.At(fPosition), there);
  fPosition += there;
  return there < count ? kTypedStreamEnd : 0;
}

int32_t VHandleStreamVIT::Write(const void* bytes, int32_t count) {
  constexpr int32_t kStep = 100;
  if (fPosition != fBytes.Count()) return kTypedStreamAppendsOnly;
  if (count <= 0) return 0;
  // In 64 bits the sum can't overflow. Room is made in steps beyond the need: an end of 250 asks
  // for 300, one of 300 for 400.
  const int64_t end = int64_t{fPosition} + count;
  if (end > fBytes.Capacity() && !fBytes.SetCapacity((end / kStep + 1) * kStep))
    return kTypedStreamNoMemory;
  std::memcpy(fBytes.Insert(fPosition, count), bytes, count);
  fPosition += count;
  return 0;
}

void VHandleStreamVIT::SetHandle(OwnedHandle data) {
  fBytes.Adopt(std::move(data));
  fPosition = 0;
}

OwnedHandle VHandleStreamVIT::DetachHandle() {
  fPosition = 0;
  return fBytes.Detach();
}

int32_t VStreamableObject::ReadFrom(VStreamVIT&, int32_t) { return 0; }
int32_t VStreamableObject::WriteTo(VStreamVIT&) const { return 0; }

int32_t VStreamableObject::SaveToHandleVIT(OwnedHandle& saved) const {
  VHandleStreamVIT stream;
  int32_t error = stream.OpenWriting();
  if (!error) error = WriteTo(stream);
  saved = stream.DetachHandle();
  return error;
}

int32_t VStreamableObject::LoadFromHandleVIT(Handle saved) {
  VHandleStreamVIT stream;
  // The stream adopts the handle it is given, so it gets a duplicate and the caller keeps the
  // saved one.
  stream.SetHandle(gMemoryMgr.DuplicateHandle(saved));
  const int32_t error = stream.OpenReading();
  return error ? error : ReadFrom(stream, 0);
}

}  // namespace zv
