// The web server's ports and all connections that carry plain bytes. They go by numbers that are
// never used again.
#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <vector>

#include "net/tcp/stream_connection.h"
#include "net/tcp/tcp_settings.h"
#include "zvnet.h"

namespace zv {

class WebStreams {
 public:
  explicit WebStreams(const TcpSettings& settings) : fSettings(settings) {}

  // Each serves the selector of its name and answers the call's result.
  int32_t Listen(NetworkCallBlock& call);
  void StopListening();
  int32_t Poll(NetworkCallBlock& call);
  int32_t Open(NetworkCallBlock& call);
  int32_t Close(const NetworkCallBlock& call);

  StreamConnection* Find(intptr_t session) const;  // null: it is gone
  bool Step();                                     // true when something moved
  // A connection that was accepted since; false: none.
  bool TakeNew(NetworkCallBlock& call);

 private:
  struct Listener {
    std::unique_ptr<TcpSocket> socket;
    uint32_t pauseStart = 0;                           // ticks; 0: it takes visitors
    std::chrono::steady_clock::time_point lastVain{};  // when nobody waited
  };
  int32_t Accept(Listener& listener, bool isSecure);

  const TcpSettings& fSettings;
  Listener fListener, fSecureListener;
  std::vector<std::unique_ptr<StreamConnection>> fStreams, fClosing;
  intptr_t fLastNumber = 0;
};

}  // namespace zv
