/*
 * Runs a method of compiled code on an emulated processor, from converting its parameters to
 * releasing them. RunCompiledMethod lays out the value cells on the process's stack in the window,
 * and Call sets the registers and enters the loop of Run. The machine stops when the code leaves
 * for a routine or has used up its jumps; LeaveFor or LookAround then decides whether it goes on.
 * Call begins a turn for the variables before the code starts and hands changes over when it ends,
 * even after an abort. Nested runs share the process's stack pointer, so it is put back at the
 * end.
 */
#include "lang/compiled/compiled_run.h"

#include <cstdlib>

#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/error_method.h"
#include "lang/interp/process/running_code.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/stack_guard.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/scheduler.h"
#include "lang/values/value_kinds.h"
#include "net/link/process_status.h"
#include "platform/ui/escape_key.h"
#include "resources/lang/errors.h"
#include "toolbox/core/indexed_strings.h"
#include "zvcode.h"

namespace zv {
namespace {

constexpr uint32_t kLinkArea = 56;       // above the stack pointer, for who is called
constexpr uint32_t kLastStack = 16384;   // that a routine's caller has in any case
constexpr int32_t kJumpsOfRoutine = 50;  // that would take as long, at the least

ProcessFields& FieldsOf(CompiledCode& code, const CompiledProcess& process) {
  return *code.Memory().RecordAt<ProcessFields>(process.variables->Base());
}

// The top bit of the length says nothing; where all other bits are 0 the length follows.
PStr<255> NameAt(const WindowMemory& memory, WindowAddress address) {
  // A first byte of 0x85 means 5 characters from the next byte on; 0x80 and then 200 means 200
  // characters from the third byte on.
  const char* const first = memory.At(address, 2);
  if (!first) return {};
  const bool isLong = (first[0] & 0x7F) == 0;
  const uint32_t length = isLong ? static_cast<uint8_t>(first[1]) : first[0] & 0x7Fu;
  const char* const text = memory.At(address + 1 + isLong, length);
  return text ? PStr<255>(std::string_view(text, length)) : PStr<255>();
}

bool IsNumberType(uint8_t type) { return type == kZvReal || type == kZvLongint || type == kZvTime; }
bool IsText(uint8_t type) { return type == kZvText || type == kZvString || type == kZvAlpha; }

// Into a cell for the declared type. False: it has no value of that type.
bool PutParameter(WindowValues& values, WindowAddress cell, const TypedValue& given,
                  ParameterDescriptor::Type declared) {
  const bool isAny = declared.type == 0;
  const uint8_t type = isAny ? given.type : declared.type;
  WindowValue& value = *values.At(cell);
  // Reset before any check, so an undefined value leaves the cell with its type and a zero value.
  // The capacity goes in afterwards, as the reset would wipe it.
  value = {.type = type, .flags = 3, .real = beF64(0.0)};
  if (type == kZvString) value.string.capacity = isAny ? given.string.capacity : declared.capacity;
  if (given.type == kZvUndefined) return true;
  if (IsText(type) && IsText(given.type)) {
    values.SetCharacters(cell, ValueText(given));
    return true;
  }
  if (IsNumberType(type) && IsAnyNumber(given.type)) {
    if (type == kZvReal)
      value.real = ValueToReal(given);
    else
      value.longint = ValueToLongint(given);
    return true;
  }
  const bool isTaken = given.type == type || given.type == kZvInteger || given.type >= kZvInteger64;
  return isTaken && values.Write(cell, given);
}

bool IsProcessStopped() {
  const TaskUser* const user = CurrentTaskUser();
  return user && user->abortRequested;
}

}  // namespace

CompiledRun::CompiledRun(CompiledCode& code, CompiledProcess& process,
                         const StatementContext& context, int32_t method)
    : fCode(code),
      fProcess(process),
      fContext(context),
      fMethod(method),
      fStackBefore(process.stackPointer),
      fMachine(code.Program(), code.Memory()) {
  fMachine.stackLimit = process.stack + kLastStack;
}

WindowAddress CompiledRun::Reserve(uint32_t size) {
  // Rounded up to 16 bytes: 264 become 272. The test adds to the limit instead of subtracting from
  // the pointer, which could wrap.
  const uint32_t whole = (size + 15) / 16 * 16;
  if (fProcess.stackPointer < fMachine.stackLimit + whole) return 0;
  fProcess.stackPointer -= whole;
  std::memset(fCode.Memory().At(fProcess.stackPointer, whole), 0, whole);
  return fProcess.stackPointer;
}

bool CompiledRun::Call(WindowAddress values, uint32_t count) {
  // Above the link area lies a list of the cells' addresses: two values take 8 + 56 = 64 bytes.
  const WindowAddress addresses = Reserve(4 * count + kLinkArea);
  if (addresses == 0) return Fail(PowerStop::kStackIsFull);
  for (uint32_t i = 0; i < count; ++i)
    *fCode.Memory().RecordAt<beu32>(addresses + kLinkArea + 4 * i) = values + i * kValueSize;
  *fCode.Memory().RecordAt<beu32>(addresses) = fStackBefore;  // as frames of methods do
  PowerRegisters& r = fMachine.registers;
  r.general[1] = addresses;
  r.general[3] = static_cast<uint32_t>(fMethod);
  r.general[4] = addresses + kLinkArea;
  // The result's cell isn't counted as a parameter.
  r.general[5] = count - 1;
  r.general[13] = fCode.Counters();
  r.general[14] = fCode.Table();
  r.general[15] = fCode.Shared().Base();
  r.general[16] = fProcess.variables->Base();
  // The method's final return jumps to this address, by which Run knows the end.
  r.link = CompiledCode::kReturn;
  BeginTurnOfCode();
  const bool hasReturned = Run(fCode.AddressOfMethod(fMethod));
  fCode.HandOver();
  // After an abort no method releases its own locals any more, so all that stack places below this
  // run's start hold is released here, the value cells included.
  if (!hasReturned) fCode.Values().ReleaseHeldBetween(fProcess.stack, fStackBefore);
  return hasReturned;
}

bool CompiledRun::Run(WindowAddress start) {
  for (WindowAddress next = start;;) {
    const PowerStop stop = fMachine.Run(next);
    next = fMachine.address;
    if (stop == PowerStop::kLookAround) {
      if (!LookAround()) return false;
    } else if (stop != PowerStop::kLeft) {
      return Fail(stop);
    } else if (next == CompiledCode::kReturn) {
      return true;
    } else {
      if (!LeaveFor(next)) return false;
      next = fMachine.address;
    }
  }
}

// Runs the routine, or loads the method that its entry stands for. The code then goes on at the
// machine's address.
bool CompiledRun::LeaveFor(WindowAddress routine) {
  // With kFirstRoutine + 8 the number is 2. Numbers past the routines stand for methods:
  // kZvRoutineCount + 4 is method 5.
  const uint32_t number = (routine - CompiledCode::kFirstRoutine) / 4;
  if (routine < CompiledCode::kFirstRoutine) return Fail(PowerStop::kBadAddress);
  if (number >= kZvRoutineCount) {
    const auto method = static_cast<int32_t>(number) - kZvRoutineCount + 1;
    if (!fCode.LoadMethod(method)) return Fail(PowerStop::kUnknown);
    // Registers and link stay as they are, so the method finds its caller's arguments and returns
    // to it.
    fMachine.address = fCode.AddressOfMethod(method);
    return true;
  }
  // A routine may run methods, and their frames must lie below those in use. The unsigned
  // difference catches a pointer below the stack as well as one above it.
  fProcess.stackPointer = fMachine.registers.general[1];
  const bool hasStack = fProcess.stackPointer - fProcess.stack < CompiledCode::kStackSize;
  if (!hasStack) return Fail(PowerStop::kBadAddress);
  fMachine.address = fMachine.registers.link;
  // Without this charge a loop that does little but call routines would seldom reach LookAround.
  fMachine.jumpsLeft -= kJumpsOfRoutine;
  RoutineOf(static_cast<int32_t>(number))(*this);
  return !fIsAborted;
}

// The code has run for a while without calling anybody. It counts on being alone within a line, so
// others get no turn, but the user can stop it.
bool CompiledRun::LookAround() {
  // Without fresh jumps the machine would stop again at once.
  fMachine.jumpsLeft = PowerMachine::kJumpsBetweenLooks;
  const bool mustStop = gProcesses.MustStop() || IsQuitting() || IsProcessStopped();
  if (!mustStop && !gRunningCode.IsStoppedAlone() && !TakeEscapeKey()) return true;
  PendingRuntimeError() = kAborted;
  return false;
}

// Only leaves an error pending; the run itself goes on.
void CompiledRun::LookForStop() {
  fMachine.jumpsLeft = PowerMachine::kJumpsBetweenLooks;
  if (gRunningCode.IsStopped() || IsProcessStopped()) PendingRuntimeError() = kAborted;
}

bool CompiledRun::Fail(PowerStop reason) {
  Report(reason == PowerStop::kStackIsFull ? kNoStack
         : reason == PowerStop::kUnknown   ? kUnknownCode
                                           : kBadAddress);
  return false;
}

void CompiledRun::Report(int16_t error) {
  constexpr int16_t kCompiledMessage = -20000;
  // Without a dialog the text is noted, and only codes from 0 on do more: kIndexOutOfRange, 1,
  // becomes the pending error -20001, while -4 leaves just text 4.
  if (HasErrorMethod() || !MayShowErrors()) {
    NoteUnseenError(GetIndexedString(kCompiledFaultTexts[std::abs(error)]));
    if (error >= 0) PendingRuntimeError() = static_cast<int16_t>(kCompiledMessage - error);
    return;
  }
  int32_t line = 0;
  PStr<255> name = RunningMethodName(fCode, line);
  if (name.IsEmpty()) name = fCode.NameOfMethod(fMethod);
  ShowMessageDialog(error, name, line);
}

WindowAddress CompiledRun::Look(WindowAddress value, bool changes) {
  fCode.Memory().Touch(value, fCode.Values().SizeOf(value), changes);
  return value;
}

PStr<255> RunningMethodName(CompiledCode& code, int32_t& line) {
  const CompiledProcess* const process = code.IsChecked() ? code.Process() : nullptr;
  if (!process) return {};
  const ProcessFields& fields = FieldsOf(code, *process);
  line = static_cast<int16_t>(int32_t{fields.line});
  return NameAt(code.Memory(), fields.method);
}

void RunCompiledMethod(CompiledCode& code, int16_t codeId, const StatementContext& context) {
  const int32_t method = code.IndexOfMethod(codeId);
  CompiledProcess* const process = code.Process();
  if (method == 0 || !process || !HasStackFor(kMethodStack)) return;
  const WindowAddress stackBefore = process->stackPointer;
  CompiledRun run(code, *process, context, method);
  // Slot 0 takes the result, so one cell is needed even when the context has no slots.
  const auto count = static_cast<uint32_t>(std::max<size_t>(context.parameters.size(), 1));
  const WindowAddress values = run.Reserve(count * CompiledRun::kValueSize);
  if (values == 0 || !code.LoadMethod(method)) {
    run.Report(values == 0 ? kNoStack : kUnknownCode);
    process->stackPointer = stackBefore;
    return;
  }
  bool areTaken = true;
  for (uint32_t i = 0; i < count && areTaken; ++i) {
    static const OwnedValue none;
    const TypedValue& given = i < context.parameters.size() ? context.parameters[i] : none;
    areTaken = PutParameter(code.Values(), values + i * CompiledRun::kValueSize, given,
                            code.Parameters(method).Of(i));
  }
  if (!areTaken) run.Report(kWrongArgument);
  // An aborted run leaves slot 0 as it was.
  if (areTaken && run.Call(values, count) && !context.parameters.empty())
    context.parameters[0] = code.Values().Read(values);
  // Reserve has zeroed the cells, so those the loop didn't reach can be released too.
  for (uint32_t i = 0; i < count; ++i) code.Values().Release(values + i * CompiledRun::kValueSize);
  process->stackPointer = stackBefore;
}

}  // namespace zv
