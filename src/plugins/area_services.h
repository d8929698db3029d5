#pragma once

namespace zv {

// Areas and windows ask the program for titles, and to be told of changes.
void InstallAreaServices();

}  // namespace zv
