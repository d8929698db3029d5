// The rows of a list as those of a table: a column for each area of its form.
#pragma once

#include <functional>
#include <string>

#include "forms/runtime/list/subform_context.h"
#include "web/forms/form_page.h"
#include "web/forms/list_areas.h"

namespace zv {

void WriteArea(const WebFormPage& page, const WebListArea& area, HtmlWriter& html);

// What leads to the record of a row.
struct RowLink {
  std::function<void(int32_t row)> writeCell;       // in front of the others
  std::function<std::string(int32_t row)> address;  // of a link around the row's texts
};
// Between the tags of the table.
void WriteRows(const WebFormPage& page, VFormListContext& list, const WebListAreas& areas,
               const DrawnRows& rows, const RowLink& link, HtmlWriter& html);

sousrec* SubformList(VFormObject* object);  // null: it shows none
// A list within a form. Its rows lead to their records, if they do so on the screen.
void WriteSubform(const WebFormPage& page, VFormObject& object, HtmlWriter& html);

}  // namespace zv
