// How much room the contents of form objects need.
#pragma once

#include <cstdint>

namespace zv {

class VFormObject;

struct ObjectSize {
  int32_t width = 0, height = 0;
};
// Texts wrap at the greatest width; 0: there is none.
ObjectSize GetBestObjectSize(VFormObject& object, int32_t greatestWidth);

}  // namespace zv
