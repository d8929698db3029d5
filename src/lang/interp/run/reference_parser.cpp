/*
 * Reads tokens from the cursor, working out names, indexes and pointers on the way, until a
 * CommandArgument names a variable or a field. ParseReferenceArgument picks the way by the first
 * token, and FollowVariable goes on from variable to variable as long as a dereference follows a
 * pointer value. Errors stay in the run that the cursor belongs to, so true means only that the
 * tokens had the right shape.
 */
#include "lang/interp/run/reference_parser.h"

#include "lang/interp/process/array_element.h"
#include "lang/interp/process/variable_ref.h"

namespace zv {
namespace {

bool HasText(const TypedValue& value) { return value.type == kZvText || value.type == kZvString; }

// Below 0 there is no element, but the index was given all the same.
int32_t TakeElement(ExprCursor& cursor, int16_t error) {
  if (!cursor.TakeIf(kOpenBrace)) return kNoElement;
  const int32_t element = EvalNumber(cursor, error);
  if (cursor.Run().HasError()) return kNoElement;
  // An index that happens to equal kNoElement is moved one lower, so that it still counts as
  // given.
  return element == kNoElement ? kNoElement - 1 : element;
}

void ParseField(const ZvFieldReference& field, ExprCursor& cursor, CommandArgument& argument) {
  argument.kind = CommandArgument::kField;
  argument.field = field;
  argument.element = TakeElement(cursor, kElementNotNumericError);
}

void FollowTo(const ZvPointer& pointer, ExprCursor& cursor, CommandArgument& argument) {
  if (!pointer.isVariable) return ParseField(pointer.field, cursor, argument);
  argument.kind = CommandArgument::kVariable;
  argument.variable = {.name = PView(pointer.name), .scope = pointer.scope, .call = pointer.call};
  // A pointer to an element brings its index along. Braces behind it are then left unread, for
  // FollowVariable to take as the second index.
  argument.variable.element =
      pointer.element != kNoElement ? pointer.element : TakeElement(cursor, kIndexNotNumericError);
}

ZvPointer PointerOf(const TypedValue& value) {
  // A null handle yields an empty ZvPointer, so callers must look at the type themselves to tell
  // it from a value that is no pointer.
  return value.type == kZvPointer && value.pointer ? *HPtr<ZvPointer>(value.pointer) : ZvPointer{};
}

// Behind a variable: a second index, then what it points at, and so on.
void FollowVariable(ExprCursor& cursor, CommandArgument& argument) {
  while (argument.kind == CommandArgument::kVariable && !cursor.Run().HasError()) {
    VariableRef& variable = argument.variable;
    if (variable.element != kNoElement && cursor.TakeIf(kOpenBrace))
      variable.secondElement = EvalNumber(cursor, kIndexNotNumericError);
    if (cursor.Peek().kind != kDereference) return;
    TypedValue value;
    GetParameterValueOfRef(variable, value);
    const bool isPointer = value.type == kZvPointer;
    const ZvPointer pointer = PointerOf(value);
    // The target was copied out before, because value is given back here.
    ResetValueForRef(variable, value);
    // The dereference stays unread and the argument keeps the variable reached so far.
    if (!isPointer) return;
    cursor.Next();
    FollowTo(pointer, cursor, argument);
  }
}

void SetVariable(PView name, uint8_t scope, ExprCursor& cursor, CommandArgument& argument) {
  argument.kind = CommandArgument::kVariable;
  argument.variable = {.name = name, .scope = scope};
  argument.variable.element = TakeElement(cursor, kElementNotNumericError);
  FollowVariable(cursor, argument);
}

bool ParseNamedVariable(ExprCursor& cursor, CommandArgument& argument) {
  cursor.Next();
  if (!cursor.TakeIf(kOpenParenthesis)) return false;
  Operand name;
  EvalStep(cursor, name);
  if (!HasText(*name)) return false;
  SetVariable(GetValueText80(*name), kProcessScope, cursor, argument);
  return true;
}

// An expression whose value is a pointer, and the dereference.
bool ParsePointedAt(ExprCursor& cursor, CommandArgument& argument) {
  Operand value;
  EvalStepToTarget(cursor, value);
  // The order matters: the dereference is taken only behind a pointer. On false the tokens of the
  // value are already read.
  if (value->type != kZvPointer || !cursor.TakeIf(kDereference)) return false;
  FollowTo(PointerOf(*value), cursor, argument);
  FollowVariable(cursor, argument);
  return true;
}

}  // namespace

bool ParseReferenceArgument(ExprCursor& cursor, CommandArgument& argument) {
  const CodeToken& token = cursor.Peek();
  switch (token.kind) {
    case kFieldToken:
      cursor.Next();
      ParseField(*token.field, cursor, argument);
      return true;
    case kProcessVariable:
    case kLocalVariable:
    case kInterprocessVariable:
      cursor.Next();
      SetVariable(*token.name, token.code, cursor, argument);
      return true;
    case kNamedVariable: return ParseNamedVariable(cursor, argument);
    case kCommandToken:
    case kOpenParenthesis:
    case kMethodToken:
    case kPluginCommandToken:
    case kParameterToken: return ParsePointedAt(cursor, argument);
    default: return false;
  }
}

}  // namespace zv
