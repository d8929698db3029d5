// What the server sends unasked, ahead of a reply.
#pragma once

#include <cstdint>
#include <string_view>

#include "net/link/server_connection.h"
#include "net/protocol/notices.h"

namespace zv {

// Whether a block of the header's length follows.
bool HasPushedBlock(const MessageHeader& header);
void TakeAnnouncement(int32_t seconds);
void ReceivePushedData(std::string_view block);     // of kResourceNotices
void ReceivePushedMessage(std::string_view block);  // of kStructureChanges

}  // namespace zv
