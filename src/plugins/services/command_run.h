// Commands of the language whose work a service is.
#pragma once

#include <span>

#include "lang/interp/run/dispatcher.h"

namespace zv {

// In the place of the running statement. Errors stay in PendingRuntimeError.
inline OwnedValue RunCommand(CommandNumber number, std::span<CommandArgument> arguments = {}) {
  OwnedValue result;
  CommandParams params{number, result, CurrentStatement(), arguments};
  ExecuteCommand(params, AfterCommand::kStay);
  return result;
}

}  // namespace zv
