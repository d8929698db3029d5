// Replies behind which the server sends more: files, the resources of a structure.
#pragma once

#include <cstdint>

#include "net/link/connection_hold.h"
#include "net/link/server_reply.h"

namespace zv {

class ServerDownload {
 public:
  // For req_GetFileFinder, req_getindresstruct and req_getresmap.
  ServerReply Begin(const ServerRequest& request);
  // The next piece, of exactly the length that the server gives it. 0 or an error.
  [[nodiscard]] int16_t ReceiveServerBytes(void* buffer, int32_t count);
  // All pieces have come. A download that ends without this leaves the connection unusable.
  void Finish();

 private:
  ConnectionHold fConnection;
};

}  // namespace zv
