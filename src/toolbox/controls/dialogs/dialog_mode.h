/*
 * Names four dialog modes, stored in sixteen bits as 0 to 3.
 */
#pragma once

#include <cstdint>

namespace zv {

enum class DialogMode : int16_t { kPlain = 0, kModal = 1, kFloating = 2, kToolBar = 3 };

}  // namespace zv
