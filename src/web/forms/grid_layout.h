// Objects of a form in a table of small cells, for browsers that know no styles.
#pragma once

#include <vector>

#include "web/forms/form_page.h"
#include "web/forms/html_writer.h"

namespace zv {

bool StandsRight(FormObjectRecord& object);  // its text, within its place

// `origin`: of the table, in the form.
void WriteObjectTable(const WebFormPage& page, const std::vector<FormObjectRecord*>& objects,
                      HtmlWriter& html, Point origin = {});

}  // namespace zv
