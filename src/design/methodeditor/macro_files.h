// Macros: pieces of methods that users have given names. They write them into texts:
//
//   <macro name="Head" short="head"><text>` <method-name/>, <date format="7"/>
//   <cursor/></text></macro>
//
// What a text between <METHOD> and </METHOD> computes is inserted in its place. The words are texts
// of the program ('STR#' 187).
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace zv {

enum class MacroPart : uint8_t {
  kText,
  kSelection,
  kCaret,
  kUser,   // of the database
  kLogin,  // of the system
  kDate,
  kTime,
  kMethodName,
  kClipboard,  // 0: that of the system
};
struct MacroPiece {
  MacroPart part = MacroPart::kText;
  int32_t number = 0;  // of a clipboard, or the format of a date or time
  std::string text;
};
using MacroText = std::vector<MacroPiece>;

struct ME_Macro {
  std::string name;
  std::string abbreviation;  // that stands for it while somebody types
  MacroText before, code, behind;
  bool hasCode = false;  // else all of it is `before`
  bool isInMenus = true;
  bool isOffered = true;  // among the names that may be meant
};
using ME_MacroArray = std::vector<ME_Macro>;

// Those of a whole file, with any line ends. The first one without its end is the last that counts.
ME_MacroArray ReadMacros(std::string_view text);

// What runs in a macro may say where the caret goes, too. Takes the last such mark out of the text;
// npos: there is none.
size_t TakeCaretMark(std::string& text);

}  // namespace zv
