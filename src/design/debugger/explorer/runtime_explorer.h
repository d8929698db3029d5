// A window that shows all processes while they run: what they do, their variables, and where they
// stop. For the designer and the administrator.
#pragma once

namespace zv {

void OpenRuntimeExplorer();  // or brings it to the front
void InstallRuntimeExplorer();

}  // namespace zv
