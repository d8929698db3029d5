#pragma once

#include <cstdint>

namespace zv {

// As older forms store it; records have more.
enum FormObjectKind : uint8_t {
  kFieldObject = 1,
  kRectangleObject = 2,
  kRoundRectObject = 3,
  kOvalObject = 4,
  kTextObject = 5,
  kLineObject = 6,
  kActiveObject = 9,  // shows a variable
  kPictureObject = 10,
  kSubformObject = 11,
  kGroupObject = 18,
  kMatrixObject = 19,  // a rectangle divided by lines into cells
  kGroupBoxObject = 20,
  kLibraryPictureObject = 21,
  kListBoxObject = 22,
};

}  // namespace zv
