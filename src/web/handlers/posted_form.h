// What a visitor has entered into the page of a form.
#pragma once

#include <vector>

#include "forms/runtime/entry/saisierec.h"
#include "web/forms/form_page.h"
#include "web/handlers/form_data.h"

namespace zv {

// As if he had typed it into the form, and then pressed the button. When the form refuses a value,
// that and all behind it come back, for the next page to show them.
WebLeftValues WebApplyPostedValues(saisierec& entry, const std::vector<PostedPart>& posted);

// What he has changed in it.
WebLeftValues WebChangedValues(saisierec& entry, const std::vector<PostedPart>& posted);

}  // namespace zv
