// The commands on quick reports.
#pragma once

namespace zv {

void InstallReportCommands();

}  // namespace zv
