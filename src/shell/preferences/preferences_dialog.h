// The dialog in which the user changes the settings of the database and of this machine.
#pragma once

#include "shell/preferences/preference_pages.h"
#include "toolbox/core/pstring.h"

namespace zv {

// What he changed is felt at once. While another client has the dialog open, only an alert says so.
// It begins with the page of that name, or of that path, "/group/page"; none: with the one that
// showed last. False: it was cancelled.
bool RunPreferencesDialog(PView page = {});
bool RunPreferencesDialog(PreferenceFormPage page);

}  // namespace zv
