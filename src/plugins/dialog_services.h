#pragma once

namespace zv {

// Lets plug-ins and the dialogs of the toolbox run the program's forms.
void InstallDialogServices();

}  // namespace zv
