/*
 * Gives access to the stored settings in place, without a copy; a resource too short for a whole
 * StructurePrefs counts as none at all.
 */
#include "data/structure/structure_prefs.h"

#include "net/protocol/resource_types.h"
#include "platform/base/memory.h"
#include "toolbox/core/structure_calls.h"

namespace zv {

const StructurePrefs* GetStructurePrefs() {
  const Handle prefs = gStructure.GetResource(kStructureType, 0);
  return prefs && GetHandleSize(prefs) >= Size{sizeof(StructurePrefs)} ? HPtr<StructurePrefs>(prefs)
                                                                       : nullptr;
}

}  // namespace zv
