// Images in memory that own their pixels: what pictures, icons and files are decoded into.
// For the drawing sources alone.
#pragma once

#include <memory>

#include "platform/draw/draw_types.h"

namespace zv {

constexpr int kWidestDeepMap = kRowBytesMask / 4;  // pixels of 32 bits

// The fields of a map of that depth and size; no pixels, no colour table.
PixMap DescribePixMap(int depth, const Rect& bounds);

class DrawImage {
 public:
  // All bits 0. The image takes the table over in any case; one bit a pixel and no table make a
  // plain bit map. Null: rows too long for a map, or out of memory.
  static std::unique_ptr<DrawImage> Make(int depth, const Rect& bounds, CTabHandle table = nullptr);
  ~DrawImage();
  DrawImage(const DrawImage&) = delete;
  DrawImage& operator=(const DrawImage&) = delete;

  const PixMap& Map() const { return fMap; }
  char* Row(int v) const;  // v counts as in the bounds
  uint32_t* Pixels(int v) const { return reinterpret_cast<uint32_t*>(Row(v)); }

 private:
  DrawImage() = default;
  PixMap fMap{};
};

// Combines bits of two rows with one of the modes 0 to 7. Positions count from the row's first bit.
void CopyRowBits(const void* source, int fromBit, void* target, int toBit, int count,
                 int mode = kSrcCopy);

}  // namespace zv
