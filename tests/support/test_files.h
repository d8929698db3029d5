#pragma once

#include <fstream>
#include <iterator>
#include <string>
#include <string_view>

namespace zv {

// Empty when there is no such file.
inline std::string ReadTestFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// The path of the one file with this name in the test's home folder, at any depth. The test fails
// if there are two: which one a folder lists first is chance.
std::string FindTestFile(std::string_view name);

}  // namespace zv
