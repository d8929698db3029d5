// Where a server is reached.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "toolbox/core/pstring.h"

struct sockaddr_in;

namespace zv {

struct ServerAddress {
  uint32_t ip = 0;  // 127.0.0.1 is 0x7F000001
  uint16_t port = 0;
  std::string host;  // as it was asked for; a certificate of the server must be for it

  // Whoever answers there is the same server under each of its names.
  bool operator==(const ServerAddress& other) const { return ip == other.ip && port == other.port; }
};

// Reads "host,port", "host:port" or "host", a name or an IPv4 address. The network is asked for
// names while the program goes on.
class AddressLookup {
 public:
  AddressLookup(PView name, uint16_t defaultPort);
  ~AddressLookup();
  AddressLookup(const AddressLookup&) = delete;
  AddressLookup& operator=(const AddressLookup&) = delete;

  bool IsOver() const;
  std::unique_ptr<ServerAddress> Take();  // null: there is no such host

 private:
  struct HostQuestion;

  std::unique_ptr<ServerAddress> fAddress;  // null: it can't be one
  std::unique_ptr<HostQuestion> fQuestion;  // null: nobody need be asked
};

std::string FormatIPv4(uint32_t ip);
sockaddr_in SocketAddress(uint32_t ip, uint16_t port);

// IPv4 addresses under which other machines of the local network reach this one. Answers how many
// were stored.
size_t ListInterfaceAddresses(std::span<uint32_t> addresses);

}  // namespace zv
