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

// The digits in front. None: the default; more than a port can have: nothing.
std::optional<uint16_t> ParsePort(std::string_view text, uint16_t defaultPort) {
  uint16_t port = defaultPort;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), port);
  return error == std::errc::result_out_of_range ? std::nullopt : std::optional(port);
}

}  // namespace

struct AddressLookup::HostQuestion {
  explicit HostQuestion(const std::string& name) : host(name) {
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    request.ar_name = host.c_str();
    request.ar_request = &wanted;
    gaicb* list[] = {&request};
    hasAsked = getaddrinfo_a(GAI_NOWAIT, list, 1, nullptr) == 0;
    // This machine knows many names itself, and answers before anybody notices.
    constexpr timespec kMoment{0, 5'000'000};
    if (hasAsked) gai_suspend(list, 1, &kMoment);
  }
  ~HostQuestion() {
    if (request.ar_result) freeaddrinfo(request.ar_result);
  }

  const std::string host;
  addrinfo wanted{};
  gaicb request{};
  bool hasAsked = false;
};

AddressLookup::AddressLookup(PView name, uint16_t defaultPort) {
  size_t hostEnd = name.find(',');
  if (hostEnd == name.npos) hostEnd = name.find(':');
  const std::string host(name.substr(0, hostEnd));
  const auto port =
      ParsePort(hostEnd == name.npos ? std::string_view() : name.substr(hostEnd + 1), defaultPort);
  if (!port || host.empty() || host.find('\t') != host.npos) return;
  const std::optional<uint32_t> ip = ParseIPv4(host);
  fAddress = std::make_unique<ServerAddress>(ip.value_or(0), *port, host);
  if (!ip) fQuestion = std::make_unique<HostQuestion>(host);
}

// The system goes on with a question that it can't drop, and so needs it.
AddressLookup::~AddressLookup() {
  if (!IsOver() && gai_cancel(&fQuestion->request) == EAI_NOTCANCELED) fQuestion.release();
}

bool AddressLookup::IsOver() const {
  return !fQuestion || !fQuestion->hasAsked || gai_error(&fQuestion->request) != EAI_INPROGRESS;
}

std::unique_ptr<ServerAddress> AddressLookup::Take() {
  if (!fQuestion) return std::move(fAddress);
  const addrinfo* found = fQuestion->request.ar_result;
  if (!found) return nullptr;
  constexpr uint32_t kNobody = 255;
  fAddress->ip = ntohl(reinterpret_cast<const sockaddr_in*>(found->ai_addr)->sin_addr.s_addr);
  return fAddress->ip >> 24 == kNobody ? nullptr : std::move(fAddress);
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
