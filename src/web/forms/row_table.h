// The rows of a list as those of a table: a column for each area of its form.
#pragma once

#include <functional>

#include "forms/runtime/list/list_context.h"
#include "web/forms/form_page.h"
#include "web/forms/list_areas.h"

namespace zv {

void WriteArea(const WebFormPage& page, const WebListArea& area, HtmlWriter& html);

// Between the tags of the table. `writeFirstCell` writes what leads to a record; none: the rows are
// shown only.
void WriteRows(const WebFormPage& page, VFormListContext& list, const WebListAreas& areas,
               const DrawnRows& rows, HtmlWriter& html,
               const std::function<void(int32_t row)>& writeFirstCell = {});

// A list within a form. What it shows can't be changed there.
void WriteSubform(const WebFormPage& page, VFormObject& object, HtmlWriter& html);

}  // namespace zv
