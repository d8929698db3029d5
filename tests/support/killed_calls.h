#pragma once

#include <functional>

namespace zv {

// Runs `work` in a child process again and again. Each is killed before it opens, writes, names or
// deletes another file, until one has ended by itself: so it is stopped at every moment that leaves
// something else behind. `look` runs here after each. Answers how many were killed; -1: processes
// can't be followed here.
int KillBeforeEachWrite(const std::function<void()>& work, const std::function<void()>& look);

}  // namespace zv
