/*
 * Maps numbers to sessions and to the connections that carry them. Connect reuses a connection
 * with the same address and encryption, or makes one, and opens a new channel on it; Step then
 * drives the connections and erases those that are over. For accepted connections, TakeOpened
 * hands out the sessions that clients open, and GoOn joins a returning client with its older
 * connection. Both maps draw their numbers from one counter, so a session and a connection never
 * share one.
 */
#include "net/tcp/server_sessions.h"

#include <netinet/in.h>

#include <algorithm>

#include "net/crypto/crypto_bundle.h"

namespace zv {
namespace {

// Who trusts one authority alone would be deceived by a server that asks for no encryption. Those
// of this machine may do without.
bool MustEncrypt(const Security& security, const ServerAddress& address) {
  // The highest byte is compared with 127: 0x7F000001 >> 24 is 0x7F, so the whole range 127.x.x.x
  // counts as this machine.
  const bool isOurs = address.ip >> 24 == IN_LOOPBACKNET;
  return security.UsesClientSSL() || (!isOurs && !SSLAuthorityFile().empty());
}

}  // namespace

TcpChannel* ServerSessions::Find(intptr_t session) const {
  const auto found = fSessions.find(session);
  return found == fSessions.end() ? nullptr : found->second.get();
}

TcpConnection* ServerSessions::FindConnection(intptr_t number) const {
  const auto found = fConnections.find(number);
  return found == fConnections.end() ? nullptr : found->second.get();
}

intptr_t ServerSessions::Add(std::unique_ptr<TcpConnection> connection) {
  // Counting up before the use makes 1 the first number, so 0 never stands for an entry.
  fConnections.emplace(++fLastNumber, std::move(connection));
  return fLastNumber;
}

intptr_t ServerSessions::Add(std::unique_ptr<TcpChannel> channel) {
  fSessions.emplace(++fLastNumber, std::move(channel));
  return fLastNumber;
}

ServerSessions::Connections::iterator ServerSessions::FindServer(const ServerAddress& address,
                                                                 bool isSecure) {
  return std::find_if(fConnections.begin(), fConnections.end(), [&](const auto& entry) {
    return entry.second->IsToServer() && entry.second->LeadsTo(address, isSecure);
  });
}

int32_t ServerSessions::Connect(NetworkCallBlock& call) {
  if (call.address == 0) return kZvNetNoSession;
  const ServerAddress& address = *reinterpret_cast<const ServerAddress*>(call.address);
  Security* security = fSettings.security && MustEncrypt(*fSettings.security, address)
                           ? fSettings.security
                           : nullptr;
  if (call.length == kZvNetReconnect) return Reconnect(address, security != nullptr);

  auto found = FindServer(address, security != nullptr);
  if (found == fConnections.end()) {
    auto connection =
        std::make_unique<TcpConnection>(address, security, fSettings.KeepAliveTicks());
    if (!connection->HasSocket()) return kZvNetNoSession;
    found = fConnections.find(Add(std::move(connection)));
  }
  TcpConnection& connection = *found->second;
  connection.SetKeepAlive(fSettings.KeepAliveTicks());

  std::unique_ptr<TcpChannel> channel = connection.NewChannel();
  if (!channel) return kZvNetNoSession;
  // The reference stays good after the move: the map takes over the ownership, while the channel
  // itself stays where it is.
  TcpChannel& opened = *channel;
  call.session = Add(std::move(channel));
  call.connection = found->first;
  call.name = call.label = connection.ServerGreeting().databaseName;
  return opened.Open(call);
}

int32_t ServerSessions::Reconnect(const ServerAddress& address, bool isSecure) {
  const auto found = FindServer(address, isSecure);
  if (found == fConnections.end()) return kZvNetNoSession;
  if (found->second->Reconnect()) return 0;
  fConnections.erase(found);
  return kZvNetNoSession;
}

int32_t ServerSessions::Close(NetworkCallBlock& call) {
  const auto found = fSessions.find(call.session);
  if (found == fSessions.end()) return kZvNetNoSession;
  // Closing comes first, as only here can the call get its result; the destructor that erase runs
  // then finds no connection and does nothing.
  const int32_t result = found->second->Close(&call);
  fSessions.erase(found);
  return result;
}

bool ServerSessions::Step() {
  bool hasMoved = false, hasLost = false;
  for (auto entry = fConnections.begin(); entry != fConnections.end();) {
    TcpConnection& connection = *entry->second;
    const TcpConnection::Turn turn = connection.Step(fSettings.reconnects);
    hasMoved |= turn != TcpConnection::Turn::kQuiet;
    fHasReconnected |= connection.TakeHasReconnected();
    const bool isOver = turn == TcpConnection::Turn::kOver;
    // Erasing destroys what `connection` refers to, so everything asked of it has to come before.
    entry = isOver ? fConnections.erase(entry) : std::next(entry);
    hasLost |= isOver;
  }
  // Nobody has been told of those that never opened.
  if (hasLost)
    std::erase_if(fSessions, [](const auto& entry) { return entry.second->NeverOpened(); });
  return hasMoved;
}

bool ServerSessions::TakeOpened(NetworkCallBlock& call) {
  for (const auto& [number, connection] : fConnections) {
    std::unique_ptr<TcpChannel> channel = connection->TakeOpened();
    if (!channel) continue;
    call.session = Add(std::move(channel));
    call.connection = number;
    return true;
  }
  return false;
}

bool ServerSessions::GoOn(intptr_t number) {
  TcpConnection* newer = FindConnection(number);
  if (!newer || !newer->WantsToGoOn()) return false;
  for (const auto& [olderNumber, older] : fConnections) {
    const bool isSameClient = !older->IsToServer() && older->Address().ip == newer->Address().ip;
    if (older.get() == newer || !isSameClient) continue;
    // The older connection keeps its number, so whoever holds that number still finds it. The
    // newer one may be erased only after it was taken over, and inside the loop only because the
    // loop is left at once.
    older->GoOnWith(*newer);
    fConnections.erase(number);
    return true;
  }
  return false;
}

}  // namespace zv
