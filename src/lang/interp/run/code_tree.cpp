#include "lang/interp/run/code_tree.h"

#include <algorithm>

namespace zv {

Operand Expression::LoadOther(const TypedValue* value) {
  return value ? LoadVariableOperand(*value) : Operand::Undefined();
}

VariableSlot CodeTree::SlotOf(uint8_t scope, PView name) {
  const bool isOwn = scope == kLocalScope && fLocals == Locals::kOwn;
  std::vector<VariableSlot>& slots = isOwn ? fLayout.ownVariables : fLayout.otherVariables;
  const auto found = std::ranges::find_if(
      slots, [&](const VariableSlot& slot) { return slot.scope == scope && slot.name == name; });
  if (found != slots.end()) return *found;
  slots.push_back({name, scope, isOwn, static_cast<int32_t>(slots.size())});
  return slots.back();
}

int32_t CodeTree::NewTemporaries(int32_t count) {
  fLayout.temporaries = std::max(fLayout.temporaries, fTemporaries + count);
  return std::exchange(fTemporaries, fTemporaries + count);
}

int32_t CodeTree::NewArguments(int32_t count) {
  fLayout.arguments = std::max(fLayout.arguments, fArguments + count);
  return std::exchange(fArguments, fArguments + count);
}

}  // namespace zv
