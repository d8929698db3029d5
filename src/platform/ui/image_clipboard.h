// Pictures in the host's clipboard, as PNG. SDL passes on texts alone, so the desktop's own tools
// do this; without them pictures stay in the program.
#pragma once

#include <string>

namespace zv {

bool PutImageIntoClipboard(const std::string& png);  // false: it stays in the program
std::string TakeImageFromClipboard();                // empty: there is none

}  // namespace zv
