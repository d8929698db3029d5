// The page of the preferences where the settings of the web server are changed.
#pragma once

namespace zv {

void InstallWebPreferences();

}  // namespace zv
