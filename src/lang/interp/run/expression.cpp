#include "lang/interp/run/expression.h"

#include <string>

#include "data/structure/tables.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/run/assignment.h"
#include "lang/interp/run/binary_operators.h"
#include "lang/interp/run/command_call.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/run/number_code.h"
#include "lang/interp/run/stack_guard.h"
#include "lang/interp/values/field_value.h"
#include "lang/tokens/name_source.h"

namespace zv {
namespace {

bool IsNumeric(uint8_t type) {
  return type == kZvReal || type == kZvLongint || type == kZvTime || type == kZvInteger64;
}
bool IsText(uint8_t type) { return type == kZvText || type == kZvString; }

void SetReal(OwnedValue& value, double real) {
  value.type = kZvReal;
  value.real = real;
}

// Arrays stand for the number of their current element.
void BorrowVariable(const TypedValue& value, Operand& result) {
  if (IsArrayType(value.type)) return SetReal(result.Own(), value.array.current);
  result.Borrow(value);
}

// Frequent elements are read where they lie.
void ReadElement(const TypedValue& array, int32_t index, ExprCursor& cursor, Operand& result) {
  const bool exists = index >= 0 && IsArrayType(array.type) && index <= array.array.count;
  if (exists && array.type == kZvRealArray)
    return SetReal(result.Own(), ElementAt<double>(array, index));
  if (exists && array.type == kZvTextArray)
    return result.BorrowText(ElementAt<ZvText>(array, index));

  int32_t second = kNoElement;
  if (exists && array.type == kZvArray2D && IsArrayType(RowAt(array, index).type) &&
      cursor.TakeIf(kOpenBrace))
    second = EvalNumber(cursor, kIndexNotNumericError);
  TypedValue element;
  GetArrayElementValue(array, index, second, element);
  OwnedValue& value = result.Own();
  if (IsArrayType(element.type)) return SetReal(value, element.array.current);
  CopyValue(element, value);
}

// A variable whose name ends with the index, unless the database forbids it.
void ReadNamedElement(const CodeToken& token, std::string_view index, bool isNumber,
                      ExprCursor& cursor, Operand& result) {
  if (isNumber && !LenientElementAccess()) return cursor.Raise(kNotAnArrayError);
  VZvVariables* variables = GetVariablesOfScope(token.code);
  const std::string name = std::string(token.name->View()) + std::string(index);
  const VariableEntry* entry = variables ? variables->FindVariableEntry(name) : nullptr;
  if (entry) BorrowVariable(entry->value, result);
}

void EvalVariable(const CodeToken& token, ExprCursor& cursor, Operand& result) {
  if (!cursor.TakeIf(kOpenBrace)) {
    const VariableEntry* entry = cursor.Run().Find(token);
    if (entry) BorrowVariable(entry->value, result);
    return;
  }
  Operand index;
  EvalStep(cursor, index);
  if (cursor.Run().HasError()) return;
  const VariableEntry* entry = cursor.Run().Find(token);
  if (IsText(index->type))
    return ReadNamedElement(token, ValueText(*index).substr(0, 80), false, cursor, result);
  if (!IsNumeric(index->type)) return cursor.Raise(kElementNotNumericError);
  const int32_t element = ValueToLongint(*index);
  const bool hasElements =
      entry && (IsArrayType(entry->value.type) || entry->value.type == kZvBlob);
  if (hasElements) return ReadElement(entry->value, element, cursor, result);
  ReadNamedElement(token, std::to_string(element), true, cursor, result);
}

// The process variable that the expression in parentheses names.
void EvalNamedVariable(ExprCursor& cursor, Operand& result) {
  if (!cursor.TakeIf(kOpenParenthesis)) return;
  Operand name;
  EvalStep(cursor, name);
  if (!IsText(name->type)) return cursor.Raise(kNotATextError);
  VZvVariables* variables = GetVariablesOfScope(kProcessScope);
  const VariableEntry* entry =
      variables ? variables->FindVariableEntry(GetValueText80(*name)) : nullptr;
  if (entry) BorrowVariable(entry->value, result);
}

void EvalParameter(const CodeToken& token, ExprCursor& cursor, Operand& result) {
  int32_t number = token.number;
  if (number == kIndexedParameter && cursor.TakeIf(kOpenBrace))
    number = EvalNumber(cursor, kElementNotNumericError);
  const MethodParameters* parameters = cursor.Run().statement.parameters;
  if (parameters && number >= 0 && number <= parameters->Count())
    BorrowVariable(parameters->slots[number], result);
}

void EvalField(const ZvFieldReference& field, ExprCursor& cursor, Operand& result) {
  ReadFieldReference(field, result.Own(), cursor.Run().Table());
}

void FollowPointer(const ZvPointer& pointer, ExprCursor& cursor, Operand& result) {
  result.Clear();
  if (!pointer.isVariable) return EvalField(pointer.field, cursor, result);
  VariableRef variable{.name = PView(pointer.name), .scope = pointer.scope, .call = pointer.call};
  variable.element = pointer.element;
  if (variable.element == kNoElement && cursor.TakeIf(kOpenBrace))
    variable.element = EvalNumber(cursor, kElementNotNumericError);
  TypedValue value;
  GetParameterValueOfRef(variable, value);
  if (IsArrayType(value.type)) {
    SetReal(result.Own(), value.array.current);
  } else if (variable.element == kNoElement) {
    result.Borrow(value);
    result.Keep();
    return;
  } else {
    CopyValue(value, result.Own());
    return;
  }
  ResetValueForRef(variable, value);
}

void DereferencePointerOperand(ExprCursor& cursor, Operand& result) {
  while (result->type == kZvPointer && cursor.TakeIf(kDereference)) {
    const ZvPointer pointer = result->pointer ? *HPtr<ZvPointer>(result->pointer) : ZvPointer{};
    FollowPointer(pointer, cursor, result);
  }
}

// Outside the text there is no character, and the result is empty.
void ApplyCharacterIndex(ExprCursor& cursor, Operand& result) {
  if (cursor.Peek().kind == kOpenCharacterIndex && IsText(result->type)) {
    result.Keep();
    cursor.Next();
    const int32_t position = EvalNumber(cursor, kIndexNotNumericError);
    const std::string_view text = ValueText(*result);
    const bool exists = position >= 1 && position <= std::ssize(text);
    OwnedValue character;
    SetValueFromText(exists ? text.substr(position - 1, 1) : std::string_view(), character);
    result.Own() = std::move(character);
  }
  if (cursor.Peek().kind == kOpenBrace && result->type == kZvBlob) {
    result.Keep();
    cursor.Next();
    const int32_t index = EvalNumber(cursor, kIndexNotNumericError);
    TypedValue byte;
    GetArrayElementValue(*result, index, kNoElement, byte);
    OwnedValue number;
    number.type = kZvLongint;
    number.longint = byte.type == kZvLongint ? byte.longint : 0;
    result.Own() = std::move(number);
  }
}

enum class StopAt : bool { kEnd, kTarget };

// The dereference in front of an assignment is left to who assigns.
void ApplySuffixes(ExprCursor& cursor, Operand& result, StopAt stop) {
  const uint8_t next = cursor.Peek().kind;
  if (next != kDereference && next != kOpenCharacterIndex && next != kOpenBrace) return;
  if (stop == StopAt::kEnd) DereferencePointerOperand(cursor, result);
  ApplyCharacterIndex(cursor, result);
}

// False: the token is no operand.
bool EvalOperand(const CodeToken& token, ExprCursor& cursor, Operand& result, StopAt stop) {
  switch (token.kind) {
    case kLiteralToken: result.Borrow(*token.literal); break;
    case kProcessVariable:
    case kLocalVariable:
    case kInterprocessVariable: EvalVariable(token, cursor, result); break;
    case kParameterToken: EvalParameter(token, cursor, result); break;
    case kFieldToken: EvalField(*token.field, cursor, result); break;
    case kOpenParenthesis: EvalStep(cursor, result); break;
    case kCommandToken: CallCommand(token.number, cursor, result.Own()); break;
    case kMethodToken: CallProjectMethod(token, cursor, result.Own()); break;
    case kPluginCommandToken: cursor.Raise(kUndefinedPluginCommandError); break;
    case kNamedVariable: EvalNamedVariable(cursor, result); break;
    case kDereference: MakePointer(cursor, result.Own()); break;
    case kConstantToken: gNameSource.ReadConstant(*token.name, result.Own()); break;
    default: return false;
  }
  ApplySuffixes(cursor, result, stop);
  return true;
}

bool MayEvaluate(const RunState& run) {
  constexpr int16_t kStoppedError = 4448;
  if (run.User() && run.User()->abortRequested) run.Error() = kStoppedError;
  return !run.HasError();
}

// One expression while it is evaluated: what it came to so far, and the operator that waits.
class Evaluation {
 public:
  Evaluation(ExprCursor& cursor, Operand& result, StopAt stop)
      : fCursor(cursor), fResult(result), fStop(stop) {}

  void Run() {
    fResult.Clear();
    while (!fCursor.Run().HasError()) {
      const CodeToken& token = fCursor.Next();
      if (EndsExpression(token.kind)) return fCursor.SetEndedBy(token.kind);
      if (fStop == StopAt::kTarget && !fExpectsOperand &&
          (token.kind == kAssignment || token.kind == kDereference)) {
        fCursor.StepBack();
        return fCursor.SetEndedBy(token.kind);
      }
      token.kind == kOperatorToken ? TakeOperator(token.code) : TakeOperand(token);
    }
  }

 private:
  void TakeOperator(uint8_t code) {
    if (!fExpectsOperand) {
      fOperator = code;
      fExpectsOperand = true;
    } else if (code == kSubtract) {
      fNegates = !fNegates;
    } else if (code != kMultiply) {
      fCursor.Raise(kMisplacedOperatorError);
    }
  }

  void TakeOperand(const CodeToken& token) {
    const bool isFirst = fResult->type == kZvUndefined && fOperator == kMultiply && !fNegates;
    if (isFirst) {
      if (!EvalOperand(token, fCursor, fResult, fStop)) return TakeOther(token);
    } else {
      if (fCursor.Line().callsOut) fResult.Keep();
      Operand operand;
      if (!EvalOperand(token, fCursor, operand, fStop)) return TakeOther(token);
      if (!fCursor.Run().HasError()) Combine(*operand);
    }
    fOperator = kMultiply;
    fExpectsOperand = fNegates = false;
  }

  void TakeOther(const CodeToken& token) {
    if (token.kind == kUnresolvedText) fCursor.Raise(kUnresolvedNameError);
    if (token.kind == kAssignment) fCursor.Raise(kMisplacedAssignmentError);
  }

  void Combine(const TypedValue& operand) {
    if (fResult->type == kZvReal && operand.type == kZvReal && IsFrequentOperator(fOperator)) {
      const double left = fResult->real, right = fNegates ? -operand.real : operand.real;
      return CombineReals(left, right, fOperator, fResult.Own());
    }
    OwnedValue combined;
    const int16_t error = ApplyBinaryOperator(*fResult, operand, fOperator, combined, fNegates);
    fResult.Own() = std::move(combined);
    if (error != 0) fCursor.Raise(error);
  }

  ExprCursor& fCursor;
  Operand& fResult;
  const StopAt fStop;
  uint8_t fOperator = kMultiply;
  bool fExpectsOperand = true, fNegates = false;
};

}  // namespace

void ExprCursor::Raise(int16_t code, std::span<const uint8_t> expected) const {
  const int32_t position = fNext == fLine->tokens.data() ? 0 : fNext[-1].end;
  ShowRuntimeError(code, 0, fRun->statement.line, position, expected);
}

bool ExprCursor::TakeNumbers(OwnedValue& result) {
  if (fNext->numbers == 0) return false;
  const NumberPart& part = fLine->parts[fNext->numbers - 1];
  PlainNumber number;
  if (!part.expression->Evaluate(*fRun, number)) return false;
  part.expression->Store(number, result);
  const CodeToken& end = fLine->tokens[part.end];
  fNext = &end + (end.kind != kEndOfLine);
  fEndedBy = end.kind;
  return true;
}

void EvalStep(ExprCursor& cursor, Operand& result) {
  result.Clear();
  if (cursor.TakeNumbers(result.Own())) return;
  if (HasStackFor(kExpressionStack)) {
    Evaluation(cursor, result, StopAt::kEnd).Run();
  } else {
    cursor.SetEndedBy(kCloseParenthesis);
  }
}

void EvalStepToTarget(ExprCursor& cursor, Operand& result) {
  Evaluation(cursor, result, StopAt::kTarget).Run();
}

int32_t EvalNumber(ExprCursor& cursor, int16_t error) {
  Operand number;
  EvalStep(cursor, number);
  if (!IsNumeric(number->type)) cursor.Raise(error);
  return ValueToLongint(*number);
}

void MakePointer(ExprCursor& cursor, OwnedValue& result) {
  const CodeToken& token = cursor.Next();
  ZvPointer pointer{};
  pointer.element = kNoElement;
  if (token.kind == kFieldToken) {
    pointer.field = *token.field;
    const TableDefinition table = cursor.Run().Table();
    if (pointer.field.table == 0 && pointer.field.depth == 0 && table)
      pointer.field = MakeFieldReference(table, pointer.field.field);
  } else if (token.IsVariable()) {
    VariableRef variable{.name = *token.name, .scope = token.code};
    if (cursor.TakeIf(kOpenBrace)) variable.element = EvalNumber(cursor, kElementNotNumericError);
    ResolveElement(variable);
    pointer.isVariable = true;
    pointer.scope = variable.scope;
    PBuffer(pointer.name).Assign(variable.name);
    pointer.element = variable.element;
    pointer.call = variable.scope == kLocalScope ? GetTopFrameSerial() : 0;
  } else {
    return cursor.Raise(kNothingToPointAtError);
  }
  result.type = kZvPointer;
  result.pointer = NewHandleOf(&pointer, sizeof pointer);
}

OwnedValue Formula::Evaluate(const StatementContext& context) const {
  RunState run(context);
  run.statement.line = fTokens;
  if (!MayEvaluate(run)) return {};
  ExprCursor cursor(fLine.Line(), run);
  Operand result;
  EvalStep(cursor, result);
  return result.Take();
}

void Formula::Execute(const StatementContext& context) const {
  RunState run(context);
  run.statement.line = fTokens;
  if (MayEvaluate(run)) ExecuteStatement(fLine.Line(), run);
}

OwnedValue ExecuteFormula(Handle tokens, const StatementContext& context) {
  return tokens ? Formula(tokens).Evaluate(context) : OwnedValue();
}

}  // namespace zv
