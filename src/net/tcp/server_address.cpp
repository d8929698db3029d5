#include "net/tcp/server_address.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/in.h>

#include <charconv>
#include <optional>

namespace zv {
namespace {

constexpr std::string_view kAddressCharacters = "0123456789.";

std::optional<uint32_t> ParseIPv4(const std::string& host) {
  in_addr address;
  if (host.find_first_not_of(kAddressCharacters) != host.npos || !inet_aton(host.c_str(), &address))
    return std::nullopt;
  return ntohl(address.s_addr);
}

std::optional<uint32_t> LookUpHost(const std::string& host) {
  if (host.empty() || host.find('\t') != host.npos) return std::nullopt;
  addrinfo wanted{};
  wanted.ai_family = AF_INET;
  wanted.ai_socktype = SOCK_STREAM;
  addrinfo* found = nullptr;
  if (getaddrinfo(host.c_str(), nullptr, &wanted, &found) != 0) return std::nullopt;
  const uint32_t ip = ntohl(reinterpret_cast<const sockaddr_in*>(found->ai_addr)->sin_addr.s_addr);
  freeaddrinfo(found);
  constexpr uint32_t kNobody = 255;
  return ip >> 24 == kNobody ? std::nullopt : std::optional(ip);
}

// The digits in front. None: the default; more than a port can have: nothing.
std::optional<uint16_t> ParsePort(std::string_view text, uint16_t defaultPort) {
  uint16_t port = defaultPort;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), port);
  return error == std::errc::result_out_of_range ? std::nullopt : std::optional(port);
}

}  // namespace

std::unique_ptr<ServerAddress> ParseServerAddress(PView name, uint16_t defaultPort) {
  size_t hostEnd = name.find(',');
  if (hostEnd == name.npos) hostEnd = name.find(':');
  const std::string host(name.substr(0, hostEnd));
  const auto port =
      ParsePort(hostEnd == name.npos ? std::string_view() : name.substr(hostEnd + 1), defaultPort);
  std::optional<uint32_t> ip = ParseIPv4(host);
  if (!ip) ip = LookUpHost(host);
  return ip && port ? std::make_unique<ServerAddress>(*ip, *port, host) : nullptr;
}

std::string FormatIPv4(uint32_t ip) {
  char text[INET_ADDRSTRLEN];
  const in_addr address{htonl(ip)};
  return inet_ntop(AF_INET, &address, text, sizeof text);
}

sockaddr_in SocketAddress(uint32_t ip, uint16_t port) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  address.sin_addr.s_addr = htonl(ip);
  return address;
}

size_t ListInterfaceAddresses(std::span<uint32_t> addresses) {
  ifaddrs* interfaces = nullptr;
  if (getifaddrs(&interfaces) != 0) return 0;
  size_t count = 0;
  for (const ifaddrs* one = interfaces; one && count < addresses.size(); one = one->ifa_next) {
    const bool isOfNetwork =
        (one->ifa_flags & IFF_MULTICAST) != 0 && (one->ifa_flags & IFF_LOOPBACK) == 0;
    if (isOfNetwork && one->ifa_addr && one->ifa_addr->sa_family == AF_INET)
      addresses[count++] =
          ntohl(reinterpret_cast<const sockaddr_in*>(one->ifa_addr)->sin_addr.s_addr);
  }
  freeifaddrs(interfaces);
  return count;
}

}  // namespace zv
