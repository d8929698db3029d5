/*
 * Turns an assignment of the language into a line of code that stores the value and goes on to the
 * next line. AssignmentLine chooses the class when the line is made, by the kind of target and the
 * form of the value, so that running it needs few tests. The quick classes write reals and texts
 * straight into a variable, element or parameter. When their tests fail they have stored nothing
 * yet and hand over to a general path, which mostly ends in Store, where the rules for typed
 * targets, arrays and fields are kept.
 */
#include "lang/interp/run/assignment.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string>

#include "data/records/record_buffer.h"
#include "data/structure/tables.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/run/evaluator.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/users_formula.h"
#include "lang/interp/values/field_value.h"
#include "lang/values/value_kinds.h"

namespace zv {
namespace {

// Whether a value that the field can have stays what it is there; numbers may be rounded.
bool FitsField(const TypedValue& value, const FieldRecord& field) {
  if (field.type == kAlphaField) return std::ssize(ValueText(value)) <= field.length;
  if (!IsAnyNumber(value.type)) return true;
  // A finite number fits however much it is rounded; infinity and what is not a number don't.
  if (field.type == kRealField) return std::isfinite(ValueToReal(value));
  TypedValue stored;
  stored.type = GetValueTypeOfField(field.type);
  ConvertValue(value, stored, BooleanNumbers::kConverted);
  // The number is converted to the field's type and compared with what it was. 12.4 that is stored
  // as 12 is off by 0.4 and fits; a whole number that comes back as another one is off by at least
  // 1 and doesn't.
  return std::abs(ValueToReal(stored) - ValueToReal(value)) <= 0.5;
}

// For a value that didn't come. Arrays and their elements are never without one.
void Forget(VariableEntry* variable) {
  if (!variable || IsArrayType(variable->value.type)) return;
  // Releases the value; the stamp below goes up so that whoever watches the variable notices.
  ClearValue(variable->value);
  ++variable->changeStamp;
}

void Forget(OwnedValue* parameter) {
  if (parameter) ClearValue(*parameter);
}

// The rules by which a value is stored. Nothing is stored while an error is pending.
class Store {
 public:
  Store(MethodFrame& frame, int32_t position) : fFrame(frame), fPosition(position) {}

  void Assign(Designation& target, Operand value) const {
    if (fFrame.HasError()) return;
    // Fields only read the value, while parameters and variables get the operand itself, so that
    // they can take over the memory of a temporary one.
    switch (target.kind) {
      case Designation::kField: return AssignToField(target, OperandValue(value));
      case Designation::kParameter: return AssignToParameter(SlotOf(target), value);
      default: return AssignToReference(target.variable, value);
    }
  }

  // Arrays make a number their current element.
  [[gnu::noinline]] void AssignToVariable(VariableEntry* variable, Operand operand) const {
    // The variable is null when there was no memory to make it, which has been reported by then.
    if (!variable || fFrame.HasError()) return;
    OwnedValue& target = variable->value;
    const OperandValue value(operand);
    // Has to be known before the target is overwritten. For an array it is true in any case, since
    // either the types differ or both are arrays, which always count as different.
    const bool differs = ValuesDiffer(target, value);
    if (IsArrayType(target.type)) {
      // With an array of ten elements, assigning 3 makes the third the current one and leaves the
      // elements alone. What is no number changes nothing in the array.
      if (IsVariableNumber(value.type)) target.array.current = ValueToLongint(value);
    } else if (variable->typed && target.type != kZvUndefined) {
      AssignValueToTyped(operand, target);
    } else {
      // Also the way for a typed variable that is undefined, which gets its type from this first
      // value.
      Replace(operand, target);
    }
    variable->changeStamp += differs;
  }

  // What is assigned to a parameter that the method wasn't given is lost.
  [[gnu::noinline]] void AssignToParameter(OwnedValue* slot, Operand value) const {
    if (!slot || fFrame.HasError()) return;
    // The flags of the slot say whether the parameter is typed. Replace may overwrite them with
    // those of the new value, so they are kept here and put back at the end.
    const uint8_t isTyped = slot->flags;
    isTyped && slot->type != kZvUndefined ? AssignValueToTyped(value, *slot)
                                          : Replace(value, *slot);
    slot->flags = isTyped;
  }

  void Forget(const Designation& target) const {
    const VariableRef& variable = target.variable;
    // Fields and elements match neither case and keep what they have.
    if (target.kind == Designation::kParameter) {
      zv::Forget(SlotOf(target));
    } else if (target.kind == Designation::kVariable && variable.element == kNoElement) {
      if (VZvVariables* variables = GetVariablesOfScope(variable.scope, variable.call))
        zv::Forget(variables->FindVariableEntry(variable.name));
    }
  }

  void AssignCharacter(Designation& target, int32_t index, Operand character) const {
    if (fFrame.HasError()) return;
    // Works on a copy of the whole text, which is then assigned like any other value. With "cat",
    // index 1 and "bus" the target becomes "bat", as only the first character of the source
    // counts.
    OwnedValue text = Read(target);
    if (!IsTextType(text.type))
      return Raise(target.kind == Designation::kField ? kFieldTypeError : kNotATextError);
    std::string changed(ValueText(text));
    const OperandValue source(character);
    const std::string_view first = ValueText(source);
    // Characters count from 1. An index outside the text or an empty source leaves the target as
    // it is, without an error.
    if (index < 1 || index > std::ssize(changed) || first.empty()) return;
    changed[index - 1] = first[0];
    // A string keeps its type and its capacity for the next line; any other type of text is
    // cleared and made anew.
    if (text.type != kZvString) ClearValue(text);
    SetValueFromText(changed, text);
    Assign(target, Operand::Temporary(text));
  }

 private:
  void Raise(int16_t error) const { fFrame.Raise(error, fPosition); }

  OwnedValue* SlotOf(const Designation& target) const {
    // The number of a designated parameter may be negative; the sign makes no difference to the
    // slot.
    return fFrame.Parameter(std::abs(target.parameter));
  }

  // The value may be the target itself.
  static void Replace(Operand value, OwnedValue& target) {
    // Plain values own no memory on either side, so nothing has to be released and a copy is
    // enough.
    if (value.IsPlain() && IsPlainType(target.type)) return value.ShareWith(target);
    // Writing into the memory that the target has comes first. Otherwise Take finishes its own
    // value before the old one is released, which matters when both are the same.
    if (!OverwriteText(target, value)) target = value.Take();
  }

  // Into the type that the target has. Where it can't be, the target stays as it is.
  void AssignValueToTyped(Operand operand, OwnedValue& target) const {
    const OperandValue value(operand);
    // Values of the same type need no conversion, except strings: each has its own capacity, and
    // the conversion keeps that of the target.
    if (value.type == target.type && value.type != kZvString) return Replace(operand, target);
    if (!ConvertValue(value, target, BooleanNumbers::kKeptApart)) Raise(kElementTypeError);
  }

  void AssignToReference(VariableRef& variable, Operand value) const {
    // May turn x{3} into the variable x3 and take the index away, so the element is tested again
    // below. It may also leave an error.
    if (variable.element != kNoElement) ResolveElement(variable);
    if (fFrame.HasError()) return;
    if (variable.element != kNoElement) return SetParameterValueOfRef(variable, value.Take());
    VZvVariables* variables = GetVariablesOfScope(variable.scope, variable.call);
    if (!variables) return;  // those of a method that has ended
    VariableEntry* entry = variables->FindVariableEntry(variable.name);
    // An existing entry has to be used as it is: CreateVariable would overwrite its value with an
    // undefined one, and its type would be lost before the rules for typed variables are applied.
    AssignToVariable(entry ? entry : variables->CreateVariable(variable.name), value);
  }

  void AssignToField(const Designation& target, const TypedValue& value) const {
    constexpr int16_t kTooLargeForFieldError = 84;
    // Such a value leaves the field unchanged and raises no error.
    if (value.type == kZvUndefined || value.type == kZvPointer) return;
    const TableDefinition table = fFrame.statement.Table();
    const FieldPlace place = ResolveFieldToken(target.field, table);
    if (!place) return;
    const uint8_t type = place.definition.Field(place.field).type;
    if (type == kBlobField && target.element != kNoElement) {
      // A byte can't be stored in the field by itself: the whole blob is read, changed and
      // assigned again.
      OwnedValue blob = Read(target);
      if (SetArrayElementValue(blob, target.element, kNoElement, value))
        AssignFieldReference(target.field, blob, table);
    } else if (!CanBecomeFieldValue(value.type, type)) {
      Raise(kFieldTypeError);
    } else if (IsUsersFormula(fFrame.statement) &&
               !FitsField(value, place.definition.Field(place.field))) {
      // This is raised in a user's formula only. Elsewhere such a value goes on to
      // AssignFieldReference like those that fit.
      Raise(kTooLargeForFieldError);
    } else {
      AssignFieldReference(target.field, value, table);
    }
  }

  OwnedValue Read(const Designation& target) const {
    OwnedValue copy;
    if (target.kind == Designation::kField) {
      ReadFieldForCode(target.field, copy, fFrame.statement.Table());
    } else if (target.kind == Designation::kVariable) {
      // A copy, because reading may change the reference, while the caller still needs its target
      // as it was. The same copy goes to ResetValueForRef below.
      VariableRef variable = target.variable;
      TypedValue value;
      GetParameterValueOfRef(variable, value);
      // An array is not copied, so the answer stays undefined and AssignCharacter reports that it
      // is no text.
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

// The value of an assignment. When a command in it fails, what it answers then is stored all the
// same: the method shall not go on with the document that its variable held before. Fields keep
// what they have, or the record would be stored with it.
class CalledValue {
 public:
  // A line that changes its variable has an operation here. What a failed command answers is not
  // the result of that operation, so no expression is kept for it.
  explicit CalledValue(const Term& value) : fValue(value.operation ? Expression() : value.value) {}

  // When evaluating it has left an error. True: the value is missing, so nothing is what its
  // variable shall hold.
  template <class StoreValue>
  [[gnu::noinline]] bool StoreFailure(MethodFrame& frame, const StoreValue& store) const {
    OwnedValue answer = fValue.AnswerOfFailure(frame);
    if (answer.type == kZvUndefined) return frame.HasFailed();
    // The error is put aside because Store does nothing while one is pending. It is put back after
    // the store, so the line still ends with the error, and with this one even if the store has
    // raised another.
    const int16_t error = std::exchange(frame.Error(), int16_t{0});
    store(Operand::Temporary(answer));
    frame.Error() = error;
    return false;
  }

 private:
  const Expression fValue;
};

// Any assignment; then the next line. The indexes of the target are evaluated before the value.
class AssignToTarget final : public CodeLine {
 public:
  AssignToTarget(const Assignment& assignment, const Expression& value)
      : fTarget(*assignment.target.reference),
        fCharacter(assignment.character),
        fValue(value),
        fCalled(assignment.value),
        fPosition(assignment.position) {}

  void Run(MethodFrame& frame, Operand) const override {
    Assign(frame);
    GoToUnlessError(next, frame);
  }

 private:
  [[gnu::noinline]] void Assign(MethodFrame& frame) const {
    Designation target;
    // When the target can't be designated, the value is not evaluated at all.
    if (!fTarget.Designate(frame, target)) return;
    const Store store(frame, fPosition);
    if (!fCharacter) {
      const Operand value = fValue.EvalStep(frame);
      const auto assign = [&](Operand stored) { store.Assign(target, stored); };
      if (!frame.HasError())
        assign(value);
      else if (target.kind != Designation::kField && fCalled.StoreFailure(frame, assign))
        store.Forget(target);
      return;
    }
    const int32_t index =
        IndexOf(fCharacter.EvalStep(frame), kIndexNotNumericError, fPosition, frame);
    // An error in the value itself is noticed by AssignCharacter, which then stores nothing.
    if (!frame.HasError()) store.AssignCharacter(target, index, fValue.EvalStep(frame));
  }

  // Refers to the node of the target, which has to live as long as this line.
  const ReferenceNode& fTarget;
  const Expression fCharacter, fValue;
  const CalledValue fCalled;
  const int32_t fPosition;
};

// The lines below do the same for the most frequent targets, which they have at hand.

// variable := value
class SetVariable : public CodeLine {
 public:
  SetVariable(const Assignment& assignment, const Expression& value)
      : fVariable(*assignment.target.variable),
        fValue(value),
        fCalled(assignment.value),
        fPosition(assignment.position) {}

 protected:
  template <bool kIsOwn, Expression::Form kForm>
  bool AreReals(const VariableEntry* variable, MethodFrame& frame, Operand last) const {
    // The test for null is needed only for variables that are not its own, and it has to stand
    // before the type is read.
    return fValue.HasReal<kForm>(frame, last) && (kIsOwn || variable) &&
           variable->value.type == kZvReal;
  }
  // A stamp that is raised without a change costs less than a comparison, where nobody watches.
  template <bool kIsOwn>
  static void SetReal(VariableEntry& variable, double real) {
    // The comparison needs the old value, so the stamp comes before the store. For an own variable
    // it goes up each time, even from 2.5 to 2.5.
    variable.changeStamp += kIsOwn || variable.value.real != real;
    variable.value.real = real;
  }

  [[gnu::noinline]] void GoOnWithOther(MethodFrame& frame, Operand last) const {
    // In the form kLast the value has been worked out before this line and comes in as an
    // argument; other forms are evaluated here.
    const Operand value = fValue.GetForm() == Expression::kLast ? last : fValue.EvalStep(frame);
    // Used for the value and, after a failure, for the answer that stands in for it. SetOther is
    // virtual, so a changing line applies its operator to that answer as well.
    const auto set = [&](Operand stored) { SetOther(frame, stored); };
    if (!frame.HasError())
      set(value);
    else if (fCalled.StoreFailure(frame, set))
      GiveUp(frame.Find(fVariable));
    GoToUnlessError(next, frame);
  }
  virtual void GiveUp(VariableEntry* variable) const { Forget(variable); }
  virtual void SetOther(MethodFrame& frame, Operand value) const {
    VariableEntry* variable = frame.FindOrMake(fVariable);
    // A text is first written over the one that is there. If that isn't possible, or there is no
    // variable, the general rules decide.
    if (variable && OverwriteText(variable->value, value)) {
      ++variable->changeStamp;
    } else {
      Store(frame, fPosition).AssignToVariable(variable, value);
    }
  }

  const VariableSlot fVariable;
  const Expression fValue;
  const CalledValue fCalled;
  const int32_t fPosition;
};

// variable := variable + value, or the same with another operator. A text needs no copy then of
// what the variable has already.
class ChangeVariable : public SetVariable {
 public:
  // The operation is there because such lines are made only for assignments that
  // ChangesItsVariable accepts.
  ChangeVariable(const Assignment& assignment, const Expression& value)
      : SetVariable(assignment, value), fOperator(assignment.value.operation->code) {}

 protected:
  // A text keeps what it has gathered. A sum without one of its parts would only look right.
  void GiveUp(VariableEntry* variable) const override {
    if (!variable || !IsTextType(variable->value.type)) Forget(variable);
  }
  void SetOther(MethodFrame& frame, Operand value) const override {
    // Looked up without making it: a missing variable takes part in the operation as an undefined
    // operand.
    VariableEntry* variable = frame.Find(fVariable);
    const OperandValue operand(value);
    // Only an addition can append. With "ab" in the variable and "cd" as the operand, writing
    // begins at offset 2 and gives "abcd" without a new text.
    if (variable && fOperator == kAdd && IsTextType(operand.type) &&
        WriteInPlace(variable->value, variable->value.text.length, ValueText(operand))) {
      ++variable->changeStamp;
      return;
    }
    // This operand may share the memory of the variable, so the result is built apart from it and
    // stored when it is complete.
    const Operand before = variable ? LoadVariableOperand(variable->value) : Operand::Undefined();
    OwnedValue result;
    if (const int16_t error =
            ApplyBinaryOperator(OperandValue(before), operand, fOperator, result)) {
      // The operand is missing, so the variable is given up unless it holds a text. With an
      // operand of the wrong type it keeps its value.
      if (operand.type == kZvUndefined) GiveUp(variable);
      frame.Raise(error, fPosition);
      return;
    }
    // Made only now, so that an operation that fails leaves no new variable behind.
    variable = frame.FindOrMake(fVariable);
    Store(frame, fPosition).AssignToVariable(variable, Operand::Temporary(result));
  }

 private:
  const uint8_t fOperator;
};

// Both, where reals are most likely.

template <bool kIsOwn, Expression::Form kForm>
class SetRealVariable final : public SetVariable {
 public:
  using SetVariable::SetVariable;

  void Run(MethodFrame& frame, Operand last) const override {
    VariableEntry* variable = frame.FindAtHand<kIsOwn>(fVariable);
    // Both the old and the new value must be reals: then nothing has to be released and the type
    // stays. Otherwise the assignment begins anew on the general path.
    if (!AreReals<kIsOwn, kForm>(variable, frame, last)) [[unlikely]]
      return GoOnWithOther(frame, last);
    SetReal<kIsOwn>(*variable, fValue.RealOf<kForm>(frame, last));
    GoTo(next, frame, last);
  }
};

template <bool kIsOwn, Expression::Form kForm, uint8_t kCode>
class ChangeRealVariable final : public ChangeVariable {
 public:
  using ChangeVariable::ChangeVariable;

  void Run(MethodFrame& frame, Operand last) const override {
    VariableEntry* variable = frame.FindAtHand<kIsOwn>(fVariable);
    if (!AreReals<kIsOwn, kForm>(variable, frame, last)) [[unlikely]]
      return GoOnWithOther(frame, last);
    // The old value is the left operand: a variable with 10 and the operand 3 becomes 7 when the
    // code is that of a subtraction. The operator is fixed when the template is compiled.
    SetReal<kIsOwn>(*variable,
                    CalculateReals(variable->value.real, fValue.RealOf<kForm>(frame, last), kCode));
    GoTo(next, frame, last);
  }
};

// variable := "text", and variable := variable + "text"
template <bool kIsOwn, class Other>
class WriteText final : public Other {
 public:
  // The line is made only for a value that is a literal text. The view refers to the characters of
  // that literal, which must outlive the line.
  WriteText(const Assignment& assignment, const Expression& value)
      : Other(assignment, value), fText(*value.LiteralText()) {}

  void Run(MethodFrame& frame, Operand last) const override {
    // Decides where writing begins: at the end of the text when it is added, at 0 when it replaces
    // what is there.
    constexpr bool kAppends = std::is_same_v<Other, ChangeVariable>;
    VariableEntry* variable = frame.FindAtHand<kIsOwn>(this->fVariable);
    if ((!kIsOwn && !variable) ||
        !WriteInPlace(variable->value, kAppends ? variable->value.text.length : 0, fText))
        [[unlikely]]
      return this->GoOnWithOther(frame, last);
    ++variable->changeStamp;
    this->GoTo(this->next, frame, last);
  }

 private:
  const std::string_view fText;
};

// variable{index} := value, for any index and value.
class SetElement : public CodeLine {
 public:
  SetElement(const Assignment& assignment, const Expression& value)
      : fVariable(*assignment.target.variable),
        fIndex(assignment.target.index),
        fValue(value),
        fCalled(assignment.value),
        fPosition(assignment.position) {}

  [[gnu::noinline]] void Run(MethodFrame& frame, Operand) const override {
    // The index comes first and the value follows in SetAt, so calls in them run in the order in
    // which they are written.
    const Operand index = fIndex.EvalStep(frame);
    if (!index.IsNumber()) [[unlikely]]
      return SetAtOther(index, frame);
    SetAt(RoundedLongint(index.Number()), frame);
  }

 protected:
  [[gnu::always_inline]] void SetAt(int32_t element, MethodFrame& frame) const {
    const Operand value = fValue.EvalStep(frame);
    // Looked up after the value is evaluated, since that may run code that makes, deletes or
    // resizes the array. The bounds are tested after it for the same reason.
    VariableEntry* variable = frame.Find(fVariable);
    if (!value.IsNumber() || !variable || !HasElementOf(variable->value, kZvRealArray, element))
        [[unlikely]] {
      SetOther(variable, ElementOfIndex(element), value, frame);
      return GoToUnlessError(next, frame);
    }
    // HasElementOf has confirmed an array of reals with this element, so the number goes straight
    // to its place.
    HPtr<double>(variable->value.array.elements)[element] = value.Number();
    ++variable->changeStamp;
    GoTo(next, frame, value);
  }

  const VariableSlot fVariable;
  const Expression fIndex, fValue;

 private:
  [[gnu::noinline]] void SetAtOther(Operand operand, MethodFrame& frame) const {
    // Converts an index that is no plain number or raises the error; in the latter case the value
    // is not evaluated.
    const int32_t index = IndexOf(operand, kElementNotNumericError, fPosition, frame);
    if (!frame.HasError()) {
      const Operand value = fValue.EvalStep(frame);
      SetOther(frame.Find(fVariable), ElementOfIndex(index), value, frame);
    }
    GoToUnlessError(next, frame);
  }

  [[gnu::noinline]] void SetOther(VariableEntry* variable, int32_t element, Operand value,
                                  MethodFrame& frame) const {
    if (frame.HasError()) {
      // StoreFailure takes the error away while it calls back, so the inner call gets past this
      // test and doesn't come here again. An element for which there is no answer keeps its value.
      fCalled.StoreFailure(frame,
                           [&](Operand stored) { SetOther(variable, element, stored, frame); });
      return;
    }
    // The entry is at hand, so a simple array needs no second lookup. Two-dimensional arrays and
    // variables that are no arrays go by name through Store, where an index may turn into part of
    // the name.
    if (variable && IsArrayType(variable->value.type) && variable->value.type != kZvArray2D) {
      if (SetArrayElementValue(variable->value, element, kNoElement, OperandValue(value)))
        ++variable->changeStamp;
      return;
    }
    Designation target{.kind = Designation::kVariable};
    target.variable = {.name = fVariable.name, .element = element, .scope = fVariable.scope};
    Store(frame, fPosition).Assign(target, value);
  }

  const CalledValue fCalled;
  const int32_t fPosition;
};

// The same where the index is at hand.
template <Expression::Form kIndex>
class SetElementAtReal final : public SetElement {
 public:
  using SetElement::SetElement;

  void Run(MethodFrame& frame, Operand last) const override {
    // An index at hand is only read, so starting again in SetElement repeats no call.
    if (!fIndex.HasReal<kIndex>(frame, last)) [[unlikely]]
      return SetElement::Run(frame, last);
    const double index = fIndex.RealOf<kIndex>(frame, last);
    if (!IsNearLongint(index)) [[unlikely]]
      return SetElement::Run(frame, last);
    SetAt(NearestLongint(index), frame);
  }
};

// And the value, too.
template <bool kIsOwn, Expression::Form kIndex, Expression::Form kValue>
class SetRealElement final : public SetElement {
 public:
  using SetElement::SetElement;

  void Run(MethodFrame& frame, Operand last) const override {
    if (!fIndex.HasReal<kIndex>(frame, last)) [[unlikely]]
      return SetElement::Run(frame, last);
    // Tested before anything is stored, because the general path evaluates the index and the value
    // again.
    if (!fValue.HasReal<kValue>(frame, last)) [[unlikely]]
      return SetElement::Run(frame, last);
    VariableEntry* variable = frame.FindAtHand<kIsOwn>(fVariable);
    const double index = fIndex.RealOf<kIndex>(frame, last);
    // Means something only if the index is near a whole number within range, which the condition
    // below tests before it uses the result.
    const int32_t i = NearestLongint(index);
    if ((!kIsOwn && !variable) || !IsNearLongint(index) ||
        !HasElementOf(variable->value, kZvRealArray, i)) [[unlikely]]
      return SetElement::Run(frame, last);
    HPtr<double>(variable->value.array.elements)[i] = fValue.RealOf<kValue>(frame, last);
    ++variable->changeStamp;
    GoTo(next, frame, last);
  }
};

// $1 := value
class SetParameter : public CodeLine {
 public:
  SetParameter(const Assignment& assignment, const Expression& value)
      : fNumber(assignment.target.parameter),
        fValue(value),
        fCalled(assignment.value),
        fPosition(assignment.position) {}

 protected:
  [[gnu::noinline]] void GoOnWithOther(MethodFrame& frame, Operand last) const {
    const Operand value = fValue.GetForm() == Expression::kLast ? last : fValue.EvalStep(frame);
    const auto set = [&](Operand stored) {
      // The slot is looked up when the value is stored, after the evaluation, and may be null for
      // a parameter that wasn't given.
      Store(frame, fPosition).AssignToParameter(frame.Parameter(fNumber), stored);
    };
    if (!frame.HasError())
      set(value);
    else if (fCalled.StoreFailure(frame, set))
      Forget(frame.Parameter(fNumber));
    GoToUnlessError(next, frame);
  }

  const int32_t fNumber;
  const Expression fValue;
  const CalledValue fCalled;
  const int32_t fPosition;
};

// The same where the value is most likely a real.
template <Expression::Form kForm>
class SetRealParameter final : public SetParameter {
 public:
  using SetParameter::SetParameter;

  void Run(MethodFrame& frame, Operand last) const override {
    OwnedValue* slot = frame.Parameter(fNumber);
    // A slot that is undefined or holds a real owns no memory and takes a real even when it is
    // typed. Others need a release or a conversion.
    if (!fValue.HasReal<kForm>(frame, last) || !slot ||
        (slot->type != kZvUndefined && slot->type != kZvReal)) [[unlikely]]
      return GoOnWithOther(frame, last);
    // Only the number and the type are written, so the flags keep saying whether the parameter is
    // typed.
    slot->real = fValue.RealOf<kForm>(frame, last);
    slot->type = kZvReal;
    GoTo(next, frame, last);
  }
};

// Makes the line for the form of its value, which others work out before it, if it isn't at hand.
template <class Make>
CodeLine* TakeValue(CodeTree& tree, Expression value, const Make& make) {
  using Form = Expression::Form;
  Expression before;
  const bool isSum =
      value.GetForm() == Expression::kOwnSum || value.GetForm() == Expression::kParameterSum;
  // Anything longer is worked out in steps before the line, which then finds it as the last value.
  // The two sums are left out because the line has forms of its own for them.
  if (!value.IsAtHand() && !isSum)
    before = Loaded(tree, std::exchange(value, Expression::OfLast()));
  // A form that is not listed here would give no line, and the result is used without a test for
  // null. Whoever adds a form that can get this far has to add it here.
  auto* line = static_cast<CodeLine*>(
      MakeForForm<Expression::kLast, Expression::kReal, Expression::kOwnVariable,
                  Expression::kParameter, Expression::kOwnSum, Expression::kParameterSum>(
          value.GetForm(),
          [&]<Form kForm>() -> Instruction* { return make.template operator()<kForm>(value); }));
  line->BeginWith(before);
  return line;
}

// variable := variable + value, or - value
bool ChangesItsVariable(const Assignment& assignment) {
  const Term &target = assignment.target, &value = assignment.value;
  // Accepts x := x + 1, but neither x{2} := x + 1 nor x := y + 1. Operators other than these two
  // have no line of their own.
  return !assignment.character && target.variable && !target.index && value.operation &&
         value.changed && value.changed->IsSame(*target.variable) &&
         (value.operation->code == kAdd || value.operation->code == kSubtract);
}

template <bool kIsOwn>
CodeLine* VariableLine(CodeTree& tree, const Assignment& assignment) {
  using Form = Expression::Form;
  const Term& value = assignment.value;
  // An operation is left only where the line changes its own variable; AssignmentLine has turned
  // the others into plain values.
  if (value.operation) {
    const uint8_t code = value.operation->code;
    // Only an added literal can be appended in place. Subtracting one takes the usual way and its
    // error, if there is one, comes from the operator.
    if (code == kAdd && value.operation->right.LiteralText())
      return tree.Make<WriteText<kIsOwn, ChangeVariable>>(assignment, value.operation->right);
    // Only the right operand is passed on, as the variable itself is the left one.
    return TakeValue(tree, value.operation->right, [&]<Form kForm>(const Expression& operand) {
      return code == kAdd
                 ? static_cast<CodeLine*>(
                       tree.Make<ChangeRealVariable<kIsOwn, kForm, kAdd>>(assignment, operand))
                 : tree.Make<ChangeRealVariable<kIsOwn, kForm, kSubtract>>(assignment, operand);
    });
  }
  if (value.value.LiteralText())
    return tree.Make<WriteText<kIsOwn, SetVariable>>(assignment, value.value);
  return TakeValue(tree, value.value, [&]<Form kForm>(const Expression& taken) {
    return tree.Make<SetRealVariable<kIsOwn, kForm>>(assignment, taken);
  });
}

template <bool kIsOwn>
CodeLine* ElementLine(CodeTree& tree, const Assignment& assignment) {
  using Form = Expression::Form;
  constexpr Form kReal = Expression::kReal, kOwn = Expression::kOwnVariable;
  constexpr Form kParameter = Expression::kParameter;
  const Expression& value = assignment.value.value;
  // Picks among nine combinations of index and value. For a form of index that is not listed, this
  // stays null and the general line is made below.
  Instruction* made =
      MakeForForm<kReal, kOwn, kParameter>(assignment.target.index.GetForm(), [&]<Form kIndex>() {
        Instruction* quickest = MakeForForm<kReal, kOwn, kParameter>(
            value.GetForm(), [&]<Form kValue>() -> Instruction* {
              return tree.Make<SetRealElement<kIsOwn, kIndex, kValue>>(assignment, value);
            });
        // When only the index is at hand, the line still saves evaluating it in steps.
        return quickest ? quickest : tree.Make<SetElementAtReal<kIndex>>(assignment, value);
      });
  return made ? static_cast<CodeLine*>(made) : tree.Make<SetElement>(assignment, value);
}

}  // namespace

CodeLine* AssignmentLine(CodeTree& tree, Assignment assignment) {
  using Form = Expression::Form;
  const Term& target = assignment.target;
  Term& value = assignment.value;
  // Makes one expression of the whole value, operation included. The lines below then look at that
  // alone, unless the variable is changed by its own operation.
  if (!ChangesItsVariable(assignment)) value = {value.Value(tree)};
  // Characters of a text, and targets that are neither a variable nor a parameter with a fixed
  // number, have to be designated at run time.
  if (assignment.character || (!target.variable && target.parameter < 0))
    return tree.Make<AssignToTarget>(assignment, value.value);
  if (target.index) {
    return target.variable->isOwn ? ElementLine<true>(tree, assignment)
                                  : ElementLine<false>(tree, assignment);
  }
  if (target.variable) {
    return target.variable->isOwn ? VariableLine<true>(tree, assignment)
                                  : VariableLine<false>(tree, assignment);
  }
  // What remains is a parameter, whose number is known when the line is made.
  return TakeValue(tree, value.value, [&]<Form kForm>(const Expression& operand) {
    return tree.Make<SetRealParameter<kForm>>(assignment, operand);
  });
}

}  // namespace zv
