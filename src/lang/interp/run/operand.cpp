/*
 * Gets a value out of an operand into an owner: a temporary hands over its memory and is left
 * undefined, while a borrowed value is duplicated, and a failed copy is reported as lack of
 * memory.
 */
#include "lang/interp/run/operand.h"

#include "lang/interp/process/error_dialogs.h"

namespace zv {

OwnedValue Operand::Take() const {
  OwnedValue value;
  MoveTo(value);
  return value;
}

void Operand::MoveMemoryTo(OwnedValue& target) const {
  if (!IsBorrowed()) {
    ShareWith(target);
    return MakeUndefined(Value());
  }
  constexpr int16_t kNoRoomForVariable = 53;
  const OperandValue source(*this);
  DuplicateValue(source, target);
  if (target.type != source.type) ReportError(kNoRoomForVariable, kMemoryFull);
}

}  // namespace zv
