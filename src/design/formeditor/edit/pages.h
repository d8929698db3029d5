// The pages of a form. Page 0, which shows behind every other one, always stays.
#pragma once

#include "design/formeditor/layout_editor.h"

namespace zv {

void InsertPage(LayoutEditor& editor);  // behind the one that shows, which is the new one then
bool CanDeletePage(const LayoutEditor& editor);
void DeletePage(LayoutEditor& editor);  // with all of its objects

}  // namespace zv
