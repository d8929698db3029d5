/*
 * Describes pixel maps, allocates images to hold them and combines rows of bits. DrawImage::Make
 * relies on DescribePixMap for the layout and then checks whether it could hold the row, and Row
 * finds its rows by the same row length.
 */
#include "platform/draw/draw_image.h"

#include <algorithm>
#include <cstring>

#include "platform/base/memory.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_screen.h"

namespace zv {

PixMap DescribePixMap(int depth, const Rect& bounds) {
  const bool direct = depth > 8;
  const int64_t bits = static_cast<int64_t>(bounds.right - bounds.left) * depth;
  PixMap map{};
  // Rows fill whole 16-bit words: 33 pixels of one bit take 6 bytes. The mask may cut a longer
  // value, which Make notices.
  map.rowBytes = static_cast<int16_t>(((bits + 15) / 16 * 2 & kRowBytesMask) | kPixMapFlag);
  map.bounds = bounds;
  map.hRes = map.vRes = 72 << 16;
  map.pixelType = direct ? 16 : 0;
  map.pixelSize = static_cast<int16_t>(depth);
  map.cmpCount = direct ? 3 : 1;
  map.cmpSize = static_cast<int16_t>(depth == 32 ? 8 : direct ? 5 : depth);
  return map;
}

std::unique_ptr<DrawImage> DrawImage::Make(int depth, const Rect& bounds, CTabHandle table) {
  std::unique_ptr<DrawImage> image(new DrawImage);
  image->fMap = DescribePixMap(depth, bounds);
  // Stored before the checks, so that the destructor also frees the table when Make fails.
  image->fMap.table = table;
  if (depth == 1 && !table) image->fMap.rowBytes &= kRowBytesMask;
  const int64_t bits = static_cast<int64_t>(bounds.right - bounds.left) * depth;
  const int64_t size = static_cast<int64_t>(RowBytesOf(image->fMap)) * (bounds.bottom - bounds.top);
  // Compares the row length with the bits needed, which finds rows that the mask cut short.
  if (bits < 0 || size < 0 || size > INT32_MAX || RowBytesOf(image->fMap) * 8 < bits)
    return nullptr;
  image->fMap.baseAddr = NewPtrClear(static_cast<Size>(size));
  return image->fMap.baseAddr ? std::move(image) : nullptr;
}

DrawImage::~DrawImage() {
  DisposePtr(fMap.baseAddr);
  DisposeCTable(fMap.table);
}

char* DrawImage::Row(int v) const {
  return fMap.baseAddr + static_cast<ptrdiff_t>(v - fMap.bounds.top) * RowBytesOf(fMap);
}

void CopyRowBits(const void* source, int fromBit, void* target, int toBit, int count, int mode) {
  const auto* from = static_cast<const uint8_t*>(source);
  auto* to = static_cast<uint8_t*>(target);
  // Whole bytes go at once; the loop does the remaining bits, at most 7.
  if (mode == kSrcCopy && !(fromBit & 7) && !(toBit & 7)) {
    std::memmove(to + toBit / 8, from + fromBit / 8, count / 8);
    fromBit += count & ~7;
    toBit += count & ~7;
    count &= 7;
  }
  while (count > 0) {
    const int n = std::min(8 - (toBit & 7), count);
    const int at = fromBit & 7;
    int two = from[fromBit >> 3] << 8;
    // The second byte is read only when the bits reach into it, so nothing past the row's last
    // needed byte is touched. From bit 6, 8 bits take 2 from the first byte and 6 from the second.
    if (at + n > 8) two |= from[(fromBit >> 3) + 1];
    const int mask = ((1 << n) - 1) << (8 - (toBit & 7) - n);
    int bits = (two >> (16 - at - n)) << (8 - (toBit & 7) - n) & mask;
    // Modes 4 to 7 are modes 0 to 3 with the source inverted.
    if (mode & 4) bits ^= mask;
    uint8_t& byte = to[toBit >> 3];
    switch (mode & 3) {
      case kSrcCopy: byte = static_cast<uint8_t>((byte & ~mask) | bits); break;
      case kSrcOr: byte = static_cast<uint8_t>(byte | bits); break;
      case kSrcXor: byte = static_cast<uint8_t>(byte ^ bits); break;
      default: byte = static_cast<uint8_t>(byte & ~bits); break;
    }
    fromBit += n;
    toBit += n;
    count -= n;
  }
}

}  // namespace zv
