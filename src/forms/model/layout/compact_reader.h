// Forms that older versions saved: a list of elements for each page, nothing for all pages.
#pragma once

#include <string_view>

#include "forms/model/layout/form_layout.h"

namespace zv {

// A group and all groups in it become one. As far as it is sound, also with an error.
FormError ReadCompactForm(std::string_view data, FormLayout& form);
// The versions before had one page, and no head in front of it.
FormError ReadSinglePageForm(std::string_view data, FormLayout& form);

}  // namespace zv
