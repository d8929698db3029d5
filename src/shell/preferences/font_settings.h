// The font in which the program writes into the windows of the database.
#pragma once

#include <string>

namespace zv {

std::string FontsOfNewStructure();  // as it stores them, 'xfon' 0

}  // namespace zv
