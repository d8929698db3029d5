// Operations that compiled code leaves to the program, by numbers beyond those of the commands.
#pragma once

#include "lang/compiled/compiled_run.h"

namespace zv {

constexpr int32_t kFirstOperator = 2049, kLastOperatorOfCode = 2065;

// Operand n stands at the n-th address. An error stays in PendingRuntimeError.
void ApplyOperatorOfCode(CompiledRun& run, int32_t number, WindowAddress result,
                         std::span<const beu32> operands);

// What the field can't take is an error, as in other methods.
void WriteFieldOfCode(CompiledRun& run, const ZvFieldReference& field, const TypedValue& value);

}  // namespace zv
