// One TCP socket that never blocks, of the system or of the cryptography bundle.
#pragma once

#include <cstdint>
#include <memory>

#include "cryptel.h"
#include "net/tcp/server_address.h"

namespace zv {

// What a connection is encrypted for; it decides who must prove what.
enum class Encryption : uint8_t {
  kNone,
  kFramedLink,  // between clients and a server, whom only an authority file makes prove itself
  kWeb,         // the server's certificate must be for its name; ours come from files alone
};

struct AcceptedPeer {
  uint32_t ip = 0, ownIp = 0;
  uint16_t port = 0;
};

// Whoever comes while so many wait to be accepted has to try again, a second later.
constexpr int32_t kMostUnaccepted = 128;

class SocketHandle {
 public:
  virtual ~SocketHandle() = default;

  // Bytes moved; 0: the other side has closed; -1: see LastError.
  virtual int64_t Receive(void* buffer, size_t size) = 0;
  virtual int64_t Send(const void* data, size_t length) = 0;

  // True when connected. To be called again while that is in progress.
  [[nodiscard]] virtual bool Connect(const ServerAddress& address) = 0;
  [[nodiscard]] virtual bool Listen(uint32_t ip, uint16_t port) = 0;     // ip 0: on all addresses
  virtual std::unique_ptr<SocketHandle> Accept(AcceptedPeer& peer) = 0;  // null: see LastError

  // Tells the other side that nothing more comes; it may still send.
  virtual void EndSending() {}
  // The other side has sent all that it has to: closing waits for nothing.
  virtual void ExpectNoMore() {}

  virtual int LastError() const = 0;  // of the host, <cerrno>
  // Whether what is in progress waits until it can send, and not until something comes.
  virtual bool NeedsRoom() const = 0;
  virtual int Descriptor() const = 0;  // to be waited for
  // The caller closes the descriptor from now on.
  virtual int Release() { return -1; }
  // The same connection without encryption; null: it has none.
  virtual std::unique_ptr<SocketHandle> WithoutEncryption() { return nullptr; }
};

// Null when there is none to be had.
std::unique_ptr<SocketHandle> NewPlainHandle();
std::unique_ptr<SocketHandle> PlainHandleOf(int descriptor);  // which it closes
// `security` outlives the handle.
std::unique_ptr<SocketHandle> NewSecureHandle(Security& security, Encryption encryption);
// Takes over a connected socket, whose other side must have a certificate for the name. Connecting
// then agrees on the encryption.
std::unique_ptr<SocketHandle> SecureHandle(Security& security, std::unique_ptr<SocketHandle> plain);

// Whether the operation may succeed when it is tried again.
bool IsInProgress(int error);

}  // namespace zv
