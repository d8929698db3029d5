#pragma once

// What a request handler gets and gives, and the results that clients know.

#include <cstdint>
#include <span>

#include "platform/base/bytes.h"

namespace zv {

class Server;
class Session;

enum Result : int16_t {
  kDone = 0,
  kNoSuchResource = -5,
  kHeldElsewhere = -4444,  // the only failure whose reply has a body
  kBusy = -9976,           // the client sends the request again
  kWrongPassword = -9978,
  kRecordInUse = -9986,
  kNotAllowed = -9991,
  kNoSuchRecord = -10011,
  kNotServed = -10600,
  kMalformed = -10601,
  kDuplicateValue = -10602,
  kOutOfRange = -10603,  // no such table, field, index or position
  kNotLocked = -10604,
  kStorageFailed = -10605,
  kTooLarge = -10606,
  kDifferentTables = -30035,
  kNoSuchSet = -30039,
};

struct Call {
  Server& server;
  Session& session;
  ByteReader body;
  ByteWriter reply;
};

// A reader's faults are asked for before anything is changed: the dispatcher has only compared the
// body with the request's shortest one.
struct Request {
  int16_t code;
  const char* name;
  int32_t shortestBody;
  Result (*handle)(Call& call);
};

// Null when nobody serves the code.
const Request* FindRequest(int16_t code);

}  // namespace zv
