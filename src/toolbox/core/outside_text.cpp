#include "toolbox/core/outside_text.h"

#include <algorithm>
#include <utility>

namespace zv {

std::string WithoutFragmentMarks(std::string text) {
  std::erase(text, kPageFragmentMark);
  return text;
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
