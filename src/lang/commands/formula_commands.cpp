#include "lang/commands/formula_commands.h"

#include <string>
#include <vector>

#include "forms/runtime/userenv/formula_editor.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/expression.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/target_args.h"
#include "lang/tokens/command_enabler.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/values/array_value.h"
#include "resources/lang/formula_commands.h"

namespace zv {
namespace {

constexpr size_t kLongestName = 255;

void SetAllowedMethods(CommandParams& params) {
  const OwnedValue array = GetArgumentValue(params, 1);
  if (array.type != kZvTextArray && array.type != kZvStringArray)
    return GetFormulaCommandEnabler().SetTable({});
  std::vector<PStr<255>> names;
  for (int32_t element = 1; element <= array.array.count; ++element) {
    names.emplace_back(ArrayElementText(array, element).substr(0, kLongestName));
  }
  GetFormulaCommandEnabler().SetTable(std::move(names));
}

void GetAllowedMethods(CommandParams& params) {
  TypedValue* array = BeginResultTextArray(params, 1);
  const ACommandEnabler::Methods& methods = GetFormulaCommandEnabler().Table();
  if (!array || !methods) return;
  for (const PStr<255>& name : *methods)
    if (!AppendResultArrayElement(*array, name)) return;
}

void EditFormulaOfVariable(CommandParams& params) {
  const uint8_t type = GetArgumentType(params, 2);
  if (type != kZvText && type != kZvString && type != kZvAlpha) return;
  std::string formula(ValueText(GetArgumentValue(params, 2)));
  const bool isAccepted = EditFormula(ArgTable(params, 1), formula);
  if (isAccepted) SetVariableArgumentString(params, 2, formula);
  SetOK(isAccepted);
}

// In the place of the statement: it sees what that sees, also the local variables.
void ExecuteText(CommandParams& params) {
  const OwnedHandle tokens = NewTokenStream();
  if (!params.statementContext) return;
  if (!tokens || !TokenizeLine(StatementTable(params), tokens.get(), ArgText(params, 1)))
    return RaiseError(params, kNotAStatementError);
  Formula(tokens.get()).Execute(*params.statementContext);
}

}  // namespace

void InstallFormulaCommands() {
  RegisterCommand(kExecuteLineCommand, ExecuteText);
  RegisterCommand(kSetAllowedMethodsCommand, SetAllowedMethods);
  RegisterCommand(kGetAllowedMethodsCommand, GetAllowedMethods);
  RegisterCommand(kEditFormulaCommand, EditFormulaOfVariable);
}

}  // namespace zv
