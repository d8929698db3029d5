// Images in the formats of files, and their pixels. For the platform's sources and the resource
// compiler.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"

namespace zv {

constexpr uint32_t kOpaque = 0xFF000000;  // the alpha of a pixel that hides what lies below

struct PixelImage {
  int32_t width = 0, height = 0;
  std::vector<uint32_t> pixels;  // row by row, 0xAARRGGBB, colours not multiplied by alpha
  bool isWhole = true;           // else the rest of the file is missing
  bool isSeeThrough = false;     // has pixels with an alpha below 255

  uint32_t* Row(int32_t v) { return pixels.data() + static_cast<size_t>(v) * width; }
  const uint32_t* Row(int32_t v) const { return pixels.data() + static_cast<size_t>(v) * width; }
  // Clear pixels. kImageUnreadable for sizes that no file should ask for, such as one of so many
  // bytes that wants hundreds of millions of pixels.
  OSErr SetSize(int64_t newWidth, int64_t newHeight, size_t fileSize = SIZE_MAX);
};

constexpr int64_t kMostImagePixels = int64_t{1} << 27;
constexpr OSErr kImageUnreadable = -8960;

// PNG, JPEG, GIF, TIFF and BMP, known by their contents; of several images the first. Results: 0,
// kMemoryFull, or kImageUnreadable for anything else and for what is damaged or too large.
// `part`: a JPEG comes with a half, a quarter or an eighth (2, 4, 8) of its sides, rounded up,
// which takes a fraction of the time.
OSErr ReadImage(std::string_view bytes, PixelImage& image, int part = 1);
// For photographs that were taken with the camera on its side: another one as it was seen. Empty:
// this one is upright.
std::string UprightJpeg(std::string_view bytes, const PixelImage& image);
// Without what cameras and people have noted in it, such as the place. Empty: it is damaged.
std::string JpegWithoutNotes(std::string_view bytes);
// File type of the format, such as 'PNGf' or 'JPEG'; 0 for anything else.
OSType ImageTypeOf(std::string_view bytes);

// Alpha is left out. Empty: failed.
std::string WritePng(const PixelImage& image);
std::string WriteJpeg(const PixelImage& image, int quality);  // 0 to 100
std::string WriteTiff(const PixelImage& image);
std::string WriteBmp(const PixelImage& image);
std::string WriteGif(const PixelImage& image);   // 256 colours at most; white is clear
std::string WriteWbmp(const PixelImage& image);  // black and white, up to 255 x 255

}  // namespace zv
