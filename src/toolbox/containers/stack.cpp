/*
 * Gives up ownership only after a successful push, and clears from the top down.
 */
#include "toolbox/containers/stack.h"

namespace zv {

bool VObjectStack::Push(std::unique_ptr<VObject> object) {
  if (!VStackOf::Push(object.get())) return false;
  object.release();
  return true;
}

void VObjectStack::Clear() {
  while (!IsEmpty()) Pop();
}

}  // namespace zv
