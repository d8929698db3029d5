// The window that shows all that the database is made of.
#pragma once

namespace zv {

void OpenExplorer();  // or brings it to the front

void InstallExplorer();

}  // namespace zv
