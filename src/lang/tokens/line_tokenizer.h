// Lines of the language that were typed as 8-bit text: expressions in dialogs, formulas, and the
// methods that tools compile.
#pragma once

#include <string_view>

#include "data/structure/table_definition.h"
#include "lang/tokens/token_stream.h"

namespace zv {

// Whether fields of the default table carry its number, or belong to whatever table the code runs
// for.
enum class DefaultTableNumber : bool { kIncluded, kLeftOut };

// Replaces the tokens of the stream. Nothing typed is an error: what means nothing becomes
// unresolved text, or a variable. False: the line is too long or memory is short, see LastError;
// the stream stays as it was.
bool TokenizeLine(TableDefinition defaultTable, Handle tokens, std::string_view text,
                  DefaultTableNumber number = DefaultTableNumber::kIncluded);

// The first token, for fields that a user or a plug-in names.
TokenRecord TokenizeAndReadFirst(PView text);

}  // namespace zv
