// What is dropped into a form becomes an object of it: a field, a form, a picture, a choice list.
// A form over a subform is shown by that one, and a picture over a button becomes the button's.
#pragma once

#include <memory>

#include "design/common/design_item.h"
#include "design/formeditor/layout_editor.h"

namespace zv {

bool BecomesObject(const DesignItem& item, const LayoutEditor& editor);

struct PlannedDrop {
  std::unique_ptr<LayoutObject> object;  // null: the form doesn't take it
  Rect bounds{};                         // of a new one; empty: the usual size, from its corner on
  ObjectKey target = 0;                  // whose next version the object is; 0: it is new
};
PlannedDrop PlanDrop(const DesignItem& item, const LayoutEditor& editor, Point place);
void InsertItem(const DesignItem& item, LayoutEditor& editor, Point place);  // and selects it

}  // namespace zv
