// Windows with libraries of form objects. Any number of them may be open.
#pragma once

#include "platform/files/file_types.h"

namespace zv {

// In the design process; each asks the user for the document.
void NewObjectLibrary();
void OpenObjectLibraryDialog();
// One that is open already comes to the front, also by a copy of its document.
void OpenObjectLibrary(const FSSpec& document);

void InstallObjectLibraries();

}  // namespace zv
