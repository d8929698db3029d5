// Lines of the language that were typed as 8-bit text: expressions in dialogs, formulas, and the
// methods that tools compile.
#pragma once

#include <string_view>

#include "data/structure/table_definition.h"
#include "lang/tokens/token_stream.h"

namespace zv {

// In methods and in the formula editor, texts can hold \" \' \? \\ \n \r \t, and \x00 to \x1f.
enum class TextEscapes : bool { kNone, kRead };

// Replaces the tokens of the stream. Nothing typed is an error: what means nothing becomes
// unresolved text, or a variable. False: the line is too long or memory is short, see LastError;
// the stream stays as it was.
bool TokenizeLine(TableDefinition defaultTable, Handle tokens, std::string_view text,
                  TextEscapes escapes = TextEscapes::kNone);

// The first token, for fields that a user or a plug-in names.
TokenRecord TokenizeAndReadFirst(PView text);

}  // namespace zv
