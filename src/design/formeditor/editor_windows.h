// The windows of the form editor. They open as the documents of 'FOZv' (design_document.h): from
// the Explorer, and from whatever shows a form.
#pragma once

#include <cstdint>

#include "design/common/design_document.h"

namespace zv {

class LayoutEditor;

// Null: the form isn't open.
LayoutEditor* FindFormEditor(int16_t form);

void InstallFormEditor();

}  // namespace zv
