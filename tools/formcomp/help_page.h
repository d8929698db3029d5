// What methods and the texts of databases name by numbers, as tables of the program's help page.
// The texts are those that the program itself shows.
#pragma once

#include <string>

namespace zv {

// Adds them to the end of a page. The language is open (method_compiler.h).
std::string WithTablesOfNumbers(const std::string& page);

}  // namespace zv
