// What the server sends unasked, ahead of a reply.
#pragma once

#include <cstdint>
#include <string_view>

#include "net/link/server_connection.h"

namespace zv {

enum PushedStatus : int16_t {
  kResourceNotices = 3,
  kAnnouncement = 4,  // no block; the length is a number of seconds, -1 withdraws the last one
  kStructureChanges = 5,
};

// Whether a block of the header's length follows.
bool HasPushedBlock(const MessageHeader& header);
void TakeAnnouncement(int32_t seconds);
void ReceivePushedData(std::string_view block);     // of kResourceNotices
void ReceivePushedMessage(std::string_view block);  // of kStructureChanges

}  // namespace zv
