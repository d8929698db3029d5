/*
 * Builds one table with the rank of each character's letter and turns texts into keys with it,
 * byte by byte. Characters that compare as the same letter share a rank, so comparing the bytes of
 * two keys compares the texts. TextPattern keeps the keys between its wildcards and looks for them
 * in the key of a text.
 */
#include "server/text_order.h"

#include <algorithm>
#include <array>

#include "platform/files/text_utils.h"

namespace zv::server {
namespace {

// The rank of each character's letter among all letters.
std::array<char, 256> MakeRanks() {
  std::array<unsigned char, 256> characters;
  for (int i = 0; i < 256; ++i) characters[size_t(i)] = static_cast<unsigned char>(i);
  const auto compare = [](unsigned char a, unsigned char b) {
    return CompareLetters(&a, &b, 1, 1);
  };
  // Control characters have no place in the language's order and come first by code.
  std::stable_sort(characters.begin() + 32, characters.end(),
                   [&](unsigned char a, unsigned char b) { return compare(a, b) < 0; });
  std::array<char, 256> ranks{};
  int rank = 0;
  for (size_t i = 1; i < 256; ++i) {
    // Neighbours that compare equal share a rank: if A, a and B follow each other and A has 40, a
    // gets 40 and B gets 41. Up to 32 a character starts a new rank whatever the comparison says.
    const bool isLetterBefore =
        characters[i] > 32 && compare(characters[i - 1], characters[i]) == 0;
    if (!isLetterBefore) ++rank;
    ranks[characters[i]] = char(rank);
  }
  return ranks;
}

const std::array<char, 256>& Ranks() {
  // Made at the first call and then kept, so the language must be chosen before the first key is
  // made.
  static const std::array<char, 256> ranks = MakeRanks();
  return ranks;
}

}  // namespace

std::string TextKey(std::string_view text) {
  const std::array<char, 256>& ranks = Ranks();
  std::string key(text);
  for (char& c : key) c = ranks[static_cast<unsigned char>(c)];
  return key;
}

std::string TextOrderName() { return std::string(Ranks().begin(), Ranks().end()); }

TextPattern::TextPattern(std::string_view pattern) {
  for (;;) {
    // Split before ranks replace the characters: a@b gives two parts, @ alone two empty ones, and
    // a text without a wildcard one.
    const size_t wildcard = pattern.find(kWildcard);
    fParts.push_back(TextKey(pattern.substr(0, wildcard)));
    if (wildcard == std::string_view::npos) return;
    pattern.remove_prefix(wildcard + 1);
  }
}

// Each part in the middle is taken at its first place.
bool TextPattern::Matches(std::string_view text) const {
  const std::string key = TextKey(text);
  if (fParts.size() == 1) return key == fParts[0];
  const std::string &head = fParts.front(), &tail = fParts.back();
  std::string_view rest = key;
  // The size check keeps head and tail from overlapping: ab@ba doesn't match aba, whose 3
  // characters can't hold both.
  if (rest.size() < head.size() + tail.size() || !rest.starts_with(head) || !rest.ends_with(tail))
    return false;
  rest = rest.substr(head.size(), rest.size() - head.size() - tail.size());
  for (size_t i = 1; i + 1 < fParts.size(); ++i) {
    const size_t found = rest.find(fParts[i]);
    if (found == std::string_view::npos) return false;
    rest.remove_prefix(found + fParts[i].size());
  }
  return true;
}

}  // namespace zv::server
