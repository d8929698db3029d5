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
#include <string_view>

#include "net/link/process_status.h"
#include "net/link/request_names.h"
#include "net/link/server_reply.h"

namespace zv {

// The error is GetLastRequestError too. Never for the requests of progress_request.h.
ServerReply sendxrequest(RequestCode request, std::string_view body = {},
                         int32_t requestTemplate = 0, int32_t replyTemplate = 0);

// A record of `be` fields as the body of a request.
template <class Record>
std::string_view BytesOf(const Record& record) {
  static_assert(alignof(Record) == 1);
  return {reinterpret_cast<const char*>(&record), sizeof record};
}

std::endian ServerByteOrder();

// A block that the server sends after a reply, in pieces of exactly this length. 0 or the error,
// which is GetLastRequestError too.
int16_t ReceiveServerBytes(void* buffer, int32_t count);

// Tells the server that this client is alive and takes over what others changed in the structure,
// when nothing has been exchanged for ten seconds. For the start of what may take long.
void PollServer();

// Settings that the server keeps. `set` answers the value before.
int32_t ServerParameter(int16_t table, int32_t selector);
int32_t SetServerParameter(int16_t table, int32_t selector, int32_t value);

}  // namespace zv
