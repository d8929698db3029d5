// What follows from the kind of the selected objects.
#pragma once

#include "design/formeditor/layout_editor.h"

namespace zv {

void SelectSimilar(LayoutEditor& editor);  // all of the page of the kind of the first one

// New objects of its kind look like the selected one from now on.
bool HasPossibleTemplate(const LayoutEditor& editor);
void UseSelectedAsTemplate(LayoutEditor& editor);

// Id of the form that the selected subform shows, or opens for a record; 0: none.
int16_t FormOfSelected(const LayoutEditor& editor);
void OpenSelectedSubform(LayoutEditor& editor);

}  // namespace zv
