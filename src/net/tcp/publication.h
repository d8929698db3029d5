// Being a server for other clients: letting them connect, and being found by them.
#pragma once

#include <cstdint>
#include <memory>

#include "net/tcp/discovery.h"
#include "net/tcp/server_sessions.h"
#include "net/tcp/tcp_settings.h"
#include "toolbox/core/pstring.h"
#include "zvnet.h"

namespace zv {

class Publication {
 public:
  Publication(const TcpSettings& settings, ServerSessions& sessions)
      : fSettings(settings), fSessions(sessions) {}

  [[nodiscard]] int32_t Publish(PView databaseName);  // answers 0 or a ZvNetError
  void Stop();
  // Clients are turned away, and don't find us.
  void Pause(bool isPaused) { fIsPaused = isPaused; }

  // Lets one client connect, with its address and port in the call. Then, or when none waits, the
  // next session that a client has opened.
  int32_t Accept(NetworkCallBlock& call);

 private:
  void AcceptClient(NetworkCallBlock& call);

  const TcpSettings& fSettings;
  ServerSessions& fSessions;
  PStr<63> fDatabaseName;
  std::unique_ptr<TcpSocket> fListener;
  std::unique_ptr<ServerAnnouncement> fAnnouncement;
  bool fIsPaused = false;
};

}  // namespace zv
