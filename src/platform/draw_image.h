// Images in memory that own their pixels: what pictures, icons and files are decoded into.
// For the drawing sources alone.
#pragma once

#include <memory>

#include "platform/draw_types.h"

namespace zv {

// The fields of a map of that depth and size; no pixels, no colour table.
PixMap DescribePixMap(int depth, const Rect& bounds);

class DrawImage {
 public:
  // Black, or entry 0 of the table, which the image takes over in any case. Null: no such depth,
  // rows too long for a map, or out of memory.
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

}  // namespace zv
