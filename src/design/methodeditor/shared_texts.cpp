#include "design/methodeditor/shared_texts.h"

#include <algorithm>
#include <array>

namespace zv {
namespace {

std::array<std::string, kNumberedClipboards> gClipboards;
std::vector<std::string> gCopied;

bool IsClipboard(int32_t number) { return number >= 0 && number < kNumberedClipboards; }

// One line of 40 characters.
std::string ShortenForMenu(std::string_view text) {
  constexpr size_t kMost = 40;
  std::string line;
  for (const char c : text) {
    if (line.size() > kMost) break;
    c == '\r' ? line += " \\n " : line += c;
  }
  return line.size() > kMost ? line.substr(0, kMost) + "..." : line;
}

}  // namespace

std::string GetNumberedClipboard(int32_t number) {
  return IsClipboard(number) ? gClipboards[static_cast<size_t>(number)] : std::string();
}

void SetNumberedClipboard(int32_t number, std::string_view text) {
  if (IsClipboard(number)) gClipboards[static_cast<size_t>(number)] = text;
}

void PushCopyHistory(std::string_view text) {
  constexpr size_t kMost = 10;
  if (text.empty() || std::ranges::find(gCopied, text) != gCopied.end()) return;
  gCopied.insert(gCopied.begin(), std::string(text));
  if (gCopied.size() > kMost) gCopied.pop_back();
}

std::vector<KeptText> ListKeptTexts() {
  std::vector<KeptText> texts;
  for (const std::string& text : gCopied) texts.push_back({ShortenForMenu(text), text});
  for (int32_t number = 0; number < kNumberedClipboards; ++number)
    if (const std::string text = GetNumberedClipboard(number); !text.empty())
      texts.push_back({std::to_string(number + 1) + ":  " + ShortenForMenu(text), text});
  return texts;
}

}  // namespace zv
