// Papers by the numbers that other systems know them by, for settings that travel between them.
#pragma once

#include <cstdint>

namespace zv {

// In hundredths of a millimetre, as the page lies. The nearest one; never 0.
int16_t PaperKindFromSize(int32_t width, int32_t height);

}  // namespace zv
