#pragma once

// What a request handler gets and gives, and the results that clients know.

#include <cstdint>
#include <span>

#include "net/protocol/requests.h"
#include "platform/base/bytes.h"
#include "server/result.h"

namespace zv::server {

class Server;
class Session;

struct Call {
  Server& server;
  Session& session;
  ByteReader body;
  ByteWriter reply;
};

// A reader's faults are asked for before anything is changed: the dispatcher has only compared the
// body with the request's shortest one.
struct Request {
  RequestCode code;
  int32_t shortestBody;
  Result (*handle)(Call& call);
};

// Null when nobody serves the code.
const Request* FindRequest(int16_t code);

}  // namespace zv::server
