#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace zv {

struct PngImage {
  int32_t width = 0, height = 0;
  std::vector<uint32_t> pixels;  // row by row, 0xAARRGGBB, colours not multiplied by alpha
};

// Any kind of PNG. False for damaged ones and for more than 64 million pixels.
bool ReadPng(std::string_view bytes, PngImage& image);

}  // namespace zv
