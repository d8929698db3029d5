// What a macro comes to in a method, and putting it there.
#pragma once

#include <optional>

#include "design/methodeditor/macro_files.h"
#include "design/methodeditor/method_document.h"

namespace zv {

struct MacroResult {
  std::string text;
  size_t caret = std::string::npos;  // in the text; npos: behind it
  bool replacesMethod = false;       // all of it
};
// Waits until the macro's own code, if it has any, has run. Nothing: it wants nothing inserted, or
// the user has stopped it.
std::optional<MacroResult> ExpandMacro(const ME_Macro& macro, const ME_Document& document,
                                       PView method);

// In place of a part of the method.
void InsertMacroResult(ME_Document& document, const TextRange& range, const MacroResult& result);

}  // namespace zv
