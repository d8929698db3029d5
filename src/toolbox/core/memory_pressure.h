// Who gives up memory when it is short, and who is told of what is freed.
#pragma once

#include <cstdint>

#include "platform/base/types.h"

namespace zv {

// Caches that are given up, in this order, when memory is short. Each is told how many bytes are
// still wanted and answers how many it freed. It may touch only what can be emptied at any time,
// and must not yield.
enum PressureStep {
  kFreePictures,
  kFreeIcons,
  kFreeStructureResources,
  kFreeCompiledCode,
  kFreeWebPages,  // always asked
  kFreePlugins,
  kFreeRecordBlocks,
  kFreeOffscreen,
  kNoteInDebugger,  // always asked
  kPressureSteps,
};
void AtMemoryPressure(PressureStep step, int32_t (*release)(int32_t wanted));

// Told of forms and methods that are about to be freed, which the debugger may be showing.
using HandleNotice = void (*)(Handle);
inline constinit HandleNotice gBeforeDispose = [](Handle) {};

}  // namespace zv
