// Stored bytes as a broken disk or a hostile author leaves them.
#pragma once

#include <algorithm>
#include <random>
#include <string>

namespace zv {

// Half of them are cut off somewhere. Counts and sizes lie in front, and suffer most.
inline std::string Damaged(std::string bytes, std::mt19937& random) {
  if (random() % 2 && !bytes.empty()) bytes.resize(random() % bytes.size());
  for (int i = 0; i < 5 && !bytes.empty(); ++i) {
    const size_t reach = i < 2 ? std::min<size_t>(8, bytes.size()) : bytes.size();
    bytes[random() % reach] = static_cast<char>(random());
  }
  return bytes;
}

}  // namespace zv
