// Commands on dates and times.
#pragma once

namespace zv {

void InstallDateCommands();

}  // namespace zv
