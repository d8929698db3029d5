/*
 * Splits source text into tokens and hands them to the compiling functions as checked values. One
 * token is held ahead in fNext: the constructor reads the first, At looks at it without using it
 * up, and Take hands it out and reads the next. A malformed token therefore fails as soon as the
 * one before it is taken. Quoted text turns from UTF-8 into Mac Roman while it is read, so lengths
 * count Mac Roman bytes from then on. Errors leave through Fail as a SourceError with their place.
 */
#include "tools/rescomp/source.h"

#include <charconv>
#include <cmath>
#include <cstring>
#include <filesystem>

#include "platform/base/text_encodings.h"

namespace zv {
namespace {

bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsWordStart(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
// The hyphen makes movable-modal one word, so a minus directly behind a word belongs to that word.
bool IsWordPart(char c) { return IsWordStart(c) || IsDigit(c) || c == '-' || c == '_'; }

// Tells from the first byte how long a UTF-8 character is: 0xC3 begins two bytes, 0xE2 three.
size_t BytesOfCharacter(char first) {
  const auto byte = static_cast<unsigned char>(first);
  return byte < 0xC0 ? 1 : byte < 0xE0 ? 2 : byte < 0xF0 ? 3 : 4;
}

}  // namespace

SourceError::SourceError(const SourcePlace& place, std::string_view message)
    : std::runtime_error(place.file + ":" + std::to_string(place.line) + ": " +
                         std::string(message)) {}

Source::Source(std::string file, std::string_view text) : fFile(std::move(file)), fText(text) {
  ReadNext();
}

// Quoted tokens never match, so a text "}" can't close a list.
bool Source::At(std::string_view wordOrSymbol) const {
  return (fNext.kind == Token::kWord || fNext.kind == Token::kSymbol) && fNext.text == wordOrSymbol;
}

Token Source::Take() {
  if (AtEnd()) Fail("the file ends too early");
  // The token must be moved out first, because ReadNext overwrites fNext.
  Token taken = std::move(fNext);
  ReadNext();
  return taken;
}

bool Source::TakeIf(std::string_view wordOrSymbol) {
  if (!At(wordOrSymbol)) return false;
  Take();
  return true;
}

void Source::Expect(std::string_view wordOrSymbol) {
  if (!TakeIf(wordOrSymbol)) Fail("expected " + std::string(wordOrSymbol));
}

int64_t Source::TakeInteger(int64_t lowest, int64_t highest) {
  // A code in single quotes also serves as a number; the limits apply to written numbers only.
  if (AtCode()) return TakeCode();
  if (!AtNumber() || std::trunc(fNext.number) != fNext.number) Fail("expected a whole number");
  // Checked while still a double, since converting one that doesn't fit int64_t is undefined.
  if (fNext.number < double(lowest) || fNext.number > double(highest))
    Fail("the number must lie between " + std::to_string(lowest) + " and " +
         std::to_string(highest));
  return int64_t(Take().number);
}

double Source::TakeReal() {
  if (!AtNumber()) Fail("expected a number");
  return Take().number;
}

uint32_t Source::TakeCode() {
  if (!AtCode()) Fail("expected four characters in single quotes");
  if (fNext.text.size() != 4) Fail("a code has four characters");
  uint32_t code = 0;
  // The first character ends up highest: 'PICT' is 0x50494354.
  for (const char c : Take().text) code = code << 8 | static_cast<unsigned char>(c);
  return code;
}

std::string Source::TakeName() {
  if (fNext.kind != Token::kWord) Fail("expected a name");
  return Take().text;
}

std::string Source::TakeText(size_t longest) {
  if (!AtText()) Fail("expected a text in double quotes");
  std::string text;
  do {
    // Texts that follow each other are joined, which lets a long one span several lines. The
    // length is checked before the token is taken, so fNext is still the piece that went over.
    text += fNext.text;
    if (text.size() > longest) Fail("the text is longer than " + std::to_string(longest));
    Take();
  } while (AtText());
  return text;
}

// The result is the position in the list, on which callers build their switches and tables.
int Source::TakeWordOf(std::initializer_list<std::string_view> words) {
  int position = 0;
  for (const std::string_view word : words) {
    if (TakeIf(word)) return position;
    ++position;
  }
  Fail("unknown word: " + fNext.text);
}

std::string Source::TakePath() {
  // Relative to the folder of the source, not the working directory; an absolute path replaces the
  // folder.
  return (std::filesystem::path(fFile).parent_path() / TakeText()).string();
}

void Source::Fail(std::string_view message) const { throw SourceError(Place(), message); }

void Source::SkipBlanksAndComments() {
  while (fAt < fText.size()) {
    if (fText.compare(fAt, 2, "//") == 0) {
      // Stops at the line's end and not behind it, so the next round counts the line.
      fAt = std::min(fText.find('\n', fAt), fText.size());
      continue;
    }
    if (!std::strchr(" \t\r\n", fText[fAt])) return;
    if (fText[fAt++] == '\n') ++fLine;
  }
}

void Source::ReadNext() {
  SkipBlanksAndComments();
  fNext = {};
  fNext.line = fLine;
  if (fAt >= fText.size()) return;
  const char c = fText[fAt];
  const char after = fAt + 1 < fText.size() ? fText[fAt + 1] : ' ';
  if (c == '"' || c == '\'') return ReadQuoted(c);
  // A minus is part of a number only with a digit right behind it. Otherwise it is a symbol, like
  // the dividing line in menus.
  if (IsDigit(c) || (c == '-' && IsDigit(after))) return ReadNumber();
  size_t length = BytesOfCharacter(c);
  if (IsWordStart(c))
    while (fAt + length < fText.size() && IsWordPart(fText[fAt + length])) ++length;
  fNext.kind = IsWordStart(c) ? Token::kWord : Token::kSymbol;
  fNext.text = fText.substr(fAt, length);
  fAt += length;
}

void Source::ReadNumber() {
  const char* const start = fText.data() + fAt;
  const char* const end = fText.data() + fText.size();
  std::from_chars_result result;
  // from_chars doesn't accept the 0x itself, so it is skipped by hand. A minus in front of it
  // isn't supported: -0x10 stops at the x and fails.
  if (fText.compare(fAt, 2, "0x") == 0) {
    uint64_t value = 0;
    result = std::from_chars(start + 2, end, value, 16);
    fNext.number = double(value);
  } else {
    result = std::from_chars(start, end, fNext.number);
  }
  // Letters right behind the digits are refused, so 12ab is an error and not a number and a word.
  if (result.ec != std::errc() || (result.ptr < end && IsWordPart(*result.ptr)))
    Fail("this is no number");
  fNext.kind = Token::kNumber;
  fNext.text.assign(start, result.ptr);
  fAt = size_t(result.ptr - fText.data());
}

void Source::ReadQuoted(char quote) {
  fNext.kind = quote == '"' ? Token::kText : Token::kCode;
  for (++fAt; fAt < fText.size() && fText[fAt] != '\n';) {
    if (fText[fAt] == quote) {
      ++fAt;
      return;
    }
    // ReadEscape also steps over an escaped quote, so the test above sees only the one that closes
    // the text.
    if (fText[fAt] == '\\') {
      fNext.text += ReadEscape();
      continue;
    }
    // Converted one character at a time, so that the message can name the one without a code.
    const std::string_view character =
        std::string_view(fText).substr(fAt, BytesOfCharacter(fText[fAt]));
    std::u16string unicode;
    std::string code;
    if (!TextToUnicode(character, kTextEncodingUTF8, unicode) ||
        !TextFromUnicode(unicode, kTextEncodingMacRoman, code))
      Fail("the character \"" + std::string(character) + "\" has no Mac Roman code");
    fNext.text += code;
    fAt += character.size();
  }
  Fail("the text doesn't end on its line");
}

// \n is the carriage return that ends lines in resources; \x9F any byte.
char Source::ReadEscape() {
  const char c = fAt + 1 < fText.size() ? fText[fAt + 1] : ' ';
  // Can land one past the end when the backslash is the last character, hence the minimum for both
  // pointers below.
  fAt += 2;
  switch (c) {
    case 'n': return '\r';
    case 't': return '\t';
    case '"':
    case '\'':
    case '\\': return c;
    case 'x': {
      unsigned char byte = 0;
      const char* const digits = fText.data() + std::min(fAt, fText.size());
      const char* const end = fText.data() + std::min(fAt + 2, fText.size());
      // Both digits are required: \x9F gives 159, while a single digit before the closing quote
      // fails.
      if (std::from_chars(digits, end, byte, 16).ptr != digits + 2) Fail("\\x needs two digits");
      fAt += 2;
      return char(byte);
    }
    default: Fail("unknown character after a backslash");
  }
}

}  // namespace zv
