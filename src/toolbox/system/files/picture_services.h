// What files of pictures need of the graphics.
#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "platform/dialogs/navigation.h"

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
  // Asked before a picture goes to the clipboard.
  bool (*IsPicture)(std::string_view bytes) = [](std::string_view) { return true; };
  // For a reply that says that something is left to be done after the file was written.
  std::unique_ptr<VFileTranslator> (*SaveCompletion)(NavReplyRecord reply) = nullptr;
};
inline constinit PictureServices gPictureServices;

}  // namespace zv
