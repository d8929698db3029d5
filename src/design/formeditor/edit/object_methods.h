// The methods of form objects, which are resources of their own; a form only names them.
#pragma once

#include "design/formeditor/layout_editor.h"

namespace zv {

bool CanOpenMethod(const LayoutEditor& editor);  // one object is selected that has events
// Makes an empty one when the object has none.
void OpenSelectedMethod(LayoutEditor& editor);

// When the editor closes: those that no object of the stored form names any more.
void RemoveUnusedMethods(const LayoutEditor& editor);

}  // namespace zv
