#include "lang/interp/run/operand.h"

#include "lang/interp/run/binary_operators.h"
#include "platform/base/text_memory.h"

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

bool WriteInPlace(TypedValue& target, int32_t kept, std::string_view characters) {
  ZvText& text = target.text;
  if (target.type != kZvText || !text.characters || characters.data() == *text.characters)
    return false;
  const auto count = static_cast<int32_t>(characters.size()), length = kept + count;
  if (length > kMaxCombinedText || !WriteHandleEnd(text.characters, kept, characters.data(), count))
    return false;
  text.length = static_cast<int16_t>(length);
  return true;
}

bool OverwriteText(TypedValue& target, Operand value) {
  return value.IsBorrowed() && value.IsText() && WriteInPlace(target, 0, value.Characters());
}

}  // namespace zv
