// Commands on sets of records.
#pragma once

namespace zv {

void InstallSetCommands();

}  // namespace zv
