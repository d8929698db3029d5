#pragma once

// Answers clients that look for servers on their network.

#include <cstdint>
#include <string>

#include "server/loop.h"
#include "server/server_settings.h"

namespace zv::server {

class Discovery {
 public:
  // Does nothing when another server already answers on the port.
  Discovery(Loop& loop, uint16_t port, const Publication& publication);
  ~Discovery();
  Discovery(const Discovery&) = delete;
  Discovery& operator=(const Discovery&) = delete;

 private:
  void AnswerAll();

  Loop& fLoop;
  int fSocket;
  std::string fAnswer;
};

}  // namespace zv::server
