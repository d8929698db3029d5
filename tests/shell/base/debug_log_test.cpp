/*
 * Writes a debug log with nested calls and compares the whole file, with the parts that vary taken
 * out first. The log goes to the ClientLocal folder beside the moved test program, so that folder
 * is made before logging is switched on.
 */
#include "shell/base/debug_log.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <regex>

#include "shell/base/locations.h"
#include "tests/support/program_place.h"
#include "tests/support/test_files.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

// Times and the date are those of the moment.
std::string WithoutNumbers(const std::string& log) {
  const std::string text =
      std::regex_replace(log, std::regex("Startup on .* \\([0-9]+\\)"), "Startup");
  // Each line begins with a number and another in brackets; both vary from run to run and become
  // one sign.
  return std::regex_replace(text, std::regex("[0-9]+ \\[[0-9]+\\]"), "@");
}

TEST(DebugLog, TellsWhatWasCalledInWhat) {
  OpenTestResources();
  const std::string folder = MoveTestProgram() + "/ClientLocal";
  std::filesystem::create_directory(folder);
  SetDebugLogLevel(1);
  {
    // The blocks matter: a method's end line is written when its object goes out of scope. A
    // command takes a single line without an end, and a line break in a name is written as %0A so
    // that an entry stays on one line.
    const LoggedCall outer(gDebugLogIsOn, "meth", "Outer");
    { const LoggedCall command(gDebugLogIsOn, "cmd", "Alert", LoggedCall::kCommand); }
    { const LoggedCall inner(gDebugLogIsOn, "meth", "In\nner"); }
  }
  CloseDebugLog();
  // Made after the log is closed and before the file is read, so it would show in the comparison
  // if it were still written.
  const LoggedCall silent(gDebugLogIsOn, "meth", "Silent");

  const std::string path = folder + "/ZvDebugLog.txt";
  EXPECT_EQ(WithoutNumbers(ReadTestFile(path)),
            "-- Startup --\r\n"
            "@ Log level: 1\r\n"
            "@ meth: Outer\r\n"
            "@ \t(0) cmd: Alert.\r\n"
            "@ meth: In%0Aner\r\n"
            "@ end_meth\r\n"
            "@ end_meth\r\n");
  using enum std::filesystem::perms;
  EXPECT_EQ(std::filesystem::status(path).permissions(), owner_read | owner_write);
}

}  // namespace
}  // namespace zv
