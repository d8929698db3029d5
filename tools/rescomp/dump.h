#pragma once

#include "platform/files/res_file.h"

namespace zv {

// A resource file as source text; compiled again it gives the same bytes.
std::string DumpAsSource(const ResFile& file);

}  // namespace zv
