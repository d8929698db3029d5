/*
 * Turns reals into text and text into reals, and lays numbers or other texts over display
 * patterns. A real is first split into decimal digits and an exponent, from which the noise of
 * binary arithmetic is cut before any text is built. Parsing goes the other way: it filters out
 * the characters that can belong to a number, then converts what is left. A pattern is resolved by
 * name, one of its sections is chosen and surplus decimals are cut; then digits are filled in
 * outwards from the point, and free placeholders are cleaned up last. Separators, pattern
 * characters and the noise limit are read from gSettings.
 */
#include "toolbox/core/number_format.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <vector>

#include "platform/base/bytes.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/typed_values.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

// Exponents from -15 to 15 are written out, so 1e15 shows all its zeros and 1e16 becomes
// scientific.
constexpr int32_t kLargestPlainExponent = 15;
// Stands in when the settings give no positive number. MeantNumber uses it whatever the settings
// say, so that its result doesn't depend on them.
constexpr int32_t kUsualNoiseDigits = 5;

std::string WithoutBlanks(std::string text) {
  std::erase(text, ' ');
  return text;
}

// 0.25 has the digits "25" and the exponent -1.
struct Decimal {
  // Empty for 0, and in the default Decimal that TextOfMagnitude uses for an infinity.
  std::string digits;  // without zeros at the end
  int32_t exponent = 0;
  double value = 0;  // that these digits mean

  // Negative when zeros follow the digits before the point: 1200 has "12" and the exponent 3, so 2
  // - 1 - 3 is -2. For 0.25 it is 2 - 1 + 1, so 2.
  int32_t CountDecimals() const { return static_cast<int32_t>(digits.size()) - 1 - exponent; }
};

// Rounded to a number of digits; -1: as many as tell the value from its neighbours.
Decimal DecimalOf(double value, int precision = -1) {
  char text[64];
  char* const end = text + sizeof text;
  const auto form = std::chars_format::scientific;
  // The precision of to_chars counts the digits behind the point only, and one more stands before
  // it. Callers therefore pass at least 1.
  const auto written = precision < 0 ? std::to_chars(text, end, value, form)
                                     : std::to_chars(text, end, value, form, precision - 1);
  const std::string_view number(text, written.ptr);
  const size_t e = number.find('e');
  Decimal decimal{std::string(number.substr(0, e)), PStringToLong(number.substr(e + 1))};
  std::erase(decimal.digits, '.');
  // For 0 nothing but zeros is found; npos + 1 wraps to 0 and leaves the digits empty.
  decimal.digits.resize(decimal.digits.find_last_not_of('0') + 1);
  // Read back from the rounded text, so that the value agrees with the digits. WithoutNoise and
  // MeantNumber compare it with the original.
  std::from_chars(text, written.ptr, decimal.value);
  return decimal;
}

// 0.1 + 0.2 is 0.30000000000000004, and 0.3 was meant. What somebody may have typed stays: up to 15
// digits, of which few stand behind the point.
Decimal WithoutNoise(double value, int32_t noiseDigits) {
  constexpr int32_t kUsualDecimals = 6, kSureDigits = 15, kMostDigits = 19;
  const Decimal whole = DecimalOf(value);
  if (whole.CountDecimals() > kUsualDecimals) {
    // With 5 noise digits this is 14. 0.30000000000000004 has 17 decimals, and rounded to 14
    // digits it is 0.3.
    const int32_t precision = std::max(kMostDigits - noiseDigits, 1);
    const Decimal meant = DecimalOf(value, precision);
    // Fewer digits than asked for means that zeros were dropped at the end, so a shorter number
    // was found. 1/3 fills all 14 with 3s and is not shortened here.
    if (std::ssize(meant.digits) < precision) return meant;
  }
  // Catches also large numbers, which have so many digits before the point that six or fewer
  // decimals are left, and so don't enter the test above.
  if (std::ssize(whole.digits) > kSureDigits && whole.CountDecimals() > 0) {
    const Decimal meant = DecimalOf(value, kSureDigits);
    // The distance to the next double. Two of these are allowed as the error of a calculation; a
    // shorter number further away is a different number.
    const double step = std::nextafter(value, INFINITY) - value;
    if (std::ssize(meant.digits) < kSureDigits && std::abs(meant.value - value) <= 2 * step)
      return meant;
  }
  return whole;
}

// People see six digits of very long and very small numbers, programs get all.
std::string TextOfMagnitude(double value, char separator, bool isForPrograms) {
  constexpr int16_t kScientificDigits = 6;
  if (value == 0) return "0";
  const int32_t noise =
      gSettings.realNoiseDigits > 0 ? gSettings.realNoiseDigits : kUsualNoiseDigits;
  // An infinity has no digits to work with. The empty Decimal sends it to the scientific branch,
  // where the conversion functions make its text.
  const Decimal decimal = std::isfinite(value) ? WithoutNoise(value, noise) : Decimal{};
  auto& [digits, exponent, _] = decimal;
  if (digits.empty() || std::abs(exponent) > kLargestPlainExponent) {
    const auto all = static_cast<int16_t>(digits.size());
    // Programs get every digit that is left after the noise is cut, but not fewer than people get.
    const int16_t shown = isForPrograms ? std::max(all, kScientificDigits) : kScientificDigits;
    std::string text = WithoutBlanks(DoubleToDecimalText(value, {kFloatingDecimal, shown}));
    std::ranges::replace(text, '.', separator);
    return text;
  }
  // 0.0025 has "25" and the exponent -3, so two zeros go between the point and the digits.
  if (exponent < 0) return std::string("0") + separator + std::string(-exponent - 1, '0') + digits;
  // The number of digits before the point. 1200 needs 4 and has "12", so two zeros are added; 12.5
  // needs 2, and the point goes behind the second digit.
  const size_t whole = static_cast<size_t>(exponent) + 1;
  if (digits.size() <= whole) return digits + std::string(whole - digits.size(), '0');
  return digits.substr(0, whole) + separator + digits.substr(whole);
}

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

// An "e" counts only with an exponent behind it.
bool BeginsExponent(std::string_view text) {
  return text.size() > 1 && (text[0] == 'e' || text[0] == 'E') &&
         (IsDigit(text[1]) || text[1] == '-' || text[1] == '+');
}

// -1 also past the end of the text, so callers may ask for the place behind the last character.
int32_t DigitAt(std::string_view text, size_t place) {
  return place < text.size() ? DigitOfCharacter(CharacterCodeAt(text, place).code) : -1;
}

// The point or dash before a number can belong to the words there: "No. 12", "Fr.12", "T-shirt 12".
bool BelongsToWord(std::string_view text, size_t place) {
  const auto isLetter = [&](size_t i) {
    return i < text.size() && std::isalpha(static_cast<uint8_t>(text[i]));
  };
  const bool isBehindLetter = place > 0 && isLetter(place - 1);
  // A dash needs letters on both sides to be part of a word. In "x-5" it still counts as a minus.
  if (text[place] == '-') return isBehindLetter && isLetter(place + 1);
  // A point counts only directly before a digit and not behind a letter, so ".5" keeps its point.
  return isBehindLetter || DigitAt(text, place + 1) < 0;
}

// The characters of a number in their order, with "." as the point. What follows its last digit is
// none of them: "2.5 lb.", "49.-", "12 - Hamburg".
std::string NumericCharacters(std::string_view text, char separator) {
  std::string result;
  size_t end = 0;  // behind the last digit
  for (size_t i = 0; i < text.size();) {
    const CharacterCode character = CharacterCodeAt(text, i);
    const int32_t digit = DigitOfCharacter(character.code);
    const bool isPoint = character.code == static_cast<uint8_t>(separator);
    if (digit >= 0) {
      result += static_cast<char>('0' + digit);
      end = result.size();
    } else if (isPoint || character.code == '-') {
      // The test for words applies only until the first digit. Later points and dashes are kept
      // for now, and those behind the last digit are cut at the end.
      if (end > 0 || !BelongsToWord(text, i)) result += isPoint ? '.' : '-';
    } else if (BeginsExponent(text.substr(i))) {
      // Only the "e" is taken over. A "-" behind it comes along on the next round, while a "+" is
      // skipped, so "1e+5" becomes "1e5".
      result += text[i];
    }
    // Moves by whole characters, so that the second byte of a longer one isn't taken for a digit
    // or a sign.
    i += character.bytes;
  }
  return result.substr(0, end);
}

// "12.50-" and "12.50- EUR", as books and many exports have it, but not "12-pack".
bool HasMinusBehind(std::string_view text) {
  constexpr size_t kLongestCurrency = 3;
  const size_t minus = text.find_last_of("0123456789") + 1;
  // Without any digit, npos + 1 wraps to 0. The dash must stand directly behind the last digit, so
  // "12 - Hamburg" is not negative.
  if (minus == 0 || minus == text.size() || text[minus] != '-') return false;
  const std::string_view rest = text.substr(minus + 1);
  const bool goesOn =
      !rest.empty() && (rest.front() == '-' || std::isalpha(static_cast<uint8_t>(rest.front())));
  return !goesOn && TrimBlanks(rest).size() <= kLongestCurrency;
}

// Of a number's text.
int32_t WholeNumber(std::string_view text) {
  // Whole numbers skip the way through a double. With a decimal separator, the value is rounded
  // and not cut.
  if (text.find(gSettings.decimalSeparator) == std::string_view::npos) return PStringToLong(text);
  return rinttol(ParseReal(text));
}

// The width is a minimum: "&$" with four more characters asks for at least four digits, and zeros
// are added in front. With its "$" the result is cut to 31 characters.
std::string HexText(std::string_view number, size_t width) {
  PStr<255> digits;
  LongToHexPString(static_cast<uint32_t>(WholeNumber(number)), digits, false);
  std::string text(digits.View());
  if (text.size() < width) text.insert(0, width - text.size(), '0');
  return ("$" + text).substr(0, 31);
}

// What "&" begins.
std::string SpecialForm(std::string_view number, std::string_view pattern,
                        std::optional<double> value) {
  const char form = pattern.size() > 1 ? pattern[1] : 0;
  PStr<255> text;
  switch (form) {
    case '$': return HexText(number, std::min<size_t>(pattern.size() - 2, 32));
    case 'x':
    case 'X':
      LongToHexPString(static_cast<uint32_t>(WholeNumber(number)), text, true);
      return std::string(text.View());
    case '/':
      FormatTime(WholeNumber(number), text, PStringToLong(pattern.substr(2)));
      return std::string(text.View());
    default: {
      // Without a positive count three digits are shown, and more than 18 are cut to 18: "&25"
      // works like "&18".
      const int32_t digits = PStringToLong(pattern.substr(1));
      const auto shown = static_cast<int16_t>(digits < 1 ? 3 : std::min(digits, 18));
      return WithoutBlanks(
          DoubleToDecimalText(value ? *value : ParseReal(number), {kFloatingDecimal, shown}));
    }
  }
}

// What the characters of a pattern mean, by their places in the settings.
enum PatternCharacter { kDeleted, kBlanked, kFilling, kZero, kPoint, kSection, kBlank, kSpecial };
char PatternCharacterOf(PatternCharacter role) {
  return role == kPoint ? gSettings.decimalSeparator : gSettings.patternCharacters[role];
}

bool IsPlaceholder(std::string_view text, size_t position) {
  const char* const first = gSettings.patternCharacters;
  // The byte must also be a character of its own, since a part of a longer character can have the
  // same value.
  return std::find(first, first + kPoint, text[position]) != first + kPoint &&
         IsSingleByteAt(text, position);
}

// Numbers and patterns are stored as somebody wrote them, with "." or "," as the point and the
// other one between thousands. A place is what a digit has, or will have.
template <class IsPlace>
class WrittenNotation {
 public:
  WrittenNotation(std::string_view text, const IsPlace& isPlace) : fText(text), fIsPlace(isPlace) {
    for (size_t i = 0; i < text.size(); ++i)
      if (IsSeparator(i)) fSeparators.push_back(i);
  }

  // With both, the last one is the point. Alone, a "," is it unless three places follow, and a "."
  // unless "##0" does. None: the length.
  size_t Point() const {
    if (fSeparators.empty()) return fText.size();
    // "1.234,5" has its point at the ",". In "1,234,567" the last sign occurs twice, so both
    // separate thousands and there is no point.
    const size_t last = fSeparators.back();
    const auto isLast = [&](size_t position) { return fText[position] == fText[last]; };
    if (std::ranges::count_if(fSeparators, isLast) > 1) return fText.size();
    const bool isAlone = fSeparators.size() == 1;
    // Decides for a single sign: "1,234" has no point, "1,23" and "1.234" have one, and "#.##0"
    // has none.
    const bool hasThousands = PlacesBehind(last) == 3 && !HasThreeDecimals(last) &&
                              (fText[last] == ',' || EndsInUnits(fText.substr(last + 1, 3)));
    return isAlone && hasThousands ? fText.size() : last;
  }

  std::vector<size_t> Thousands() const {
    std::vector<size_t> found = fSeparators;
    // A sign that is neither the point nor followed by exactly three places is left out, and
    // PatternFill then shows it as it was written.
    std::erase_if(found, [point = Point(), this](size_t position) {
      return position == point || PlacesBehind(position) != 3;
    });
    return found;
  }

 private:
  // Also before the first place, but not behind a letter, as in "Fr.##0".
  bool IsSeparator(size_t position) const {
    if (fText[position] != '.' && fText[position] != ',') return false;
    const bool isBehindLetter =
        position > 0 && std::isalpha(static_cast<uint8_t>(fText[position - 1]));
    return PlacesBehind(position) > 0 && !isBehindLetter;
  }
  size_t PlacesBehind(size_t position) const {
    size_t end = position + 1;
    while (end < fText.size() && fIsPlace(fText, end)) ++end;
    return end - position - 1;
  }
  // "##0,000" of somebody who writes 12,500. Numbers have other digits than 0 in front.
  bool HasThreeDecimals(size_t position) const {
    // Without this, "##0,000" would be taken for thousands because three places follow its ",".
    const bool isOwnSign = fText[position] == gSettings.decimalSeparator;
    return isOwnSign && fText.substr(position + 1, 3) == "000" &&
           fText.substr(0, position).find_first_of("123456789") == fText.npos;
  }
  static bool EndsInUnits(std::string_view places) { return places == "##0"; }

  const std::string_view fText;
  const IsPlace& fIsPlace;
  std::vector<size_t> fSeparators;
};

// A pattern in the user's notation, while the digits of a number are laid over it.
class PatternFill {
 public:
  explicit PatternFill(std::string_view pattern) : fPattern(pattern) {
    const WrittenNotation written(pattern, IsPlaceholder);
    // The places are found in the pattern as written, then the signs are replaced one for one. The
    // length doesn't change, so fPoint stays right.
    fPoint = written.Point();
    for (const size_t position : written.Thousands())
      fPattern[position] = gSettings.thousandsSeparator;
    if (fPoint < fPattern.size()) fPattern[fPoint] = gSettings.decimalSeparator;
    fText = fPattern;
  }
  const std::string& Pattern() const { return fPattern; }

  size_t CountDecimals() const {
    // Without a point fPoint is the length, and the limit makes the range empty.
    return CountPlaces(std::min(fPoint + 1, fPattern.size()), fPattern.size());
  }
  // Whether all digits that have a place are 0.
  bool ShowsZeroFor(std::string_view number) const {
    const size_t point = std::min(number.find(gSettings.decimalSeparator), number.size());
    const size_t decimals = CountDecimals();
    const std::string_view shown = number.substr(0, point + 1 + decimals);
    // -0.004 with "0.00" arrives here as "-0.00", has no digit from 1 to 9 left and counts as
    // zero, so no minus is shown. A pattern without any place doesn't count as showing zero.
    return decimals + CountPlaces(0, fPoint) > 0 && shown.find_first_of("123456789") == shown.npos;
  }

  std::string Run(std::string_view number) {
    const size_t separator = number.find(gSettings.decimalSeparator);
    const std::string_view integer = number.substr(0, std::min<size_t>(separator, 31));
    const bool hasFraction = separator != std::string_view::npos;
    const std::string_view fraction =
        hasFraction ? number.substr(separator + 1, 31) : std::string_view();
    fIsNegative = integer.find('-') != std::string_view::npos;
    // This order is needed. PutFraction may set the whole text back to the pattern, which would
    // wipe out integer digits. The fraction is cleaned before the integer, because removing
    // characters before the point would make fPoint wrong.
    PutFraction(fraction);
    const size_t left = PutInteger(integer);
    CleanFraction();
    CleanInteger();
    // 1234 with "##0" leaves one character without a place, which gives "<<<". If none found a
    // place, the pattern has no places before the point and is shown as plain text.
    if (left > 0 && left < integer.size()) return std::string(fText.size(), '<');
    return fText;
  }

 private:
  struct Span {
    size_t first, last;
  };

  size_t CountPlaces(size_t from, size_t to) const {
    size_t count = 0;
    for (size_t i = from; i < to; ++i) count += IsPlaceholder(fPattern, i);
    return count;
  }

  // Digits without a place are dropped.
  void PutFraction(std::string_view digits) {
    for (size_t i = fPoint + 1; i < fText.size() && !digits.empty(); ++i) {
      if (!IsPlaceholder(fPattern, i)) continue;
      fText[i] = digits.front();
      digits.remove_prefix(1);
      if (IsDigit(fText[i]) && fText[i] != '0') fFractionIsZero = false;
    }
    // Takes back zeros that were filled in, so that 5.00 with "0.##" has free placeholders again
    // and can be shown as "5".
    if (fFractionIsZero) fText = fPattern;
  }

  // From its end. Answers how many characters found no place. A lone 0 leaves its placeholder as it
  // is.
  size_t PutInteger(std::string_view integer) {
    size_t heldBack = std::string::npos;
    bool significant = false;
    for (size_t i = fPoint; i-- > 0 && !integer.empty();) {
      if (!IsPlaceholder(fPattern, i)) continue;
      const char c = integer.back();
      integer.remove_suffix(1);
      // The first 0 from the right waits until a digit from 1 to 9 turns up. For 10 it is put back
      // after the loop; for 0 it never is, so a "#" in that place disappears.
      if (c == '0' && !significant && heldBack == std::string::npos) {
        heldBack = i;
        continue;
      }
      fText[i] = c;
      significant = significant || (IsDigit(c) && c != '0');
    }
    if (significant && heldBack != std::string::npos) fText[heldBack] = '0';
    return integer.size();
  }

  // From the first to the last of these characters that are left in a range.
  std::optional<Span> Left(PatternCharacter role, size_t from, size_t to) const {
    const char wanted = PatternCharacterOf(role);
    std::optional<Span> span;
    // Digits may already have replaced some of them, so the span covers what remains, with the
    // other characters in between.
    for (size_t i = from; i < std::min(to, fText.size()); ++i) {
      if (fText[i] != wanted || !IsSingleByteAt(fText, i)) continue;
      span = {span ? span->first : i, i};
    }
    return span;
  }

  void Fill(Span span, char with) {
    std::fill(fText.begin() + span.first, fText.begin() + span.last + 1, with);
  }

  void CleanFraction() {
    const size_t from = fPoint + 1;
    if (const auto span = Left(kFilling, from, fText.size())) {
      Fill(*span, PatternCharacterOf(kFilling));
    }
    if (auto span = Left(kBlanked, from, fText.size())) {
      // Without a fraction the point is blanked too.
      if (fFractionIsZero) span->first = fPoint;
      Fill(*span, PatternCharacterOf(kBlank));
    }
    if (auto span = Left(kDeleted, from, fText.size())) {
      // The point goes only if the free places begin right behind it: 5 is "5" with "0.##" but
      // "5.0" with "0.0#".
      if (fFractionIsZero && span->first == from) span->first = fPoint;
      fText.erase(span->first, span->last + 1 - span->first);
    }
  }

  // What stands between the free placeholders and the first digit goes with them, but for the sign,
  // which moves to the digit.
  void ExtendToDigit(Span& span) const {
    // 234 with "### ##0" is first "### 234". The span grows over the blank, so that "234" is left.
    // Without a digit before the point the span stays as it is.
    size_t digit = span.last + 1;
    while (digit < fPoint && !IsDigit(fText[digit])) ++digit;
    if (digit < fPoint) span.last = digit - 1;
  }
  bool HoldsSign(const Span& span) const {
    return fIsNegative && fText.find('-', span.first) <= span.last;
  }

  void CleanInteger() {
    for (const PatternCharacter role : {kFilling, kBlanked}) {
      auto span = Left(role, 0, fPoint);
      if (!span) continue;
      ExtendToDigit(*span);
      const bool withSign = HoldsSign(*span);
      Fill(*span, PatternCharacterOf(role == kFilling ? kFilling : kBlank));
      // The filling has overwritten the sign, so it is set again next to the digit: -234 with "***
      // **0" goes from "**- 234" to "***-234".
      if (withSign) fText[span->last] = '-';
    }
    auto span = Left(kDeleted, 0, fPoint);
    // No "#" is left when the sign took the first place. -123 with "# ##0" is "- 123" until then,
    // and this span closes the gap.
    if (!span && HoldsSign({0, 0})) span = Span{0, 0};
    if (!span) return;
    ExtendToDigit(*span);
    fText.replace(span->first, span->last + 1 - span->first, HoldsSign(*span) ? "-" : "");
  }

  std::string fPattern, fText;
  size_t fPoint;  // the length when there is none
  bool fIsNegative = false;
  bool fFractionIsZero = true;
};

// Adds 1 to the last digit.
void Raise(std::string& number) {
  // Carries to the left past the separator and stops at a sign: "99.9" becomes "100.0". When every
  // digit was a 9, a 1 is put in front, behind the sign.
  for (size_t i = number.size(); i-- > 0 && number[i] != '-';) {
    if (!IsDigit(number[i])) continue;
    if (number[i] != '9') return void(++number[i]);
    number[i] = '0';
  }
  number.insert(number.starts_with('-') ? 1 : 0, "1");
}

// 100000 - 99900.05 is 99.94999999999709, and 99.95 was meant: what is cut off counts as noise of a
// calculation when it is next to nothing less than one at the last place, and more digits than
// somebody would have typed.
std::string CutToDecimals(std::string number, size_t decimals) {
  constexpr size_t kUsualDecimals = 6, kSureDigits = 15, kFewestNines = 3;
  const size_t point = number.find(gSettings.decimalSeparator);
  if (point == number.npos || number.size() - point - 1 <= decimals) return number;
  const std::string rest = number.substr(point + 1 + decimals);
  // In the example above with two decimals, the rest "999999999709" begins with nine 9s. Four are
  // wanted, so "99.94" is raised to "99.95".
  const size_t nines = std::min(rest.find_first_not_of('9'), rest.size());
  const auto digits = static_cast<size_t>(std::ranges::count_if(number, IsDigit));
  // Numbers that look typed are cut and not rounded: 2.349 with two decimals is 2.34.
  const bool isTyped = decimals + rest.size() <= kUsualDecimals && digits <= kSureDigits;
  // Without decimals the separator goes as well.
  number.resize(decimals > 0 ? point + 1 + decimals : point);
  // The nines must reach at least the sixth decimal and be three or more: 4 for two decimals, 3
  // for five.
  const size_t wanted =
      decimals + kFewestNines < kUsualDecimals ? kUsualDecimals - decimals : kFewestNines;
  if (!isTyped && nines >= wanted) Raise(number);
  return number;
}

// Patterns for positive, negative and zero numbers; those that are missing are empty.
struct PatternSections {
  std::string_view positive;
  std::optional<std::string_view> negative, zero;

  explicit PatternSections(std::string_view pattern) {
    const char separator = PatternCharacterOf(kSection);
    const size_t first = pattern.find(separator);
    positive = pattern.substr(0, first);
    if (first == pattern.npos) return;
    const size_t second = pattern.find(separator, first + 1);
    negative = pattern.substr(first + 1, second == pattern.npos ? second : second - first - 1);
    if (second != pattern.npos) zero = pattern.substr(second + 1);
  }
};

std::string WithPattern(std::string number, std::string_view pattern) {
  const PatternSections sections(pattern);
  // The pattern for zero is shown as it is, with no digit filled in and no placeholder removed;
  // only its separators become the user's.
  if (number == "0" && sections.zero) return PatternFill(*sections.zero).Pattern();
  const size_t sign = number.find('-');
  const bool isNegative = sign != std::string::npos;
  PatternFill fill(isNegative && sections.negative ? *sections.negative : sections.positive);
  // Comes before the test for zero, because a raised digit can turn what looked like zero into a
  // number.
  number = CutToDecimals(std::move(number), fill.CountDecimals());
  // Goes through the sections again, now as zero. The test for "0" ends this after one round.
  if (number != "0" && fill.ShowsZeroFor(number)) return WithPattern("0", pattern);
  // A pattern for negative numbers brings its own sign. Without one, the minus stays and needs a
  // place in the pattern.
  if (isNegative && sections.negative) number.erase(sign, 1);
  return fill.Run(number);
}

PStr<80> ResolvedPattern(PView pattern) {
  if (pattern.starts_with('|')) return ResolveNamedFormat(pattern);
  // A single control character counts as no pattern; callers then leave the text alone.
  if (pattern.size() == 1 && static_cast<uint8_t>(pattern[0]) < ' ') return {};
  return pattern;
}

}  // namespace

void FormatReal(double value, PBuffer text, bool useFullStop) {
  if (std::isnan(value)) return text.Assign("");
  // Works on the absolute value and adds the sign afterwards. Negative zero isn't below 0, so it
  // is shown as "0".
  const std::string magnitude =
      TextOfMagnitude(std::abs(value), useFullStop ? '.' : gSettings.decimalSeparator, useFullStop);
  text.Assign(std::string_view((value < 0 ? "-" : "") + magnitude).substr(0, kFormattedLength));
}

double MeantNumber(double value) {
  constexpr double kTrace = 5e-7;  // any two that are meant alike are equal to searches, too
  if (!std::isfinite(value) || value == std::trunc(value)) return value;
  constexpr int kSureDigits = 14;
  const double size = std::abs(value);
  double meant = WithoutNoise(size, kUsualNoiseDigits).value;
  // Rounds those that WithoutNoise didn't change, so that 1/3 and a result next to it become the
  // same number.
  if (meant == size) meant = DecimalOf(size, kSureDigits).value;  // a third has no last digit
  // For large numbers 14 digits are too coarse: 123456789012.34567 would become 123456789012.35,
  // so the value is kept instead.
  return std::abs(meant - size) < kTrace ? std::copysign(meant, value) : value;
}

double ParseReal(PView text, bool useFullStop) {
  std::string number = NumericCharacters(WithMinus(text.substr(0, kFormattedLength)),
                                         useFullStop ? '.' : gSettings.decimalSeparator);
  // Drops characters from the front until the rest counts as a number or the start of one. The
  // position must be 1 again each time, because the test moves it. If nothing is left, the answer
  // is 0.
  for (int16_t position = 1; !number.empty(); position = 1) {
    if (TestNumericPrefix(std::string_view(number), position)) break;
    number.erase(0, 1);
  }
  if (number.empty()) return 0;
  const double value = DecimalTextToDouble(std::string_view(number));
  // The absolute value keeps a number with a minus on both sides negative.
  return HasMinusBehind(text) ? -std::abs(value) : value;
}

PStr<80> StoredNumberForUser(PView stored, bool isWhole) {
  const auto isDigit = [](std::string_view text, size_t position) {
    return IsDigit(text[position]);
  };
  std::string notation(stored);
  // Lets "1.500" be read like "1,500", whose single "," separates thousands. The length stays the
  // same, so places in the notation are valid in the stored text too.
  if (isWhole && stored.find(',') == stored.npos) std::ranges::replace(notation, '.', ',');
  const WrittenNotation written(notation, isDigit);
  const size_t first = stored.find_first_of(".,");
  const std::string_view whole = std::string_view(stored).substr(0, first);
  // Also true for a plain "0" without separators. The point is then npos and the whole text is
  // taken.
  const bool isAlone = first == stored.find_last_of(".,") && whole.ends_with('0');
  // Nothing but zeros before it: "0,125" has no thousands.
  const size_t point =
      isAlone && whole.find_first_of("123456789") == whole.npos ? first : written.Point();
  std::string number(stored.substr(0, point));
  std::erase_if(number, [](char c) { return c == '.' || c == ','; });
  if (point < stored.size())
    number += gSettings.decimalSeparator + std::string(stored.substr(point + 1));
  return PStr<80>(number);
}

void FormatWithPattern(PBuffer text, PView pattern, std::optional<double> value) {
  std::string number{std::string_view(PView(text))};
  const PStr<80> resolved = ResolvedPattern(pattern);
  if (number.empty() || resolved.IsEmpty()) return;
  // Special forms come first, since they can work with a number in scientific notation, which the
  // branches below don't lay over places.
  if (resolved.View().front() == PatternCharacterOf(kSpecial)) {
    text.Assign(std::string_view(SpecialForm(number, resolved.View(), value)));
    return;
  }
  if (number.find("e-") != std::string::npos) number = "0";  // too small for any place
  // Nor has what a division by zero answers a place among digits: it would show as 0.
  if (number.find('e') == std::string::npos && std::ranges::any_of(number, IsDigit)) {
    text.Assign(std::string_view(WithPattern(number, resolved.View())));
  }
}

void ApplyTextFormat(PBuffer text, PView pattern) {
  if (pattern.size() < 2 || text.Length() == 0) return;
  const PStr<80> resolved = ResolvedPattern(pattern);
  if (resolved.IsEmpty()) return;
  std::string_view characters = PView(text);
  std::string result(resolved.View());
  // "1234567" with "###-####" becomes "123-4567". If there are more characters than places, the
  // first ones are dropped.
  for (size_t i = result.size(); i-- > 0 && !characters.empty();) {
    if (!IsPlaceholder(resolved.View(), i)) continue;
    result[i] = characters.back();
    characters.remove_suffix(1);
  }
  const char deleted = PatternCharacterOf(kDeleted);
  const size_t first = result.find(deleted);
  // Removes the free "#" with what stands between them. Other free placeholders are shown as they
  // are.
  if (first != std::string::npos) result.erase(first, result.rfind(deleted) + 1 - first);
  text.Assign(std::string_view(result));
}

PStr<81> ResolveNamedFormat(PView reference) {
  const Handle formats = gStructure.GetResource("STZv"_4, 0);
  if (!formats || reference.empty()) return {};
  // The resource begins with a count, followed by pairs of fixed slots: 32 bytes for the name and
  // 82 for the format. Reading stops when the data ends too early.
  ByteReader reader(*formats, GetHandleSize(formats));
  for (int32_t count = reader.U16(); count > 0 && reader.Ok(); --count) {
    const std::string_view name = reader.PStringSlot(32);
    const std::string_view format = reader.PStringSlot(82);
    if (!reader.Ok() || CompareKeyStrings(name, reference.substr(1)) != kTextsEqual) continue;
    // A ":" means that the format is not here but in a string list.
    if (!format.starts_with(':')) return format;
    return gStructure.ResolveStringListReference(format.substr(0, 40));
  }
  return {};
}

std::string DoubleToDecimalText(double value, decform form) {
  decimal number;
  char text[256];
  num2dec(&form, value, &number);
  dec2str(&form, &number, text);
  return text;
}

bool TestNumericPrefix(PView text, int16_t& position) {
  const std::string copy(text);
  // Positions count from 1, while str2dec counts from 0. One place behind the end is allowed and
  // means an empty rest.
  int16_t index = static_cast<int16_t>(std::clamp<int32_t>(position, 1, text.size() + 1) - 1);
  decimal number;
  bool valid = false;
  str2dec(copy.c_str(), &index, &number, &valid);
  position = static_cast<int16_t>(index + 1);
  return valid;
}

double DecimalTextToDouble(PView text) {
  // The copy supplies the zero at the end that str2dec needs.
  const std::string copy(text);
  int16_t index = 0;
  decimal number;
  bool valid;
  // Whether the text was valid is ignored here; ParseReal tests that before.
  str2dec(copy.c_str(), &index, &number, &valid);
  return dec2num(&number);
}

}  // namespace zv
