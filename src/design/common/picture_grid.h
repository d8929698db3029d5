// Pictures of the library can be divided into cells, such as the states of a button.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/base/types.h"

namespace zv {

struct CellGrid {
  int columns = 1, lines = 1;

  int Count() const { return columns * lines; }
  bool operator==(const CellGrid&) const = default;
};

// How a picture is divided; 1 x 1: it isn't.
CellGrid ReadPictureGrid(int16_t id);
// It was made of dots here, or became that after a question.
bool IsPictureOfDots(int16_t id);

// As it is stored beside the picture.
// `isDots`: whoever draws in it isn't asked first.
std::string PackGrid(CellGrid grid, bool isDots = true);
CellGrid GridOfSettings(std::string_view settings);
bool IsOfDots(std::string_view settings);

}  // namespace zv
