// Mac Roman texts: their words, and their way to and from other encodings.
#pragma once

#include <iconv.h>

#include <string>
#include <string_view>

constexpr char kCurlyApostrophe = '\xD5';

bool IsLetter(unsigned char character);
std::string Lowercase(std::string_view text);

struct Word {
  size_t start = 0;
  size_t length = 0;  // 0: there is none
  std::string_view In(std::string_view text) const { return text.substr(start, length); }
};

// The next run of letters with apostrophes inside. Runs with a digit are passed over, and so are
// those with "*", which stands for a character that Mac Roman doesn't have.
Word FindWord(std::string_view text, size_t from);

// Converts between Mac Roman and one other encoding.
class MacConverter {
 public:
  explicit MacConverter(const std::string& encoding);
  ~MacConverter();
  MacConverter(const MacConverter&) = delete;
  MacConverter& operator=(const MacConverter&) = delete;

  // Empty: a character has no counterpart.
  std::string FromMac(std::string_view text) const { return Convert(fFromMac, text); }
  std::string ToMac(std::string_view text) const { return Convert(fToMac, text); }

 private:
  static std::string Convert(iconv_t converter, std::string_view text);

  iconv_t fFromMac, fToMac;
};
