// Keys that take tools into the hand.
#pragma once

#include <cstdint>

namespace zv {

// 0: the key has none. `goesOn`: to the next tool of its group when one of them is in hand.
int16_t ToolOfKey(char16_t typed, bool goesOn, int16_t current);

}  // namespace zv
