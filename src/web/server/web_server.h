// The web server of the program: it publishes the database that is open.
//
// One process listens. It takes all visitors and reads the first lines of their requests side by
// side; each request then goes to a process that answers it, closes the connection and waits for
// the next one.
#pragma once

#include <cstdint>

#include "toolbox/core/processes.h"

namespace zv {

struct WebServer {
  ProcessNumber listener = 0;  // 0: it doesn't run
  int16_t component = 0;       // for TCP
  bool isStopping = false;     // nothing is taken or sent any more

  // Since it started.
  int32_t requests = 0, mostProcesses = 0;
  int32_t sessions = 0, timedOutSessions = 0;
  uint32_t started = 0;  // ticks
};
inline constinit WebServer gWebServer;

// False: it doesn't run, and the user has been told why. With the database it starts only when the
// settings want that, and answers True without.
enum class WebStart : bool { kAsked, kWithDatabase };
bool StartWebServer(WebStart start);
// Waits until all its processes have ended.
void StopWebServer();

// Opens the home page in the user's browser.
void TestWebServer();

void InstallWebServer();

}  // namespace zv
