#include "toolbox/core/outside_text.h"

#include <algorithm>
#include <cctype>
#include <cstdint>
#include <ranges>
#include <string_view>
#include <utility>

namespace zv {

std::string WithoutFragmentMarks(std::string text) {
  std::erase(text, kPageFragmentMark);
  return text;
}

// A tag begins with "<!--Zv". Methods may take other signs out of it, or put texts before and
// behind it. So all that counts is the "!", and that the next letters are these, as far as the text
// goes.
std::string TextFromOutside(std::string text) {
  constexpr char kLikeLess = '\xDC', kLikeMark = '\xC1';
  text = WithoutFragmentMarks(std::move(text));
  char first = 0, second = 0;  // of the letters behind; 0: the text ends before
  char* mark = nullptr;        // ahead of them
  for (char& character : text | std::views::reverse) {
    const bool isOpen = mark || &character == &text.back();
    if (std::isalnum(static_cast<uint8_t>(character))) {
      second = std::exchange(first, static_cast<char>(character | 0x20));
      mark = nullptr;
    } else if (character == '!') {
      mark = &character;
    } else if (character == '<' && isOpen && (first == 0 || first == 'z') &&
               (second == 0 || second == 'v')) {
      character = kLikeLess;
    }
    if (character == kLikeLess) mark = nullptr;
  }
  if (mark && first == 'z' && second == 'v') *mark = kLikeMark;
  return text;
}

std::string BytesFromOutside(std::string bytes) {
  constexpr std::string_view kComment = "<!--";
  for (size_t at = 0; (at = bytes.find(kComment, at)) != bytes.npos;) {
    at += kComment.size();
    const size_t name = at + (bytes.compare(at, 1, "#") == 0);
    const std::string word = bytes.substr(name, 2);
    if (word == "Zv" || word == "zv" || word == "ZV" || word == "zV") bytes[name] = ' ';
  }
  return bytes;
}

std::string WithOwnLineEnds(std::string text) {
  char before = 0;
  std::erase_if(text, [&](char character) {
    return std::exchange(before, character) == '\r' && character == '\n';
  });
  std::ranges::replace(text, '\n', '\r');
  return text;
}

}  // namespace zv
