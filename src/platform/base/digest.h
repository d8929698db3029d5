// Tells whether data has changed since it was stored; it proves nothing about who made it.
#pragma once

#include <cstdint>
#include <string_view>

namespace zv {

// It stands in databases, so it is the same with every build.
constexpr uint64_t DigestOf(std::string_view bytes) {
  uint64_t digest = 14695981039346656037u;
  for (const char byte : bytes) digest = (digest ^ static_cast<uint8_t>(byte)) * 1099511628211u;
  return digest;
}

}  // namespace zv
