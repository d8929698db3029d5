#pragma once

#include <string>
#include <string_view>

#include "platform/files/res_file.h"

namespace zv {

// The forms of a resource file as sources; without a name all of them. Throws std::runtime_error.
// Methods need OpenLanguage, and the database's tables in the same file.
std::string DumpForms(const ResFile& file, std::string_view name);

}  // namespace zv
