// The commands of the language. Each is a routine that is entered here when the program starts:
//
//   void Length(CommandParams& params) {
//     SetResultNumber(params, ArgText(params, 1).size());
//   }
//   void InstallTextCommands() {
//     RegisterFunction(kLengthCommand, Length);
//   }
//
// Its number, name and arguments stand in resources/lang, which makes the constants. The arguments
// have been checked when the routine runs, so it looks only whether optional ones are there. Where
// several commands share a routine, it tells them apart by the number, or each has a lambda that
// passes what differs.
//
// Readers of arguments and setters of results: see command_args.h.
#pragma once

#include <cstdint>
#include <span>

#include "lang/interp/run/method_runner.h"
#include "lang/values/value_ops.h"
#include "toolbox/core/typed_value.h"

namespace zv {

// What a statement assigns to, or a command is given: the first three kinds name places.
struct Designation {
  enum Kind : uint8_t {
    kVariable,   // a variable, or an element of an array
    kField,      // a field, or a table when the field is 0
    kParameter,  // of the running method
    kValue,
    kMark,     // an operator that stands alone: a star, "<" or ">"
    kFormula,  // the rest of the line, which the command reads itself; takes three positions
  };
  Kind kind = kValue;
  VariableRef variable;
  ZvFieldReference field{};
  int32_t element = kNoElement;  // of the field: a subrecord, or a byte
  int16_t parameter = 0;  // below 0: its amount was computed, and it stands for all behind it
};

struct CommandArgument : Designation {
  TypedValue value{kZvUndefined};  // its memory is the caller's
  uint8_t mark = 0;                // OperatorCode, see lang/tokens/token_stream.h
  int32_t formulaStart = 0;        // in the tokens of the statement
};

// The constants are those of resources/lang/*.h, which the build makes from the sources there.
enum class CommandNumber : int16_t;

struct CommandParams {
  CommandNumber commandNumber{};
  // Arrives undefined, or as a longint or a string that keeps its type: see command_args.h.
  OwnedValue& result;
  const StatementContext* statementContext = nullptr;
  std::span<CommandArgument> args;

  int16_t Count() const { return static_cast<int16_t>(args.size()); }
};

using CommandRoutine = void (*)(CommandParams&);

void RegisterCommand(CommandNumber number, CommandRoutine routine);
// One that only works out its result: it never waits, runs no code and changes no variable. So its
// arguments need not be copied for it.
void RegisterFunction(CommandNumber number, CommandRoutine routine);
bool IsCommandRegistered(int16_t number);
bool OnlyComputes(int16_t number);
CommandRoutine FunctionRoutine(int16_t number);  // null: it does more than that

// What happens in place of a command whose arguments are refused: the method may go on, and shall
// not take what was there before for the command's work. Those that couldn't be had are undefined
// values.
void RegisterRefusal(CommandNumber number, CommandRoutine routine);
CommandRoutine RefusalRoutine(int16_t number);  // null: nothing happens

enum class AfterCommand : bool { kYield, kStay };
// Runs the command; without a routine it has no effect. Then other processes get their turn, if the
// slice is over. An error stays in PendingRuntimeError.
void ExecuteCommand(CommandParams& params, AfterCommand after = AfterCommand::kYield);

}  // namespace zv
