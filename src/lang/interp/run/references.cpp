/*
 * Builds the tree nodes for what code can name, and runs them: variables, fields, parameters,
 * pointer targets and their elements. A node either reads its value with EvalStep or fills a
 * Designation for a caller that wants the place itself. In Place both go the same way: Locate
 * finds the base, Choose puts the subscripts in, and a read function fetches the value if it is
 * wanted. Element and LoadRealElement are short cuts for common arrays that fall back on the
 * general way. Results that need room lie in temporaries of the frame, which also holds the
 * errors.
 */
#include "lang/interp/run/references.h"

#include <string>

#include "data/structure/tables.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/run/evaluator.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/values/field_value.h"

namespace zv {
namespace {

// The container may lie in the temporary that takes the element.
Operand ReadElement(const TypedValue& container, int32_t index, int32_t second, MethodFrame& frame,
                    int32_t temporary) {
  // Taken before CopyValue, which may overwrite the container when both are the same temporary.
  const bool hasRows = container.type == kZvArray2D;
  TypedValue element;
  GetArrayElementValue(container, index, second, element);
  if (IsArrayType(element.type)) return LoadVariableOperand(element);
  OwnedValue& value = frame.Temporary(temporary);
  CopyValue(element, value);
  if (frame.HasError()) return Operand::Undefined();
  // With rows the second index is already used up by GetArrayElementValue. Otherwise it can only
  // mean a byte of a BLOB: for index 2 and second 5, element 2 is copied to the temporary, and the
  // call below reads byte 5 out of it. That call has no second index, so it goes no deeper.
  if (second == kNoElement || hasRows) return Operand::Temporary(value);
  if (value.type != kZvBlob) return frame.Raise(kNotAnArrayError, -1);
  return ReadElement(value, second, kNoElement, frame, temporary);
}

Operand ReadVariable(VariableRef& variable, MethodFrame& frame, int32_t temporary) {
  if (variable.element != kNoElement) ResolveElement(variable);
  VZvVariables* variables = GetVariablesOfScope(variable.scope, variable.call);
  const VariableEntry* entry = variables ? variables->FindVariableEntry(variable.name) : nullptr;
  if (!entry || frame.HasError()) return Operand::Undefined();
  if (variable.element == kNoElement) return LoadVariableOperand(entry->value);
  return ReadElement(entry->value, variable.element, variable.secondElement, frame, temporary);
}

Operand ReadField(const Designation& target, MethodFrame& frame, int32_t temporary) {
  OwnedValue& value = frame.Temporary(temporary);
  ReadFieldForCode(target.field, value, frame.statement.Table());
  if (frame.HasError()) return Operand::Undefined();
  if (target.element == kNoElement) return Operand::Temporary(value);
  // An index behind a field chooses a byte, so the field has to hold a BLOB. It is already in the
  // temporary, which then takes the byte as well.
  if (value.type != kZvBlob) return frame.Raise(kNotAnArrayError, -1);
  return ReadElement(value, target.element, kNoElement, frame, temporary);
}

// A place, with what its subscripts choose of it.
class Place : public ReferenceNode {
 public:
  Place(const Subscripts& subscripts, CodeTree& tree)
      : fSubscripts(subscripts), fTemporary(tree.NewTemporary()) {}

  Operand EvalStep(MethodFrame& frame) const override {
    Designation target;
    if (!Designate(frame, target)) return Operand::Undefined();
    return target.kind == Designation::kField ? ReadField(target, frame, fTemporary)
                                              : ReadVariable(target.variable, frame, fTemporary);
  }

  // Works from left to right and evaluates no further subscript after an error. The target may be
  // half filled then, so callers use it only when the result is true.
  bool Designate(MethodFrame& frame, Designation& target) const final {
    Locate(frame, target);
    if (fSubscripts.first && !frame.HasError())
      Choose(fSubscripts.first.EvalStep(frame), kElementNotNumericError, frame, target);
    return ChooseSecond(frame, target);
  }

 protected:
  virtual void Locate(MethodFrame& frame, Designation& target) const = 0;

  void Choose(Operand index, int16_t error, MethodFrame& frame, Designation& target) const {
    const int32_t element = ElementOfIndex(IndexOf(index, error, fSubscripts.position, frame));
    if (target.kind == Designation::kField) {
      target.element = element;
    } else if (target.variable.element == kNoElement) {
      target.variable.element = element;
    } else {
      // A place found through a pointer may bring an element along. If the pointer leads to
      // element 3 and the braces say 2, element stays 3 and 2 becomes the second index.
      target.variable.secondElement = element;
    }
  }

  // False: there is an error.
  bool ChooseSecond(MethodFrame& frame, Designation& target) const {
    if (fSubscripts.second && !frame.HasError())
      Choose(fSubscripts.second.EvalStep(frame), kIndexNotNumericError, frame, target);
    return !frame.HasError();
  }

  const Subscripts fSubscripts;
  const int32_t fTemporary;
};

// A variable that the code names.
class Variable : public Place {
 public:
  Variable(const VariableSlot& variable, const Subscripts& subscripts, CodeTree& tree)
      : Place(subscripts, tree), fVariable(variable) {}

  // Reads without a designation. Subscripts need no look here, because VariableReference makes an
  // Element when there is an index. A variable that is not found gives Undefined.
  Operand EvalStep(MethodFrame& frame) const override {
    const VariableEntry* entry = frame.Find(fVariable);
    return entry ? LoadVariableOperand(entry->value) : Operand::Undefined();
  }

 protected:
  void Locate(MethodFrame&, Designation& target) const final {
    target.kind = Designation::kVariable;
    target.variable = {.name = fVariable.name, .scope = fVariable.scope};
  }

  const VariableSlot fVariable;
};

// Begins an expression with an element of an array of reals, whose index is at hand. All others it
// leaves to the node.
template <bool kIsOwn, Expression::Form kIndex>
class LoadRealElement final : public Instruction {
 public:
  LoadRealElement(const VariableSlot& variable, const Expression& index,
                  const ExpressionNode& element)
      : fVariable(variable), fIndex(index), fElement(element) {}

  // Tests step by step whether the short cut holds. If it does not, LoadOther works the element
  // out from the start, index included, so nothing before it may have an effect that must not
  // happen twice.
  void Run(MethodFrame& frame, Operand last) const override {
    if (!fIndex.HasReal<kIndex>(frame, last)) [[unlikely]]
      return LoadOther(frame);
    // FindAtHand<true> must give an entry, as the null test below is left out for own variables.
    const VariableEntry* entry = frame.FindAtHand<kIsOwn>(fVariable);
    const double index = fIndex.RealOf<kIndex>(frame, last);
    const int32_t i = NearestLongint(index);
    // The order counts: HasElementOf comes last, so that it sees neither a missing entry nor a
    // number rounded from an index that is not near a whole one.
    if ((!kIsOwn && !entry) || !IsNearLongint(index) ||
        !HasElementOf(entry->value, kZvRealArray, i)) [[unlikely]]
      return LoadOther(frame);
    GoOn(frame, Operand::Real(HPtr<double>(entry->value.array.elements)[i]));
  }

 private:
  [[gnu::noinline]] void LoadOther(MethodFrame& frame) const {
    GoOn(frame, fElement.EvalStep(frame));
  }

  const VariableSlot fVariable;
  const Expression fIndex;
  const ExpressionNode& fElement;
};

// variable{index}: most are read without a designation.
class Element final : public Variable {
 public:
  using Variable::Variable;

  // Whether the variable is own and which form the index has are settled here, once, as template
  // arguments, so that Run need not ask. Two subscripts or another form of index get the general
  // instruction.
  Instruction& MakeInstruction(CodeTree& tree) const override {
    const Expression& index = fSubscripts.first;
    if (fSubscripts.second) return Variable::MakeInstruction(tree);
    Instruction* made =
        MakeForForm<Expression::kReal, Expression::kOwnVariable, Expression::kParameter>(
            index.GetForm(), [&]<Expression::Form kIndex>() -> Instruction* {
              if (fVariable.isOwn)
                return tree.Make<LoadRealElement<true, kIndex>>(fVariable, index, *this);
              return tree.Make<LoadRealElement<false, kIndex>>(fVariable, index, *this);
            });
    return made ? *made : Variable::MakeInstruction(tree);
  }

  Operand EvalStep(MethodFrame& frame) const override {
    // The index goes first, since working it out may run other code; the entry is looked up only
    // when that is over.
    const Operand index = fSubscripts.first.EvalStep(frame);
    const VariableEntry* entry = frame.Find(fVariable);
    if (!index.IsNumber() || !entry || fSubscripts.second) return ReadOther(index, frame);
    const TypedValue& array = entry->value;
    const int32_t i = RoundedLongint(index.Number());
    if (HasElementOf(array, kZvRealArray, i))
      return Operand::Real(HPtr<double>(array.array.elements)[i]);
    if (HasElementOf(array, kZvLongintArray, i))
      return Operand::Longint(HPtr<int32_t>(array.array.elements)[i]);
    if (HasElementOf(array, kZvTextArray, i))
      return Operand::BorrowText(HPtr<ZvText>(array.array.elements)[i]);
    return ReadOther(index, frame);
  }

 private:
  // A text in the braces goes on with the name of the variable.
  [[gnu::noinline]] Operand ReadOther(Operand index, MethodFrame& frame) const {
    Designation target;
    Locate(frame, target);
    if (const OperandValue text(index); IsTextType(text.type)) {
      // For a variable named v, the text "7" in the braces reads the variable v7. The element
      // stays unset, so a second subscript of 3 then chooses element 3 of v7.
      target.variable.name = std::string(fVariable.name.View()).append(ValueText(text));
    } else {
      Choose(index, kElementNotNumericError, frame, target);
    }
    if (!ChooseSecond(frame, target)) return Operand::Undefined();
    return ReadVariable(target.variable, frame, fTemporary);
  }
};

// A process variable whose name is worked out.
class NamedVariable final : public Place {
 public:
  NamedVariable(Expression name, const Subscripts& subscripts, CodeTree& tree)
      : Place(subscripts, tree), fName(name) {}

 private:
  void Locate(MethodFrame& frame, Designation& target) const override {
    const OperandValue name(fName.EvalStep(frame));
    if (!IsTextType(name.type)) frame.Raise(kNotATextError, fSubscripts.position);
    target.kind = Designation::kVariable;
    target.variable = {.name = ValueText(name), .scope = kProcessScope};
  }

  const Expression fName;
};

// A field of the current record.
class FieldOfRecord final : public Place {
 public:
  FieldOfRecord(const ZvFieldReference& field, const Subscripts& subscripts, CodeTree& tree)
      : Place(subscripts, tree), fField(field) {}

 private:
  // Keeps the field as it stands in the code. The table of the statement comes in later, when the
  // field is read or a pointer to it is made.
  void Locate(MethodFrame&, Designation& target) const override {
    target.kind = Designation::kField;
    target.field = fField;
  }

  const ZvFieldReference fField;
};

// What a pointer points to.
class Dereference final : public Place {
 public:
  Dereference(Expression pointer, const Subscripts& subscripts, CodeTree& tree)
      : Place(subscripts, tree), fPointer(pointer) {}

 private:
  void Locate(MethodFrame& frame, Designation& target) const override {
    const OperandValue value(fPointer.EvalStep(frame));
    const bool isPointer = value.type == kZvPointer;
    // A null handle raises no error here and counts as an empty ZvPointer; only a value of another
    // type does.
    const ZvPointer to = isPointer && value.pointer ? *HPtr<ZvPointer>(value.pointer) : ZvPointer{};
    if (!isPointer) frame.Raise(kNothingToPointAtError, fSubscripts.position);
    if (to.isVariable) {
      target.kind = Designation::kVariable;
      target.variable = {
          .name = PView(to.name), .element = to.element, .scope = to.scope, .call = to.call};
    } else {
      target.kind = Designation::kField;
      target.field = to.field;
    }
  }

  const Expression fPointer;
};

// $1, or the parameter whose number is worked out.
class Parameter final : public ReferenceNode {
 public:
  Parameter(int16_t number, Expression computed, int32_t position)
      : fNumber(number), fComputed(computed), fPosition(position) {}

  Operand EvalStep(MethodFrame& frame) const override {
    const TypedValue* slot = frame.Parameter(NumberIn(frame));
    return slot && !frame.HasError() ? LoadVariableOperand(*slot) : Operand::Undefined();
  }

  bool Designate(MethodFrame& frame, Designation& target) const override {
    const int32_t number = NumberIn(frame);
    target.kind = Designation::kParameter;
    const bool canExist = number >= 0 && number < INT16_MAX;
    // The sign tells how the number came about: a written 3 stays 3, a computed 3 becomes -3. What
    // cannot be a parameter, such as -1 or 40000, becomes INT16_MAX, and with that bound the
    // negated number fits too.
    target.parameter = static_cast<int16_t>(!canExist ? INT16_MAX : fComputed ? -number : number);
    return !frame.HasError();
  }

 private:
  int32_t NumberIn(MethodFrame& frame) const {
    if (!fComputed) return fNumber;
    return IndexOf(fComputed.EvalStep(frame), kElementNotNumericError, fPosition, frame);
  }

  const int16_t fNumber;
  const Expression fComputed;
  const int32_t fPosition;
};

// A reference that can be built but not used. Reading and designating both raise the error, so it
// appears when the line runs and not while the tree is made.
class Unreachable final : public ReferenceNode {
 public:
  explicit Unreachable(int32_t position) : fPosition(position) {}
  Operand EvalStep(MethodFrame& frame) const override {
    return frame.Raise(kLocalVariableError, fPosition);
  }
  bool Designate(MethodFrame& frame, Designation&) const override {
    frame.Raise(kLocalVariableError, fPosition);
    return false;
  }

 private:
  const int32_t fPosition;
};

// A pointer leaves the statement, so it names the table of its field and the call of its variable.
class Pointer final : public ExpressionNode {
 public:
  Pointer(const ReferenceNode& target, int32_t temporary)
      : fTarget(target), fTemporary(temporary) {}

  Operand EvalStep(MethodFrame& frame) const override {
    Designation target;
    if (!fTarget.Designate(frame, target)) return Operand::Undefined();
    const ZvPointer pointer = target.kind == Designation::kField
                                  ? ToField(target.field, frame.statement.Table())
                                  : ToVariable(target.variable);
    // ToVariable may have failed while resolving the element; then no handle is made.
    if (frame.HasError()) return Operand::Undefined();
    OwnedValue& value = frame.Temporary(fTemporary);
    value.type = kZvPointer;
    value.pointer = NewHandleOf(&pointer, sizeof pointer);
    return Operand::Temporary(value);
  }

 private:
  static ZvPointer ToField(const ZvFieldReference& field, TableDefinition table) {
    // In a statement of table 5, field 3 written with table 0 becomes table 5, field 3. Without a
    // table of the statement, or with a depth other than 0, the reference stays as it is.
    const bool isOfStatement = field.table == 0 && field.depth == 0 && table;
    ZvPointer pointer{};
    pointer.element = kNoElement;
    pointer.field = isOfStatement ? MakeFieldReference(table, field.field) : field;
    return pointer;
  }

  static ZvPointer ToVariable(VariableRef& variable) {
    // Must come before the copies below, which take name, scope and element as they are after it.
    ResolveElement(variable);
    ZvPointer pointer{};
    pointer.isVariable = true;
    pointer.scope = variable.scope;
    PBuffer(pointer.name).Assign(variable.name);
    pointer.element = variable.element;
    pointer.call = variable.scope == kLocalScope ? GetTopFrameSerial() : 0;
    return pointer;
  }

  const ReferenceNode& fTarget;
  const int32_t fTemporary;
};

// A byte of a BLOB that is no variable or field.
class Byte final : public ExpressionNode {
 public:
  Byte(Expression blob, const Subscripts& subscripts, int32_t temporary)
      : fBlob(blob), fSubscripts(subscripts), fTemporary(temporary) {}

  Operand EvalStep(MethodFrame& frame) const override {
    const int32_t position = fSubscripts.position;
    const Operand blob = fBlob.EvalStep(frame);
    // Checked before the index, so that a wrong value is reported without working the index out.
    if (OperandValue(blob).type != kZvBlob) return frame.Raise(kNotAnArrayError, position);
    const int32_t index =
        IndexOf(fSubscripts.first.EvalStep(frame), kIndexNotNumericError, position, frame);
    return ReadElement(OperandValue(blob), index, kNoElement, frame, fTemporary);
  }

 private:
  const Expression fBlob;
  const Subscripts fSubscripts;
  const int32_t fTemporary;
};

}  // namespace

const ReferenceNode* VariableReference(CodeTree& tree, const VariableSlot& variable,
                                       const Subscripts& subscripts) {
  // Variable::EvalStep looks at no subscripts, so a variable with an index has to become an
  // Element.
  if (subscripts.first) return tree.Make<Element>(variable, subscripts, tree);
  return tree.Make<Variable>(variable, subscripts, tree);
}

const ReferenceNode* NamedVariableReference(CodeTree& tree, Expression name,
                                            const Subscripts& subscripts) {
  return tree.Make<NamedVariable>(name, subscripts, tree);
}

const ReferenceNode* FieldReference(CodeTree& tree, const ZvFieldReference& field,
                                    const Subscripts& subscripts) {
  return tree.Make<FieldOfRecord>(field, subscripts, tree);
}

const ReferenceNode* ParameterReference(CodeTree& tree, int16_t number, Expression computed,
                                        int32_t position) {
  return tree.Make<Parameter>(number, computed, position);
}

const ReferenceNode* UnreachableReference(CodeTree& tree, int32_t position) {
  return tree.Make<Unreachable>(position);
}

const ReferenceNode* DereferencePointerOperand(CodeTree& tree, Expression pointer,
                                               const Subscripts& subscripts) {
  return tree.Make<Dereference>(pointer, subscripts, tree);
}

// The target is kept by reference, so it must live as long as the pointer node does.
Expression MakePointer(CodeTree& tree, const ReferenceNode& target) {
  return Expression(tree.Make<Pointer>(target, tree.NewTemporary()));
}

// The byte gets a temporary of its own, so that it does not overwrite one in which the blob may
// lie.
Expression ByteExpression(CodeTree& tree, Expression blob, const Subscripts& subscripts) {
  return Expression(tree.Make<Byte>(blob, subscripts, tree.NewTemporary()));
}

}  // namespace zv
