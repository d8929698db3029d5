/*
 * Ties a platform fiber to the life of an object; asking for free stack also reports the figure to
 * NoteLowStackLevel.
 */
#include "lang/interp/scheduler/fiber.h"

#include "lang/interp/process/call_stack.h"

namespace zv {

VMacFiber_longjmp::VMacFiber_longjmp(int32_t stackBytes, void (*entry)())
    : fFiber(FiberMake(stackBytes, entry)) {}

VMacFiber_longjmp::~VMacFiber_longjmp() {
  if (fFiber) FiberDelete(fFiber);
}

int32_t GetFreeStackBytes() {
  const int32_t bytes = FiberFreeBytes();
  NoteLowStackLevel(bytes);
  return bytes;
}

}  // namespace zv
