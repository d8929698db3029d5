// The commands that scroll objects of forms, and go to them.
#pragma once

namespace zv {

void InstallFormCommands();

}  // namespace zv
