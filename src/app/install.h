// Puts the program together.
#pragma once

namespace zv {

// Lets every room give the rooms below it what they ask for. Once, before anything else but the
// screen.
void InstallProgram();

}  // namespace zv
