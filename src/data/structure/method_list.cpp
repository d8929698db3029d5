#include "data/structure/method_list.h"

#include "platform/memory.h"
#include "toolbox/core/hooks.h"

namespace zv {
namespace {

int32_t gStamp = 1;

}  // namespace

std::span<const MethodRecord> ProjectMethods() {
  const Handle list = gStructure.GetResource("TPZv"_4, 0);
  if (!list) return {};
  return {HPtr<MethodRecord>(list), GetHandleSize(list) / sizeof(MethodRecord)};
}

int32_t MethodListStamp() { return gStamp; }
void MethodListChanged() { ++gStamp; }

}  // namespace zv
