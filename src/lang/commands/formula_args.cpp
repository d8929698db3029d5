#include "lang/commands/formula_args.h"

#include "lang/interp/run/command_args.h"
#include "lang/interp/run/expression.h"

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
  const ExprCursor* cursor = HasArg(params, n) ? params.args[n - 1].formula : nullptr;
  if (!cursor) return;
  const CodeLine& line = cursor->Line();
  const auto index = &cursor->Peek() - line.tokens.data();
  fStream = line.stream;
  fOffset = index > 0 ? line.tokens[index - 1].end : 0;
  fIsAtEnd = !fStream;
}

std::vector<TokenRecord> FormulaReader::Next() {
  std::vector<TokenRecord> tokens;
  int depth = 0;
  while (!fIsAtEnd) {
    TokenRecord token;
    ReadNextToken(fStream, token, fOffset);
    if (token.kind == kSeparator && depth == 0) break;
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
