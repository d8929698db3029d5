#pragma once

namespace zv {

// Documents turned into others by style sheets.
void InstallXsltCommands();

}  // namespace zv
