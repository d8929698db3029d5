/*
 * Plays a server for the network component under test, over a real loopback socket. A test
 * connects the component to Port() or Address(), calls Accept(), and then sends and receives raw
 * bytes or whole packets. Test and component may share one thread, so the sockets never block:
 * Accept() and Receive() retry inside Wait(), which lets the component work between tries and
 * gives up when patience ends.
 */
#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>
#include <string_view>

#include "net/components/network_call.h"
#include "net/protocol/packet_header.h"
#include "tests/support/patience.h"

namespace zv {

// The other side of one connection, played byte by byte. It gives the component time while it
// waits.
class ScriptedServer {
 public:
  // The address starts zeroed, so bind gets port 0 and the system picks a free port; getsockname
  // then reads back which one it was.
  ScriptedServer() : fListener(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(fListener, reinterpret_cast<sockaddr*>(&address), size), 0);
    getsockname(fListener, reinterpret_cast<sockaddr*>(&address), &size);
    listen(fListener, 5);
    fPort = ntohs(address.sin_port);
  }
  ~ScriptedServer() {
    HangUp();
    close(fListener);
  }
  ScriptedServer(const ScriptedServer&) = delete;

  uint16_t Port() const { return fPort; }
  std::string Address() const { return "127.0.0.1," + std::to_string(fPort); }

  bool Accept() {
    return Wait([this] {
      fSocket = accept4(fListener, nullptr, nullptr, SOCK_NONBLOCK);
      return fSocket >= 0;
    });
  }
  // From now on it is played by another thread, and the component gets its time elsewhere.
  void PlayAlone() { fIsAlone = true; }

  // Forgetting the descriptor lets the destructor call this again without closing a number that
  // may by then belong to another socket.
  void HangUp() {
    if (fSocket >= 0) close(fSocket);
    fSocket = -1;
  }

  void Greet() {
    Greeting greeting;
    Send({reinterpret_cast<const char*>(&greeting), sizeof greeting});
  }
  void Send(std::string_view bytes) {
    EXPECT_EQ(send(fSocket, bytes.data(), bytes.size(), MSG_NOSIGNAL),
              static_cast<ssize_t>(bytes.size()));
  }
  void SendPacket(uint8_t kind, uint16_t channel, std::string_view message = {}) {
    Send(Packet(kind, channel, message));
  }

  // So many bytes; fewer when the client hangs up or sends no more.
  std::string Receive(size_t count) {
    std::string bytes;
    Wait([&] {
      char buffer[65536];
      const ssize_t got = recv(fSocket, buffer, std::min(sizeof buffer, count - bytes.size()), 0);
      if (got > 0) bytes.append(buffer, static_cast<size_t>(got));
      return got == 0 || bytes.size() == count;
    });
    return bytes;
  }
  // An empty Receive may also mean that patience ran out. The second recv tells them apart: 0 at
  // the end of the stream, -1 when nothing has come.
  bool IsHungUp() { return Receive(1).empty() && recv(fSocket, &fPort, 1, 0) == 0; }

  static std::string Packet(uint8_t kind, uint16_t channel, std::string_view message = {}) {
    return Header(kind, channel, static_cast<uint32_t>(message.size())) + std::string(message);
  }
  // The length need not match what follows, so a test can announce more bytes than it sends.
  static std::string Header(uint8_t kind, uint16_t channel, uint32_t length) {
    const PacketHeader header(static_cast<PacketKind>(kind), channel, length);
    return {reinterpret_cast<const char*>(&header), sizeof header};
  }

 private:
  template <class Condition>
  bool Wait(Condition condition) const {
    for (const Patience patience; patience.Lasts();) {
      if (condition()) return true;
      // When played alone, the check stops before NetworkIdleDefault, which then runs only on the
      // component's own thread.
      if (fIsAlone || NetworkIdleDefault() != kIdleActive) Patience::Rest();
    }
    return false;
  }

  int fListener;
  int fSocket = -1;
  bool fIsAlone = false;
  uint16_t fPort;
};

}  // namespace zv
