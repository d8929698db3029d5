// Handles with texts that change all the time.
#pragma once

#include "platform/base/memory.h"

namespace zv {

// Puts the bytes behind the first `kept` ones, and ends the handle there. One that grows bit by bit
// gets room ahead. False: memory is short, and nothing has changed. The bytes are not the handle's.
bool WriteHandleEnd(Handle h, Size kept, const char* bytes, Size count);

}  // namespace zv
