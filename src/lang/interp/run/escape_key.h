// The user's way to stop what takes too long.
#pragma once

namespace zv {

bool TakeEscapeKey();  // false: it wasn't pressed. Nobody else gets it

}  // namespace zv
