// Commands that send to documents and serial ports, and receive from them.
#pragma once

namespace zv {

void InstallChannelCommands();

}  // namespace zv
