#include "lang/interp/run/dispatcher.h"

#include <array>
#include <bitset>
#include <cassert>

#include "platform/base/unmet_needs.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

std::array<CommandRoutine, kLastCommand + 1> gRoutines{};
std::bitset<kLastCommand + 1> gFunctions;

CommandRoutine RoutineOf(int16_t number) {
  return number > 0 && number <= kLastCommand ? gRoutines[number] : nullptr;
}

}  // namespace

void RegisterCommand(int16_t number, CommandRoutine routine) {
  assert(number > 0 && number <= kLastCommand);
  assert(!gRoutines[number] || gRoutines[number] == routine);
  gRoutines[number] = routine;
}

void RegisterFunction(int16_t number, CommandRoutine routine) {
  RegisterCommand(number, routine);
  gFunctions.set(number);
}

bool IsCommandRegistered(int16_t number) { return RoutineOf(number) != nullptr; }
bool OnlyComputes(int16_t number) { return IsCommandRegistered(number) && gFunctions[number]; }

void ExecuteCommand(CommandParams& params, AfterCommand after) {
  if (const CommandRoutine run = RoutineOf(params.commandNumber)) {
    run(params);
  } else {
    NoteUnmetNeed("command", params.commandNumber);
  }
  if (after == AfterCommand::kYield) gProcesses.YieldIfSliceElapsed();
}

}  // namespace zv
