/*
 * Splits the formulas at the end of a statement into token lists and writes such lists into
 * streams of their own. A reader keeps its offset in the line, so each call of Next goes on behind
 * the separator that ended the formula before.
 */
#include "lang/commands/formula_args.h"

#include "lang/interp/run/command_args.h"

namespace zv {
namespace {

bool Opens(uint8_t kind) {
  return kind == kOpenParenthesis || kind == kOpenBrace || kind == kOpenCharacterIndex;
}
bool Closes(uint8_t kind) {
  return kind == kCloseParenthesis || kind == kCloseBrace || kind == kCloseCharacterIndex;
}

}  // namespace

FormulaReader::FormulaReader(const CommandParams& params, int n) {
  if (!HasArg(params, n) || params.args[n - 1].kind != CommandArgument::kFormula) return;
  fStream = params.statementContext->line;
  fOffset = params.args[n - 1].formulaStart;
  fIsAtEnd = !fStream;
}

std::vector<TokenRecord> FormulaReader::Next() {
  std::vector<TokenRecord> tokens;
  int depth = 0;
  while (!fIsAtEnd) {
    TokenRecord token;
    ReadNextToken(fStream, token, fOffset);
    // Separators inside brackets belong to the formula: f(a;b);c gives f(a;b) and then c.
    if (token.kind == kSeparator && depth == 0) break;
    // A closing bracket at depth 0 is not opened by the formula, so it ends the whole list.
    fIsAtEnd = token.kind == kEndOfLine || (Closes(token.kind) && depth == 0);
    if (fIsAtEnd) break;
    depth += Opens(token.kind) - Closes(token.kind);
    tokens.push_back(token);
  }
  return tokens;
}

OwnedHandle StreamOfTokens(const std::vector<TokenRecord>& tokens) {
  OwnedHandle stream = NewTokenStream();
  TokenWriter writer;
  for (const TokenRecord& token : tokens) writer.Append(token);
  if (!stream || !writer.Store(stream.get())) return nullptr;
  return stream;
}

}  // namespace zv
