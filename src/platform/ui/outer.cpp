/*
 * Hands files and URLs to the desktop's opener, derives the network preferences from environment
 * variables, and lists serial ports from sysfs. Both opening functions check their argument and
 * then share OpenOutside, which logs, reports or starts a process. ICGetPref asks Preference for
 * the stored bytes and treats empty ones as not set. SerialDeviceAt builds the sorted list anew on
 * each call, unless TestSerialDevices has put another in its place.
 */
#include "platform/ui/outer.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <optional>
#include <vector>

#include "platform/base/bytes.h"
#include "platform/files/catalog.h"
#include "platform/files/process.h"
#include "platform/ui/ui_host.h"

namespace zv {
namespace {

constexpr ICInstance kSession = 1;

// Starts the host's opener and lets it run. One that finds no program for the target ends at once.
OSStatus OpenOutside(const std::string& target) {
  // The log is looked at before the display, so the targets can be caught on a machine of either
  // kind.
  if (const char* log = std::getenv("ZV_OPEN_LOG")) {
    std::ofstream(log, std::ios::app) << target << '\n';
    return 0;
  }
  if (IsHeadless()) {
    std::cerr << "Not opened without a display: " << target << '\n';
    return 0;
  }
  static std::vector<int32_t> started;
  // Openers that outlived their wait in earlier calls are asked for again here, and dropped once
  // they have ended.
  std::erase_if(started, [](int32_t child) {
    int status;
    return ChildEnded(child, &status);
  });
  ChildSpec opener;
  opener.path = FindOnSearchPath("xdg-open");
  opener.arguments = {"xdg-open", target};
  if (opener.path.empty()) return kErrNotFound;
  const int32_t child = ChildStart(opener, nullptr);
  if (child < 0) return kErrNoMemory;
  constexpr int kPatience = 100;  // hundredths of a second
  int status = 0;
  // 100 tries of 10 ms give the opener about a second. A failure in that time means not found; one
  // that still runs counts as success, since it may stay as long as the program it started.
  for (int tries = 0; tries < kPatience; ++tries) {
    if (ChildEnded(child, &status)) return status == 0 ? OSStatus{0} : kErrNotFound;
    usleep(10'000);
  }
  started.push_back(child);
  return 0;
}

std::string Lowercase(std::string_view text) {
  std::string lower(text);
  std::transform(lower.begin(), lower.end(), lower.begin(),
                 [](unsigned char c) { return static_cast<char>(std::tolower(c)); });
  return lower;
}

std::string_view Trim(std::string_view text) {
  const size_t start = text.find_first_not_of(' ');
  return start == text.npos ? "" : text.substr(start, text.find_last_not_of(' ') - start + 1);
}

std::string Variable(const char* name) {
  const char* value = std::getenv(name);
  return value ? value : "";
}

// "host:port" of http_proxy, which may also hold a scheme, a login and a path.
std::string ProxyHost() {
  std::string proxy = Variable("http_proxy");
  if (const size_t scheme = proxy.find("://"); scheme != proxy.npos) proxy.erase(0, scheme + 3);
  proxy.resize(std::min(proxy.size(), proxy.find('/')));
  if (const size_t login = proxy.rfind('@'); login != proxy.npos) proxy.erase(0, login + 1);
  return proxy;
}

std::string NoProxyPatterns() {
  ByteWriter patterns;
  // Holds the place of the count, which is known only after blank items are dropped.
  patterns.U16(0);
  uint16_t count = 0;
  const std::string list = Variable("no_proxy");
  for (std::string_view rest = list; !rest.empty();) {
    const std::string_view item = rest.substr(0, rest.find(','));
    rest.remove_prefix(std::min(rest.size(), item.size() + 1));
    std::string pattern(Trim(item));
    if (pattern.empty() || count == 255) continue;
    if (pattern.starts_with('.')) pattern.insert(0, "*");
    patterns.PString(pattern);
    ++count;
  }
  patterns.SetU16(0, count);
  // No patterns at all give an empty string instead of a zero count, so that the preference reads
  // as not set.
  return count ? std::string(patterns.View()) : std::string();
}

// The stored form of a preference; empty: not set.
std::string Preference(std::string_view name) {
  const std::string host = ProxyHost();
  // Without a proxy none of the preferences is set, no_proxy included.
  if (host.empty()) return {};
  if (name == "UseHTTPProxy") return "\1";
  if (name == "NoProxyDomains") return NoProxyPatterns();
  if (name != "HTTPProxyHost") return {};
  ByteWriter text;
  text.PString(host);
  return std::string(text.View());
}

constexpr char kSerialRegistry[] = "/sys/class/tty";
std::optional<std::vector<std::string>> gTestDevices;

// The host also lists built-in ports that have no hardware behind them.
bool IsRealDevice(const std::filesystem::path& entry) {
  const std::string name = entry.filename();
  if (name.starts_with("ttyUSB") || name.starts_with("ttyACM"))
    return std::filesystem::exists(entry / "device/driver");
  // A type of 0 is how Linux marks a serial port without a detected chip.
  int type = 0;
  return name.starts_with("ttyS") && std::ifstream(entry / "type") >> type && type != 0;
}

bool ListSerialDevices(std::vector<std::string>* names) {
  if (gTestDevices) {
    *names = *gTestDevices;
    return true;
  }
  std::error_code error;
  for (const auto& entry : std::filesystem::directory_iterator(kSerialRegistry, error))
    if (IsRealDevice(entry.path())) names->push_back(entry.path().filename());
  // Directory order is arbitrary; sorting lets an index name the same device from call to call
  // while the set stays the same.
  std::sort(names->begin(), names->end());
  return !error;
}

}  // namespace

bool IsHeadless() { return HostCurrentConfig().headless || HostConfigFromEnvironment().headless; }

OSStatus OpenFileOutside(const std::string& path) {
  std::error_code error;
  return std::filesystem::exists(path, error) ? OpenOutside(path) : kErrNotFound;
}

OSStatus OpenURLOutside(const std::string& url) {
  constexpr std::array<std::string_view, 5> kSchemes = {"http", "https", "ftp", "mailto", "file"};
  const std::string scheme = Lowercase(url.substr(0, url.find(':')));
  // Without a colon, substr takes the whole URL, so the sizes are equal and "http" alone is
  // refused.
  const bool isKnown = scheme.size() < url.size() &&
                       std::find(kSchemes.begin(), kSchemes.end(), scheme) != kSchemes.end();
  return isKnown ? OpenOutside(url) : kErrParameter;
}

OSStatus ICStart(ICInstance* instance, OSType) {
  *instance = kSession;
  return 0;
}

OSStatus ICStop(ICInstance instance) { return instance == kSession ? 0 : kErrParameter; }

OSStatus ICGetPref(ICInstance instance, std::string_view name, void* buffer, int32_t* size) {
  const std::string value = Preference(name);
  if (value.empty()) return kICPrefNotFound;
  if (instance != kSession || *size < 0 || value.size() > static_cast<size_t>(*size))
    return kErrParameter;
  std::memcpy(buffer, value.data(), value.size());
  *size = static_cast<int32_t>(value.size());
  return 0;
}

SerialDeviceResult SerialDeviceAt(int32_t index, char* name, size_t size) {
  std::vector<std::string> names;
  if (!ListSerialDevices(&names)) return SerialDeviceResult::kNoRegistry;
  if (index < 0 || static_cast<size_t>(index) >= names.size()) return SerialDeviceResult::kPastEnd;
  // Equal is too small already, because strcpy adds a null: "ttyS0" needs 6 bytes.
  if (names[index].size() >= size) return SerialDeviceResult::kNoName;
  std::strcpy(name, names[index].c_str());
  return SerialDeviceResult::kFound;
}

void TestSerialDevices(const char* names) {
  gTestDevices.reset();
  if (!names) return;
  std::vector<std::string> devices;
  for (std::string_view rest = names; !rest.empty();) {
    const std::string_view name = rest.substr(0, rest.find(':'));
    rest.remove_prefix(std::min(rest.size(), name.size() + 1));
    devices.emplace_back(name);
  }
  // Once a list is set it replaces the machine's even if it has no entries; index 0 is then past
  // the end.
  gTestDevices = std::move(devices);
}

}  // namespace zv
