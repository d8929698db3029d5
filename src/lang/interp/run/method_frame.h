// What running code holds on to: the statement that commands see, its variables, and room for what
// its lines work on. A frame serves one run at a time, and later runs of the same code again.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "lang/interp/process/task_user.h"
#include "lang/interp/run/dispatcher.h"
#include "lang/interp/run/operand.h"

namespace zv {

// A variable that code names, and where its frames keep it at hand.
struct VariableSlot {
  PStr<31> name;
  uint8_t scope = kLocalScope;
  bool isOwn = false;  // a local one of a method; those of a formula are its caller's
  int32_t index = 0;   // among the own ones, or among the others

  bool IsSame(const VariableSlot& other) const {
    return isOwn == other.isOwn && index == other.index;
  }
};

// What the frames of some code need room for. Each line uses temporaries and arguments anew.
struct FrameLayout {
  std::vector<VariableSlot> ownVariables, otherVariables;
  int32_t temporaries = 0, arguments = 0, countedLoops = 0;
};

struct CountedLoop {
  double step = 1, end = 0;
};

class MethodFrame {
 public:
  explicit MethodFrame(const FrameLayout& layout);
  MethodFrame(const MethodFrame&) = delete;
  MethodFrame& operator=(const MethodFrame&) = delete;

  // Between beginning and leaving, CurrentStatement is that of this frame.
  void Begin(TaskUser& user, const StatementContext& context);
  void BeginCall(const MethodFrame& caller);  // with the frame's own parameters
  void AddParameter(Operand value);           // before that
  void Leave() { *fCurrent = fBefore; }
  void Empty();  // before another run uses it
  // After a command that may have run other code, or let other processes run.
  void Resume();

  TaskUser& User() const { return *fUser; }
  bool HasError() const { return *fError != 0; }
  int16_t& Error() const { return *fError; }
  // At a place in the running line. Answers what an expression comes to that has failed.
  Operand Raise(int16_t code, int32_t position, std::span<const uint8_t> expected = {}) const;

  // Variables. Its own ones exist from the beginning, without a value.
  VariableEntry& Own(int32_t index) const { return *fOwn[index]; }
  VariableEntry* Find(const VariableSlot& variable);  // null: there is none
  VariableEntry* FindOrMake(const VariableSlot& variable);
  void ForgetOtherVariables();

  // Undefined. What it held goes now, so it is asked for when the value has been worked out.
  OwnedValue& Temporary(int32_t index);
  // A borrowed operand as a copy, which other code can't change.
  Operand Keep(Operand operand, int32_t temporary);
  // What a call comes to. Only a result that doesn't fit into an operand needs the temporary.
  Operand TakeResult(OwnedValue& value, int32_t temporary);
  CommandArgument* Arguments(int32_t first) { return fArguments.data() + first; }
  CountedLoop& Loop(int32_t index) { return fLoops[index]; }

  StatementContext statement;
  MethodParameters parameters;
  Counted<VZvVariables> locals = MakeCounted<VZvVariables>();

 private:
  bool CopyIntoSpareText(size_t number, Operand text);
  void KeepSpareText(size_t number);
  VariableEntry* LookUp(const VariableSlot& variable);
  VariableEntry* Make(const VariableSlot& variable) const;

  TaskUser* fUser = nullptr;
  int16_t* fError = nullptr;
  const StatementContext** fCurrent = nullptr;  // of the process
  const StatementContext* fBefore = nullptr;

  std::vector<VariableEntry*> fOwn;
  VariableEntry fNowhere;  // in place of own ones that could not be made
  // As they were found, while none was removed and no dialog put its variables in place.
  std::vector<VariableEntry*> fOthers;
  uint32_t fRemovals = 0;
  const VZvVariables* fProcessVariables = nullptr;

  // By number of parameter: the memory of a short text that it had in an earlier run.
  std::array<OwnedHandle, 8> fSpareTexts;

  std::vector<OwnedValue> fTemporaries;
  bool fUsesTemporaries = false;
  std::vector<CommandArgument> fArguments;
  std::vector<CountedLoop> fLoops;
};

inline void MethodFrame::BeginCall(const MethodFrame& caller) {
  statement = caller.statement;
  statement.parameters = &parameters;
  statement.object = nullptr;
  fUser = caller.fUser;
  fError = caller.fError;
  fCurrent = caller.fCurrent;
  fBefore = std::exchange(*fCurrent, &statement);
}

inline void MethodFrame::AddParameter(Operand value) {
  const size_t number = parameters.slots.size();
  OwnedValue& slot = parameters.slots.emplace_back();
  if (!value.IsBorrowed() || !value.IsText() || !CopyIntoSpareText(number, value))
    value.MoveTo(slot);
}

inline VariableEntry* MethodFrame::Find(const VariableSlot& variable) {
  if (variable.isOwn) return fOwn[variable.index];
  VariableEntry* const found = fOthers[variable.index];
  const bool isGood =
      found && fRemovals == gVariableRemovals && fProcessVariables == fUser->processVariables.get();
  return isGood ? found : LookUp(variable);
}

inline VariableEntry* MethodFrame::FindOrMake(const VariableSlot& variable) {
  VariableEntry* const found = Find(variable);
  return found ? found : Make(variable);
}

inline OwnedValue& MethodFrame::Temporary(int32_t index) {
  fUsesTemporaries = true;
  OwnedValue& value = fTemporaries[index];
  IsPlainType(value.type) ? MakeUndefined(value) : ClearValue(value);
  return value;
}

inline Operand MethodFrame::TakeResult(OwnedValue& value, int32_t temporary) {
  if (HasError()) return Operand::Undefined();
  const Operand result = Operand::Temporary(value);
  if (result.IsPlain()) return result;
  OwnedValue& kept = Temporary(temporary);
  result.MoveTo(kept);
  return Operand::Temporary(kept);
}

}  // namespace zv
