#include "lang/interp/run/method_frame.h"

#include <algorithm>

#include "data/structure/tables.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/run/interpreter_errors.h"
#include "net/link/process_status.h"
#include "toolbox/core/last_error.h"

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
  for (; slots.size() > 1; slots.pop_back())
    if (slots.back().type == kZvText) KeepSpareText(slots.size() - 1);
  Release(slots[0]);
  if (std::exchange(fUsesTemporaries, false)) std::ranges::for_each(fTemporaries, Release);
}

void MethodFrame::KeepSpareText(size_t number) {
  constexpr int16_t kLongestKept = 255;
  OwnedValue& slot = parameters.slots[number];
  if (number >= fSpareTexts.size() || fSpareTexts[number] || slot.text.length > kLongestKept)
    return;
  fSpareTexts[number].reset(slot.text.characters);
  MakeUndefined(slot);
}

// False: there is none that would do, and the parameter stays undefined.
bool MethodFrame::CopyIntoSpareText(size_t number, Operand text) {
  if (number >= fSpareTexts.size() || !fSpareTexts[number]) return false;
  OwnedHandle& spare = fSpareTexts[number];
  const std::string_view characters = text.Characters();
  const auto length = static_cast<int16_t>(characters.size());
  if (length == 0 || SetHandleSizeErr(spare.get(), length)) return false;
  std::ranges::copy(characters, *spare);
  OwnedValue& slot = parameters.slots[number];
  slot.type = kZvText;
  slot.text = {length, spare.release()};
  return true;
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
