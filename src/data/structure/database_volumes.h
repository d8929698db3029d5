#pragma once

namespace zv {

// Begins to write to disk what the system still holds of the program's and the database's files.
// Doesn't wait for it. For after work that must not be lost.
void FlushVolumesAsync();

}  // namespace zv
