/*
 * Keeps the routines of commands in tables indexed by command number, and looks them up when a
 * command is to run. RegisterFunction enters a routine as RegisterCommand does and sets a bit
 * besides, which OnlyComputes and FunctionRoutine go by. Refusals have a table of their own, so a
 * command can have one without the other. The lookups answer null or false for a number that is
 * out of range or has no routine.
 */
#include "lang/interp/run/dispatcher.h"

#include <array>
#include <bitset>
#include <cassert>

#include "lang/tokens/vocabulary.h"
#include "platform/base/unmet_needs.h"
#include "resources/lang/last_command.h"
#include "shell/base/debug_log.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

std::array<CommandRoutine, kLastCommand + 1> gRoutines{}, gRefusals{};
std::bitset<kLastCommand + 1> gFunctions;

bool Exists(int16_t number) { return number > 0 && number <= kLastCommand; }

CommandRoutine RoutineOf(int16_t number) { return Exists(number) ? gRoutines[number] : nullptr; }

}  // namespace

void RegisterCommand(CommandNumber number, CommandRoutine routine) {
  const auto index = static_cast<int16_t>(number);
  assert(Exists(index));
  // The same routine may be entered again, but not another one under its number.
  assert(!gRoutines[index] || gRoutines[index] == routine);
  gRoutines[index] = routine;
}

void RegisterFunction(CommandNumber number, CommandRoutine routine) {
  RegisterCommand(number, routine);
  gFunctions.set(static_cast<size_t>(number));
}

bool IsCommandRegistered(int16_t number) { return RoutineOf(number) != nullptr; }
bool OnlyComputes(int16_t number) { return IsCommandRegistered(number) && gFunctions[number]; }
CommandRoutine FunctionRoutine(int16_t number) {
  return OnlyComputes(number) ? RoutineOf(number) : nullptr;
}

void RegisterRefusal(CommandNumber number, CommandRoutine routine) {
  gRefusals[static_cast<size_t>(number)] = routine;
}
CommandRoutine RefusalRoutine(int16_t number) {
  return Exists(number) ? gRefusals[number] : nullptr;
}

void ExecuteCommand(CommandParams& params, AfterCommand after) {
  const auto number = static_cast<int16_t>(params.commandNumber);
  if (const CommandRoutine run = RoutineOf(number)) {
    // Lives to the end of this block, so it spans the run of the command.
    const LoggedCall logged(gDebugLogIsOn, "cmd",
                            gDebugLogIsOn ? CommandName(number) : std::string_view(),
                            LoggedCall::kCommand);
    run(params);
  } else {
    NoteUnmetNeed("command", number);
  }
  if (after == AfterCommand::kYield) gProcesses.YieldIfSliceElapsed();
}

}  // namespace zv
