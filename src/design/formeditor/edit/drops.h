// What is dropped into a form becomes an object of it: a field, a form, a picture, a choice list.
#pragma once

#include "design/common/design_item.h"
#include "design/formeditor/layout_editor.h"

namespace zv {

bool BecomesObject(const DesignItem& item, const LayoutEditor& editor);
// With its corner there, and selected. A picture over a 3D button becomes that of the button.
void InsertItem(const DesignItem& item, LayoutEditor& editor, Point place);

}  // namespace zv
