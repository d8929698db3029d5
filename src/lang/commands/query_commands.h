// Commands that look for records.
#pragma once

namespace zv {

void InstallQueryCommands();

}  // namespace zv
