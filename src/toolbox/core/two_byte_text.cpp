/*
 * Compares and searches texts whose characters take one or two bytes. A Reader turns each
 * character into a primary key and a finer secondary one, either from its code or from the tables
 * in gSettings.twoByteCollation, which must be set before any call. Sorting weighs both keys,
 * while a pattern matches by the primary keys alone.
 */
#include "toolbox/core/two_byte_text.h"

#include "toolbox/core/settings.h"

namespace zv {
namespace {

struct SortKey {
  int32_t primary;
  int32_t secondary;
};

// Walks a text character by character.
class Reader {
 public:
  explicit Reader(std::string_view text) : fText(text), fTables(*gSettings.twoByteCollation) {}

  bool AtEnd() const { return fPosition == fText.size(); }
  size_t Position() const { return fPosition; }

  SortKey Next() { return fTables.IsSimple() ? NextByCode() : NextByTables(); }

 private:
  static int32_t EntryAt(std::span<const uint16_t> table, size_t index) {
    return index < table.size() ? table[index] : 0;
  }

  // Nothing here checks for the end, so Next may be called only before it.
  int32_t Byte() { return static_cast<uint8_t>(fText[fPosition++]); }
  uint8_t Coming() const { return AtEnd() ? 0 : static_cast<uint8_t>(fText[fPosition]); }

  SortKey NextByCode() {
    const int32_t first = Byte();
    if (first >= 0x80 && !AtEnd()) {
      const int32_t code = first << 8 | Byte();
      return {code, code};
    }
    // Case counts in the secondary key alone: "a" gives 65 and 97, "A" gives 65 and 65.
    return {first >= 'a' && first <= 'z' ? first - 32 : first, first};
  }

  SortKey NextByTables() {
    const int32_t first = Byte();
    if (EntryAt(fTables.primary, first) != 0) {
      const int32_t voiced = EntryAt(fTables.voiced, first);
      if (voiced == 0 || (Coming() != 0xDE && Coming() != 0xDF)) return KeyAt(first, first);
      // Letter and mark are consumed as one character. For 0xCA and 0xDF the code is 3 * 202 +
      // 33042 = 0x8370, read at index 0x370 just like the two-byte character 0x8370.
      const int32_t code = Byte() == 0xDE ? voiced : 3 * first + 33042;
      return KeyAt(code - 0x8000, code);
    }
    if (AtEnd()) return {first, first};
    const int32_t code = first << 8 | Byte();
    if (first >= 0x81 && first <= 0x83) return KeyAt(code - 0x8000, code);
    return {0x10000 + code, 0x10000 + code};
  }

  // Characters without an entry get keys from 0x10000 up, above whatever the 16-bit tables can
  // hold.
  SortKey KeyAt(int32_t index, int32_t code) const {
    const int32_t primary = EntryAt(fTables.primary, index);
    return primary ? SortKey{primary, EntryAt(fTables.secondary, index)}
                   : SortKey{0x10000 + code, 0x10000 + code};
  }

  std::string_view fText;
  const TwoByteCollation& fTables;
  size_t fPosition = 0;
};

int32_t Sign(int64_t difference) { return difference < 0 ? -1 : difference > 0; }

// How two characters with different primary keys are ordered when a pattern is searched.
int32_t OrderOfPrimary(int32_t key) {
  const std::span<const uint16_t> secondary = gSettings.twoByteCollation->secondary;
  return static_cast<size_t>(key) < secondary.size() && secondary[key] ? secondary[key] : key;
}

bool IsWildcardAt(std::string_view pattern, size_t position) {
  return pattern[position] == gSettings.wildcard &&
         (!gSettings.wildcardOnlyAtEnds || position == 0 || position + 1 == pattern.size());
}

}  // namespace

int32_t CompareTwoByteTexts(std::string_view first, std::string_view second) {
  const bool simple = gSettings.twoByteCollation->IsSimple();
  Reader a(first), b(second);
  int32_t order = 0;
  while (!a.AtEnd() && !b.AtEnd()) {
    const SortKey x = a.Next(), y = b.Next();
    const bool lettersDiffer = x.primary != y.primary;
    if (lettersDiffer && simple) return Sign(x.primary - y.primary);
    // A later difference replaces an earlier one: by code, "aB" against "Ab" yields 1, then -1. If
    // all primary keys agree, it counts only between texts of the same length.
    if (x.secondary != y.secondary) order = Sign(x.secondary - y.secondary);
    if (lettersDiffer) return order ? order : Sign(x.primary - y.primary);
  }
  const int32_t longer =
      Sign(static_cast<int64_t>(first.size()) - static_cast<int64_t>(second.size()));
  return longer ? longer : order;
}

int32_t CompareTwoBytePrefix(std::string_view text, std::string_view pattern, TwoByteMatch match) {
  Reader a(text), b(pattern);
  while (!b.AtEnd()) {
    // Must precede the test for the end of the text, so that "ab" matches "ab" with a wildcard
    // behind it.
    if (match.wildcard && IsWildcardAt(pattern, b.Position())) return 0;
    if (a.AtEnd()) return -1;
    const int32_t x = a.Next().primary, y = b.Next().primary;
    if (x != y) return OrderOfPrimary(x) > OrderOfPrimary(y) ? 1 : -1;
  }
  return match.prefix || a.AtEnd() ? 0 : 1;
}

int32_t FindTwoByteText(std::string_view text, std::string_view pattern, TwoByteMatch match) {
  if (pattern.empty()) return 0;
  // Steps by whole characters, so that no match begins inside one: by code, the bytes 82 62 62
  // hold "b" at position 3, not 2.
  for (Reader reader(text); !reader.AtEnd(); reader.Next()) {
    const size_t position = reader.Position();
    if (CompareTwoBytePrefix(text.substr(position), pattern, match) == 0) {
      return static_cast<int32_t>(position + 1);
    }
  }
  return 0;
}

}  // namespace zv
