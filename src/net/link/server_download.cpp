/*
 * Hands the pieces that follow a reply from one held connection to the caller; Begin,
 * ReceiveServerBytes and Finish have to run in that order.
 */
#include "net/link/server_download.h"

#include <cstring>

#include "net/link/process_status.h"
#include "net/link/request_sender.h"

namespace zv {

ServerReply ServerDownload::Begin(const ServerRequest& request) {
  return SendRequest(fConnection, request);
}

int16_t ServerDownload::ReceiveServerBytes(void* buffer, int32_t count) {
  int16_t error = 0;
  // Without bytes the buffer stays untouched and only the error tells.
  if (const char* bytes = fConnection->ReceivePiece(count, error))
    std::memcpy(buffer, bytes, static_cast<size_t>(count));
  return gProcessStatus->requestError = error;
}

void ServerDownload::Finish() {
  fConnection->EndPieces();
  fConnection.Release();
}

}  // namespace zv
