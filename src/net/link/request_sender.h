// What all requests share: waiting for the connection, the log, the counters, a busy server, and a
// second try after a reconnection.
#pragma once

#include "net/link/connection_hold.h"
#include "net/link/server_reply.h"

namespace zv {

// Takes the connection unless it is held already, and leaves it held: a progress exchange or more
// data may follow.
ServerReply SendRequest(ConnectionHold& connection, const ServerRequest& request);
// Doesn't wait for the answer. Whoever takes the connection next sees to it that it was heard.
void SendUnanswered(ConnectionHold& connection, const ServerRequest& request);
// The answers wait for the same requests of SendRequest, which are those that count.
void SendAhead(ConnectionHold& connection, std::span<const ServerRequest> requests);
void ForgetAhead(ConnectionHold& connection, RequestCode request);  // what nobody has waited for

}  // namespace zv
