// A socket for datagrams, which may go to all machines of the local network. Never blocks.
#pragma once

#include <cstdint>

#include "platform/base/types.h"

namespace zv {

constexpr uint32_t kAllMachines = 0xFFFFFFFF;

class DatagramSocket {
 public:
  explicit DatagramSocket(uint16_t port = 0);  // 0: any
  ~DatagramSocket();
  DatagramSocket(const DatagramSocket&) = delete;
  DatagramSocket& operator=(const DatagramSocket&) = delete;

  bool IsOpen() const { return fDescriptor >= 0; }

 private:
  friend bool SocketSendTo(DatagramSocket&, const void*, size_t, uint32_t, uint16_t);
  friend int32_t SocketRecvFrom(DatagramSocket&, void*, size_t, uint32_t&, uint16_t&);
  int fDescriptor;
};

// False: it couldn't leave whole.
bool SocketSendTo(DatagramSocket& socket, const void* data, size_t length, uint32_t ip,
                  uint16_t port);
// The whole length of the next datagram, even when `room` cut it; -1: none waits.
int32_t SocketRecvFrom(DatagramSocket& socket, void* buffer, size_t room, uint32_t& ip,
                       uint16_t& port);

}  // namespace zv
