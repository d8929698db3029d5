// One object of a form as HTML.
#pragma once

#include "web/forms/form_page.h"
#include "web/forms/html_writer.h"

namespace zv {

// Nothing is written for what browsers have no element for, or the visitor may not see.
void WriteObjectAsHtml(const WebFormPage& page, const FormObjectRecord& object, HtmlWriter& html);

}  // namespace zv
