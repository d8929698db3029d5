/*
 * Loads a sub-object's method when first needed, and finds the result of a sub-object by its
 * method's id.
 */
#include "forms/model/runtime/script_context.h"

#include <algorithm>

#include "lang/interp/run/method_call.h"

namespace zv {

const Counted<MethodCode>& VSubObjectScriptRef::LoadCode() {
  // A failed load leaves it null, so the next call tries again.
  if (!fCode && fId != 0) fCode = LoadCodeToRun(fId);
  return fCode;
}

std::optional<int32_t> IFrameOwner::FindSubObjectResult(int16_t id) const {
  const auto found = std::ranges::find(fSubObjects, id, &VSubObjectScriptRef::GetId);
  return found == fSubObjects.end() ? std::nullopt : std::optional((*found)->result);
}

}  // namespace zv
