#pragma once

#include <fstream>
#include <iterator>
#include <string>

namespace zv {

// Empty when there is no such file.
inline std::string ReadTestFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace zv
