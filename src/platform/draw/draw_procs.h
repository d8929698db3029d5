// For the drawing sources alone: the way of an operation through the procedures of its port.
#pragma once

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"

namespace zv {

// Calls the current port's own procedure, or the standard one.
template <class Procedure, class... Arguments>
void CallProcedure(Procedure CQDProcs::*slot, Procedure standard, Arguments... arguments) {
  const CQDProcs* procs = DrawCurrentPort()->procs;
  (procs && procs->*slot ? procs->*slot : standard)(arguments...);
}

}  // namespace zv
