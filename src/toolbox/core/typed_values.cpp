/*
 * Turns text that a user typed into numbers, dates, times and truth values, or answers nullopt
 * when it doesn't fit as a whole. For numbers, WithMinus first evens out dashes, then NumberCheck
 * walks the symbols and judges the form; only text it accepts goes on to ParseReal or from_chars.
 * Dates and times try the ISO form first, then check the digit runs from NumbersIn. Separators,
 * date order and the words of the clock come from gSettings, so the same text can read differently
 * under other settings.
 */
#include "toolbox/core/typed_values.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string>
#include <vector>

#include "toolbox/core/number_format.h"
#include "toolbox/core/scalars.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

struct Symbol {
  int32_t code;
  int32_t digit;  // -1: none
};

// Advances by the bytes of each character, so a two-byte character becomes one symbol and its
// second byte isn't taken for a digit or a sign.
std::vector<Symbol> SymbolsOf(PView text) {
  std::vector<Symbol> symbols;
  for (size_t i = 0; i < text.size();) {
    const CharacterCode character = CharacterCodeAt(text, i);
    symbols.push_back({character.code, DigitOfCharacter(character.code)});
    i += character.bytes;
  }
  return symbols;
}

// With an accent or without.
bool IsLetter(const Symbol& symbol) {
  // Larger codes would lose their upper part in the cast below and could pass for a letter.
  if (symbol.code > 0xFF) return false;
  const uint8_t plain = UpperChar(static_cast<uint8_t>(symbol.code));
  return plain >= 'A' && plain <= 'Z';
}

bool IsBlank(const Symbol& symbol) { return symbol.code == ' ' || symbol.code == 0xCA; }

bool IsOneOf(const Symbol& symbol, std::string_view signs) {
  return symbol.code < 0x80 && signs.find(static_cast<char>(symbol.code)) != signs.npos;
}

// Blanks and open places, and what stands between the numbers of an empty date or time.
bool IsNothing(PView text) {
  // An empty text passes too, as all_of holds for no symbols. Digits fail, so "00/00/00" isn't
  // nothing here; ReadTypedDate catches it by its zeros.
  return std::ranges::all_of(SymbolsOf(text), [](const Symbol& symbol) {
    return IsBlank(symbol) || IsOneOf(symbol, "_/-.:,") || symbol.code == '\r';
  });
}

// --- Numbers ---

class NumberCheck {
 public:
  explicit NumberCheck(PView text) : fSymbols(SymbolsOf(text)) {
    std::erase_if(fSymbols, IsBlank);
    // Judged before the ends are trimmed: "__" or no symbols at all count as empty, while a lone
    // "$" doesn't and later fails in IsNumber for want of digits.
    fIsEmpty = std::ranges::all_of(fSymbols, IsOpenPlace);
    fSymbols.erase(std::find_if_not(fSymbols.rbegin(), fSymbols.rend(), MayStandAround).base(),
                   fSymbols.end());
    fSymbols.erase(fSymbols.begin(), std::ranges::find_if_not(fSymbols, MayStandAround));
    if (!fSymbols.empty() && fSymbols.front().code == '-') {  // "-$5.00"
      const auto behind = fSymbols.begin() + 1;
      fSymbols.erase(behind, std::find_if_not(behind, fSymbols.end(), MayStandAround));
    }
  }

  bool IsEmpty() const { return fIsEmpty; }
  // Moves fNext through the symbols, so it works once per object. With "," and "." as separators,
  // "-1,234.5" has four whole digits and one of the fraction; ".5" and "5." pass with one digit in
  // all, "." has none and fails.
  bool IsNumber() {
    SkipSign();
    const int32_t whole = SkipWhole();
    fIsWhole = whole > 0 && fNext == fSymbols.size();
    const int32_t fraction = Skip(gSettings.decimalSeparator) ? Digits() : 0;
    if (whole < 0 || whole + fraction == 0) return false;
    if (Skip('e') || Skip('E')) {
      SkipSign();
      if (Digits() == 0) return false;
    }
    return fNext == fSymbols.size();
  }

  // After IsNumber: its digits, when it has neither fraction nor exponent.
  std::optional<std::string> WholeDigits() const {
    // A plus sign is left out because from_chars doesn't accept one, and separators drop out as
    // they have no digit value: "+1,234" gives "1234".
    if (!fIsWhole) return std::nullopt;
    std::string digits(fSymbols.front().code == '-' ? "-" : "");
    for (const Symbol& symbol : fSymbols)
      if (symbol.digit >= 0) digits += static_cast<char>('0' + symbol.digit);
    return digits;
  }

 private:
  static bool IsOpenPlace(const Symbol& symbol) { return symbol.code == '_'; }
  static bool MayStandAround(const Symbol& symbol) {
    // Accented letters also have codes from 0x80 up, so they must be turned away before the next
    // line lets such codes pass.
    if (symbol.digit >= 0 || IsLetter(symbol)) return false;
    return symbol.code >= 0x80 || IsOpenPlace(symbol) || IsOneOf(symbol, "$%");
  }

  void SkipSign() { Skip('-') || Skip('+'); }
  bool Skip(char character) {
    // Where char is signed, a separator such as 0xD5 would be negative without the cast and match
    // no code.
    const bool isIt =
        fNext < fSymbols.size() && fSymbols[fNext].code == static_cast<uint8_t>(character);
    fNext += isIt;
    return isIt;
  }
  int32_t Digits() {
    const size_t first = fNext;
    while (fNext < fSymbols.size() && fSymbols[fNext].digit >= 0) ++fNext;
    return static_cast<int32_t>(fNext - first);
  }
  // Answers the number of digits; -1: separators that part no thousands.
  int32_t SkipWhole() {
    // With "," as separator, "1,234,567" counts 1 + 3 + 3 = 7 digits. "1234,567" fails as its
    // first group is too long, "12,34" as its last one is too short.
    constexpr int32_t kGroup = 3;
    const size_t first = fNext;
    int32_t count = Digits();
    const auto isZero = [](const Symbol& symbol) { return symbol.digit == 0; };
    // "0,125" is somebody's fraction, and no thousands.
    const bool mayBeGrouped = count > 0 && count <= kGroup &&
                              !std::all_of(&fSymbols[first], &fSymbols[first] + count, isZero);
    while (Skip(gSettings.thousandsSeparator) || (HasCurvedSeparator() && Skip('\''))) {
      if (!mayBeGrouped || Digits() != kGroup) return -1;
      count += kGroup;
    }
    return count;
  }

  // As in Switzerland, where keyboards have the straight one.
  static bool HasCurvedSeparator() { return gSettings.thousandsSeparator == '\xD5'; }

  std::vector<Symbol> fSymbols;
  size_t fNext = 0;
  bool fIsEmpty = false, fIsWhole = false;
};

// --- Dates and times ---

struct Numbers {
  std::vector<int32_t> values;
  std::vector<int32_t> digits;  // of each
  bool areAll = true;           // there are no letters between them
};

Numbers NumbersIn(PView text) {
  constexpr int32_t kMostDigits = 9;
  Numbers numbers;
  bool isInNumber = false;
  for (const Symbol& symbol : SymbolsOf(text)) {
    numbers.areAll &= !IsLetter(symbol);
    if (symbol.digit < 0) {
      isInNumber = false;
      continue;
    }
    if (!isInNumber) numbers.values.push_back(0), numbers.digits.push_back(0);
    isInNumber = true;
    // Digits beyond the ninth are counted but not added, so a value is at most 999,999,999 and
    // can't overflow.
    if (++numbers.digits.back() <= kMostDigits)
      numbers.values.back() = numbers.values.back() * 10 + symbol.digit;
  }
  return numbers;
}

// Where the year stands among the three numbers.
size_t PlaceOfYear() {
  switch (gSettings.dateOrder) {
    case kYearMonthDay:
    case kYearDayMonth: return 0;
    case kMonthYearDay:
    case kDayYearMonth: return 1;
    default: return 2;
  }
}

// Letters that tell morning from afternoon.
bool IsOfClock(PView text) {
  // Only the letters are gathered, so "5:30 p.m." leaves "pm". A text without letters passes.
  std::string rest;
  for (const char character : text) {
    if (IsLetter({static_cast<uint8_t>(character), -1})) rest += character;
  }
  const auto isIt = [&](PView word) { return AreTextsEqual(rest, word); };
  return rest.empty() || isIt("a") || isIt("p") || isIt("am") || isIt("pm") ||
         isIt(gSettings.morning) || isIt(gSettings.afternoon);
}

}  // namespace

std::string WithMinus(std::string_view text) {
  std::string number(text);
  // In a two-byte script these codes may be half of a character, so nothing is replaced.
  if (gSettings.twoByteScript) return number;
  for (char& character : number) {
    const Symbol symbol{static_cast<uint8_t>(character), -1};
    // The first digit or letter ends the search, so a dash between two numbers stays.
    if ((character >= '0' && character <= '9') || IsLetter(symbol)) break;
    if (character == '\xD0' || character == '\xD1') character = '-';
  }
  return number;
}

std::optional<double> ReadTypedNumber(PView typed) {
  const std::string text = WithMinus(typed);
  NumberCheck check(text);
  if (check.IsEmpty()) return 0;
  return check.IsNumber() ? std::optional(ParseReal(PView(text))) : std::nullopt;
}

std::optional<int64_t> ReadTypedInteger64(PView typed) {
  const std::string text = WithMinus(typed);
  constexpr double kBeyond = 9223372036854775808.0;
  NumberCheck check(text);
  if (check.IsEmpty()) return 0;
  if (!check.IsNumber()) return std::nullopt;
  // Whole numbers avoid the double, which is exact only up to 2^53: 9007199254740993 would become
  // 9007199254740992. An overflow in from_chars gives nullopt.
  if (const std::optional<std::string> digits = check.WholeDigits()) {
    int64_t number = 0;
    const auto read = std::from_chars(digits->data(), digits->data() + digits->size(), number);
    return read.ec == std::errc() ? std::optional(number) : std::nullopt;
  }
  const double rounded = std::nearbyint(ParseReal(PView(text)));
  // 2^63 itself doesn't fit, hence the open upper end. The negated test turns away NaN as well.
  if (!(rounded >= -kBeyond && rounded < kBeyond)) return std::nullopt;
  return static_cast<int64_t>(rounded);
}

PStr<255> ChoiceAsTypedNumber(PView choice) {
  // A choice that already reads as a number under the user's settings stays as it is written.
  if (ReadTypedNumber(choice)) return choice;
  return StoredNumberForUser(choice).View();
}

std::optional<DateRecord> ReadTypedDate(PView text, const DateRecord& before) {
  DateRecord date;
  int32_t seconds = 0;
  // An ISO text is settled here: if its date is invalid, the other reading isn't tried.
  if (ParseIsoDateTime(text, date, seconds))
    return IsValidDate(date) ? std::optional(date) : std::nullopt;

  Numbers numbers = NumbersIn(text);
  if (!numbers.areAll || (numbers.values.empty() && !IsNothing(text))) return std::nullopt;
  // This also holds when there are no numbers, so an empty field and "00/00/00" both give no date.
  if (std::ranges::all_of(numbers.values, [](int32_t number) { return number == 0; }))
    return DateRecord{};
  const size_t year = PlaceOfYear();
  // Two numbers lack the year, which is put where the user's order has it: with the year last,
  // "12/3" becomes 12, 3 and this year.
  if (numbers.values.size() == 2) {
    DateRecord today;
    VDateInMem(today, true).SetToToday();
    numbers.values.insert(numbers.values.begin() + static_cast<ptrdiff_t>(year), today.year);
    numbers.digits.insert(numbers.digits.begin() + static_cast<ptrdiff_t>(year), 4);
  }
  if (numbers.values.size() != 3) return std::nullopt;
  date = DateFromNumbers({numbers.values[0], numbers.values[1], numbers.values[2]});
  if (!IsDateSet(date) && date.month == 0) return std::nullopt;
  if (date.year < 100) {
    // With 1924 before, a typed 24 stays 1924; with 1950 before, it goes through the century
    // window. So does "0024", which has more than two digits.
    const bool isKept =
        IsDateSet(before) && numbers.digits[year] <= 2 && before.year % 100 == date.year;
    date.year = isKept ? before.year : static_cast<int16_t>(YearInCenturyWindow(date.year));
  }
  return IsValidDate(date) ? std::optional(date) : std::nullopt;
}

std::optional<int32_t> ReadTypedTime(PView text) {
  constexpr size_t kMostNumbers = 3;
  // 596,522 hours make 2,147,479,200 seconds, which leaves room in an int32_t for 59 minutes and
  // 59 seconds more.
  constexpr int32_t kMostHours = INT32_MAX / 3600 - 1;
  int32_t seconds = 0;
  DateRecord date;
  if (ParseIsoDateTime(text, date, seconds)) return seconds;
  const Numbers numbers = NumbersIn(text);
  if (numbers.values.empty()) return IsNothing(text) ? std::optional(0) : std::nullopt;
  // Tested from left to right, so ParseTime gets only texts with one to three numbers and no
  // letters but those of the clock.
  if (!IsOfClock(text) || numbers.values.size() > kMostNumbers || numbers.values[0] > kMostHours ||
      !ParseTime(text, seconds))
    return std::nullopt;
  return seconds;
}

std::optional<bool> ReadTypedBoolean(PView text) {
  PStr<255> no;
  BooleanToText(false, no);
  // A false from ParseBooleanText doesn't settle it: the text must also be blank or equal the word
  // that shows false, or there is no value.
  if (ParseBooleanText(text)) return true;
  return IsNothing(text) || AreTextsEqual(text, no.View()) ? std::optional(false) : std::nullopt;
}

}  // namespace zv
