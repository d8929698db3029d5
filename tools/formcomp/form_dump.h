#pragma once

#include <string>
#include <string_view>

#include "platform/files/res_file.h"

namespace zv {

// The forms of a resource file as sources; without a name all of them. Throws std::runtime_error.
// Methods need OpenLanguage; the names of a database's fields aren't in the file, so they are
// missing in its methods.
std::string DumpForms(const ResFile& file, std::string_view name);

}  // namespace zv
