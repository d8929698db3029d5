/*
 * Wraps an IPv4 datagram socket that is bound when it is made and may broadcast. Failures show in
 * IsOpen and in the results of sending and receiving.
 */
#include "net/tcp/datagram_socket.h"

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <utility>

#include "net/tcp/server_address.h"

namespace zv {

DatagramSocket::DatagramSocket(uint16_t port)
    : fDescriptor(socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)) {
  const int on = 1;
  // Without this option the system refuses to send to kAllMachines.
  setsockopt(fDescriptor, SOL_SOCKET, SO_BROADCAST, &on, sizeof on);
  const sockaddr_in place = SocketAddress(0, port);
  // If no socket could be made, this fails too. The -1 makes IsOpen false and keeps the destructor
  // from closing the descriptor again.
  if (bind(fDescriptor, reinterpret_cast<const sockaddr*>(&place), sizeof place) != 0)
    close(std::exchange(fDescriptor, -1));
}

DatagramSocket::~DatagramSocket() {
  if (IsOpen()) close(fDescriptor);
}

bool SocketSendTo(DatagramSocket& socket, const void* data, size_t length, uint32_t ip,
                  uint16_t port) {
  const sockaddr_in place = SocketAddress(ip, port);
  return sendto(socket.fDescriptor, data, length, 0, reinterpret_cast<const sockaddr*>(&place),
                sizeof place) == static_cast<ssize_t>(length);
}

int32_t SocketRecvFrom(DatagramSocket& socket, void* buffer, size_t room, uint32_t& ip,
                       uint16_t& port) {
  sockaddr_in sender{};
  socklen_t size = sizeof sender;
  // MSG_TRUNC makes the call return the real length of a datagram that was cut.
  const ssize_t got = recvfrom(socket.fDescriptor, buffer, room, MSG_TRUNC,
                               reinterpret_cast<sockaddr*>(&sender), &size);
  // If nothing was received, both become 0, as the sender was cleared above.
  ip = ntohl(sender.sin_addr.s_addr);
  port = ntohs(sender.sin_port);
  return static_cast<int32_t>(got);
}

}  // namespace zv
