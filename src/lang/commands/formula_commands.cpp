/*
 * Handlers that run a text as a statement, let the user edit a formula held in a variable, and set
 * or read the table of allowed methods. Text becomes tokens through TokenizeLine before it is
 * executed or edited. After editing, PlainFormula turns the tokens back into text that can be
 * tokenized again. The allowed methods live in the shared command enabler for formulas, not here.
 */
#include "lang/commands/formula_commands.h"

#include <string>
#include <vector>

#include "data/structure/tables.h"
#include "forms/runtime/userenv/formula_editor.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/expression.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/target_args.h"
#include "lang/tokens/command_enabler.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/token_text.h"
#include "lang/tokens/vocabulary.h"
#include "lang/values/array_value.h"
#include "resources/lang/formula_commands.h"
#include "resources/lang/text_commands.h"

namespace zv {
namespace {

constexpr size_t kLongestName = 255;

void SetAllowedMethods(CommandParams& params) {
  const OwnedValue array = GetArgumentValue(params, 1);
  // Any argument other than a text or string array removes the table instead of raising an error.
  if (array.type != kZvTextArray && array.type != kZvStringArray)
    return GetFormulaCommandEnabler().SetTable({});
  std::vector<PStr<255>> names;
  // Elements count from 1, so element 0 is never taken as a name.
  for (int32_t element = 1; element <= array.array.count; ++element) {
    // Longer names are cut to the 255 characters that the string type holds.
    names.emplace_back(ArrayElementText(array, element).substr(0, kLongestName));
  }
  GetFormulaCommandEnabler().SetTable(std::move(names));
}

void GetAllowedMethods(CommandParams& params) {
  TypedValue* array = BeginResultTextArray(params, 1);
  const ACommandEnabler::Methods& methods = GetFormulaCommandEnabler().Table();
  // Without a table nothing is appended to the array begun above.
  if (!array || !methods) return;
  for (const PStr<255>& name : *methods)
    if (!AppendResultArrayElement(*array, name)) return;
}

// Texts that methods keep are read without escapes, and a quotation mark ends a literal there:
// ("5"+Character(34)+" pipe").
std::string PlainLiteral(std::string_view text) {
  const std::string quote(SymbolText(kTextSymbol)), plus(OperatorText(kAdd));
  const std::string mark = quote + plus +
                           std::string(CommandName(static_cast<int16_t>(kCharacterCommand))) +
                           "(34)" + plus + quote;
  std::string literal = quote;
  // Each quotation mark closes the literal, adds the character and opens a new literal. A text
  // that ends in one therefore ends in an empty literal: 5" becomes ("5"+Character(34)+"").
  for (const char c : text) c == '"' ? literal += mark : literal += c;
  literal += quote;
  // The parentheses keep the sum together when the literal is an operand of a larger formula; a
  // text without quotation marks needs none.
  return text.find('"') == std::string_view::npos ? literal : "(" + literal + ")";
}

std::string PlainFormula(TableDefinition table, Handle tokens) {
  std::string formula;
  TokenRecord token;
  const auto end = static_cast<int32_t>(TokensOf(tokens).size());
  for (int32_t offset = 0; offset < end;) {
    ReadNextToken(tokens, token, offset);
    // Only text literals take the plain route; all other tokens are written as they are displayed.
    // ReadNextToken moves the offset on, which is what ends the loop.
    const bool isText = token.kind == kLiteralToken && token.literal == kZvAlpha;
    formula += isText ? PlainLiteral(token.text.View()) : FormatValueForDisplay(table, token).text;
  }
  return formula;
}

void EditFormulaOfVariable(CommandParams& params) {
  const uint8_t type = GetArgumentType(params, 2);
  if (type != kZvText && type != kZvString && type != kZvAlpha) return SetOK(false);
  const TableDefinition table = GetTable(ArgTable(params, 1));
  const OwnedHandle tokens = NewTokenStream();
  // The order counts: the text must have become tokens before the editor opens on them, and the
  // editor works on that same stream, which is read back below.
  const bool isAccepted =
      tokens && TokenizeLine(table, tokens.get(), ValueText(GetArgumentValue(params, 2))) &&
      OpenFormulaEditor(table, tokens.get(), FormulaUse::kValue);
  // Unless the user accepts, the variable keeps its old text.
  if (isAccepted) SetVariableArgumentString(params, 2, PlainFormula(table, tokens.get()));
  SetOK(isAccepted);
}

// In the place of the statement: it sees what that sees, also the local variables.
void ExecuteText(CommandParams& params) {
  const OwnedHandle tokens = NewTokenStream();
  if (!params.statementContext) return;
  // A lack of memory and a text that cannot be tokenized raise the same error.
  if (!tokens || !TokenizeLine(StatementTable(params), tokens.get(), ArgText(params, 1)))
    return RaiseError(params, kNotAStatementError);
  // The formula is given the bare handle, so `tokens` has to stay alive until the execution
  // returns.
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
