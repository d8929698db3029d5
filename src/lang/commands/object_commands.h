// The commands that change objects of forms, and read them.
#pragma once

namespace zv {

void InstallObjectCommands();

}  // namespace zv
