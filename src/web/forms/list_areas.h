// The form of a list, divided for a page: what of it is a column of the table, and what stands
// above and below.
#pragma once

#include <vector>

#include "forms/model/runtime/entry_host.h"
#include "web/forms/form_page.h"

namespace zv {

// In the order in which they are read.
struct WebListArea {
  Rect bounds{};  // where the objects' places begin
  std::vector<FormObjectRecord*> objects;
};

struct WebListAreas {
  // As the rectangles of the form divide its row and its header, and upright lines those.
  std::vector<WebListArea> columns, headings;
  WebListArea above, below;
  bool hasButton = false;  // below
};
WebListAreas BuildWebListFormAreas(const WebFormPage& page, const ListBands& bands);

}  // namespace zv
