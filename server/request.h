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
  int16_t code;
  ByteReader body;
  ByteWriter reply;
};

// Who may ask; see logins.h.
enum class Right : uint8_t {
  kNone,      // a client that hasn't said who it is
  kIdentity,  // one where nobody has logged in yet
  kLogin,
  kObject,  // the same; the routine looks whether he has the right to the table, the resource
            // or the user that the request is about
  kDesign,
  kAdministration,
};

// A reader's faults are asked for before anything is changed: the dispatcher has only compared the
// body with the request's shortest one.
struct Request {
  RequestCode code;
  Right right;
  int32_t shortestBody;
  Result (*handle)(Call& call);
};

// Null when nobody serves the code.
const Request* FindRequest(int16_t code);

}  // namespace zv::server
