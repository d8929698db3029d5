#include "lang/interp/run/assignment.h"

#include <algorithm>
#include <string>

#include "data/structure/tables.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/run/binary_operators.h"
#include "lang/interp/run/command_call.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/run/reference_parser.h"
#include "lang/interp/values/field_value.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

constexpr int32_t kWholeValue = 0;  // in place of the position of a character

bool IsText(uint8_t type) { return type == kZvText || type == kZvString; }
bool IsNumber(uint8_t type) {
  return type == kZvReal || type == kZvLongint || type == kZvTime || type == kZvInteger64;
}

// Positions outside the text change nothing.
bool PutCharacter(const TypedValue& character, int32_t position, TypedValue& text,
                  const ExprCursor& cursor) {
  if (!IsText(text.type)) {
    cursor.Raise(kNotATextError);
    return false;
  }
  std::string changed(ValueText(text));
  const std::string_view first = ValueText(character);
  if (position < 1 || position > std::ssize(changed) || first.empty()) return false;
  changed[position - 1] = first[0];
  OwnedValue replaced;
  replaced.type = text.type;
  if (text.type == kZvString) replaced.string = {text.string.capacity, {}};
  SetValueFromText(changed, replaced);
  ClearValue(text);
  replaced.GiveTo(text);
  return true;
}

// Whether fields of this type take such values.
bool FieldAccepts(uint8_t fieldType, uint8_t type) {
  switch (fieldType) {
    case kAlphaField:
    case kTextField: return IsText(type);
    case kIntegerField: return (IsNumber(type) && type != kZvTime) || type == kZvBoolean;
    case kRealField:
    case kLongintField:
    case kTimeField:
    case kInteger64Field: return IsNumber(type);
    case kPictureField: return type == kZvPicture;
    default: return fieldType == type;
  }
}

// Null: the method has no such parameter, and what is assigned to it is lost.
OwnedValue* SlotOf(int16_t parameter, const RunState& run) {
  MethodParameters* parameters = run.statement.parameters;
  const bool exists = parameters && parameter >= 0 && parameter <= parameters->Count();
  return exists ? &parameters->slots[parameter] : nullptr;
}

void AssignToSlot(OwnedValue value, OwnedValue& slot, const ExprCursor& cursor) {
  const uint8_t isTyped = slot.flags;
  if (isTyped && slot.type != value.type) {
    AssignValueToTyped(std::move(value), slot, cursor);
  } else {
    slot = std::move(value);
  }
  slot.flags = isTyped;
}

bool AppendToText(std::string_view added, VariableEntry& variable) {
  ZvText& text = variable.value.text;
  const auto length = static_cast<int32_t>(added.size());
  if (!text.characters || text.length + length > kMaxCombinedText) return false;
  if (SetHandleSizeErr(text.characters, text.length + length)) return false;
  std::ranges::copy(added, *text.characters + text.length);
  text.length = static_cast<int16_t>(text.length + length);
  ++variable.changeStamp;
  return true;
}

// variable := variable + text, which needs no copy of what the variable has already
bool AppendText(const CodeLine& line, const RunState& run) {
  constexpr size_t kTokensOfAppend = 6;
  if (line.tokens.size() != kTokensOfAppend) return false;
  const CodeToken* tokens = line.tokens.data();
  const CodeToken &target = tokens[0], &same = tokens[2], &sign = tokens[3], &added = tokens[4];
  const bool appends = same.kind == target.kind && same.slot == target.slot && target.slot >= 0 &&
                       sign.kind == kOperatorToken && sign.code == kAdd;
  if (!appends) return false;
  VariableEntry* variable = run.Find(target);
  if (!variable || variable->value.type != kZvText) return false;
  const TypedValue* text = added.kind == kLiteralToken ? added.literal : nullptr;
  if (added.IsVariable()) {
    const VariableEntry* other = run.Find(added);
    if (other && other != variable) text = &other->value;
  }
  return text && IsText(text->type) && AppendToText(ValueText(*text), *variable);
}

// Variables and parameters without an index, which is what most lines assign to.
bool AssignPlainly(const CodeLine& line, RunState& run) {
  const CodeToken& target = line.tokens.front();
  const bool isParameter = target.kind == kParameterToken && target.number >= 0;
  if (!target.IsVariable() && !isParameter) return false;
  if (line.tokens[1].kind != kAssignment) return false;
  if (AppendText(line, run)) return true;

  ExprCursor cursor(line, run);
  cursor.Next();
  cursor.Next();
  Operand value;
  EvalStep(cursor, value);
  if (run.HasError()) return true;
  if (isParameter) {
    if (OwnedValue* slot = SlotOf(target.number, run)) AssignToSlot(value.Take(), *slot, cursor);
  } else if (VariableEntry* variable = run.FindOrMake(target)) {
    AssignToVariable(*variable, value.Take(), cursor);
  }
  return true;
}

class Statement {
 public:
  Statement(const CodeLine& line, RunState& run) : fCursor(line, run), fRun(run) {}

  void Execute() {
    while (!fRun.HasError()) {
      const CodeToken& token = fCursor.Peek();
      if (token.kind == kEndOfLine || token.kind == kComment) {
        if (fHasTarget) fCursor.Raise(kNotAStatementError);
        return;
      }
      if (token.kind == kUnresolvedText) return fCursor.Raise(kUnresolvedNameError);
      if (!fHasTarget && TakeTarget()) continue;
      if (!TakeToken()) return;
    }
  }

 private:
  // Some commands answer a pointer, whose target can be assigned to.
  static bool MayBeginTarget(const CodeToken& token) {
    constexpr int16_t kPointerCommands[] = {252, 253, 278, 304, 308};
    switch (token.kind) {
      case kFieldToken:
      case kNamedVariable:
      case kParameterToken:
      case kOpenParenthesis: return true;
      case kCommandToken:
        return std::ranges::find(kPointerCommands, token.number) != std::end(kPointerCommands);
      default: return token.IsVariable();
    }
  }

  bool TakeTarget() {
    const CodeToken& first = fCursor.Peek();
    if (!MayBeginTarget(first)) return false;
    const ExprCursor start = fCursor;
    fHasTarget = ParseReferenceArgument(fCursor, fTarget);
    if (!fHasTarget) fCursor.GoBackTo(start);
    return fHasTarget;
  }

  // False: the statement has ended.
  bool TakeToken() {
    const CodeToken& token = fCursor.Next();
    switch (token.kind) {
      case kParameterToken: TakeParameter(token.number); return true;
      case kOpenCharacterIndex:
        fCharacter = EvalNumber(fCursor, kIndexNotNumericError);
        if (fCharacter == kWholeValue) fCharacter = -1;
        return true;
      case kCommandToken:
      case kMethodToken:
      case kPluginCommandToken: return Call(token);
      case kAssignment:
        if (!fHasTarget) return true;
        Assign();
        return false;
      default: return true;
    }
  }

  void TakeParameter(int16_t number) {
    if (number == kIndexedParameter && fCursor.TakeIf(kOpenBrace))
      number = static_cast<int16_t>(EvalNumber(fCursor, kElementNotNumericError));
    fTarget.kind = CommandArgument::kParameter;
    fTarget.parameter = number;
    fHasTarget = true;
  }

  bool Call(const CodeToken& token) {
    OwnedValue result;
    if (fHasTarget) {
      fCursor.Raise(kNotAStatementError);
    } else if (token.kind == kCommandToken) {
      CallCommand(token.number, fCursor, result);
    } else if (token.kind == kPluginCommandToken) {
      fCursor.Raise(kUndefinedPluginCommandError);
    } else {
      CallProjectMethod(token, fCursor, result);
      if (result.type == kZvPointer && result.pointer && fCursor.TakeIf(kDereference)) {
        SetTarget(*HPtr<ZvPointer>(result.pointer));
        return true;
      }
    }
    return false;
  }

  void SetTarget(const ZvPointer& pointer) {
    fHasTarget = true;
    fTarget.kind = pointer.isVariable ? CommandArgument::kVariable : CommandArgument::kField;
    fTarget.field = pointer.field;
    fTarget.variable = {.name = PView(pointer.name), .scope = pointer.scope, .call = pointer.call};
    fTarget.variable.element = pointer.element;
  }

  void Assign() {
    Operand operand;
    EvalStep(fCursor, operand);
    if (fRun.HasError()) return;
    OwnedValue value = operand.Take();
    switch (fTarget.kind) {
      case CommandArgument::kField: return AssignToField(value);
      case CommandArgument::kParameter: return AssignToParameter(std::move(value));
      default: AssignToReference(std::move(value));
    }
  }

  void AssignToParameter(OwnedValue value) {
    OwnedValue* slot = SlotOf(fTarget.parameter, fRun);
    if (!slot) return;
    if (fCharacter == kWholeValue) return AssignToSlot(std::move(value), *slot, fCursor);
    PutCharacter(value, fCharacter, *slot, fCursor);
  }

  void AssignToReference(OwnedValue value) {
    VariableRef& variable = fTarget.variable;
    ResolveElement(variable);
    if (fRun.HasError()) return;
    if (fCharacter != kWholeValue) return PutCharacterIn(variable, value);
    if (variable.element != kNoElement) return SetParameterValueOfRef(variable, std::move(value));
    VZvVariables* variables = GetVariablesOfScope(variable.scope, variable.call);
    if (!variables) return;  // those of a method that has ended
    VariableEntry* entry = variables->FindVariableEntry(variable.name);
    if (!entry) entry = variables->CreateVariable(variable.name);
    if (entry) AssignToVariable(*entry, std::move(value), fCursor);
  }

  void PutCharacterIn(VariableRef& variable, const TypedValue& character) {
    TypedValue text;
    GetParameterValueOfRef(variable, text);
    OwnedValue changed = OwnedValue::CopyOf(text);
    ResetValueForRef(variable, text);
    if (PutCharacter(character, fCharacter, changed, fCursor))
      SetParameterValueOfRef(variable, std::move(changed));
  }

  void AssignToField(const TypedValue& value) {
    if (value.type == kZvUndefined || value.type == kZvPointer) return;
    const FieldPlace place = ResolveFieldToken(fTarget.field, fRun.Table());
    if (!place) return;
    const uint8_t type = place.definition.Field(place.field).type;
    if (type == kBlobField && fTarget.element != kNoElement) return AssignToByte(value);
    if (!FieldAccepts(type, value.type)) return fCursor.Raise(kFieldTypeError);
    if (fCharacter == kWholeValue) return AssignFieldReference(fTarget.field, value, fRun.Table());
    OwnedValue text;
    ReadFieldReference(fTarget.field, text, fRun.Table());
    if (PutCharacter(value, fCharacter, text, fCursor))
      AssignFieldReference(fTarget.field, text, fRun.Table());
  }

  void AssignToByte(const TypedValue& value) {
    OwnedValue blob;
    ReadFieldReference(fTarget.field, blob, fRun.Table());
    if (SetArrayElementValue(blob, fTarget.element, kNoElement, value))
      AssignFieldReference(fTarget.field, blob, fRun.Table());
  }

  ExprCursor fCursor;
  RunState& fRun;
  CommandArgument fTarget;
  int32_t fCharacter = kWholeValue;
  bool fHasTarget = false;
};

}  // namespace

void ExecuteStatement(const CodeLine& line, RunState& run) {
  if (!AssignPlainly(line, run)) Statement(line, run).Execute();
}

void AssignToVariable(VariableEntry& variable, OwnedValue value, const ExprCursor& cursor) {
  if (IsArrayType(variable.value.type)) {
    if (!IsNumber(value.type)) return;
    variable.value.array.current = ValueToLongint(value);
    ++variable.changeStamp;
    return;
  }
  const bool keepsType = variable.typed && variable.value.type != kZvUndefined;
  if (keepsType) {
    if (AssignValueToTyped(std::move(value), variable.value, cursor)) ++variable.changeStamp;
    return;
  }
  variable.changeStamp += ValuesDiffer(variable.value, value);
  variable.value = std::move(value);
}

bool AssignValueToTyped(OwnedValue value, TypedValue& target, const ExprCursor& cursor) {
  if (ConvertValue(value, target, BooleanNumbers::kKeptApart)) return true;
  cursor.Raise(kElementTypeError);
  return false;
}

}  // namespace zv
