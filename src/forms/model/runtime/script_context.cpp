#include "forms/model/runtime/script_context.h"

#include <algorithm>

namespace zv {

const Counted<MethodCode>& VSubObjectScriptRef::LoadCode() {
  if (!fCode && fId != 0) fCode = LoadMethodCode(fId).code;
  return fCode;
}

std::optional<int32_t> IFrameOwner::FindSubObjectResult(int16_t id) const {
  const auto found = std::ranges::find(fSubObjects, id, &VSubObjectScriptRef::GetId);
  return found == fSubObjects.end() ? std::nullopt : std::optional((*found)->result);
}

}  // namespace zv
