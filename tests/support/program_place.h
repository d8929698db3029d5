#pragma once

#include <filesystem>
#include <fstream>
#include <string>

#include "platform/files/process.h"
#include "tests/support/test_places.h"

namespace zv {

// From now on the program seems to lie in an application of this test's own, so that what it writes
// there is seen by no other. Answers the folder around the application. Open the program's
// resources before.
inline std::string MoveTestProgram() {
  const std::string place = std::filesystem::canonical(TestHomeFolder()).string() + "/Programs";
  const std::string contents = place + "/ZvClient.app/Contents";
  std::filesystem::create_directories(contents + "/Linux");
  std::filesystem::create_directories(contents + "/Zv Extensions");
  std::ofstream(contents + "/Linux/ZvClient");
  TestProgramFile(contents + "/Linux/ZvClient");
  return place;
}

}  // namespace zv
