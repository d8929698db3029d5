/*
 * Reads the proxy of the host from the Internet Config preferences and answers whether a given web
 * host is reached through it. ReadProxySettings fills the settings, and UsesProxy judges by them
 * alone, without a look at the preferences. Host names and patterns are matched in lower case:
 * UsesProxy lowers the name, but whoever fills withoutProxy has to lower the patterns.
 */
#include "xml/http/proxy_settings.h"

#include <fnmatch.h>

#include <algorithm>
#include <cstdlib>

#include "platform/base/bytes.h"
#include "platform/ui/outer.h"

namespace zv {
namespace {

std::string Preference(ICInstance instance, std::string_view name) {
  std::string value(5000, '\0');
  auto size = static_cast<int32_t>(value.size());
  if (ICGetPref(instance, name, value.data(), &size) != 0) return {};
  value.resize(static_cast<size_t>(size));
  return value;
}

std::string Lower(std::string_view text) {
  std::string lower(text);
  std::ranges::transform(lower, lower.begin(), [](char c) {
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c;
  });
  return lower;
}

}  // namespace

HttpProxySettings ReadProxySettings() {
  HttpProxySettings settings;
  ICInstance instance = 0;
  if (ICStart(&instance, 0) != 0) return settings;
  if (Preference(instance, "UseHTTPProxy") == "\1") {
    std::string host = Preference(instance, "HTTPProxyHost").erase(0, 1);
    if (const size_t scheme = host.find("http://"); scheme != host.npos) host.erase(0, scheme + 7);
    const size_t colon = std::min(host.find(':'), host.size());
    settings.host = host.substr(0, colon);
    if (colon < host.size()) settings.port = std::atoi(host.c_str() + colon + 1);

    const std::string patterns = Preference(instance, "NoProxyDomains");
    ByteReader reader(patterns.data(), patterns.size());
    for (int count = patterns.empty() ? 0 : reader.U16() & 0xFF; count > 0; --count)
      settings.withoutProxy.push_back(Lower(reader.PString()));
    std::erase(settings.withoutProxy, "");
  }
  ICStop(instance);
  return settings;
}

// A change of the preferences after the first call isn't seen before the program starts again.
const HttpProxySettings& GetProxySettings() {
  static const HttpProxySettings settings = ReadProxySettings();
  return settings;
}

bool UsesProxy(const HttpProxySettings& settings, std::string_view host) {
  const std::string name = Lower(host);
  return !settings.host.empty() && name != "localhost" && name != "127.0.0.1" &&
         std::ranges::none_of(settings.withoutProxy, [&](const std::string& pattern) {
           return fnmatch(pattern.c_str(), name.c_str(), FNM_NOESCAPE) == 0;
         });
}

}  // namespace zv
