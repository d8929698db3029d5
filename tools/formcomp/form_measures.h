#pragma once

// The measures that the program's own dialogs share: rooms between buttons and around them, the
// sizes of buttons and fields, and where labels stand.

#include <string>
#include <vector>

#include "tools/formcomp/form_description.h"

namespace zv {

// What differs, "file:line: what". Windows that aren't modal have other needs, and forms that say
// why are left alone, too.
std::vector<std::string> CheckMeasures(const FormDescription& form);

}  // namespace zv
