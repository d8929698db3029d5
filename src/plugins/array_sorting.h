#pragma once

#include "zvplugin.h"

namespace zv {

// Sorts the arrays that the criteria behind the block name, together: `field` is the scope, `table`
// the row of a two-dimensional one or -1, `value` the name. Those with an `op` are keys, the first
// one counts most. Scope -1 stands for a handle that receives the places where the rows were.
void SortArraysOfCall(HostCallBlock& call);

}  // namespace zv
