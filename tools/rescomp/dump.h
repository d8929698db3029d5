#pragma once

#include "platform/files/res_file.h"

namespace zv {

// A resource file as source text; compiled again it gives the same bytes.
std::string DumpAsSource(const ResFile& file);

// A Mac Roman text as sources write it.
std::string Quoted(std::string_view text, char quote = '"');

}  // namespace zv
