#pragma once

namespace zv {

// The whole program, from start to end. Answers its exit status.
int ApplicationMain(int count, const char* const* arguments);

}  // namespace zv
