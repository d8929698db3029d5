/*
 * Spreads a unit over a frame by cutting it into slices of 2048 bytes and putting slice i at place
 * i * step modulo the number of slices; reading visits the places in the same order to join them
 * again. A frame is a header and a full unit padded with zeros, so the size in the header tells
 * how many bytes count.
 */
#include "toolbox/system/archive/interlace_stream.h"

#include <algorithm>

#include "platform/base/bytes.h"
#include "toolbox/system/files/file_errors.h"

namespace zv {
namespace {

constexpr OSType kFrameTag = "INTR"_4;
constexpr size_t kHeaderSize = 12;  // tag, number from 1, bytes that count
constexpr size_t kSliceSize = 2048;

// No step has a factor in common with it, so the slices take all places.
constexpr size_t SlicesOf(int32_t step) { return 3 * static_cast<size_t>(step) + 1; }

}  // namespace

VInterlacingStream::VInterlacingStream(VStream* inner, int32_t step)
    : ArchiveLayer(inner, SlicesOf(step) * kSliceSize),
      fStep(static_cast<size_t>(step)),
      fSlices(SlicesOf(step)) {}

int16_t VInterlacingStream::WriteUnit(std::string_view bytes) {
  fStored.assign(UnitSize(), '\0');
  for (size_t i = 0; i * kSliceSize < bytes.size(); ++i) {
    const std::string_view slice = bytes.substr(i * kSliceSize, kSliceSize);
    // Step 5 makes 16 slices: slices 0 to 4 go to places 0, 5, 10, 15 and 4.
    std::ranges::copy(slice, fStored.data() + i * fStep % fSlices * kSliceSize);
  }
  ByteWriter header;
  header.U32(kFrameTag);
  header.U32(++fFrame);
  header.U32(static_cast<uint32_t>(bytes.size()));
  const int16_t error = WriteInner(header.View());
  return error ? error : WriteInner(fStored);
}

int16_t VInterlacingStream::ReadUnit(std::string& bytes) {
  if (const int16_t error = ReadInner(fStored, kHeaderSize)) return error;
  const auto order = OrderOfTag(fStored, kFrameTag);
  if (!order) return kArchiveDamaged;
  ByteReader header(fStored, *order);
  header.Skip(kHeaderSize - sizeof(uint32_t));
  const size_t size = header.U32();
  // A greater size would send the loop below through the same places again.
  if (size > UnitSize()) return kArchiveDamaged;

  if (const int16_t error = ReadInner(fStored, UnitSize())) return error;
  bytes.clear();
  for (size_t i = 0; bytes.size() < size; ++i)
    bytes.append(fStored, i * fStep % fSlices * kSliceSize,
                 std::min(size - bytes.size(), kSliceSize));
  return 0;
}

}  // namespace zv
