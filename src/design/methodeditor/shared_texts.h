// Texts that all editors share while the program runs: clipboards with numbers, which the user
// fills, and what he has copied last. In the characters that are stored.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace zv {

constexpr int32_t kNumberedClipboards = 10;

// Empty: nothing was put there, or there is none of this number, from 0.
std::string GetNumberedClipboard(int32_t number);
void SetNumberedClipboard(int32_t number, std::string_view text);

// The last 10 stay. One that is there keeps its place.
void PushCopyHistory(std::string_view text);

// What a menu offers: what was copied, and then what the clipboards hold.
struct KeptText {
  std::string title, text;
};
std::vector<KeptText> ListKeptTexts();

}  // namespace zv
