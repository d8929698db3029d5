#include "lang/interp/run/assignment.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "data/structure/tables.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/run/evaluator.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/values/field_value.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

// Whether fields of this type take such values.
bool FieldAccepts(uint8_t fieldType, uint8_t type) {
  switch (fieldType) {
    case kAlphaField:
    case kTextField: return IsTextType(type);
    case kIntegerField: return (IsNumericType(type) && type != kZvTime) || type == kZvBoolean;
    case kRealField:
    case kLongintField:
    case kTimeField:
    case kInteger64Field: return IsNumericType(type);
    case kPictureField: return type == kZvPicture;
    default: return fieldType == type;
  }
}

// Puts characters behind the first `kept` ones of a text, in the memory that it has already.
// False: that can't be done, and nothing has changed.
bool WriteInPlace(TypedValue& target, int32_t kept, std::string_view characters) {
  ZvText& text = target.text;
  if (target.type != kZvText || !text.characters || characters.data() == *text.characters)
    return false;
  const int32_t length = kept + static_cast<int32_t>(characters.size());
  if (length > kMaxCombinedText || SetHandleSizeErr(text.characters, length)) return false;
  std::ranges::copy(characters, *text.characters + kept);
  text.length = static_cast<int16_t>(length);
  return true;
}

// A text that has to be copied anyway goes into the memory of the target.
bool OverwriteText(TypedValue& target, Operand value) {
  return value.IsBorrowed() && value.IsText() && WriteInPlace(target, 0, value.Characters());
}

// The rules by which a value is stored. Nothing is stored while an error is pending.
class Store {
 public:
  Store(MethodFrame& frame, int32_t position) : fFrame(frame), fPosition(position) {}

  void Assign(Designation& target, Operand value) const {
    if (fFrame.HasError()) return;
    switch (target.kind) {
      case Designation::kField: return AssignToField(target, OperandValue(value));
      case Designation::kParameter: return AssignToParameter(SlotOf(target), value);
      default: return AssignToReference(target.variable, value);
    }
  }

  // Arrays make a number their current element.
  [[gnu::noinline]] void AssignToVariable(VariableEntry* variable, Operand operand) const {
    if (!variable || fFrame.HasError()) return;
    OwnedValue& target = variable->value;
    const OperandValue value(operand);
    const bool differs = ValuesDiffer(target, value);
    if (IsArrayType(target.type)) {
      if (IsNumericType(value.type)) target.array.current = ValueToLongint(value);
    } else if (variable->typed && target.type != kZvUndefined) {
      AssignValueToTyped(operand, target);
    } else {
      Replace(operand, target);
    }
    variable->changeStamp += differs;
  }

  // What is assigned to a parameter that the method wasn't given is lost.
  [[gnu::noinline]] void AssignToParameter(OwnedValue* slot, Operand value) const {
    if (!slot || fFrame.HasError()) return;
    const uint8_t isTyped = slot->flags;
    isTyped ? AssignValueToTyped(value, *slot) : Replace(value, *slot);
    slot->flags = isTyped;
  }

  void AssignCharacter(Designation& target, int32_t index, Operand character) const {
    if (fFrame.HasError()) return;
    OwnedValue text = Read(target);
    if (!IsTextType(text.type))
      return Raise(target.kind == Designation::kField ? kFieldTypeError : kNotATextError);
    std::string changed(ValueText(text));
    const OperandValue source(character);
    const std::string_view first = ValueText(source);
    if (index < 1 || index > std::ssize(changed) || first.empty()) return;
    changed[index - 1] = first[0];
    if (text.type != kZvString) ClearValue(text);
    SetValueFromText(changed, text);
    Assign(target, Operand::Temporary(text));
  }

 private:
  void Raise(int16_t error) const { fFrame.Raise(error, fPosition); }

  OwnedValue* SlotOf(const Designation& target) const {
    return fFrame.statement.Parameter(std::abs(target.parameter));
  }

  // The value may be the target itself.
  static void Replace(Operand value, OwnedValue& target) {
    if (value.IsPlain() && IsPlainType(target.type)) return value.ShareWith(target);
    if (!OverwriteText(target, value)) target = value.Take();
  }

  // Into the type that the target has. Where it can't be, the target stays as it is.
  void AssignValueToTyped(Operand operand, OwnedValue& target) const {
    const OperandValue value(operand);
    if (value.type == target.type && value.type != kZvString) return Replace(operand, target);
    if (!ConvertValue(value, target, BooleanNumbers::kKeptApart)) Raise(kElementTypeError);
  }

  void AssignToReference(VariableRef& variable, Operand value) const {
    if (variable.element != kNoElement) ResolveElement(variable);
    if (fFrame.HasError()) return;
    if (variable.element != kNoElement) return SetParameterValueOfRef(variable, value.Take());
    VZvVariables* variables = GetVariablesOfScope(variable.scope, variable.call);
    if (!variables) return;  // those of a method that has ended
    VariableEntry* entry = variables->FindVariableEntry(variable.name);
    AssignToVariable(entry ? entry : variables->CreateVariable(variable.name), value);
  }

  void AssignToField(const Designation& target, const TypedValue& value) const {
    if (value.type == kZvUndefined || value.type == kZvPointer) return;
    const TableDefinition table = fFrame.statement.Table();
    const FieldPlace place = ResolveFieldToken(target.field, table);
    if (!place) return;
    const uint8_t type = place.definition.Field(place.field).type;
    if (type == kBlobField && target.element != kNoElement) {
      OwnedValue blob = Read(target);
      if (SetArrayElementValue(blob, target.element, kNoElement, value))
        AssignFieldReference(target.field, blob, table);
    } else if (FieldAccepts(type, value.type)) {
      AssignFieldReference(target.field, value, table);
    } else {
      Raise(kFieldTypeError);
    }
  }

  OwnedValue Read(const Designation& target) const {
    OwnedValue copy;
    if (target.kind == Designation::kField) {
      ReadFieldReference(target.field, copy, fFrame.statement.Table());
    } else if (target.kind == Designation::kVariable) {
      VariableRef variable = target.variable;
      TypedValue value;
      GetParameterValueOfRef(variable, value);
      if (!IsArrayType(value.type)) DuplicateValue(value, copy);
      ResetValueForRef(variable, value);
    } else if (const OwnedValue* slot = SlotOf(target)) {
      DuplicateValue(*slot, copy);
    }
    return copy;
  }

  MethodFrame& fFrame;
  const int32_t fPosition;
};

// Any assignment. The indexes of the target are evaluated before the value.
class AssignToTarget final : public CodeLine {
 public:
  explicit AssignToTarget(const Assignment& assignment)
      : fTarget(*assignment.target.reference),
        fCharacter(assignment.character),
        fValue(assignment.value.value),
        fPosition(assignment.position) {}

  const CodeLine* Run(MethodFrame& frame) const override {
    Designation target;
    if (!fTarget.Designate(frame, target)) return next;
    const Store store(frame, fPosition);
    if (!fCharacter) {
      store.Assign(target, fValue.EvalStep(frame));
      return next;
    }
    const int32_t index =
        IndexOf(fCharacter.EvalStep(frame), kIndexNotNumericError, fPosition, frame);
    if (!frame.HasError()) store.AssignCharacter(target, index, fValue.EvalStep(frame));
    return next;
  }

 private:
  const ReferenceNode& fTarget;
  const Expression fCharacter, fValue;
  const int32_t fPosition;
};

// The lines below do the same for the most frequent targets, which they have at hand.

class SetVariable : public CodeLine {
 public:
  explicit SetVariable(const Assignment& assignment)
      : fVariable(*assignment.target.variable),
        fValue(assignment.value.value),
        fPosition(assignment.position) {}

  const CodeLine* Run(MethodFrame& frame) const override {
    const Operand value = fValue.EvalStep(frame);
    if (!value.IsReal() && frame.HasError()) return next;
    VariableEntry* variable = frame.FindOrMake(fVariable);
    if (value.IsReal() && variable && variable->value.type == kZvReal) {
      variable->changeStamp += variable->value.real != value.Number();
      variable->value.real = value.Number();
    } else if (variable && OverwriteText(variable->value, value)) {
      ++variable->changeStamp;
    } else {
      Store(frame, fPosition).AssignToVariable(variable, value);
    }
    return next;
  }

 protected:
  const VariableSlot fVariable;
  const Expression fValue;
  const int32_t fPosition;
};

// variable := variable + value, which needs no copy of the text that the variable has already
class AddToVariable final : public SetVariable {
 public:
  explicit AddToVariable(const Assignment& assignment)
      : SetVariable(assignment), fAdded(assignment.value.added) {}

  const CodeLine* Run(MethodFrame& frame) const override {
    const VariableEntry* variable = frame.Find(fVariable);
    if (!variable || variable->value.type != kZvText) return SetVariable::Run(frame);
    Append(fAdded.EvalStep(frame), frame);
    return next;
  }

 private:
  [[gnu::noinline]] void Append(Operand operand, MethodFrame& frame) const {
    VariableEntry* variable = frame.Find(fVariable);
    if (!variable || frame.HasError()) return;
    const OperandValue added(operand);
    if (IsTextType(added.type) &&
        WriteInPlace(variable->value, variable->value.text.length, ValueText(added))) {
      ++variable->changeStamp;
      return;
    }
    OwnedValue sum;
    if (const int16_t error = ApplyBinaryOperator(variable->value, added, kAdd, sum))
      frame.Raise(error, fPosition);
    Store(frame, fPosition).AssignToVariable(variable, Operand::Temporary(sum));
  }

  const Expression fAdded;
};

class SetElement final : public CodeLine {
 public:
  explicit SetElement(const Assignment& assignment)
      : fVariable(*assignment.target.variable),
        fIndex(assignment.target.index),
        fValue(assignment.value.value),
        fPosition(assignment.position) {}

  const CodeLine* Run(MethodFrame& frame) const override {
    const Operand operand = fIndex.EvalStep(frame);
    const int32_t index = IndexOf(operand, kElementNotNumericError, fPosition, frame);
    if (!operand.IsNumber() && frame.HasError()) return next;
    const Operand value = fValue.EvalStep(frame);
    VariableEntry* variable = frame.Find(fVariable);
    if (value.IsNumber() && variable && HasElementOf(variable->value, kZvRealArray, index)) {
      HPtr<double>(variable->value.array.elements)[index] = value.Number();
      ++variable->changeStamp;
    } else {
      SetOther(variable, ElementOfIndex(index), value, frame);
    }
    return next;
  }

 private:
  [[gnu::noinline]] void SetOther(VariableEntry* variable, int32_t element, Operand value,
                                  MethodFrame& frame) const {
    if (frame.HasError()) return;
    if (variable && IsArrayType(variable->value.type) && variable->value.type != kZvArray2D) {
      if (SetArrayElementValue(variable->value, element, kNoElement, OperandValue(value)))
        ++variable->changeStamp;
      return;
    }
    Designation target{.kind = Designation::kVariable};
    target.variable = {.name = fVariable.name, .element = element, .scope = fVariable.scope};
    Store(frame, fPosition).Assign(target, value);
  }

  const VariableSlot fVariable;
  const Expression fIndex, fValue;
  const int32_t fPosition;
};

class SetParameter final : public CodeLine {
 public:
  explicit SetParameter(const Assignment& assignment)
      : fNumber(assignment.target.parameter),
        fValue(assignment.value.value),
        fPosition(assignment.position) {}

  const CodeLine* Run(MethodFrame& frame) const override {
    const Operand value = fValue.EvalStep(frame);
    OwnedValue* slot = frame.statement.Parameter(fNumber);
    if (value.IsReal() && slot && slot->type == kZvUndefined) {
      value.ShareWith(*slot);
    } else {
      Store(frame, fPosition).AssignToParameter(slot, value);
    }
    return next;
  }

 private:
  const int32_t fNumber;
  const Expression fValue;
  const int32_t fPosition;
};

}  // namespace

CodeLine* AssignmentLine(CodeTree& tree, const Assignment& assignment) {
  const Term& target = assignment.target;
  if (assignment.character) return tree.Make<AssignToTarget>(assignment);
  if (target.parameter >= 0) return tree.Make<SetParameter>(assignment);
  if (!target.variable) return tree.Make<AssignToTarget>(assignment);
  if (target.index) return tree.Make<SetElement>(assignment);
  const std::optional<VariableSlot>& sumOf = assignment.value.sumOf;
  if (sumOf && sumOf->IsSame(*target.variable)) return tree.Make<AddToVariable>(assignment);
  return tree.Make<SetVariable>(assignment);
}

}  // namespace zv
