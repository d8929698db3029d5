// The proxy through which other web servers are reached, as the host has it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace zv {

struct HttpProxySettings {
  std::string host;  // empty: there is none
  int32_t port = 80;
  std::vector<std::string> withoutProxy;  // patterns of hosts, with "*" and "?"
};
HttpProxySettings ReadProxySettings();
// Read once, when it is first needed.
const HttpProxySettings& GetProxySettings();

// This machine is never reached through a proxy.
bool UsesProxy(const HttpProxySettings& settings, std::string_view host);

}  // namespace zv
