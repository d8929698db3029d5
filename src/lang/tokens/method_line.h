// A line of a method, as people write it and as it is stored.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "lang/tokens/token_stream.h"
#include "lang/tokens/token_text.h"

namespace zv {

// `home` is the table or subtable whose fields need no brackets: that of a form or its objects.
// {}: none.
TableDefinition DefinitionOfHome(const ZvFieldReference& home);

// From text to tokens.
struct CParser {
  void Lex(const ZvFieldReference& home, std::string_view typed);

  OwnedHandle tokens;         // none: the line is too long
  std::vector<TextRun> runs;  // of the typed text, one for each token
  bool hasOpenText = false;   // the line ends inside one, which the tokens don't tell
};

// From tokens to text, the way the language writes it. Whoever reads that gets the same tokens.
struct CTokens2Text {
  std::string ConvertAll(const ZvFieldReference& home, Handle tokens);

  std::vector<TextRun> runs;  // of that text, without gaps
};

// The kind of the first token, by which a line opens or closes a block; kEndOfLine: it has none.
uint8_t FirstTokenKind(Handle tokens);
// Whether what follows such a line belongs to it.
bool OpensBlock(uint8_t firstKind);
// By how many levels such a line, and what follows it, are moved.
int32_t IndentBefore(uint8_t firstKind);
int32_t IndentAfter(uint8_t firstKind);

// "a:=b" as "b:=a", with its comment. False: there is no assignment.
bool SwapAssignment(Handle tokens);

}  // namespace zv
