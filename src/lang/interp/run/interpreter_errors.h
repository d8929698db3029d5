// Runtime errors that the interpreter raises itself. Those of operators: binary_operators.h; those
// of arrays: lang/interp/process/array_element.h.
#pragma once

#include <cstdint>

namespace zv {

enum InterpreterError : int16_t {
  kNoArgumentsError = 1,
  kIndexNotNumericError = 7,
  kNotATextError = 8,
  kFieldTypeError = 18,
  kUndefinedPluginCommandError = 21,
  kArgumentsGoOnError = 24,
  kNotAStatementError = 37,
  kUnusedPluginResultError = 38,
  kNoPluginResultError = 40,
  kNoSuchMethodError = 44,
  kNoCounterError = 45,
  kElementNotNumericError = 46,
  kUnresolvedNameError = 48,
  kMisplacedAssignmentError = 49,
  kMisplacedOperatorError = 50,
  kNotABooleanError = 55,
  kNothingToPointAtError = 56,
  kArgumentsEndError = 58,
  kWrongArgumentError = 59,
  kLocalVariableError = 60,
  kFormulaStopped = 4448,

  // The first four end all methods of the process, whatever its error method says.
  kAborted = -1000,
  kUserLeaves = -1001,  // see EndRunningMethod
  kAbortedByCommand = 2000,
  kEditAfterError = 2001,
  kShownError = 10001,
};

constexpr bool EndsAllMethods(int16_t error) {
  return error == kAborted || error == kUserLeaves || error == kAbortedByCommand ||
         error == kEditAfterError;
}

}  // namespace zv
