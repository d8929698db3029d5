// The paper that a form is laid out for. The form keeps it, and is printed on it.
#pragma once

#include "design/formeditor/layout_editor.h"
#include "toolbox/graphics/printing/print_record.h"

namespace zv {

PrintRecord PrintRecordOf(const LayoutEditor& editor);

// What fits on one sheet, in units of the form.
struct SheetSize {
  int32_t width = 0, height = 0;
};
SheetSize SheetOf(const LayoutEditor& editor);

// The user chooses another one, as a step.
void AskPageSetup(LayoutEditor& editor);

}  // namespace zv
