#pragma once

// Stored forms as descriptions, and descriptions as sources: what is in a file can be read, and
// compiled again.

#include <string_view>

#include "tools/formcomp/form_description.h"

namespace zv {

// In either format. Name, id and methods stand beside the form's data. Throws std::runtime_error
// when it is damaged.
FormDescription ReadStoredForm(std::string_view data);

// Fields and tables appear by their numbers.
std::string PrintForm(const FormDescription& form);

}  // namespace zv
