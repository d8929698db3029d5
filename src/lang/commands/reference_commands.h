// Commands that turn numbers of tables and fields into pointers and names, and back.
#pragma once

namespace zv {

void InstallReferenceCommands();

}  // namespace zv
