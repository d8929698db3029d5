#include "net/link/request_link.h"

#include "net/link/connection_hold.h"
#include "net/link/request_sender.h"
#include "net/link/server_session.h"

namespace zv {
namespace {

int32_t AskParameter(bool set, int16_t table, int32_t selector, int32_t value) {
  ByteWriter body(ServerByteOrder());
  body.U8(set);
  body.U8(0);
  body.U16(static_cast<uint16_t>(table));
  body.U32(static_cast<uint32_t>(selector));
  body.U32(static_cast<uint32_t>(value));
  return sendxrequest(req_dbparam, body.View()).Reader(ServerByteOrder()).S32();
}

}  // namespace

ServerReply sendxrequest(RequestCode request, std::string_view body) {
  // A sign of life is not needed while others use the connection, nor as its first request.
  if (request == req_hello && (HasYetToConnect() || IsConnectionBusy())) {
    gProcessStatus->requestError = 0;
    return {};
  }
  ServerReply reply;
  {
    ConnectionHold connection;
    reply = SendRequest(connection, {request, body});
  }
  if (ConnectionOwner().yieldsAfterRequests) gProcesses.Yield();
  return reply;
}

void TellServer(RequestCode request, std::string_view body) {
  ConnectionHold connection;
  SendUnanswered(connection, {request, body});
}

void AskServerAhead(std::span<const ServerRequest> requests) {
  ConnectionHold connection;
  SendAhead(connection, requests);
}

void ForgetAnswersAhead(RequestCode request) {
  ConnectionHold connection;
  ForgetAhead(connection, request);
}

std::endian ServerByteOrder() { return gCurrentServer.byteOrder; }

int32_t ServerParameter(int16_t table, int32_t selector) {
  return AskParameter(false, table, selector, 0);
}

int32_t SetServerParameter(int16_t table, int32_t selector, int32_t value) {
  return AskParameter(true, table, selector, value);
}

}  // namespace zv
