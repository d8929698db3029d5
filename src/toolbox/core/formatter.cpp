#include "toolbox/core/formatter.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>

#include "platform/base/text_encodings.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

// Wider fields come from a broken pattern.
constexpr int32_t kWidestField = 1000;

struct FieldFormat {
  bool left = false;
  bool plus = false;
  bool blank = false;
  bool zeros = false;
  bool alternate = false;
  int32_t width = 0;
  int32_t precision = -1;
  char letter = 0;
};

class Formatter {
 public:
  Formatter(std::u16string_view pattern, std::span<const FormatArgument> arguments)
      : fPattern(pattern), fArguments(arguments) {}

  std::u16string Run() {
    while (fPosition < fPattern.size()) {
      const size_t start = fPosition;
      if (fPattern[fPosition++] != '%' || !WriteField()) {
        fText += fPattern.substr(start, fPosition - start);
      }
    }
    return std::move(fText);
  }

 private:
  char Peek() const {
    if (fPosition == fPattern.size() || fPattern[fPosition] > 127) return 0;
    return static_cast<char>(fPattern[fPosition]);
  }
  bool Skip(char character) {
    if (!character || Peek() != character) return false;
    ++fPosition;
    return true;
  }

  const FormatArgument* NextArgument() {
    return fNext < fArguments.size() ? &fArguments[fNext++] : nullptr;
  }

  int32_t ReadNumber() {
    if (Skip('*')) {
      const FormatArgument* argument = NextArgument();
      const int64_t* number = argument ? argument->Integer() : nullptr;
      return number
                 ? static_cast<int32_t>(std::clamp<int64_t>(*number, -kWidestField, kWidestField))
                 : 0;
    }
    int32_t number = 0;
    for (; Peek() >= '0' && Peek() <= '9'; ++fPosition) {
      number = std::min(number * 10 + (Peek() - '0'), kWidestField);
    }
    return number;
  }

  FieldFormat ReadFormat() {
    FieldFormat c;
    for (bool more = true; more;) {
      if (Skip('-')) {
        c.left = true;
      } else if (Skip('+')) {
        c.plus = true;
      } else if (Skip(' ')) {
        c.blank = true;
      } else if (Skip('0')) {
        c.zeros = true;
      } else if (Skip('#')) {
        c.alternate = true;
      } else {
        more = false;
      }
    }
    c.width = ReadNumber();
    if (c.width < 0) {
      c.left = true;
      c.width = -c.width;
    }
    if (Skip('.')) c.precision = ReadNumber();
    while (Skip('F') || Skip('L') || Skip('N') || Skip('h') || Skip('l')) {
    }
    c.letter = Peek();
    if (fPosition < fPattern.size()) ++fPosition;
    return c;
  }

  // False: the conversion has to stay as text.
  bool WriteField() {
    if (Skip('%')) {
      fText += u'%';
      return true;
    }
    const FieldFormat c = ReadFormat();
    constexpr std::string_view kLetters = "cCsSdiuoxXpeEfgGn";
    if (kLetters.find(c.letter) == std::string_view::npos) return false;
    const FormatArgument* argument = NextArgument();
    if (!argument) return false;
    if (c.letter == 'n') return true;
    const std::optional<std::u16string> text = Converted(c, *argument);
    if (text) fText += *text;
    return text.has_value();
  }

  static std::optional<std::u16string> Converted(const FieldFormat& c,
                                                 const FormatArgument& argument) {
    switch (c.letter) {
      case 's':
      case 'S':
        if (!argument.Text()) return std::nullopt;
        // A missing precision is -1, which is all of the text.
        return Padded(c, argument.Text()->substr(0, static_cast<size_t>(c.precision)));
      case 'c':
      case 'C': {
        if (!argument.Integer()) return std::nullopt;
        const auto character = static_cast<UniChar>(*argument.Integer());
        return Padded(c, std::u16string(character ? 1 : 0, character));
      }
      case 'e':
      case 'E':
      case 'f':
      case 'g':
      case 'G':
        if (!argument.Real()) return std::nullopt;
        return Number(c, *argument.Real() < 0, RealDigits(c, *argument.Real()), "");
      default: return argument.Integer() ? std::optional(IntegerText(c, argument)) : std::nullopt;
    }
  }

  static int BaseOf(char letter) {
    switch (letter) {
      case 'o': return 8;
      case 'x':
      case 'X':
      case 'p': return 16;
      default: return 10;
    }
  }

  static std::u16string IntegerText(const FieldFormat& c, const FormatArgument& argument) {
    const int base = BaseOf(c.letter);
    const bool negative = (c.letter == 'd' || c.letter == 'i') && *argument.Integer() < 0;
    const uint64_t value =
        negative ? -static_cast<uint64_t>(*argument.Integer()) : argument.Unsigned();
    char buffer[64];
    std::string digits(buffer, std::to_chars(buffer, std::end(buffer), value, base).ptr);
    if (static_cast<int32_t>(digits.size()) < c.precision) {
      digits.insert(0, c.precision - digits.size(), '0');
    }
    std::string_view prefix;
    if (c.alternate && value != 0 && base != 10) prefix = base == 8 ? "0" : "0x";
    return Number(c, negative, digits, prefix);
  }

  static std::chars_format FormOf(char letter) {
    switch (letter) {
      case 'f': return std::chars_format::fixed;
      case 'e':
      case 'E': return std::chars_format::scientific;
      default: return std::chars_format::general;
    }
  }

  static std::string RealDigits(const FieldFormat& c, double value) {
    char buffer[kWidestField + 400];  // the largest real has 309 digits before its point
    const int precision = c.precision < 0 ? 6 : c.precision;
    return {
        buffer,
        std::to_chars(buffer, std::end(buffer), std::abs(value), FormOf(c.letter), precision).ptr};
  }

  static std::u16string Number(const FieldFormat& c, bool negative, const std::string& digits,
                               std::string_view prefix) {
    std::string text(negative ? "-" : c.plus ? "+" : c.blank ? " " : "");
    text += prefix;
    const size_t length = text.size() + digits.size();
    if (c.zeros && !c.left && length < static_cast<size_t>(c.width)) {
      text.append(c.width - length, '0');
    }
    text += digits;
    const bool upper = c.letter == 'X' || c.letter == 'E' || c.letter == 'G';
    if (upper) std::ranges::transform(text, text.begin(), UpperASCII);
    return Padded(c, std::u16string(text.begin(), text.end()));
  }

  static char UpperASCII(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; }

  static std::u16string Padded(const FieldFormat& c, std::u16string text) {
    const size_t width = c.width;
    if (text.size() < width) text.insert(c.left ? text.size() : 0, width - text.size(), u' ');
    return text;
  }

  std::u16string_view fPattern;
  std::span<const FormatArgument> fArguments;
  size_t fPosition = 0;
  size_t fNext = 0;
  std::u16string fText;
};

}  // namespace

FormatArgument::FormatArgument(const UniChar* text)
    : fValue(text ? std::u16string(text) : std::u16string()) {}

FormatArgument::FormatArgument(PView text) {
  std::u16string characters;
  TextToUnicode(text, CFStringGetSystemEncoding(), characters);
  fValue = std::move(characters);
}

FormatArgument::FormatArgument(const VString& text)
    : fValue(std::u16string(std::u16string_view(UniView(text)))) {}

std::u16string FormatText(std::u16string_view pattern, std::span<const FormatArgument> arguments) {
  return Formatter(pattern, arguments).Run();
}

}  // namespace zv
