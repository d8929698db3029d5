// What a visitor has entered into the page of a form.
#pragma once

#include <vector>

#include "forms/runtime/entry/saisierec.h"
#include "web/forms/form_page.h"
#include "web/handlers/form_data.h"
#include "web/server/web_context.h"

namespace zv {

std::vector<PostedPart> ReadPostedForm(const VWebContext& request);

// As if he had typed into the form what he has changed on the page, and then pressed the button.
// `taken`: what the page had; the form may hold other values by now. When it refuses a value, that
// and what he has changed behind it come back, for the next pages to show them. `refused`: objects
// whose methods have seen such a value, until they accept one. `mayEnter`: else all of it comes
// back, and only buttons that leave the form are pressed.
WebInputValues WebApplyPostedValues(saisierec& entry, const std::vector<PostedPart>& posted,
                                    const WebInputValues& taken, std::vector<ObjectGuard>& refused,
                                    bool mayEnter);

// What he has changed on it.
WebInputValues WebChangedValues(const std::vector<PostedPart>& posted, const WebInputValues& taken);

}  // namespace zv
