// Commands for methods that serve visitors: they read the request and choose the reply. Others
// start and stop the web server.
#pragma once

namespace zv {

void InstallWebCommands();

}  // namespace zv
