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
  if (context.parameters) {
    TakeSlots(*context.parameters);
  } else {
    fSlotCount = 0;
  }
  fUser = &user;
  fStackLimit = nullptr;
  fError = &PendingRuntimeError();
  fCurrent = &*gCurrentStatement;
  fBefore = std::exchange(*fCurrent, &statement);
}

void MethodFrame::EmptyVariables() {
  for (int32_t i = 0; i < locals->GetCount(); ++i) {
    VariableEntry& entry = locals->GetAt(i);
    Release(entry.value);
    entry.flag = entry.typed = false;
  }
}

void MethodFrame::EmptyOthers() {
  std::vector<OwnedValue>& slots = parameters.slots;
  for (; slots.size() > 1; slots.pop_back())
    if (slots.back().type == kZvText) KeepSpareText(slots.size() - 1);
  Release(slots[0]);
  if (std::exchange(fUsesTemporaries, false)) std::ranges::for_each(fTemporaries, Release);
}

// The stack may be measured in larger units than its bytes: then this is asked again before the
// end.
bool MethodFrame::LookForStack(const char* here) {
  if (!HasStackFor(statement.form ? kFormMethodStack : kMethodStack)) return false;
  const int32_t room = FiberFreeBytes() - kMethodStack;
  fStackLimit = room > 0 ? here - room : nullptr;
  return true;
}

[[gnu::noinline]] void MethodFrame::TakeOther(OwnedValue& slot, Operand value) {
  const size_t number = parameters.slots.size() - 1;
  if (!value.IsBorrowed() || !value.IsText() || !CopyIntoSpareText(number, value))
    value.MoveTo(slot);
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
