#include "platform/base/machine.h"

#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <fstream>
#include <initializer_list>
#include <string_view>
#include <unordered_map>

namespace zv {
namespace {

using Answers = std::unordered_map<OSType, int32_t>;

Answers& TheAnswers() {
  static Answers answers = {
      {"sys1"_4, 10},
      {"sys2"_4, 4},
      {"sys3"_4, 11},
      {"sysv"_4, 0x1049},      // version 10.4.11; each part has one digit here
      {"cbon"_4, 0x0160},      // version of the interface library
      {"appr"_4, 1},           // looks of controls
      {"apvr"_4, 0x0110},      // version of the looks
      {"menu"_4, 1},           // menus keep properties
      {"qdrw"_4, 1},           // drawing in colour
      {"vm  "_4, 1},           // virtual memory
      {"qtim"_4, 0x06000000},  // version of the still pictures
      {"tmTE"_4, 0},           // no inline input in plain text fields
      {"help"_4, 0},           // no help manager
      {"sysa"_4, 2},           // processor family
      {"mach"_4, 406},         // machine
      {"ram "_4, HostPhysicalMemory()},
      {"pgsz"_4, 4096},
  };
  return answers;
}

int32_t MemoryFigures(std::initializer_list<std::string_view> names) {
  std::ifstream file("/proc/meminfo");
  int64_t kilobytes = 0, amount;
  for (std::string name, unit; file >> name >> amount && std::getline(file, unit);) {
    name.pop_back();  // ":"
    if (std::find(names.begin(), names.end(), name) != names.end()) kilobytes += amount;
  }
  return static_cast<int32_t>(std::min<int64_t>(kilobytes * 1024, INT32_MAX));
}

int NoSuchValue() {
  errno = ENOENT;
  return -1;
}

std::string FindLoginName() {
  char name[256];
  if (getlogin_r(name, sizeof name) == 0) return name;
  // There is no terminal in containers and under desktop launchers.
  const passwd* user = getpwuid(getuid());
  return user ? user->pw_name : "";
}

}  // namespace

OSErr Gestalt(OSType selector, int32_t* answer) {
  const auto known = TheAnswers().find(selector);
  if (known == TheAnswers().end()) return kUnknownSelector;
  *answer = known->second;
  return 0;
}

int32_t HostPhysicalMemory() { return MemoryFigures({"MemTotal"}); }

int32_t HostWiredMemory() {
  return MemoryFigures({"Unevictable", "SUnreclaim", "KernelStack", "PageTables"});
}

int32_t HostFreeMemory() { return MemoryFigures({"MemFree"}); }

std::string MachineName() {
  constexpr std::string_view kKey = "PRETTY_HOSTNAME=";
  std::ifstream file("/etc/machine-info");
  for (std::string line; std::getline(file, line);) {
    if (!line.starts_with(kKey)) continue;
    std::string name = line.substr(kKey.size());
    std::erase(name, '"');
    if (!name.empty()) return name;
  }
  char host[256] = "";
  gethostname(host, sizeof host - 1);
  const std::string name = host;
  return name.substr(0, name.find('.'));
}

const char* LoginName() {
  // Every connection to a server asks for it, and finding it takes a dozen calls of the system.
  static const std::string name = FindLoginName();
  return name.empty() ? nullptr : name.c_str();
}

int sysctl(const int*, unsigned, void*, size_t*, void*, size_t) { return NoSuchValue(); }
int sysctlbyname(const char*, void*, size_t*, void*, size_t) { return NoSuchValue(); }
int sysctlnametomib(const char*, int*, size_t*) { return NoSuchValue(); }

OSStatus AuthorizationCreate(AuthorizationRef* authorization) {
  *authorization = nullptr;
  return 0;
}

OSStatus AuthorizationExecuteWithPrivileges(AuthorizationRef, const char*, const char* const*) {
  return kAuthorizationDenied;
}

}  // namespace zv
