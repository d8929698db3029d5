#include "toolbox/core/formatter.h"

#include <algorithm>
#include <charconv>
#include <optional>

#include "platform/text_encodings.h"

namespace zv {
namespace {

// Wider fields come from a broken pattern.
constexpr int32_t kWidestField = 1000;

struct Conversion {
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
      if (fPattern[fPosition++] != '%' || !WriteConversion()) {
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
      return number ? static_cast<int32_t>(std::clamp<int64_t>(*number, -kWidestField, kWidestField))
                    : 0;
    }
    int32_t number = 0;
    for (; Peek() >= '0' && Peek() <= '9'; ++fPosition) {
      number = std::min(number * 10 + (Peek() - '0'), kWidestField);
    }
    return number;
  }

  Conversion ReadConversion() {
    Conversion c;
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
  bool WriteConversion() {
    if (Skip('%')) {
      fText += u'%';
      return true;
    }
    const Conversion c = ReadConversion();
    if (!std::string_view("cCsSdiuoxXpeEfgGn").contains(c.letter) || !c.letter) return false;
    const FormatArgument* argument = NextArgument();
    if (!argument) return false;
    if (c.letter == 'n') return true;
    const std::optional<std::u16string> text = Converted(c, *argument);
    if (text) fText += *text;
    return text.has_value();
  }

  static std::optional<std::u16string> Converted(const Conversion& c,
                                                 const FormatArgument& argument) {
    switch (c.letter) {
      case 's':
      case 'S':
        if (!argument.Text()) return std::nullopt;
        return Padded(c, argument.Text()->substr(0, c.precision < 0 ? std::u16string::npos
                                                                    : c.precision));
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

  static std::u16string IntegerText(const Conversion& c, const FormatArgument& argument) {
    const bool isSigned = c.letter == 'd' || c.letter == 'i';
    const bool negative = isSigned && *argument.Integer() < 0;
    const uint64_t value = negative ? -argument.Unsigned() : argument.Unsigned();
    const int base = c.letter == 'o' ? 8 : c.letter == 'd' || c.letter == 'i' || c.letter == 'u' ? 10
                                                                                                 : 16;
    char buffer[64];
    std::string digits(buffer, std::to_chars(buffer, std::end(buffer), value, base).ptr);
    if (c.letter == 'X') std::ranges::transform(digits, digits.begin(), UpperASCII);
    if (static_cast<int32_t>(digits.size()) < c.precision) {
      digits.insert(0, c.precision - digits.size(), '0');
    }
    const bool prefixed = c.alternate && value != 0;
    return Number(c, negative, digits,
                  !prefixed ? "" : c.letter == 'o' ? "0" : c.letter == 'X' ? "0X"
                            : base == 16           ? "0x"
                                                   : "");
  }

  static std::string RealDigits(const Conversion& c, double value) {
    const std::chars_format form = c.letter == 'f'                      ? std::chars_format::fixed
                                   : c.letter == 'e' || c.letter == 'E' ? std::chars_format::scientific
                                                                        : std::chars_format::general;
    char buffer[kWidestField + 400];  // the largest real has 309 digits before its point
    const double magnitude = value < 0 ? -value : value;
    std::string digits(buffer, std::to_chars(buffer, std::end(buffer), magnitude, form,
                                             c.precision < 0 ? 6 : c.precision)
                                   .ptr);
    if (c.letter == 'E' || c.letter == 'G') std::ranges::transform(digits, digits.begin(), UpperASCII);
    return digits;
  }

  static char UpperASCII(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; }

  static std::u16string Number(const Conversion& c, bool negative, const std::string& digits,
                               std::string_view prefix) {
    std::string text(negative ? "-" : c.plus ? "+" : c.blank ? " " : "");
    text += prefix;
    const size_t length = text.size() + digits.size();
    if (c.zeros && !c.left && length < static_cast<size_t>(c.width)) {
      text.append(c.width - length, '0');
    }
    text += digits;
    return Padded(c, std::u16string(text.begin(), text.end()));
  }

  static std::u16string Padded(const Conversion& c, std::u16string text) {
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

std::u16string FromSystemEncoding(const char* text) {
  std::u16string characters;
  if (text) TextToUnicode(text, CFStringGetSystemEncoding(), characters);
  return characters;
}

}  // namespace

FormatArgument::FormatArgument(const UniChar* text)
    : fValue(text ? std::u16string(text) : std::u16string()) {}
FormatArgument::FormatArgument(const char* text) : fValue(FromSystemEncoding(text)) {}

std::u16string FormatText(std::u16string_view pattern, std::span<const FormatArgument> arguments) {
  return Formatter(pattern, arguments).Run();
}

}  // namespace zv
