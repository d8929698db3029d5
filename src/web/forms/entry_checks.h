// Checks that browsers run when the visitor leaves an input. The form checks what is posted anyhow.
#pragma once

#include "forms/model/runtime/form_object.h"
#include "web/forms/html_writer.h"

namespace zv {

void WebWriteRangeCheckScript(HtmlWriter& html);  // once in a page
// Within the tag of an input, for a value of that type; nothing unless the settings want them.
void WebWriteRangeCheckAttribute(VFormObject& object, const ControlRecord& record, uint8_t type,
                                 HtmlWriter& html);

}  // namespace zv
