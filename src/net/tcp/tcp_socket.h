// Reading and writing in steps that go on where they stopped. No step ever waits.
#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include "net/tcp/socket_handle.h"
#include "platform/ui/ui_host.h"

namespace zv {

enum [[nodiscard]] SocketStep : int8_t{
    kStepDone = 0,
    kStepPending = 1,
    kStepTimedOut = 2,
    kStepFailed = -1,
};

class TcpSocket {
 public:
  explicit TcpSocket(std::unique_ptr<SocketHandle> handle);
  ~TcpSocket();
  TcpSocket(const TcpSocket&) = delete;
  TcpSocket& operator=(const TcpSocket&) = delete;

  SocketHandle& Handle() const { return *fHandle; }
  // What is read and written goes through another handle, made of the one before.
  template <class Make>
  void Decorate(Make make) {
    fHandle = make(std::move(fHandle));
  }
  // Goes on encrypted; to be connected again. False: the connection is gone.
  [[nodiscard]] bool Encrypt(Security& security);

  // Tells the other side that nothing more comes. What it still sends is no text any more.
  void EndSending();

  // What ends the program's wait for events.
  void Watch(SocketWatch watch);
  // What the pending step needs to go on.
  void WatchForStep();

  // Small pieces too, instead of waiting for more.
  void SendAtOnce(bool on);
  bool SendsAtOnce() const;

  // The other side has ended in good order, and all that it sent has been read.
  bool HasEnded() const { return fHasEnded && Buffered() == 0; }

  size_t Buffered() const { return fEnd - fStart; }
  // Of the exact read and the write that are under way.
  size_t Delivered() const { return fDelivered; }
  size_t Written() const { return fWritten; }

 private:
  friend int32_t SocketAccept(TcpSocket&, std::unique_ptr<TcpSocket>&, AcceptedPeer&);
  friend SocketStep SocketConnectStep(TcpSocket&, const ServerAddress&);
  friend SocketStep SocketWriteAll(TcpSocket&, const void*, size_t);
  friend SocketStep SocketReadExact(TcpSocket&, void*, size_t);
  friend SocketStep SocketReadLine(TcpSocket&, void*, size_t, size_t&);
  friend SocketStep SocketReadAvailable(TcpSocket&, void*, size_t, size_t&);

  static constexpr size_t kBufferSize = 30000;

  SocketStep Fill();
  void Deliver(void* destination, size_t count);
  SocketStep StepOf(int64_t moved);

  std::unique_ptr<SocketHandle> fHandle;
  std::unique_ptr<char[]> fBuffer;
  size_t fStart = 0, fEnd = 0;
  size_t fDelivered = 0, fWritten = 0;
  uint32_t fConnectStart = 0;  // ticks; 0: not begun
  SocketWatch fWatch = SocketWatch::kNothing;
  int fWatched = -1;  // what it holds for
  bool fHasEnded = false;
};

// Null: there is no socket to be had. `security` may be null for plain ones.
std::unique_ptr<TcpSocket> SocketOpen(Security* security, Encryption encryption);

// 0 or a ZvNetError, kZvNetPortTaken among them. Port and address as in SocketHandle::Listen.
[[nodiscard]] int32_t SocketListen(std::unique_ptr<TcpSocket>& listener, Security* security,
                                   Encryption encryption, uint32_t ip, uint16_t port);
// 0, also when nobody waits and the socket stays null; else the listener is of no more use.
[[nodiscard]] int32_t SocketAccept(TcpSocket& listener, std::unique_ptr<TcpSocket>& socket,
                                   AcceptedPeer& peer);

// After 20 seconds: kStepTimedOut.
SocketStep SocketConnectStep(TcpSocket& socket, const ServerAddress& address);

// The arguments must be the same in each step until one answers something else than pending.
SocketStep SocketWriteAll(TcpSocket& socket, const void* data, size_t length);
SocketStep SocketReadExact(TcpSocket& socket, void* destination,
                           size_t length);  // null: drops them

// Up to and with the first end of line, CR LF; or what there is, when no line ends in it.
SocketStep SocketReadLine(TcpSocket& socket, void* destination, size_t room, size_t& count);
SocketStep SocketReadAvailable(TcpSocket& socket, void* destination, size_t room, size_t& count);

}  // namespace zv
