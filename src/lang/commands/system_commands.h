// Commands that tell where things are and what the program runs on.
#pragma once

namespace zv {

void InstallSystemCommands();

}  // namespace zv
