// A run of compiled code: from a call of the program to its return, or to its abort. It leaves the
// code for each routine, so that routines may wait, call methods, and end the process.
#pragma once

#include "lang/compiled/compiled_code.h"
#include "lang/compiled/power_machine.h"
#include "lang/interp/run/method_runner.h"

namespace zv {

// Messages of compiled methods, by their number in the list.
enum CompiledError : int16_t {
  kIndexOutOfRange = 1,
  kBelowLowerBound = 2,
  kNilPointer = 3,
  kTextTooLong = -4,
  kNoSuchCharacter = -5,
  kNoCharacter = -6,
  kUnexpectedType = -7,
  kWrongArgument = 8,
  kUnknownPointer = -9,
  kMalformedPointer = -10,
  kDivisionByZero = 11,
  kModuloByZero = 12,
  kBadAddress = 13,
  kUnknownCode = 14,
  kNoStack = 15,
};

// The fields of ZvCodeProcess, as they lie in the window.
struct ProcessFields {
  beu32 handle, method;
  be32 line, stackReserve, kept;
  uint8_t abort;
};

class CompiledRun {
 public:
  CompiledRun(CompiledCode& code, CompiledProcess& process, const StatementContext& context,
              int32_t method);

  // With `count` values from there on: the result and the parameters. False: the run was aborted,
  // and they are empty.
  bool Call(WindowAddress values, uint32_t count);
  static constexpr uint32_t kValueSize = 264;  // a string of 255 characters fits
  // Memory on the stack, until this run is over.
  WindowAddress Reserve(uint32_t size);

  // For routines. Arguments count from 0; those that are reals, for themselves.
  uint32_t Argument(int n) const { return fMachine.registers.general[3 + n]; }
  int32_t Number(int n) const { return static_cast<int32_t>(Argument(n)); }
  double Real(int n) const { return fMachine.registers.real[1 + n]; }
  void Return(int32_t result) { fMachine.registers.general[3] = static_cast<uint32_t>(result); }
  void ReturnReal(double result) { fMachine.registers.real[1] = result; }

  // Values that are read or changed in the window: variables are brought up to date first.
  WindowAddress Source(WindowAddress value) {
    return value < WindowMemory::kFirstWatched ? value : Look(value, false);
  }
  WindowAddress Target(WindowAddress value) {
    return value < WindowMemory::kFirstWatched ? value : Look(value, true);
  }

  // A message with the method and the line. Codes from 0 on stay pending.
  void Report(int16_t error);
  void ReportIfChecked(int16_t error) {
    if (fCode.IsChecked()) Report(error);
  }
  void Abort() { fIsAborted = true; }
  bool IsAborted() const { return fIsAborted; }
  // Behind a command: what ends an interpreted method between two lines is a pending error then.
  void LookForStop();

  WindowAddress ReturnAddress() const { return fMachine.registers.link; }
  CompiledCode& Code() { return fCode; }
  WindowValues& Values() { return fCode.Values(); }
  const StatementContext& Context() const { return fContext; }
  CompiledProcess& Process() { return fProcess; }
  uint32_t FreeStack() const { return fMachine.registers.general[1] - fProcess.stack; }

 private:
  WindowAddress Look(WindowAddress value, bool changes);
  bool Run(WindowAddress start);
  bool LeaveFor(WindowAddress routine);
  bool LookAround();
  bool Fail(PowerStop reason);

  CompiledCode& fCode;
  CompiledProcess& fProcess;
  const StatementContext& fContext;
  const int32_t fMethod;
  const WindowAddress fStackBefore;
  PowerMachine fMachine;
  bool fIsAborted = false;
};

// Of the running process, as CompiledCodeManager has it.
PStr<255> RunningMethodName(CompiledCode& code, int32_t& line);

// The slots of the context are converted to what the method declares, and its result comes back.
void RunCompiledMethod(CompiledCode& code, int16_t codeId, const StatementContext& context);

// See CompiledCodeManager.
int32_t CallOfLocal(CompiledCode& code, PView name);

using CompiledRoutine = void (*)(CompiledRun&);
CompiledRoutine RoutineOf(int32_t number);  // see ZvCodeRoutine

}  // namespace zv
