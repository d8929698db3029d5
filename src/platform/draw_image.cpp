/*
 * Builds pixel maps and the images that own one. Make fills in the map, takes the colour table,
 * checks that the size fits and then gets zeroed pixels; the destructor disposes of both, also
 * when Make gives up halfway.
 */
#include "platform/draw_image.h"

#include "platform/draw_core.h"
#include "platform/draw_screen.h"
#include "platform/memory.h"

namespace zv {

PixMap DescribePixMap(int depth, const Rect& bounds) {
  const bool direct = depth > 8;
  const int64_t bits = static_cast<int64_t>(bounds.right - bounds.left) * depth;
  PixMap map{};
  // Rows are whole 16-bit words: 17 pixels of depth 1 give (17 + 15) / 16 * 2 = 4 bytes.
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
  image->fMap.table = table;
  const int64_t bits = static_cast<int64_t>(bounds.right - bounds.left) * depth;
  const int64_t size = static_cast<int64_t>(RowBytesOf(image->fMap)) * (bounds.bottom - bounds.top);
  // The map's row length has only 16 bits, so a row that was cut short shows up here as holding
  // fewer bits than needed.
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

}  // namespace zv
