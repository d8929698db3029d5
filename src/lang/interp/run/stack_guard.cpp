/*
 * Compares the free stack of the fiber with what a piece of code needs, and reports and refuses
 * when there is too little.
 */
#include "lang/interp/run/stack_guard.h"

#include "lang/interp/process/runtime_error.h"
#include "lang/interp/scheduler/fiber.h"
#include "net/link/process_status.h"
#include "platform/base/fiber.h"
#include "toolbox/core/grow_zone.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

constexpr int32_t kReserve = 4000;
PerProcess<bool> gReserveInUse;

}  // namespace

bool HasStackFor(StackNeed need) {
  if (FiberFreeBytes() >= need) return true;
  // With the reserve in use, a method gets by with 40000 - 4000 = 36000 free bytes.
  if (*gReserveInUse && FiberFreeBytes() >= need - kReserve) return true;
  ReportLowStack();
  return false;
}

void ReportLowStack() {
  GetFreeStackBytes();  // notes for the debugger how low it was
  if (!ShowTooDeepCall()) MemoryLowAlert();
  // An error that is already pending is kept.
  if (PendingRuntimeError() == 0) PendingRuntimeError() = kMemoryLowError;
}

void SetStackReserveInUse(bool inUse) { *gReserveInUse = inUse; }

}  // namespace zv
