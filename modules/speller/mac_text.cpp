/*
 * Finds the words in Mac Roman text, folds their case and converts text through iconv. IsLetter
 * and Lowercase read the same pair of tables, and FindWord learns from IsInRun where a word begins
 * and ends. MacConverter holds one iconv descriptor for each direction, and Convert works with the
 * one it is handed.
 */
#include "modules/speller/mac_text.h"

#include <algorithm>

namespace {

// Letters beyond ASCII, and their small forms at the same places.
constexpr std::string_view kCapitals =
    "\x80\x81\x82\x83\x84\x85\x86\xAE\xAF\xCB\xCC\xCD\xCE\xD9\xE5\xE6\xE7\xE8\xE9\xEA\xEB\xEC\xED"
    "\xEE\xEF\xF1\xF2\xF3\xF4";
// The place decides: \x80 is the first capital and \x8A the first here, so Lowercase turns one
// into the other. A new pair needs the same place in both.
constexpr std::string_view kSmall =
    "\x8A\x8C\x8D\x8E\x96\x9A\x9F\xBE\xBF\x88\x8B\x9B\xCF\xD8\x89\x90\x87\x91\x8F\x92\x94\x95\x93"
    "\x97\x99\x98\x9C\x9E\x9D";
static_assert(kCapitals.size() == kSmall.size());
constexpr std::string_view kSmallOnly = "\xA7\xDE\xDF\xF5";  // sharp s, two ligatures, dotless i

bool IsApostrophe(char character) { return character == '\'' || character == kCurlyApostrophe; }

bool IsDigitOrUnknown(char character) {
  return (character >= '0' && character <= '9') || character == '*';
}

// An apostrophe counts only between two solid characters: "don't" is one run, but quotes around a
// word stay outside. Places past the end aren't solid, which ends the loops in FindWord.
bool IsInRun(std::string_view text, size_t at) {
  const auto isSolid = [&](size_t place) {
    return place < text.size() &&
           (IsLetter(static_cast<unsigned char>(text[place])) || IsDigitOrUnknown(text[place]));
  };
  return isSolid(at) || (at > 0 && at < text.size() && IsApostrophe(text[at]) && isSolid(at - 1) &&
                         isSolid(at + 1));
}

}  // namespace

bool IsLetter(unsigned char character) {
  if (character < 0x80) return (character | 0x20) >= 'a' && (character | 0x20) <= 'z';
  const char code = static_cast<char>(character);
  return kCapitals.find(code) != kCapitals.npos || kSmall.find(code) != kSmall.npos ||
         kSmallOnly.find(code) != kSmallOnly.npos;
}

std::string Lowercase(std::string_view text) {
  std::string lower(text);
  for (char& character : lower) {
    const size_t place = kCapitals.find(character);
    if (place != kCapitals.npos)
      character = kSmall[place];
    else if (character >= 'A' && character <= 'Z')
      character = static_cast<char>(character + 'a' - 'A');
  }
  return lower;
}

Word FindWord(std::string_view text, size_t from) {
  while (from < text.size()) {
    while (from < text.size() && !IsInRun(text, from)) ++from;
    const size_t start = from;
    while (IsInRun(text, from)) ++from;
    const std::string_view run = text.substr(start, from - start);
    // In "a1 it's" the run "a1" is dropped for its digit, and the next round returns start 3,
    // length 4.
    if (!run.empty() && std::none_of(run.begin(), run.end(), IsDigitOrUnknown))
      return {start, run.size()};
  }
  return {};
}

MacConverter::MacConverter(const std::string& encoding)
    : fFromMac(iconv_open(encoding.c_str(), "MACINTOSH")),
      fToMac(iconv_open("MACINTOSH", encoding.c_str())) {}

MacConverter::~MacConverter() {
  for (const iconv_t converter : {fFromMac, fToMac})
    if (converter != iconv_t(-1)) iconv_close(converter);
}

std::string MacConverter::Convert(iconv_t converter, std::string_view text) {
  if (converter == iconv_t(-1)) return {};
  std::string out(text.size() * 4, '\0');
  char *from = const_cast<char*>(text.data()), *to = out.data();
  size_t left = text.size(), room = out.size();
  // Brings the descriptor back to its initial state, as a failed call may have stopped midway.
  iconv(converter, nullptr, nullptr, nullptr, nullptr);
  // A positive result counts characters that were converted irreversibly, so it fails just as -1
  // does.
  if (iconv(converter, &from, &left, &to, &room) != 0) return {};
  out.resize(out.size() - room);
  return out;
}
