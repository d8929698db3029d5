// What visitors send becomes values of the language.
#pragma once

#include "web/handlers/form_data.h"

namespace zv {

// Variables of the process alone, or also those of all processes and fields.
enum class PostedTo : bool { kProcess, kEverything };

// A name that is more than a variable or a field, with constant indexes at most, is ignored:
// nothing is run. So is what can't be changed.
void WebAssignPostedValue(const PostedPart& part, PostedTo places);

}  // namespace zv
