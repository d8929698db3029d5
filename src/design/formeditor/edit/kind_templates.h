// What new objects look like: each takes the settings of the object of its kind that the user chose
// last as the model. They are kept on this machine, for all databases.
#pragma once

#include "design/formeditor/layout_editor.h"

namespace zv {

bool CanBeTemplate(const LayoutObject& object);  // groups and list boxes have parts of their own
void StoreAsKindTemplate(const LayoutObject& object);

void ForgetKindTemplates();

// All but its place, its names, its data and its method. Nothing changes without a template.
std::unique_ptr<LayoutObject> WithKindTemplate(std::unique_ptr<LayoutObject> object);

}  // namespace zv
