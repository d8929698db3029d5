// What the options of the component for TCP set, and what it encrypts with.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "cryptel.h"
#include "platform/base/clock.h"
#include "zvnet.h"

namespace zv {

struct TcpSettings {
  Security* security = nullptr;  // null: nothing can be encrypted

  uint16_t port = 19813;          // of servers, also for finding them
  uint16_t keepAliveSeconds = 0;  // between two signs of life; 0: none. A third of the time-out
  bool reconnects = false;
  bool sendsAtOnce = true;  // on accepted connections
  bool broadcasts = true;   // to find servers and to be found

  uint32_t KeepAliveTicks() const { return keepAliveSeconds * kTicksPerSecond; }

  uint16_t webPort = 80, secureWebPort = 443;
  uint32_t webAddress = 0;  // 0: all

  std::string publishedService = "Zv Server", searchedService = "Zv Server",
              soughtService = "Zv Server";  // searched: by browsing; sought: by name
  std::vector<std::string> acceptPatterns;

  // False: no such option, or one that isn't a setting.
  [[nodiscard]] bool Set(const NetworkCallBlock& call);
  [[nodiscard]] bool Get(NetworkCallBlock& call) const;
};

}  // namespace zv
