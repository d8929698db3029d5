// What the program is started with.
#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace zv {

// Which plug-ins and stored code compare with that of other programs.
inline constexpr int32_t kVersion = 0x0700;

struct CommandLineArgs {
  std::string programPath;
  std::string structurePath;  // the document to open; empty: none
  std::string dataPath;
  int32_t userId = -1, groupId = -1;  // -1: not given
  std::string unknownName;            // of a user or group that doesn't exist
  bool privilegedSetup = false;
  bool help = false;
  bool version = false;
};
CommandLineArgs LookUpUserAndGroup(std::span<const char* const> arguments);

// Whether the program has said what it had to say, and ends. `status`: its exit status.
bool ParseCommandLine(const CommandLineArgs& arguments, int& status);

// For good, once the database is open. Ends the program when that fails.
void SwitchUserAndGroup(const CommandLineArgs& arguments);

}  // namespace zv
