// What running code holds on to: the statement that commands see, its variables, and room for what
// its lines work on. A frame serves one run at a time, and later runs of the same code again.
#pragma once

#include <memory>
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
  const MethodCode* code = nullptr;  // null: a formula
  int16_t codeId = 0;
};

// Asking for the time takes longer than a line, so a process gives way after so many loops and
// calls.
constexpr int32_t kRoundsBetweenYields = 256;
inline int32_t gRoundsUntilYield = kRoundsBetweenYields;

struct CountedLoop {
  double step = 1, end = 0;
  bool GoesOn(double count) const { return step < 0 ? count >= end : count <= end; }
};

class Instruction;

class MethodFrame {
 public:
  explicit MethodFrame(const FrameLayout& layout);
  MethodFrame(const MethodFrame&) = delete;
  MethodFrame& operator=(const MethodFrame&) = delete;

  // Between beginning and leaving, CurrentStatement is that of this frame.
  void Begin(TaskUser& user, const StatementContext& context);
  void Leave() { *fCurrent = fBefore; }
  void Empty();  // before another run uses it

  // Calls from other methods. Their parameters are put in first, behind the result, which the
  // caller takes last of all.
  OwnedValue* MakeSlots(size_t parameters);  // answers that of the result
  static void PutParameter(OwnedValue& slot, Operand value);
  void BeginCall(const MethodFrame& caller, const OwnedValue* lastParameter);
  void EndCall(OwnedValue* lastParameter);
  OwnedValue& Result() { return fSlots[0]; }

  // As stack_guard.h says, asked for a method. Calls from here need not ask again for a while.
  bool HasStackForCall();
  // After a command that may have run other code, or let other processes run.
  void Resume();

  TaskUser& User() const { return *fUser; }
  bool HasError() const { return *fError != 0; }
  int16_t& Error() const { return *fError; }
  // At a place in the running line. Answers what an expression comes to that has failed.
  Operand Raise(int16_t code, int32_t position, std::span<const uint8_t> expected = {}) const;

  OwnedValue* Parameter(int32_t number) const { return statement.Parameter(number); }

  // Variables. Its own ones exist from the beginning, without a value.
  VariableEntry& Own(int32_t index) const { return fOwn[index]; }
  VariableEntry* Find(const VariableSlot& variable);  // null: there is none
  // The same without a search: null also when one is due.
  template <bool kIsOwn>
  VariableEntry* FindAtHand(const VariableSlot& variable) const;
  VariableEntry* FindOrMake(const VariableSlot& variable);
  void ForgetOtherVariables();

  // Undefined. What it held goes now, so it is asked for when the value has been worked out.
  OwnedValue& Temporary(int32_t index);
  // A borrowed operand as a copy, which other code can't change.
  Operand Keep(Operand operand, int32_t temporary);
  // What a call comes to; the value is undefined then. Only a result that doesn't fit into an
  // operand needs the temporary.
  Operand TakeResult(OwnedValue& value, int32_t temporary);
  OwnedValue& LastTemporary(int32_t index) { return fTemporaries[index]; }
  // There, too, lies what a call came to that has failed, until the method goes on. Undefined: it
  // was another one.
  OwnedValue TakeFailedResult(int32_t temporary) {
    return fFailed == temporary ? std::move(fTemporaries[temporary]) : OwnedValue();
  }
  // So has a line for which a value is missing: what it comes to is none.
  bool HasFailed() const { return fFailed != kNone; }
  void NoteMissingValue() {
    if (fFailed == kNone) fFailed = kMissingValue;
  }
  void ForgetFailure() { fFailed = kNone; }
  CommandArgument* Arguments(int32_t first) { return fArguments.data() + first; }
  CountedLoop& Loop(int32_t index) { return fLoops[index]; }

  Operand last = Operand::Undefined();    // what the instructions that have ended came to
  const Instruction* pausedAt = nullptr;  // where the lines go on that have returned
  const Instruction* goOn = nullptr;      // the same for an instruction; see RunFrom

  MethodFrame* nextSpare = nullptr;  // while it serves no run
  const MethodCode* const code;      // null: it runs a formula

  StatementContext statement;
  VZvVariables locals;
  StackEntry call;  // from another method

 private:
  void JoinRun(const MethodFrame& caller);
  void EmptyVariables();
  void EmptyTemporaries();
  static void EmptyParameter(OwnedValue& slot);
  static void PutOther(OwnedValue& slot, Operand value);
  Operand TakeOtherResult(OwnedValue& value, int32_t temporary);
  bool LookForStack(const char* here);
  VariableEntry* LookUp(const VariableSlot& variable);
  VariableEntry* Make(const VariableSlot& variable) const;

  // All that a method and those that it calls have in common is good as long as this is the same.
  uint32_t fRun = 0;
  TaskUser* fUser = nullptr;
  int16_t* fError = nullptr;
  const StatementContext** fCurrent = nullptr;  // of the process
  const StatementContext* fBefore = nullptr;

  const char* fStackLimit = nullptr;  // above it there is room for further calls

  // The result and the parameters of calls. In between they hold nothing but memory for short
  // texts.
  std::unique_ptr<OwnedValue[]> fSlots;
  size_t fRoomForParameters = 0;

  VZvVariables::Lasting* const fOwn = locals.GetLasting();
  // As they were found, while none was removed and no dialog put its variables in place.
  std::vector<VariableEntry*> fOthers;
  uint32_t fRemovals = 0;
  const VZvVariables* fProcessVariables = nullptr;

  static constexpr int32_t kNone = -1, kMissingValue = -2;
  std::vector<OwnedValue> fTemporaries;
  bool fUsesTemporaries = false;
  int32_t fFailed = kNone;  // the temporary of the call that has
  std::vector<CommandArgument> fArguments;
  std::vector<CountedLoop> fLoops;
};

inline OwnedValue* MethodFrame::MakeSlots(size_t parameters) {
  if (!fSlots || fRoomForParameters < parameters) [[unlikely]] {
    fSlots = std::make_unique<OwnedValue[]>(parameters + 1);
    fRoomForParameters = parameters;
  }
  return fSlots.get();
}

inline void MethodFrame::PutParameter(OwnedValue& slot, Operand value) {
  if (!value.IsReal() || slot.type == kZvText) return PutOther(slot, value);
  slot.type = kZvReal;
  slot.flags = 0;
  slot.real = value.Number();
}

inline void MethodFrame::BeginCall(const MethodFrame& caller, const OwnedValue* lastParameter) {
  if (fRun != caller.fRun) [[unlikely]]
    JoinRun(caller);
  statement.parameters = {fSlots.get(), lastParameter + 1};
  statement.line = caller.statement.line;
  fBefore = std::exchange(*fCurrent, &statement);
}

inline void MethodFrame::EndCall(OwnedValue* lastParameter) {
  Leave();
  for (OwnedValue* slot = lastParameter; slot != fSlots.get(); --slot)
    if (slot->type != kZvReal) EmptyParameter(*slot);
  Empty();
}

inline void MethodFrame::Empty() {
  if (locals.GetCount() > 0) EmptyVariables();
  if (fUsesTemporaries) EmptyTemporaries();
}

inline bool MethodFrame::HasStackForCall() {
  const auto* here = static_cast<const char*>(__builtin_frame_address(0));
  return (fStackLimit && here > fStackLimit) || LookForStack(here);
}

template <bool kIsOwn>
VariableEntry* MethodFrame::FindAtHand(const VariableSlot& variable) const {
  if constexpr (kIsOwn) return &fOwn[variable.index];
  const bool isGood =
      fRemovals == gVariableRemovals && fProcessVariables == fUser->processVariables.get();
  return isGood ? fOthers[variable.index] : nullptr;
}

inline VariableEntry* MethodFrame::Find(const VariableSlot& variable) {
  if (variable.isOwn) return &fOwn[variable.index];
  VariableEntry* const found = FindAtHand<false>(variable);
  return found ? found : LookUp(variable);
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
  if (value.type != kZvReal || HasError()) return TakeOtherResult(value, temporary);
  const double real = value.real;
  MakeUndefined(value);
  return Operand::Real(real);
}

}  // namespace zv
