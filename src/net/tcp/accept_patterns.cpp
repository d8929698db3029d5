/*
 * Decides by a list of patterns whether an address may connect, matching the wildcards without
 * recursion.
 */
#include "net/tcp/accept_patterns.h"

namespace zv {
namespace {

bool Fits(std::string_view text, std::string_view pattern) {
  size_t star = pattern.npos, textAtStar = 0;
  size_t at = 0, next = 0;
  while (at < text.size()) {
    if (next < pattern.size() && pattern[next] == '*') {
      star = next++;
      textAtStar = at;
    } else if (next < pattern.size() && (pattern[next] == '?' || pattern[next] == text[at])) {
      ++next;
      ++at;
    } else if (star != pattern.npos) {
      // The latest star takes one character more and the rest is tried again. With "*.5" and
      // "1.5.5" the first ".5" leaves text over, so the star grows until the second one fits.
      next = star + 1;
      at = ++textAtStar;
    } else {
      return false;
    }
  }
  return pattern.find_first_not_of('*', next) == pattern.npos;
}

}  // namespace

bool MayConnect(std::span<const std::string> patterns, std::string_view address) {
  for (const std::string& pattern : patterns) {
    const bool decides = pattern.starts_with('+') || pattern.starts_with('-');
    if (decides && Fits(address, std::string_view(pattern).substr(1))) return pattern[0] == '+';
  }
  // A list that isn't empty refuses an address that none of its patterns fits.
  return patterns.empty();
}

}  // namespace zv
