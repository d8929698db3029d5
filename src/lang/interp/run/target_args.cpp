#include "lang/interp/run/target_args.h"

#include "lang/interp/process/array_element.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/run/command_args.h"

namespace zv {
namespace {

VariableEntry* FindVariable(VariableRef& variable, TargetUse use) {
  ResolveElement(variable);
  VZvVariables* variables = GetVariablesOfScope(variable.scope, variable.call);
  if (!variables) return nullptr;
  VariableEntry* entry = variables->FindVariableEntry(variable.name);
  return entry || use == TargetUse::kRead ? entry : variables->CreateVariable(variable.name);
}

TypedValue* RowOf(TypedValue& array, int32_t row) {
  const bool exists = array.type == kZvArray2D && row >= 0 && row <= array.array.count;
  return exists ? &RowAt(array, row) : nullptr;
}

}  // namespace

TypedValue* ArgTarget(const CommandParams& params, int n, TargetUse use) {
  if (!HasArg(params, n)) return nullptr;
  const CommandArgument& argument = params.args[n - 1];
  if (argument.kind == CommandArgument::kParameter)
    return SlotOfParameter(params, argument.parameter);
  if (argument.kind != CommandArgument::kVariable) return nullptr;
  VariableRef variable = argument.variable;
  VariableEntry* entry = FindVariable(variable, use);
  if (!entry) return nullptr;
  entry->changeStamp += use == TargetUse::kChange;
  return variable.element == kNoElement ? &entry->value : RowOf(entry->value, variable.element);
}

TypedValue* ArgArray(const CommandParams& params, int n, TargetUse use) {
  TypedValue* target = ArgTarget(params, n, use);
  if (target && IsArrayType(target->type)) return target;
  RaiseError(params, kNotAnArrayError);
  return nullptr;
}

OwnedValue* SlotOfParameter(const CommandParams& params, int16_t parameter) {
  MethodParameters* parameters =
      params.statementContext ? params.statementContext->parameters : nullptr;
  const bool exists = parameters && parameter >= 0 && parameter <= parameters->Count();
  return exists ? &parameters->slots[parameter] : nullptr;
}

}  // namespace zv
