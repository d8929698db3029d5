// Strings as numbers, dates and times, and back. Reading never fails: what doesn't belong to a
// number is skipped, and a text that is no date or time gives the empty one.

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/files/date_time.h"
#include "resources/app/startup.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/string.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

constexpr size_t kLongestNumber = 79;
constexpr int32_t kLargestExponent = 400;  // beyond all reals

PStr<255> BooleanText(bool value) { return GetIndexedString(kBooleanTexts[value ? 2 : 1]); }

bool IsDigit(UniChar c) { return c >= '0' && c <= '9'; }
bool IsExponentMark(UniChar c) { return c == 'e' || c == 'E'; }
// A char may be signed; without the cast a separator from 0x80 on would be negative and equal no
// character.
bool IsSeparator(UniChar c, char separator) { return c == static_cast<uint8_t>(separator); }

// What stands behind an "e".
int32_t ReadExponent(std::u16string_view text) {
  int32_t exponent = 0;
  for (const UniChar c : text) {
    // The limit is applied after each digit, so the sum stays at or below 400 * 10 + 9 and can't
    // overflow.
    if (IsDigit(c)) exponent = std::min(exponent * 10 + (c - '0'), kLargestExponent);
  }
  return text.find(u'-') == std::u16string_view::npos ? exponent : -exponent;
}

// Up to three numbers with separators between them.
class PartsScan {
 public:
  PartsScan(std::u16string_view text, char separator) : fText(text), fSeparator(separator) {}

  std::array<int32_t, 3> numbers = {-1, -1, -1};  // -1: no digits
  // Also the index of the number being read, so it stops at 2.
  int32_t separators = 0;

  // False: something else stands in the text.
  bool Run() {
    for (size_t i = 0; i < fText.size(); ++i) {
      int32_t& number = numbers[separators];
      if (IsDigit(fText[i])) {
        // The first digit turns -1 into 0. "12:30" gives 12, 30, -1 and one separator; "12::5"
        // gives 12, -1, 5 and two.
        number = std::min(std::max(number, 0) * 10 + (fText[i] - '0'), kLargestPart);
      } else if (i > 0 && IsSeparator(fText[i], fSeparator) && separators < 2) {
        ++separators;
      } else {
        // Also reached by a separator at the very start and by a third one.
        return false;
      }
    }
    return true;
  }

 private:
  // 500000 * 3600 = 1800000000 stays below 2^31, even with the minutes and seconds that GetTime
  // adds.
  static constexpr int32_t kLargestPart = 500000;  // hours whose seconds still fit

  std::u16string_view fText;
  char fSeparator;
};

PStr<255> TextOf(const VValue& value) {
  VStr<255> text;
  value.GetString(text);
  PStr<255> characters;
  text.ToPString(characters);
  return characters;
}

}  // namespace

bool VString::GetBoolean(int32_t) const {
  const PStr<255> yes = BooleanText(true);
  // Without the test for an empty setting, an empty string would count as true.
  return (!yes.IsEmpty() && EqualsPString(yes)) || EqualsCString("1") || EqualsCString("true");
}

int16_t VString::GetWord(int32_t) const { return static_cast<int16_t>(GetLong()); }

int32_t VString::GetLong(int32_t) const {
  const UniView view(*this);
  const std::u16string_view text = std::u16string_view(view).substr(0, kLongestNumber);
  int32_t value = 0;
  bool negative = false;
  size_t i = 0;
  // Stops at the decimal separator or the exponent mark. Other signs between digits are skipped,
  // so "1'234.5" gives 1234 where the separator is ".".
  for (; i < text.size() && !IsSeparator(text[i], gSettings.decimalSeparator) &&
         !IsExponentMark(text[i]);
       ++i) {
    // A minus counts until the first digit other than 0: "-12" is negative, but "12-5" gives 125.
    if (text[i] == '-' && value == 0) negative = true;
    if (IsDigit(text[i])) value = value * 10 + (text[i] - '0');
  }
  while (i < text.size() && !IsExponentMark(text[i])) ++i;
  // The exponent applies to the whole part read so far: "12e2" gives 12 * 100 = 1200. The sign is
  // added last.
  if (i < text.size()) {
    value = TruncToLong(value * std::pow(10.0, ReadExponent(text.substr(i + 1))));
  }
  return negative ? -value : value;
}

int64_t VString::GetLong64(int32_t) const {
  const UniView view(*this);
  int64_t value = 0;
  bool negative = false;
  for (const UniChar c : std::u16string_view(view).substr(0, kLongestNumber)) {
    if (IsSeparator(c, gSettings.decimalSeparator)) break;
    if (c == '-' && value == 0) negative = true;
    if (IsDigit(c)) value = value * 10 + (c - '0');
  }
  return negative ? -value : value;
}

double VString::GetReal(int32_t) const {
  const UniView view(*this);
  const std::u16string_view text = std::u16string_view(view).substr(0, kLongestNumber);
  // Collects the number in the one spelling meant for DecimalTextToDouble: with "," as the
  // separator, "-1'234,5" becomes "1234.5" and the minus is kept apart.
  std::string number;
  bool negative = false;
  bool inFraction = false;
  for (size_t i = 0; i < text.size(); ++i) {
    if (IsExponentMark(text[i])) {
      number += 'e' + std::to_string(ReadExponent(text.substr(i + 1)));
      break;
    }
    if (IsSeparator(text[i], gSettings.decimalSeparator)) {
      if (inFraction) break;
      inFraction = true;
      number += '.';
    } else if (IsDigit(text[i])) {
      number += static_cast<char>(text[i]);
    } else if (text[i] == '-' && !inFraction) {
      // Unlike in GetLong, a minus behind the digits counts too, up to the decimal separator: "5-"
      // gives -5.
      negative = true;
    }
  }
  // The leading 0 covers texts without digits and those that begin with the separator: an empty
  // number becomes "0" and ".5" becomes "0.5".
  const double value = DecimalTextToDouble("0" + number);
  return negative ? -value : value;
}

int32_t VString::GetTime(int32_t) const {
  const UniView view(*this);
  std::u16string_view text = view;
  const bool morning = !gSettings.morning.IsEmpty() && EndsWith(VStr<15>(gSettings.morning));
  const bool afternoon =
      !morning && !gSettings.afternoon.IsEmpty() && EndsWith(VStr<15>(gSettings.afternoon));
  if (morning || afternoon) {
    text.remove_suffix((morning ? gSettings.morning : gSettings.afternoon).Length());
    // With nothing but spaces left, npos + 1 = 0 empties the text, and the missing hours lead to
    // kNoTime.
    text = text.substr(0, text.find_last_not_of(u' ') + 1);
  }
  const bool negative = text.starts_with(u'-');
  if (negative) text.remove_prefix(1);
  PartsScan scan(text, gSettings.timeSeparator);
  // A single number is a time only with a morning or afternoon mark: "7" alone is refused. Parts
  // without digits are -1 and fail the range check below, as the minutes of "12:" do.
  if (!scan.Run() || (scan.separators == 0 && !morning && !afternoon)) return kNoTime;

  int32_t hours = scan.numbers[0];
  const int32_t minutes = scan.separators > 0 ? scan.numbers[1] : 0;
  const int32_t seconds = scan.separators > 1 ? scan.numbers[2] : 0;
  // Hours have no upper limit here, so "100:00" gives 360000.
  if (hours < 0 || minutes < 0 || minutes > 59 || seconds < 0 || seconds > 59) return kNoTime;
  // 12 in the morning is 0, and 12 in the afternoon stays 12: 12:30 gives 1800 or 45000 seconds.
  // 1:05 in the afternoon gives 13 * 3600 + 300 = 47100.
  if (morning && hours == 12) hours = 0;
  if (afternoon && hours < 12) hours += 12;
  const int32_t time = hours * 3600 + minutes * 60 + seconds;
  return negative ? -time : time;
}

DateRecord VString::GetDate(int32_t) const {
  const UniView view(*this);
  PartsScan scan(view, gSettings.dateSeparator);
  if (!scan.Run() || scan.separators == 0) return {};
  DateRecord date = DateFromNumbers(scan.numbers);
  // A result without a month is handed on as it is. A year above 99 is taken as complete; the
  // smaller ones get their century below.
  if (!date.month || date.year > 99) return date;
  if (gSettings.centuryPivot != 0) {
    date.year = static_cast<int16_t>(YearInCenturyWindow(date.year));
  } else {
    DateTimeRec now;
    // The qualifier is needed, since the member GetTime would hide the function. If the clock says
    // 2031, year 7 becomes 7 + 2031 / 100 * 100 = 2007.
    zv::GetTime(&now);
    date.year = static_cast<int16_t>(date.year + now.year / 100 * 100);
  }
  return date;
}

void VString::FromBoolean(bool value, int32_t) { FromPString(BooleanText(value)); }
void VString::FromWord(int16_t value, int32_t) { FromLongLayout(value, kDecimalLayout); }
void VString::FromLong(int32_t value, int32_t) { FromLongLayout(value, kDecimalLayout); }

void VString::FromLong64(int64_t value, int32_t) {
  Clear();
  AppendLong64(value);
}

void VString::FromTime(int32_t seconds, int32_t) {
  FromTimeFormatted(seconds, kHoursMinutesSeconds);
}

void VString::FromReal(double value, int32_t) {
  Clear();
  AppendReal(value);
}

void VString::FromDate(const DateRecord& date, int32_t) { FromDateFormatted(date, kNumericDate); }

bool VString::AppendLong(int32_t value, NumberLayout layout) {
  if (layout == kDecimalLayout) return AppendLong64(value);
  if (layout <= kRealLayout) return AppendReal(value);
  return AppendULong(static_cast<uint32_t>(value), layout);
}

bool VString::AppendULong(uint32_t value, NumberLayout layout) {
  if (layout == kDecimalLayout) return AppendLong64(value);
  if (layout <= kRealLayout) return AppendReal(value);
  if (layout == kFourCharLayout) {
    // The high byte comes first, so 0x54455854 gives "TEXT".
    const beu32 code(value);
    return AppendChars({reinterpret_cast<const char*>(&code), sizeof code}, kMacCharSet);
  }
  PStr<31> digits;
  LongToHexPString(value, digits, false);
  std::string text(digits.View());
  const size_t width = layout == kHexLayout    ? text.size()
                       : layout == kHex2Layout ? 2
                       : layout == kHex4Layout ? 4
                       : layout == kHex8Layout ? 8
                                               : 16;
  // Pads with zeros, and the next line then keeps the last digits: in four places 0x5 gives
  // "0005", in two places 0x1234 gives "34".
  text.insert(0, width - std::min(width, text.size()), '0');
  return AppendPString(std::string_view(text).substr(text.size() - width));
}

bool VString::AppendLong64(int64_t value) {
  return AppendPString(std::string_view(std::to_string(value)));
}

bool VString::AppendReal(double value, NumberLayout layout) {
  // The fraction is dropped for layouts above kRealLayout. AppendLong doesn't send these back
  // here, so the two can call each other without going round in circles.
  if (layout > kRealLayout) return AppendLong(TruncToLong(value), layout);
  PStr<kFormattedLength> text;
  FormatReal(value, text);
  return AppendPString(text);
}

bool VString::AppendDateRecord(const DateRecord& date, int32_t format) {
  PStr<255> text;
  FormatDate(date, text, format);
  return AppendPString(text);
}

bool VString::AppendTime(int32_t seconds, int32_t format) {
  PStr<255> text;
  FormatTime(seconds, text, format);
  return AppendPString(text);
}

void VString::FromLongLayout(int32_t value, NumberLayout layout) {
  Clear();
  AppendLong(value, layout);
}

void VString::FromULongLayout(uint32_t value, NumberLayout layout) {
  Clear();
  AppendULong(value, layout);
}

void VString::FromDateFormatted(const DateRecord& date, int32_t format) {
  Clear();
  AppendDateRecord(date, format);
}

void VString::FromTimeFormatted(int32_t seconds, int32_t format) {
  Clear();
  AppendTime(seconds, format);
}

void VString::ApplyNumberFormat(const VValue& pattern) {
  const PStr<255> characters = TextOf(pattern);
  // An empty pattern leaves the string untouched. With another one the text is rewritten through a
  // buffer of 255 characters.
  if (characters.IsEmpty()) return;
  PStr<255> text = TextOf(*this);
  FormatWithPattern(text, characters);
  FromPString(text);
}

void VString::ApplyTextFormat(const VValue& pattern) {
  const PStr<255> characters = TextOf(pattern);
  if (characters.IsEmpty()) return;
  PStr<255> text = TextOf(*this);
  zv::ApplyTextFormat(text, characters);
  FromPString(text);
}

OSType VString::ToOSType() const {
  const ByteView view(*this, kMacCharSet);
  beu32 code(0);
  // Copies at most four characters. A shorter text leaves zeros behind it: "AB" gives 0x41420000.
  std::string_view(view).copy(reinterpret_cast<char*>(&code), sizeof code);
  return code;
}

}  // namespace zv
