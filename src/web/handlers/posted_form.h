// What a visitor has entered into the page of a form.
#pragma once

#include <vector>

#include "forms/runtime/entry/saisierec.h"
#include "web/handlers/form_data.h"

namespace zv {

// As if he had typed it into the form, and then pressed the button: what the form refuses stays as
// it was.
void WebApplyPostedValues(saisierec& entry, const std::vector<PostedPart>& posted);

}  // namespace zv
