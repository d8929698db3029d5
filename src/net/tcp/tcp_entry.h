// The program's own network component. It speaks TCP: with servers, for all processes, and with the
// web. Everything is done by polling; pending calls are completed in idle calls.
#pragma once

#include "zvnet.h"

namespace zv {

void TcpComponentEntry(NetworkCallBlock* call);

// Makes it the component that the program brings along.
void InstallTcpComponent();

}  // namespace zv
