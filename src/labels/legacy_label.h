// Labels of long ago: a record of a fixed size with lines of fields.
#pragma once

#include <string_view>

#include "labels/label.h"

namespace zv {

bool IsLegacyLabel(std::string_view bytes);
// False: it can't be read, and the label stays as it is.
bool ConvertLegacyLabel(std::string_view bytes, Label& label);

}  // namespace zv
