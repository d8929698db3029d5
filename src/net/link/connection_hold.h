// The use of a connection by one process at a time.
#pragma once

#include <cstdint>
#include <memory>

#include "net/link/link_state.h"
#include "net/link/server_connection.h"

namespace zv {

// The process whose connection the running one uses: itself, or the application's.
LinkState& ConnectionOwner();
// For a running process that has none: its first request will open one of its own. The server keeps
// selections and the transaction for each connection, so whoever runs methods needs that.
void ConnectWhenNeeded();
bool HasYetToConnect();
bool IsConnectionBusy();  // with the request of another process

class HeldConnection;

// Ends with its scope, or with its process.
class ConnectionHold {
 public:
  ConnectionHold() = default;
  ~ConnectionHold() { Release(); }
  ConnectionHold(const ConnectionHold&) = delete;
  ConnectionHold& operator=(const ConnectionHold&) = delete;

  // Waits until the connection that the running process uses is free, and opens it when there is
  // none. 0 or an error.
  [[nodiscard]] int16_t Take();
  // The owner's own, which is being opened and which nobody else knows yet.
  void TakeNew(LinkState& owner);
  void Release();
  bool IsHeld() const { return fHeld != nullptr; }

  ServerConnection* operator->() const;
  ServerConnection& operator*() const { return *operator->(); }

 private:
  HeldConnection* fHeld = nullptr;  // owns itself: this frame may be gone when the process ends
};

}  // namespace zv
