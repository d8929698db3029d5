// Passwords, and the tables of users, are kept and sent behind a key that client and server share.
// It keeps them from being read by chance, no more: treat scrambled text as clear text.
#pragma once

#include <cstddef>
#include <span>
#include <string>

namespace zv {

inline std::string gPasswordKey =
    "\x5A\x76\x2D\x31\x9C\xE4\x17\x6B";  // empty: nothing is scrambled

// Doing it twice gives the bytes back.
inline void ScramblePasswordBlock(std::span<char> block, std::string_view key = gPasswordKey) {
  for (size_t i = 0; i < block.size() && !key.empty(); ++i)
    block[i] = static_cast<char>(block[i] ^ key[i % key.size()]);
}

}  // namespace zv
