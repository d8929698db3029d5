#include "data/structure/method_list.h"

#include "platform/base/memory.h"
#include "toolbox/containers/resource_listeners.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

int32_t gStamp = 1;

}  // namespace

std::span<const MethodRecord> ProjectMethods() {
  const Handle list = gStructure.GetResource("TPZv"_4, 0);
  if (!list) return {};
  return {HPtr<MethodRecord>(list), GetHandleSize(list) / sizeof(MethodRecord)};
}

// Which resource has changed isn't told, but changes are rare.
int32_t MethodListStamp() { return static_cast<int32_t>(gStamp + gResourceChanges); }
void MethodListChanged() { ++gStamp; }

}  // namespace zv
