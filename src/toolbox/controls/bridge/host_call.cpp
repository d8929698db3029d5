/*
 * Limits a value's stated length to its handle's size; negative means the whole handle.
 */
#include "toolbox/controls/bridge/host_call.h"

#include <algorithm>

namespace zv {

int32_t HostCall::ValueLength() const {
  if (!valueHandle) return 0;
  const int32_t size = GetHandleSize(ValueHandle());
  return valueLength < 0 ? size : std::min<int32_t>(valueLength, size);
}

}  // namespace zv
