#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "tests/support/server_process.h"

namespace zv {

// The whole program on a screen that nobody sees, with a script that plays its user (ui_test.h).
struct ClientRun {
  int status = -1;
  std::string errors;  // what it wrote there
};
// It opens the server's database; the user is the designer, who has no password.
ClientRun RunClient(const ServerProcess& server, std::string_view script);
// The client stops where the script says "pause", until `meanwhile` has returned.
ClientRun RunClientWithPause(const ServerProcess& server, std::string_view script,
                             const std::function<void()>& meanwhile);

}  // namespace zv
