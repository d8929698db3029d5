// The methods of form objects, which are resources of their own; a form only names them.
#pragma once

#include <cstdint>
#include <set>

#include "design/formeditor/layout_editor.h"

namespace zv {

// Of the selected objects and members of groups, or of selected columns.
bool CanOpenMethods(const LayoutEditor& editor);
// When none of them has one, the first gets an empty one.
void OpenSelectedMethods(LayoutEditor& editor);
bool HasMethods(const LayoutEditor& editor);  // one of the selected objects
void RemoveSelectedMethods(LayoutEditor& editor);

// The form's own.
bool CanOpenFormMethod(const LayoutEditor& editor);
void OpenFormMethod(LayoutEditor& editor);

// Before the editor closes: whether methods may go that no object of the stored form names any
// more, if they are among the `written` ones or still being written. Else the project gets them.
// False: they couldn't be stored, which the user knows.
[[nodiscard]] bool MayLeaveMethods(const LayoutEditor& editor, const std::set<int16_t>& written);
// When it closes: those that no object of the stored form names any more.
void RemoveUnusedMethods(const LayoutEditor& editor);

}  // namespace zv
