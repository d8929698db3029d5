// Pictures in the host's clipboard, as PNG. SDL passes on texts alone, so the desktop's own tools
// do this; without them pictures stay in the program.
#pragma once

#include <string>

namespace zv {

void PutImageIntoClipboard(const std::string& png);
std::string TakeImageFromClipboard();  // empty: there is none

}  // namespace zv
