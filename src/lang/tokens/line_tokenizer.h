// Lines of the language that were typed as 8-bit text: expressions in dialogs, formulas, and
// methods.
#pragma once

#include <string_view>
#include <vector>

#include "data/structure/table_definition.h"
#include "lang/tokens/token_stream.h"
#include "lang/tokens/token_text.h"

namespace zv {

// In methods and in the formula editor, texts can hold \" \' \? \\ \n \r \t, and \x00 to \x1f.
enum class TextEscapes : bool { kNone, kRead };

// Replaces the tokens of the stream. Nothing typed is an error: what means nothing becomes
// unresolved text, or a variable. False: the line is too long or memory is short, see LastError;
// the stream stays as it was.
bool TokenizeLine(TableDefinition defaultTable, Handle tokens, std::string_view text,
                  TextEscapes escapes = TextEscapes::kNone, Notation notation = Notation::kOfCode);

struct LexedLine {
  TokenWriter tokens;
  std::vector<TextRun> runs;  // of the text, one for each token
  bool hasOpenText = false;   // the line ends inside one
};
// A line of a method, see method_line.h. Fields of the table or subtable that is its home need no
// brackets, and carry no table number.
LexedLine ReadMethodLine(const ZvFieldReference& home, std::string_view text);

// Whether a method can have the name: in others it stands for nothing else, nor for several things.
bool IsOneName(PView name);

// Where a name stands alone, a number means itself, whatever fields and methods are called.
bool ReadsAsNumber(std::string_view name);

// The first token, for fields that a user or a plug-in names.
TokenRecord TokenizeAndReadFirst(PView text);

}  // namespace zv
