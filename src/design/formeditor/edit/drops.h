// Tables, fields and pictures that are dropped into a form become objects of it.
#pragma once

#include "design/common/design_item.h"
#include "design/formeditor/layout_editor.h"

namespace zv {

bool BecomesObject(const DesignItem& item, const LayoutEditor& editor);
// With its corner there, and selected.
void InsertItem(const DesignItem& item, LayoutEditor& editor, Point place);

}  // namespace zv
