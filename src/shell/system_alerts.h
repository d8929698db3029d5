// Alerts for moments when the program's forms can't be opened.
#pragma once

namespace zv {

void InstallSystemAlerts();  // into DialogHost

}  // namespace zv
