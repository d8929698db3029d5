#pragma once

// Forms as the program stores them: a document of chunks, page by page.

#include "tools/formcomp/form_description.h"

namespace zv {

std::string WriteForm(const FormDescription& form);

}  // namespace zv
