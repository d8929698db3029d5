// Compiled code, as the interpreter calls it. Whether a database runs compiled,
// compiled_variables.h of the toolbox tells.
#pragma once

#include <cstdint>

#include "toolbox/core/pstring.h"
#include "toolbox/core/typed_value.h"

namespace zv {

struct StatementContext;
struct VariableEntry;

// Filled by the room that runs it. Default: there is none.
struct CompiledCodeManager {
  // The method whose tokens have this id, to its end. An error stays in PendingRuntimeError.
  void (*RunMethod)(int16_t codeId,
                    const StatementContext& context) = [](int16_t, const StatementContext&) {};
  // Of the running process, for messages. Empty where the code doesn't tell its lines, and where
  // none runs.
  PStr<255> (*RunningMethod)(int32_t& line) = [](int32_t&) { return PStr<255>(); };
  // A variable whose value lies with the code still; asked only while there are some.
  void (*BringHome)(VariableEntry&) = [](VariableEntry&) {};
  int32_t variablesAway = 0;
  // A local variable that a command was given, and that shall be set later: what VariableRef has as
  // its call from then on, below 0. 0: there is none of this name.
  int32_t (*CallOfLocal)(PView name) = [](PView) { return 0; };
  // Such a variable; nothing happens when its method runs no longer.
  void (*SetLocal)(const VariableRef&, const TypedValue&) = [](const VariableRef&,
                                                               const TypedValue&) {};
};
inline constinit CompiledCodeManager gCompiledCode;

}  // namespace zv
