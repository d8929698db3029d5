// Objects of a form where the form has them, for browsers that know styles.
#pragma once

#include <vector>

#include "web/forms/form_page.h"
#include "web/forms/html_writer.h"

namespace zv {

// In the head of each page with objects of forms: letters, links and the rows of lists look alike.
void WriteCommonStyles(HtmlWriter& html);
// For tables whose rows are those of a list.
constexpr char kRowsClass[] = "rows";

// In the head of the page: the place of each object, which is known by its number there.
void WriteObjectStyles(const std::vector<FormObjectRecord*>& objects, HtmlWriter& html);
void WritePlacedObjects(const WebFormPage& page, const std::vector<FormObjectRecord*>& objects,
                        HtmlWriter& html);

}  // namespace zv
