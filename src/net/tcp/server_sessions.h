// The sessions of all processes, and the connections that carry them: one for each server. Sessions
// and connections go by numbers that are never used again.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <utility>

#include "net/tcp/tcp_connection.h"
#include "net/tcp/tcp_settings.h"
#include "zvnet.h"

namespace zv {

class ServerSessions {
 public:
  explicit ServerSessions(const TcpSettings& settings) : fSettings(settings) {}

  // The answer is the call's result, as in all below.
  int32_t Connect(NetworkCallBlock& call);
  int32_t Close(NetworkCallBlock& call);
  // Null: there is no such session any more.
  TcpChannel* Find(intptr_t session) const;
  TcpConnection* FindConnection(intptr_t number) const;

  // True when something moved.
  bool Step();
  bool TakeHasReconnected() { return std::exchange(fHasReconnected, false); }

  // Of clients that connect to us.
  intptr_t Add(std::unique_ptr<TcpConnection> connection);
  // The next session that one of them has opened; false: none.
  bool TakeOpened(NetworkCallBlock& call);
  // The client of an older connection has come back with this one. True: it goes on.
  bool GoOn(intptr_t connection);

 private:
  using Connections = std::map<intptr_t, std::unique_ptr<TcpConnection>>;

  Connections::iterator FindServer(const ServerAddress& address, bool isSecure);
  int32_t Reconnect(const ServerAddress& address, bool isSecure);
  intptr_t Add(std::unique_ptr<TcpChannel> channel);

  const TcpSettings& fSettings;
  intptr_t fLastNumber = 0;
  Connections fConnections;
  std::map<intptr_t, std::unique_ptr<TcpChannel>> fSessions;  // go first, and tell connections
  bool fHasReconnected = false;
};

}  // namespace zv
