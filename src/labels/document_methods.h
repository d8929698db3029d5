// Methods that came with a document. They can do anything to the records that are printed.
#pragma once

#include "labels/label.h"
#include "platform/ui/ui_windows.h"

namespace zv {

void NoteMethodOfDocument(const Label& label);
// Asks the user before the first time.
[[nodiscard]] bool MayRunMethodOf(const Label& label, WindowRef parent);

}  // namespace zv
