// The dialog in which the user changes the settings of the database and of this machine.
#pragma once

#include "toolbox/core/pstring.h"

namespace zv {

// What he changed is felt at once. While another client has the dialog open, only an alert says so.
// It begins with the page of that name, or of that path, "/group/page"; none: with the first one.
// False: it was cancelled.
bool RunPreferencesDialog(PView page = {});

}  // namespace zv
