#include "lang/interp/run/method_frame.h"

#include <algorithm>

#include "data/structure/tables.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/run/interpreter_errors.h"
#include "net/link/process_status.h"

namespace zv {
namespace {

PerProcess<const StatementContext*> gCurrentStatement;

void Release(TypedValue& value) {
  if (!IsPlainType(value.type)) ClearValue(value);
  MakeUndefined(value);
}

}  // namespace

const StatementContext* CurrentStatement() { return *gCurrentStatement; }

TableDefinition StatementContext::Table() const {
  return records ? records->Definition() : GetTable(table);
}

MethodFrame::MethodFrame(const FrameLayout& layout)
    : fOthers(layout.otherVariables.size()),
      fTemporaries(layout.temporaries),
      fArguments(layout.arguments),
      fLoops(layout.countedLoops) {
  for (const VariableSlot& variable : layout.ownVariables) {
    VariableEntry* entry = locals->CreateVariable(variable.name);
    fOwn.push_back(entry ? entry : &fNowhere);
  }
}

void MethodFrame::Begin(TaskUser& user, const StatementContext& context) {
  statement = context;
  fUser = &user;
  fError = &PendingRuntimeError();
  fCurrent = &*gCurrentStatement;
  fBefore = std::exchange(*fCurrent, &statement);
}

void MethodFrame::Empty() {
  for (int32_t i = 0; i < locals->GetCount(); ++i) {
    VariableEntry& entry = locals->GetAt(i);
    Release(entry.value);
    entry.flag = entry.typed = false;
  }
  std::vector<OwnedValue>& slots = parameters.slots;
  slots.erase(slots.begin() + 1, slots.end());
  Release(slots[0]);
  if (std::exchange(fUsesTemporaries, false)) std::ranges::for_each(fTemporaries, Release);
}

void MethodFrame::Resume() {
  *fCurrent = &statement;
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

VariableEntry* MethodFrame::LookUp(const VariableSlot& variable) {
  if (fRemovals != gVariableRemovals || fProcessVariables != fUser->processVariables.get())
    ForgetOtherVariables();
  VZvVariables* variables = GetVariablesOfScope(variable.scope);
  fOthers[variable.index] = variables ? variables->FindVariableEntry(variable.name) : nullptr;
  return fOthers[variable.index];
}

VariableEntry* MethodFrame::Make(const VariableSlot& variable) const {
  VZvVariables* variables = GetVariablesOfScope(variable.scope);
  return variables ? variables->CreateVariable(variable.name) : nullptr;
}

}  // namespace zv
