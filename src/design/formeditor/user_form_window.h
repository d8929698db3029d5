// The editor in which users change their copies of forms. The command that opens it waits for them.
#pragma once

namespace zv {

void InstallUserFormEditor();

}  // namespace zv
