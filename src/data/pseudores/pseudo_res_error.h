// How the last work on resources of the structure went.
#pragma once

#include <cstdint>

#include "toolbox/core/processes.h"
#include "toolbox/core/structure_calls.h"

namespace zv {

enum PseudoResErrorCode : int16_t {
  kNotAPseudoResFile = -1,
  kDamagedPseudoResMap = -2,
  kNoSuchPseudoRes = -3,  // no open file holds the handle
  kNoPseudoResFile = -4,
  kPseudoResNotFound = -5,
  kPseudoResBlocksLost = -7,  // two resources share blocks, or they are marked as free
  kPseudoResFileInUse = 4,
  kDamagedPseudoRes = kDamagedResource,
};

// 0, one of those above, or a code of files, of memory or of a request. Each process has its own,
// so a reference is good until the next yield.
inline PerProcess<int16_t> gPseudoResError;
inline int16_t& PseudoResError() { return *gPseudoResError; }

}  // namespace zv
