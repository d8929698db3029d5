#pragma once

namespace zv {

void InstallMethodPreferences();

}  // namespace zv
