// The folder "Zv Extensions" beside the folder of the program, which holds what it reads or loads.
#pragma once

#include <string>

namespace zv {

std::string ExtensionsFolder();  // its full path; empty when the program's place is unknown

}  // namespace zv
