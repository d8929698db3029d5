// What SDL can't pass on by the host's clipboard goes through the desktop's own tools: pictures, as
// PNG, and long texts of other programs on X. Without the tools pictures stay in the program.
#pragma once

#include <string>

namespace zv {

bool PutImageIntoClipboard(const std::string& png);  // false: it stays in the program
std::string TakeImageFromClipboard();                // empty: there is none, or a text, too

// UTF-8. Empty: there is none that is too long for SDL. To be asked first, for SDL leaves who has a
// longer one waiting for ever, and waits a second itself.
std::string TakeLongTextFromX();

}  // namespace zv
