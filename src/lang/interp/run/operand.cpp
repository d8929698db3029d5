#include "lang/interp/run/operand.h"

namespace zv {

OwnedValue Operand::Take() const {
  OwnedValue value;
  MoveTo(value);
  return value;
}

void Operand::MoveMemoryTo(OwnedValue& target) const {
  if (IsBorrowed()) return DuplicateValue(OperandValue(*this), target);
  ShareWith(target);
  MakeUndefined(Value());
}

}  // namespace zv
