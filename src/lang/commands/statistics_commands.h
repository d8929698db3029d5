// Commands that calculate with the values of a field in many records.
#pragma once

namespace zv {

void InstallStatisticsCommands();

}  // namespace zv
