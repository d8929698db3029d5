/*
 * Shows the method list resource as an array of records, without copying it.
 */
#include "data/structure/method_list.h"

#include "net/protocol/resource_types.h"
#include "platform/base/memory.h"
#include "toolbox/core/structure_calls.h"

namespace zv {

std::span<const MethodRecord> ProjectMethods() {
  const Handle list = gStructure.GetResource(kMethodsType, 0);
  if (!list) return {};
  // Points into the handle's block, so it holds only while that block stays in place.
  return {HPtr<MethodRecord>(list), GetHandleSize(list) / sizeof(MethodRecord)};
}

}  // namespace zv
