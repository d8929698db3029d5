/*
 * Reads, writes and applies the list of address patterns. In memory a pattern is a sign followed
 * by the address text; stored, it is an entry of fixed size. MayConnect goes through the patterns
 * in order and lets Fits compare each with the address.
 */
#include "net/protocol/access_list.h"

#include <algorithm>

#include "platform/base/bytes.h"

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
      next = star + 1;
      at = ++textAtStar;
    } else {
      return false;
    }
  }
  // The text is used up, so only stars may be left, as they can stand for nothing.
  return pattern.find_first_not_of('*', next) == pattern.npos;
}

// Entries are the sign, a zero byte and the address.
constexpr size_t kEntrySize = 34, kAddressSize = 32;

}  // namespace

std::vector<std::string> ReadAccessList(std::string_view stored) {
  std::vector<std::string> patterns;
  if (stored.size() % kEntrySize != 0) return patterns;
  for (ByteReader entries(stored); entries.Left() > 0;) {
    const char sign = static_cast<char>(entries.U8());
    entries.Skip(1);
    const std::string_view address = entries.PStringSlot(kAddressSize);
    // Slots without an address are passed over.
    if (!address.empty()) patterns.push_back(sign + std::string(address));
  }
  return patterns;
}

std::string WriteAccessList(std::span<const std::string> patterns) {
  ByteWriter out;
  for (const std::string_view pattern : patterns) {
    // Needs a pattern with at least its sign. The slot's length byte leaves 31 characters for the
    // address; longer ones are cut.
    out.U8(static_cast<uint8_t>(pattern.front()));
    out.U8(0);
    out.PStringSlot(pattern.substr(1, kAddressSize - 1), kAddressSize);
  }
  return std::string(out.View());
}

bool IsAddressPattern(std::string_view text) {
  constexpr int kParts = 4;
  constexpr size_t kDigits = 3;
  const bool isOpen = text.find('*') != text.npos;
  int parts = 0;
  for (size_t start = 0, end = 0; end < text.size(); start = end + 1, ++parts) {
    end = std::min(text.find('.', start), text.size());
    const std::string_view part = text.substr(start, end - start);
    if (part.empty() || part.find_first_not_of("0123456789*?") != part.npos) return false;
    // A star may cover dots, too, which is why an open pattern gets by with fewer than four parts.
    if (part.find('*') != part.npos) continue;
    const bool isNumber = part.find('?') == part.npos;
    // Refuses "1234" and "01", but not "0".
    if (part.size() > kDigits || (part.size() > 1 && part[0] == '0')) return false;
    if (isNumber && std::stoi(std::string(part)) > UINT8_MAX) return false;
  }
  return !text.ends_with('.') && (isOpen ? parts <= kParts : parts == kParts);
}

bool MayConnect(std::span<const std::string> patterns, std::string_view address) {
  for (const std::string& pattern : patterns) {
    const bool decides = pattern.starts_with('+') || pattern.starts_with('-');
    if (decides && Fits(address, std::string_view(pattern).substr(1))) return pattern[0] == '+';
  }
  // An address that fits nothing in a list with entries is refused.
  return patterns.empty();
}

bool MayConnect(std::span<const std::string> patterns, uint32_t address) {
  constexpr int kByte = 8;
  std::string text;
  for (int shift = 3 * kByte; shift >= 0; shift -= kByte)
    text += std::to_string(address >> shift & UINT8_MAX) + (shift > 0 ? "." : "");
  return MayConnect(patterns, text);
}

}  // namespace zv
