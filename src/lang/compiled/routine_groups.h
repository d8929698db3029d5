// Routines of compiled code that have sources of their own.
#pragma once

#include "lang/compiled/compiled_run.h"

namespace zv {

// compiled_commands.cpp
void CallCommandOfCode(CompiledRun& run);
void CallPluginOfCode(CompiledRun& run);
// An error that nobody takes ends the run; one that the error method takes ends it if that says so.
void ActOnError(CompiledRun& run);
void StopMethods();  // all of the running process, as its command for that does

// compiled_pointers.cpp
void ComparePointers(CompiledRun& run);
void MakePointer(CompiledRun& run);
void MakeElementPointer(CompiledRun& run);
void AssignPointer(CompiledRun& run);
void FollowPointer(CompiledRun& run);
void ClearVariable(CompiledRun& run);
// Ends the run, as nobody knows what the code would do with a wrong number.
void RefuseNumber(CompiledRun& run, int16_t error);

}  // namespace zv
