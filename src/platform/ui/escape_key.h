// The user's way to stop what takes too long.
#pragma once

namespace zv {

// Also behind other keys, which stay. False: it wasn't pressed. Nobody else gets it.
bool TakeEscapeKey();

}  // namespace zv
