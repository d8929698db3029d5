// The process of the web server: it sleeps until a visitor comes. The main loop accepts the
// connection and hands it over.
#pragma once

#include <cstdint>

#include "toolbox/core/processes.h"

namespace zv {

struct WebListener {
  struct Connection {
    intptr_t session = 0, connection = 0;  // 0: none
    uint32_t peer = 0, local = 0;          // IPv4 addresses
  };

  ProcessNumber process = 0;  // 0: the web server doesn't run
  void (*stop)() = nullptr;   // ends it, while it runs
  bool isBusy = false;        // it takes no new connection
  bool isWoken = false;       // it runs, whatever it waits for
  // It has visitors of its own to look after.
  bool (*hasWork)() = [] { return false; };

  Connection pending;  // accepted by the main loop
  Connection handed;   // the listener's; it clears this

  // Of a plug-in that serves the web in place of the program. Null: there is none.
  bool (*pluginServes)() = nullptr;
  void (*pluginPolls)(int16_t networkResult) = nullptr;
};
inline constinit WebListener gWebListener;

}  // namespace zv
