// What files need of rooms above.
#pragma once

#include <memory>
#include <span>

#include "platform/navigation.h"

namespace zv {

class VFileTranslator;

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
  bool (*IsPicture)(Handle) = [](Handle) { return true; };  // before it goes to the clipboard
  // For a reply that says that something is left to be done after the file was written.
  std::unique_ptr<VFileTranslator> (*SaveCompletion)(NavReplyRecord reply) = nullptr;
};
inline constinit PictureServices gPictureServices;

}  // namespace zv
