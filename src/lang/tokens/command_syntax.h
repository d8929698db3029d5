// Which arguments each command takes, from the program's resource 'SYNT'. A command's syntax is a
// row of states; each tries to match the next argument and tells which state follows.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>

namespace zv {

enum ParameterKind : uint8_t {
  kEndOfArguments = 0,
  kNumberParameter = 1,
  kRealParameter = 2,
  kStringParameter = 3,  // or a text
  kTextParameter = 4,    // strings become texts
  kDateParameter = 5,
  kBooleanParameter = 6,
  kTimeParameter = 7,
  kPointerParameter = 8,
  kAnyParameter = 9,
  kDefinedParameter = 10,
  kVariableParameter = 11,
  kFieldParameter = 12,
  kTargetParameter = 13,  // a variable or a field
  kTableFieldParameter = 14,
  kTableParameter = 15,
  kMethodParameter = 16,  // $n
  kFieldOrTableParameter = 17,
  kTargetOrMethodParameter = 18,
  kVariableOrMethodParameter = 19,
  kFirstMarkParameter = 20,
  kDirectionParameter = 30,  // "<" or ">"
  kFormulaParameter = 31,
};

constexpr uint8_t kRangeMark = 13;  // the operator that only commands give a meaning

constexpr int16_t kNoState = -1;

// Where a state leads. An optional one that doesn't match leads on as if it had.
enum StateTransition : uint8_t {
  kGoOn = 0,            // a match to nextA; anything else is an error
  kRepeatState = 1,     // a match to nextA, without one to itself; anything else to nextB
  kNextRound = 2,       // a match to nextB, where the next round begins; anything else to nextA
  kNextOrFollowing = 3  // the same; anything else to the state behind it in the row
};

struct ParameterState {
  uint8_t kind = 0;
  bool isOptional = false;
  uint8_t transition = kGoOn;
  bool isRequired = false;         // the arguments may not end before it
  int16_t alternative = kNoState;  // tried with the same argument
  int16_t nextA = kNoState, nextB = kNoState;
};

// Whether a parameter takes values of the type. Those that refer to something take none.
bool AcceptsValue(uint8_t kind, uint8_t type);

// The state behind one that has taken an argument.
int16_t StateAfterMatch(const ParameterState& state, int16_t number);
// The state that the same argument is offered to next. Nothing: none takes it.
// `isClosed`: there are no more arguments.
std::optional<int16_t> StateAfterMismatch(const ParameterState& state, int16_t number,
                                          bool isClosed);

// State n is the n-th of them. Empty: the command takes no arguments.
std::span<const ParameterState> SyntaxOfCommand(int16_t command);

// The file with the tips: a line for each command, "Alert (message {; button})". -1: it isn't open.
inline int16_t gCommandTips = -1;
std::string GetCommandTipText(int16_t command);

}  // namespace zv
