#pragma once

// The format that old databases keep their forms in. It is read, and never written.

#include <string_view>

#include "tools/formcomp/form_description.h"

namespace zv {

bool IsCompactForm(std::string_view data);

// Its objects have no names: they are called after their variables, or numbered. Throws
// std::runtime_error when it is damaged.
FormDescription ReadCompactForm(std::string_view data);

}  // namespace zv
