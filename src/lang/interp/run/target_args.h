// Variables that a command changes in place. What is answered here is good until the next yield.
#pragma once

#include "lang/interp/process/variable_table.h"
#include "lang/interp/run/dispatcher.h"

namespace zv {

enum class TargetUse : bool { kRead, kChange };  // changing makes variables that are missing

// The variable, or the row of a two-dimensional array. Null: the argument is neither, which is no
// error.
TypedValue* ArgTarget(const CommandParams& params, int n, TargetUse use);
// Null: it is no array, which has been reported.
TypedValue* ArgArray(const CommandParams& params, int n, TargetUse use);

// The slot of a parameter of the running method; null: it was called with fewer.
OwnedValue* SlotOfParameter(const CommandParams& params, int16_t parameter);

}  // namespace zv
