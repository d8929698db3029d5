#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cstring>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "tests/support/case_processes.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Displays, languages, proxies, printers and certificates of whoever runs the tests are not for
// them. Switches of the program and of the tools that look at it are, also of faketime.
void ForgetEnvironment() {
  constexpr std::string_view kKept[] = {"PATH=",  "ZV_", "ASAN_",    "LSAN_",  "UBSAN_",
                                        "GTEST_", "LD_", "FAKETIME", "NO_FAKE"};
  std::vector<std::string> kept;
  for (char** variable = environ; variable && *variable; ++variable)
    if (std::ranges::any_of(kKept, [&](std::string_view begin) {
          return std::string_view(*variable).starts_with(begin);
        }))
      kept.emplace_back(*variable);
  clearenv();
  for (const std::string& variable : kept) {
    const size_t end = variable.find('=');
    setenv(variable.substr(0, end).c_str(), variable.c_str() + end + 1, 1);
  }
}

// Tests write its path into commands and methods, and sockets allow 107 characters.
void LeaveOddTempFolder() {
  constexpr size_t kLongest = 60;
  const char* given = getenv("TMPDIR");
  const std::string_view folder = given ? given : "";
  const auto isOdd = [](char c) {
    return !isalnum(static_cast<unsigned char>(c)) && !strchr("/._-", c);
  };
  if (folder.size() > kLongest || std::ranges::any_of(folder, isOdd)) unsetenv("TMPDIR");
}

class HomeFolder {
 public:
  HomeFolder() {
    std::string pattern = std::filesystem::temp_directory_path() / "zvtest-XXXXXX";
    if (!mkdtemp(pattern.data())) abort();
    fPath = pattern;
    ForgetEnvironment();
    umask(022);
    for (const char* name : {"HOME", "TMPDIR", "XDG_RUNTIME_DIR"}) setenv(name, fPath.c_str(), 1);
    setenv("LANG", "C.UTF-8", 1);
    setenv("FONTCONFIG_FILE", ZV_SOURCE_DIR "/tests/support/fonts.conf", 1);
    setenv("TZ", "UTC", 1);
    if (!getenv("ZV_SCREEN")) setenv("ZV_SCREEN", "1280x800,fixed,headless", 1);
  }
  ~HomeFolder() {
    if (getpid() != fOwner) return;
    std::error_code ignored;
    std::filesystem::remove_all(fPath, ignored);
  }
  const std::string& Path() const { return fPath; }

 private:
  std::string fPath;
  const pid_t fOwner = getpid();  // its children leave the folder alone when they end
};

HomeFolder& Home() {
  static HomeFolder home;
  return home;
}

class HomeOfCase final : public testing::Environment {
  void SetUp() override { Home(); }
};

}  // namespace

std::string TestSourceFolder() { return ZV_SOURCE_DIR; }

std::string TestModuleFolder() { return ZV_MODULE_DIR; }

const std::string& TestHomeFolder() { return Home().Path(); }

}  // namespace zv

// The patterns of fontconfig hold offsets in place of addresses, so all that are in use look lost.
// D-Bus, which the display opens, keeps some memory to the end.
extern "C" const char* __lsan_default_suppressions() {
  return "leak:libfontconfig.so\nleak:libdbus-1.so\n";
}
extern "C" const char* __lsan_default_options() { return "print_suppressions=0"; }

int main(int argc, char** argv) {
  zv::LeaveOddTempFolder();
  testing::InitGoogleTest(&argc, argv);
  testing::AddGlobalTestEnvironment(new zv::HomeOfCase);
  testing::UnitTest::GetInstance()->listeners().Append(new zv::CaseProcesses);
  return RUN_ALL_TESTS();
}
