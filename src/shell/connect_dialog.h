#pragma once

namespace zv {

// Lets the user choose a server when a database is to be opened: see connect_flow.h.
void InstallConnectDialog();

}  // namespace zv
