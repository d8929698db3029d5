// Names of elements, and paths that lead from one to another: "/Firm/Person[2]/Name".
#pragma once

#include <string_view>

namespace zv {

// In the program's character set.
bool IsXmlNameString(std::string_view name);
// Names with a "/" between them and perhaps around them, each with an index from 1 on.
bool IsValidElementPath(std::string_view path);

}  // namespace zv
