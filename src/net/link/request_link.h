// Every exchange with the server goes through here.
//
// A request is a number and a body of big-endian numbers. When the server has the other byte order,
// the numbered templates of "ByteSwap.txt" turn the body and the reply around; what has no template
// is written and read in ServerByteOrder.
//
// Requests wait while other processes run, and others may use the same connection meanwhile. The
// user has been told of a network failure when a request returns.
#pragma once

#include <bit>
#include <cstdint>
#include <span>
#include <string_view>

#include "net/link/process_status.h"
#include "net/link/server_reply.h"
#include "net/protocol/requests.h"

namespace zv {

// The error is GetLastRequestError too. Not for the requests of
// progress_request.h and server_download.h.
ServerReply sendxrequest(RequestCode request, std::string_view body = {});

// For what the server can't refuse, and whose answer tells nothing: it is read with the next one.
void TellServer(RequestCode request, std::string_view body);

// For requests without more than a reply that have their turn soon: the server works on them
// meanwhile. sendxrequest sends one again when others may have changed its answer.
struct ServerRequest;
void AskServerAhead(std::span<const ServerRequest> requests);
// The answers to such requests that nobody has asked for again. They would grow old.
void ForgetAnswersAhead(RequestCode request);

// A record of `be` fields as the body of a request.
template <class Record>
std::string_view BytesOf(const Record& record) {
  static_assert(alignof(Record) == 1);
  return {reinterpret_cast<const char*>(&record), sizeof record};
}

std::endian ServerByteOrder();

// Settings that the server keeps. `set` answers the value before.
int32_t ServerParameter(int16_t table, int32_t selector);
int32_t SetServerParameter(int16_t table, int32_t selector, int32_t value);

// For the runtime explorer. Periods are counted while gNetworkStatistics is on.
struct RequestStatistics {
  struct Period {
    int32_t requests = 0;
    int64_t bytesSent = 0, bytesReceived = 0;
  };
  uint64_t requests = 0;
  Period last;  // of three seconds
};
inline RequestStatistics gRequestStatistics;

}  // namespace zv
