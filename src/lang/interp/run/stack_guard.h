// Code runs only where its process has room enough on its stack.
#pragma once

#include <cstdint>

namespace zv {

enum StackNeed : int32_t {  // bytes
  kMethodStack = 40000,
  kFormMethodStack = 32000,
  kExpressionStack = 8000,
};
// False: the user has been told, and kMemoryLowError is pending.
bool HasStackFor(StackNeed need);
void ReportLowStack();  // as that does

// The error method of the process gets some of what is kept free, when the stack was the error.
void SetStackReserveInUse(bool inUse);

}  // namespace zv
