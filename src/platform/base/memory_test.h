#pragma once

#include <cstdint>

namespace zv {

// Resources belong to their files, which keep what they have loaded.
int32_t TestLiveHandlesButResources();

}  // namespace zv
