/*
 * Reads the program's arguments, answers those that only want a text, and later gives up root for
 * the user and group that were named. LookUpUserAndGroup fills a CommandLineArgs without printing
 * or ending anything. ParseCommandLine acts on that result and says whether the program is done.
 * SwitchUserAndGroup uses the ids found there, and as root with a user given it either leaves root
 * for good or ends the process.
 */
#include "app/command_line.h"

#include <grp.h>
#include <pwd.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string_view>
#include <utility>

#include "shell/base/parser_policy.h"

namespace zv {
namespace {

constexpr char kUsage[] =
    "-- Zv Studio --\n"
    "usage: %s [-h] [-u username] [-g groupname] [-d data_path] structure_path [-s]\n"
    "if username is specified, it will be used to setuid after initialization\n"
    "if groupname is specified, it will be used to setgid after initialization\n"
    "prefered way to quit from the command line: kill -s INT process_id\n"
    "if -s parameter is specified, Zv Server will start as service\n";

constexpr rlim_t kOpenFiles = 2048;

const char* FileName(const std::string& path) {
  const size_t slash = path.rfind('/');
  // Points into `path`, so the answer is good only while that string lives unchanged.
  // "/opt/zv/server" gives "server", and a path without a slash is given whole.
  return path.c_str() + (slash == std::string::npos ? 0 : slash + 1);
}

void TakeUser(const char* name, CommandLineArgs& result) {
  if (const passwd* user = getpwnam(name)) {
    result.userId = static_cast<int32_t>(user->pw_uid);
  } else {
    // Only noted here, as this is no place to end the program: ParseCommandLine reports it, and
    // does so only for root.
    result.unknownName = name;
  }
}

void TakeGroup(const char* name, CommandLineArgs& result) {
  const group* found = getgrnam(name);
  if (!found) {
    result.unknownName = name;
  } else if (found->gr_gid != 0) {
    // Group 0 is passed over and leaves groupId at -1, so LeaveRoot takes the user's own group
    // instead.
    result.groupId = static_cast<int32_t>(found->gr_gid);
  }
}

void RaiseOpenFiles() {
  rlimit limit;
  if (getrlimit(RLIMIT_NOFILE, &limit) != 0 || limit.rlim_cur >= kOpenFiles) return;
  // Only the soft limit rises, and no further than the hard one: with 256 and a hard limit of 1024
  // it becomes 1024. A higher limit was kept by the return above.
  limit.rlim_cur = std::min(kOpenFiles, limit.rlim_max);
  setrlimit(RLIMIT_NOFILE, &limit);
}

[[noreturn]] void RefuseToRunAsRoot(const char* reason) {
  std::fprintf(stderr, "%s\n", reason);
  std::exit(EXIT_FAILURE);
}

// Without a group that is named, it is the user's own.
void LeaveRoot(const CommandLineArgs& arguments) {
  const passwd* user = getpwuid(static_cast<uid_t>(arguments.userId));
  if (!user) RefuseToRunAsRoot("Could not setuid !");
  const gid_t group =
      arguments.groupId == -1 ? user->pw_gid : static_cast<gid_t>(arguments.groupId);
  // The groups must change while the process is still root, since setuid takes away the right to
  // do it. initgroups also replaces the supplementary groups inherited from root.
  if (setgid(group) != 0 || initgroups(user->pw_name, group) != 0)
    RefuseToRunAsRoot("Could not setgid !");
  // Trying to become root again must fail, which proves that the saved user id is gone, too.
  // Naming a user whose id is 0 is refused as well.
  const bool hasLeft = setuid(user->pw_uid) == 0 && user->pw_uid != 0 && setuid(0) != 0;
  if (!hasLeft) RefuseToRunAsRoot("Could not setuid !");
}

}  // namespace

CommandLineArgs LookUpUserAndGroup(std::span<const char* const> arguments) {
  CommandLineArgs result;
  if (arguments.empty()) return result;
  result.programPath = arguments[0];
  bool hasUser = false, hasGroup = false, hasData = false;
  for (size_t i = 1; i < arguments.size(); ++i) {
    const std::string_view argument = arguments[i];
    const bool hasValue = i + 1 < arguments.size();
    // The exchange comes last in the condition, so an option at the very end, without a value,
    // isn't counted as given.
    if (argument == "-u" && hasValue && !std::exchange(hasUser, true)) {
      TakeUser(arguments[++i], result);
    } else if (argument == "-g" && hasValue && !std::exchange(hasGroup, true)) {
      TakeGroup(arguments[++i], result);
    } else if (argument == "-d" && hasValue && !std::exchange(hasData, true)) {
      result.dataPath = arguments[++i];
    } else if (argument == "-su") {
      result.privilegedSetup = true;
    } else if (argument == "-h" || argument == "--help") {
      result.help = true;
    } else if (argument == "--version") {
      result.version = true;
    } else if (!argument.starts_with('-') && result.structurePath.empty()) {
      // File managers may hand over an address.
      result.structurePath = argument.starts_with("file:/")
                                 ? PathOfFileAddress(std::string(argument))
                                 : std::string(argument);
    }
  }
  return result;
}

bool ParseCommandLine(const CommandLineArgs& arguments, int& status) {
  status = EXIT_SUCCESS;
  if (arguments.help) {
    std::printf(kUsage, FileName(arguments.programPath));
    return true;
  }
  if (arguments.version) {
    // Major version in the high byte, minor in the four bits below it: 0x0700 prints 7.0.
    std::printf("ZvClient %d.%d\n", kVersion >> 8, kVersion >> 4 & 0xF);
    return true;
  }
  if (arguments.privilegedSetup) {
    std::printf(
        "To let the program listen on ports below 1024:\n  sudo setcap cap_net_bind_service=+ep "
        "%s\n",
        arguments.programPath.c_str());
    return true;
  }
  if (geteuid() != 0 || arguments.unknownName.empty()) return false;
  std::fprintf(stderr, "%s: there is no user or group %s\n", FileName(arguments.programPath),
               arguments.unknownName.c_str());
  status = EXIT_FAILURE;
  return true;
}

void SwitchUserAndGroup(const CommandLineArgs& arguments) {
  RaiseOpenFiles();
  // From here on a failure ends the program. The calls below only print a message and let it run
  // on.
  if (geteuid() == 0 && arguments.userId != -1) return LeaveRoot(arguments);
  if (arguments.groupId != -1 && setgid(static_cast<gid_t>(arguments.groupId)) != 0)
    std::puts("Could not setgid !");
  if (arguments.userId != -1 && setuid(static_cast<uid_t>(arguments.userId)) != 0)
    std::puts("Could not setuid !");
}

}  // namespace zv
