// Where the text of a method and the lists below it stand in their window.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/draw/draw_types.h"

namespace zv {

constexpr int32_t kMessageHeight = 23;  // the line at the bottom of the window

struct BandPlaces {
  Rect editor, splitter;  // one below the other
  struct List {
    Rect title, list, splitter;  // on its right side; empty behind the last one
  };
  std::vector<List> lists;
  int32_t height;  // that the window needs
};

// `band`: the height of the lists, with all around them. `shares`: of the width, in percent.
BandPlaces PlaceBand(int32_t width, int32_t height, int32_t editorTop, int32_t band,
                     std::span<const float> shares);

}  // namespace zv
