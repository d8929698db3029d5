/*
 * Keeps the state of running code and hands it from frame to frame. Begin starts a run and links
 * the frame's statement in as the current one; frames called from there take over what the run
 * shares through JoinRun. The rest empties values between uses while their places stay, and finds
 * variables of other scopes through pointers that are dropped as soon as they may be out of date.
 */
#include "lang/interp/run/method_frame.h"

#include <algorithm>

#include "data/structure/tables.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/stack_guard.h"
#include "net/link/process_status.h"
#include "platform/base/fiber.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

PerProcess<const StatementContext*> gCurrentStatement;

void Release(TypedValue& value) {
  IsPlainType(value.type) ? MakeUndefined(value) : ClearValue(value);
}

std::vector<PStr<31>> NamesOf(const std::vector<VariableSlot>& variables) {
  std::vector<PStr<31>> names;
  for (const VariableSlot& variable : variables) names.push_back(variable.name);
  return names;
}

}  // namespace

const StatementContext* CurrentStatement() { return *gCurrentStatement; }

TableDefinition StatementContext::Table() const {
  return records ? records->Definition() : GetTable(table);
}

// The stack entry points at the statement and the locals of this very frame, so a frame must stay
// where it was made.
MethodFrame::MethodFrame(const FrameLayout& layout)
    : code(layout.code),
      locals(NamesOf(layout.ownVariables)),
      call{.codeId = layout.codeId, .context = this, .locals = &locals},
      fOthers(layout.otherVariables.size()),
      fTemporaries(layout.temporaries),
      fArguments(layout.arguments),
      fLoops(layout.countedLoops) {}

void MethodFrame::Begin(TaskUser& user, const StatementContext& context) {
  static uint32_t runs = 0;
  // Counting starts at 1, so a new frame, whose number is 0, differs from its caller and joins the
  // run at its first call.
  fRun = ++runs;
  statement = context;
  fUser = &user;
  // Null makes the first call measure the stack.
  fStackLimit = nullptr;
  fError = &PendingRuntimeError();
  fFailed = kNone;
  fCurrent = &*gCurrentStatement;
  fBefore = std::exchange(*fCurrent, &statement);
}

// Done only when the run numbers differ. Parameters and line change with each call, so BeginCall
// sets them afterwards.
void MethodFrame::JoinRun(const MethodFrame& caller) {
  statement = caller.statement;
  statement.object = nullptr;
  fRun = caller.fRun;
  fUser = caller.fUser;
  fError = caller.fError;
  fCurrent = caller.fCurrent;
  fStackLimit = caller.fStackLimit;
  fFailed = kNone;
}

// The entries themselves stay, because code reaches them by index.
void MethodFrame::EmptyVariables() {
  for (int32_t i = 0; i < locals.GetCount(); ++i) {
    VariableEntry& entry = locals.GetAt(i);
    Release(entry.value);
    entry.flag = entry.typed = false;
  }
}

void MethodFrame::EmptyTemporaries() {
  fUsesTemporaries = false;
  std::ranges::for_each(fTemporaries, Release);
}

// A short text leaves its memory to the next one.
void MethodFrame::EmptyParameter(OwnedValue& slot) {
  // A text of 255 characters stays in its slot, one of 256 is released. The slot keeps its type
  // then, by which PutParameter sees that there is memory to use again.
  constexpr int16_t kLongestKept = 255;
  const bool isKept =
      slot.type == kZvText && slot.text.characters && slot.text.length <= kLongestKept;
  if (!isKept) Release(slot);
}

// The stack may be measured in larger units than its bytes: then this is asked again before the
// end.
bool MethodFrame::LookForStack(const char* here) {
  if (!HasStackFor(statement.form ? kFormMethodStack : kMethodStack)) return false;
  const int32_t room = FiberFreeBytes() - kMethodStack;
  // With 10000 bytes more than kMethodStack free, the limit lies 10000 bytes below here, and calls
  // above it skip the measuring. Without such room it stays null, and the next call measures
  // again.
  fStackLimit = room > 0 ? here - room : nullptr;
  return true;
}

[[gnu::noinline]] void MethodFrame::PutOther(OwnedValue& slot, Operand value) {
  slot.flags = 0;
  if (slot.type == kZvText) {
    if (OverwriteText(slot, value)) return;
    ClearValue(slot);
  }
  MakeUndefined(slot);
  value.MoveTo(slot);
}

void MethodFrame::Resume() {
  *fCurrent = &statement;
  // An abort request takes the place of whatever error was pending.
  if (fUser->abortRequested) *fError = kAborted;
}

Operand MethodFrame::Raise(int16_t code, int32_t position,
                           std::span<const uint8_t> expected) const {
  ShowRuntimeError(code, 0, statement.line, position, expected);
  return Operand::Undefined();
}

void MethodFrame::ForgetOtherVariables() {
  std::ranges::fill(fOthers, nullptr);
  fRemovals = gVariableRemovals;
  fProcessVariables = fUser->processVariables.get();
}

Operand MethodFrame::Keep(Operand operand, int32_t temporary) {
  if (!operand.IsBorrowed()) return operand;
  OwnedValue& copy = Temporary(temporary);
  operand.MoveTo(copy);
  return Operand::Temporary(copy);
}

Operand MethodFrame::TakeOtherResult(OwnedValue& value, int32_t temporary) {
  // The value is set aside under the number of its temporary, where TakeFailedResult finds it if
  // the method goes on.
  if (HasError()) {
    Temporary(temporary) = std::move(value);
    fFailed = temporary;
    return Operand::Undefined();
  }
  const Operand result = Operand::Temporary(value);
  if (result.IsPlain()) {
    MakeUndefined(value);
    return result;
  }
  // The slot belongs to the frame that was called, which may serve another call before this value
  // is used.
  OwnedValue& kept = Temporary(temporary);
  result.MoveTo(kept);
  return Operand::Temporary(kept);
}

// Stale pointers are all dropped together, but only the variable asked for is searched now. A null
// entry may mean not searched yet or not found, so a missing variable is searched for each time.
VariableEntry* MethodFrame::LookUp(const VariableSlot& variable) {
  if (fRemovals != gVariableRemovals || fProcessVariables != fUser->processVariables.get())
    ForgetOtherVariables();
  VZvVariables* variables = GetVariablesOfScope(variable.scope);
  fOthers[variable.index] = variables ? variables->FindVariableEntry(variable.name) : nullptr;
  return fOthers[variable.index];
}

// The new entry isn't noted in fOthers; the next Find looks it up.
VariableEntry* MethodFrame::Make(const VariableSlot& variable) const {
  VZvVariables* variables = GetVariablesOfScope(variable.scope);
  return variables ? variables->CreateVariable(variable.name) : nullptr;
}

}  // namespace zv
