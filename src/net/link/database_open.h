// Opening a database: the connection, the login, and then everything that other rooms do for it.
#pragma once

#include <cstdint>

#include "net/link/connection_file.h"

namespace zv {

inline bool gDatabaseIsOpen = false;

// Connects the application's process and brings its local copies of the server's files up to date.
// The user has been told when it fails.
[[nodiscard]] bool ConnectToServer(const ConnectionBlock& server);

// False: nothing stays open.
[[nodiscard]] bool OpenDatabase(const ConnectionBlock& server);

}  // namespace zv
