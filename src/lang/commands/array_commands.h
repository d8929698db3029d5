// Commands on arrays.
#pragma once

namespace zv {

void InstallArrayCommands();

}  // namespace zv
