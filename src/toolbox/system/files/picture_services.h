// What files of pictures need of the graphics.
#pragma once

#include <span>
#include <string>

#include "platform/base/types.h"

namespace zv {

struct PictureFileType {
  OSType platformType = 0;
  OSType extension = 0;
};

// Filled by the graphics. Default: no pictures are known.
struct PictureServices {
  // Those that can be read.
  std::span<const PictureFileType> (*FileTypes)() = [] {
    return std::span<const PictureFileType>();
  };
  // Makes of a picture one that other programs can read. Answers whether it had to.
  bool (*LimitComponents)(std::string& picture) = [](std::string&) { return false; };
};
inline constinit PictureServices gPictureServices;

}  // namespace zv
