// The program's own dialogs run their forms as entries.
#pragma once

namespace zv {

void InstallDialogForms();  // into gDialogForms

}  // namespace zv
