#pragma once

namespace zv {

// Calls of web services.
void InstallSoapCommands();

}  // namespace zv
