// The code in a macro computes what is inserted. It runs as a method does, in a process of its own,
// and finds the method in variables:
//
//   _textSel, _blobSel, _selLen           what is selected; longer than 31999, only the BLOB has it
//   _textMethod, _blobMethod, _methodLen  the whole method
//
// It answers in _textReplace or _blobReplace, and sets _action: 1 the text, 2 the BLOB takes the
// place of the code; 3 and 4 the same for the whole method; 0 nothing is inserted.
#pragma once

#include <cstdint>
#include <string>

namespace zv {

struct MacroCodeResult {
  int16_t action = 0;
  std::string text;
};
// Waits for it. Escape stops it; the answer then is "nothing".
MacroCodeResult RunMacroCode(std::string code, std::string selection, std::string method);

}  // namespace zv
