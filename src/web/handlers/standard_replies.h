// The program's own short pages for requests that come to nothing.
#pragma once

#include <cstdint>
#include <string_view>

namespace zv {

// Resources of type 'Html'.
enum StandardReply : int16_t {
  kPageOutdatedReply = 44,
  kNotFoundReply = 45,
  kNoMemoryReply = 46,
  kRequestFailedReply = 48,
  kNothingToShowReply = 49,
  kSessionRefusedReply = 50,
  kErrorReply = 51,
  kForbiddenReply = 54,
  kTooManySessionsReply = 56,
  kBusyReply = 57,
};

// Nothing happens when the request has its reply. `next`: where the page's link "^" leads. 0 or an
// error of the network.
int32_t WebSendStandardReply(int16_t reply, std::string_view next = "/");

// That of a handler's result; 0: none is needed.
int16_t StandardReplyOf(int32_t result);

}  // namespace zv
