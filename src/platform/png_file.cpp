/*
 * Decodes a PNG from memory with libpng's simplified interface: first the header, so that the size
 * is checked before pixels are allocated, then the pixels.
 */
#include "platform/png_file.h"

#include <png.h>

namespace zv {

bool ReadPng(std::string_view bytes, PngImage& image) {
  constexpr uint64_t kMostPixels = 64'000'000;
  png_image png{};
  png.version = PNG_IMAGE_VERSION;
  // Multiplied in 64 bits, since 65536 by 65536 would wrap to 0 in 32.
  bool sound = png_image_begin_read_from_memory(&png, bytes.data(), bytes.size()) &&
               uint64_t(png.width) * png.height <= kMostPixels;
  if (sound) {
    png.format = PNG_FORMAT_BGRA;  // 0xAARRGGBB in a little-endian word
    image.width = int32_t(png.width);
    image.height = int32_t(png.height);
    image.pixels.resize(size_t(png.width) * png.height);
    sound = png_image_finish_read(&png, nullptr, image.pixels.data(), 0, nullptr);
  }
  png_image_free(&png);
  if (!sound) image = {};
  return sound;
}

}  // namespace zv
