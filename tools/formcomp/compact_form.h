#pragma once

// The format that old databases keep their forms in. New forms are only written so to be tried.

#include <string_view>

#include "tools/formcomp/form_description.h"

namespace zv {

// Its objects have no names: they are called after their variables, or numbered. Throws
// std::runtime_error when it is damaged.
FormDescription ReadCompactForm(std::string_view data);

// Without what the format has no room for. Throws SourceError for kinds and colours that it lacks.
std::string WriteCompactForm(const FormDescription& form);

}  // namespace zv
