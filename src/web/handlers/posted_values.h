// What visitors send becomes values of the language.
#pragma once

#include "web/handlers/form_data.h"

namespace zv {

// Variables of the process, or all else: fields, and variables of all processes, which only those
// change who have logged in.
enum class PostedTo : bool { kProcess, kOthers };

// A name that is more than a variable or a field, with constant indexes at most, is ignored:
// nothing is run. So is what can't be changed. False: the value isn't one for that place, which
// stays as it was, or it is too long and was cut.
bool WebAssignPostedValue(const PostedPart& part, PostedTo places);

}  // namespace zv
