#include "net/link/request_sender.h"

#include <cstdlib>
#include <memory>
#include <tuple>

#include "net/components/network_call.h"
#include "net/link/busy_server_dialog.h"
#include "net/link/keep_alive.h"
#include "net/link/link_host.h"
#include "net/link/request_link.h"
#include "net/link/request_log.h"
#include "net/link/server_connection.h"
#include "platform/base/clock.h"

namespace zv {
namespace {

constexpr int16_t kServerBusy = -9976;
constexpr int32_t kPeriodTicks = 180;

struct RunningPeriod {
  uint32_t start = 0;
  RequestStatistics::Period begin;  // the bytes counted before it
  int32_t requests = 0;
};
RunningPeriod gPeriod;

void CountRequest() {
  ++gRequestStatistics.requests;
  ++gLinkHost.Current().requestCount;
  if (!gNetworkStatistics.isOn) return;
  ++gPeriod.requests;
  const uint32_t now = TickCount();
  if (std::abs(static_cast<int32_t>(now - gPeriod.start)) <= kPeriodTicks) return;
  const int64_t sent = gNetworkStatistics.bytesSent, received = gNetworkStatistics.bytesReceived;
  gRequestStatistics.last = {gPeriod.requests, sent - gPeriod.begin.bytesSent,
                             received - gPeriod.begin.bytesReceived};
  gPeriod = {now, {0, sent, received}, 0};
}

// A server that is busy answers with an error and wants the request once more.
ServerReply AskPatiently(ServerConnection& connection, const ServerRequest& request) {
  ServerReply reply = connection.Ask(request);
  if (reply.Error() != kServerBusy) return reply;
  BusyServerDialog dialog(ConnectionOwner());
  while (reply.Error() == kServerBusy && dialog.Wait()) reply = connection.Ask(request);
  return reply;
}

// What nobody waited for may have met a busy server, or got lost with a connection that is back.
int16_t TakeConnection(ConnectionHold& connection) {
  if (connection.IsHeld()) return 0;
  if (const int16_t error = connection.Take(); error != 0) return error;
  for (const ServerConnection::Told& told : connection->TakeTold())
    if (told.error == kServerBusy || told.error == kZvNetReconnected)
      std::ignore = AskPatiently(*connection, {told.code, told.body});  // nobody waits for it
  return 0;
}

// What goes over a newer line, as for visitors behind a restart of the server, tells nothing of the
// one on which the program hears of changes.
void NoteExchange(const ConnectionHold& connection) {
  const std::shared_ptr<ServerConnection>& shared = gLinkHost.Application().connection;
  if (!shared || connection->Line() == shared->Line()) NoteServerExchange();
}

// What nobody waits for is left out while the server doesn't answer.
bool IsReadyToSend(ConnectionHold& connection) {
  if (gLinkHost.Current().alertShowing || TakeConnection(connection) != 0) return false;
  NoteExchange(connection);
  return true;
}

ServerReply SendOnce(ConnectionHold& connection, const ServerRequest& request) {
  if (gLinkHost.Current().alertShowing) return ServerReply(kZvNetConnectionLost);
  if (const int16_t error = TakeConnection(connection); error != 0) return ServerReply(error);
  NoteExchange(connection);
  ServerReply reply = AskPatiently(*connection, request);
  NoteExchange(connection);
  return reply;
}

}  // namespace

ServerReply SendRequest(ConnectionHold& connection, const ServerRequest& request) {
  RequestLogEntry entry(request);
  CountRequest();
  ServerReply reply = SendOnce(connection, request);
  // The connection was cut and is back, but the server has forgotten the request.
  if (reply.Error() == kZvNetReconnected) reply = SendOnce(connection, request);
  gProcessStatus->requestError = reply.Error();
  entry.Answered(connection.IsHeld() ? connection->LastHeader() : MessageHeader(), reply);
  return reply;
}

void SendUnanswered(ConnectionHold& connection, const ServerRequest& request) {
  const RequestLogEntry entry(request);
  CountRequest();
  if (IsReadyToSend(connection)) connection->Tell(request);
}

void SendAhead(ConnectionHold& connection, std::span<const ServerRequest> requests) {
  if (IsReadyToSend(connection)) connection->AskAhead(requests);
}

void ForgetAhead(ConnectionHold& connection, RequestCode request) {
  if (IsReadyToSend(connection)) connection->ForgetAhead(request);
}

}  // namespace zv
