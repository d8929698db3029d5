// The dialog in which the user changes the settings of the database and of this machine.
#pragma once

namespace zv {

// What he changed is felt at once. While another client has the dialog open, only an alert says so.
void RunPreferencesDialog();

}  // namespace zv
