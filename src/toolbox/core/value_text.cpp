/*
 * Turns numbers, dates, times and booleans into Pascal strings and reads them back. The writers
 * build a std::string from small helpers and assign it to the caller's buffer at the end;
 * ParseTime and ParseDate try the fixed ISO form first and only then pick the digits out of free
 * text with NumberReader. Numeric dates go through kPlaces in both directions, so NumericDateText
 * and DateFromNumbers agree on the order set in gSettings. The settings are read anew when needed;
 * only the fallback form for long dates is kept between calls.
 */
#include "toolbox/core/value_text.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <initializer_list>
#include <string>

#include "platform/files/date_time.h"
#include "platform/files/intl_records.h"
#include "platform/files/resources.h"
#include "resources/app/startup.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/typed_values.h"

namespace zv {
namespace {

constexpr TextId kTrueKeyword{8, 214}, kFalseKeyword{8, 215};  // among the names of commands

constexpr int16_t kOurLongDates = 2000;  // 'itl1'
constexpr int32_t kSecondsPerDay = 86400;

// The width is a minimum: 7 in width 2 gives "07", 123 stays "123", and width 0 adds nothing.
std::string Padded(int32_t number, size_t width) {
  std::string digits = std::to_string(number);
  if (digits.size() < width) digits.insert(0, width - digits.size(), '0');
  return digits;
}

// 3725 seconds are 1, 2 and 5. Hours aren't cut to a day, so 90000 gives 25 of them. Callers pass
// no negative time, since each part would then be negative.
struct Clock {
  int32_t hours, minutes, seconds;
  explicit Clock(int32_t time) : hours(time / 3600), minutes(time / 60 % 60), seconds(time % 60) {}
};

// Walks a text for its numbers.
class NumberReader {
 public:
  explicit NumberReader(std::string_view text) : fText(text) {}

  bool AtEnd() const { return fPosition >= fText.size(); }

  // The next character: its digit, or -1.
  int32_t NextDigit() {
    // Steps over whole characters, so that a later byte of a longer one isn't taken for a digit.
    const CharacterCode character = CharacterCodeAt(fText, fPosition);
    fPosition += character.bytes;
    return DigitOfCharacter(character.code);
  }

  // The next run of digits; too large ones are the largest number. False: there is none.
  bool NextNumber(int32_t& number) {
    // Stays 0 when no digits are left; ParseTime relies on this for "8", which has neither minutes
    // nor seconds.
    number = 0;
    int32_t digit = -1;
    while (digit < 0 && !AtEnd()) digit = NextDigit();
    if (digit < 0) return false;
    while (digit >= 0) {
      // Computed in 64 bits, because ten times the largest number plus a digit no longer fits in
      // 32.
      number = static_cast<int32_t>(std::min<int64_t>(number * int64_t{10} + digit, INT32_MAX));
      if (AtEnd()) break;
      // The character that ends the run is used up too: in "8:30" the colon goes with the 8, and
      // the next call starts at the 3.
      digit = NextDigit();
    }
    return true;
  }

 private:
  std::string_view fText;
  size_t fPosition = 0;
};

// Zero takes the singular word, as one does.
std::string InWords(int32_t count, TextId one, TextId several) {
  return std::to_string(count) + TextOf(count <= 1 ? one : several);
}

std::string TimeInWords(const Clock& time, bool withSeconds) {
  std::string text;
  if (time.hours > 0) text += InWords(time.hours, kHourWordText, kHoursWordText);
  // Minutes of 0 are left out only when seconds follow, so the text is never empty: 3605 gives
  // hours and seconds, while 0 without seconds still gives its minutes.
  if (time.minutes > 0 || !withSeconds)
    text += InWords(time.minutes, kMinuteWordText, kMinutesWordText);
  if (withSeconds) text += InWords(time.seconds, kSecondWordText, kSecondsWordText);
  return text;
}

std::string TimeOf12Hours(const Clock& time) {
  // Hour 0 is written as 12 with the morning suffix, 12 as 12 with the afternoon suffix, and 13 as
  // 1.
  const int32_t hours = time.hours % 24;
  return std::to_string(hours % 12 == 0 ? 12 : hours % 12) + TextOf(kTimeSeparatorText) +
         Padded(time.minutes, 2) + TextOf(hours < 12 ? kMorningSuffixText : kAfternoonSuffixText);
}

std::string TimeText(const Clock& time, int32_t format) {
  // Only formats up to kHoursMinutes get leading zeros. With ":" as separator, 3725 is "01:02:05"
  // in format 0, "01:02" in format 2 and "1:2:5" in format 7.
  const size_t width = format <= kHoursMinutes ? 2 : 0;
  const std::string separator = TextOf(kTimeSeparatorText);
  std::string text = Padded(time.hours, width) + separator + Padded(time.minutes, width);
  if (format != kHoursMinutes) text += separator + Padded(time.seconds, width);
  return text;
}

int32_t TimeOfDay(int32_t seconds) {
  // The remainder of a negative number is negative or 0, hence the added day: -60 becomes 86340,
  // which is 23:59. The second remainder brings the others back below a day.
  return (seconds % kSecondsPerDay + kSecondsPerDay) % kSecondsPerDay;
}

std::string IsoText(const DateRecord& date, int32_t seconds) {
  const Clock time(TimeOfDay(seconds));
  // The remainders keep the fixed widths that the form needs: the year 12004 is written as "2004".
  return Padded(date.year % 10000, 4) + '-' + Padded(date.month % 100, 2) + '-' +
         Padded(date.day % 100, 2) + 'T' + Padded(time.hours, 2) + ':' + Padded(time.minutes, 2) +
         ':' + Padded(time.seconds, 2);
}

// The places of day, month and year by the date orders of the settings.
constexpr std::array<std::array<int8_t, 3>, 6> kPlaces = {
    {{1, 0, 2}, {0, 1, 2}, {2, 1, 0}, {2, 0, 1}, {0, 2, 1}, {1, 2, 0}}};

bool IsInCenturyWindow(int32_t year) {
  // The hundred years include the first and exclude the last: from 1925 the window runs through
  // 2024.
  const int32_t first = FirstYearOfTwoDigits();
  return year >= first && year < first + 100;
}

std::string NumericDateText(const DateRecord& date, bool fullYear) {
  // An order outside the table gives an empty text here and the empty date in DateFromNumbers.
  const size_t order = gSettings.dateOrder;
  if (order >= kPlaces.size()) return {};
  std::array<std::string, 3> parts;
  // Each entry of kPlaces tells where day, month and year go. Order 0 is {1, 0, 2}, so with "/"
  // the 5th of March 2004 becomes "03/05/04"; a year outside the window keeps all its digits.
  parts[kPlaces[order][0]] = Padded(date.day, 2);
  parts[kPlaces[order][1]] = Padded(date.month, 2);
  parts[kPlaces[order][2]] = !fullYear && IsInCenturyWindow(date.year) ? Padded(date.year % 100, 2)
                                                                       : std::to_string(date.year);
  const char separator = gSettings.dateSeparator;
  return parts[0] + separator + parts[1] + separator + parts[2];
}

std::string_view Abbreviation(const Intl1Record& names, int32_t month) {
  return PView(names.months[month - 1]).substr(0, names.abbreviationLength);
}

// They can begin with the same letters, as in French and Czech: then the next one tells them apart,
// or else their whole names do.
void TellJuneFromJuly(std::string& text, const DateRecord& date, Handle intl) {
  const auto& names = *HPtr<Intl1Record>(intl);
  if (date.month != 6 && date.month != 7) return;
  const std::string_view common = Abbreviation(names, 6);
  const size_t found = text.find(common);
  // Nothing to do when the abbreviations already differ, or when the system wrote the month in
  // another way.
  if (common != Abbreviation(names, 7) || found == std::string::npos) return;
  const PView june(names.months[5]), july(names.months[6]), own(names.months[date.month - 1]);
  const size_t length = common.size();
  // French "juin" and "juillet" share "jui" and differ in the next letter, so one letter is
  // enough. Czech "červen" and "červenec" share that one too and get the whole rest of the name.
  const bool differsNext = june.substr(length, 1) != july.substr(length, 1);
  const size_t next = found + length;
  // A full stop after the abbreviation gives way to the added letters: "7 jui. 2004" becomes "7
  // juil 2004".
  text.replace(next, next < text.size() && text[next] == '.' ? 1 : 0,
               own.substr(length, differsNext ? 1 : own.npos));
}

std::string DateInWords(const DateRecord& date, DateForm form, Handle intl) {
  LongDateRec record;
  record.year = date.year;
  record.month = date.month;
  record.day = date.day;
  int64_t seconds;
  LongDateToSeconds(record, &seconds);
  Str255 written;
  LongDateString(seconds, form, written, intl);
  std::string text{std::string_view(PView(written))};
  // Without a resource of the caller's the system's names are compared, the same ones that the
  // date was written with.
  if (form == kAbbreviatedDate) TellJuneFromJuly(text, date, intl ? intl : GetIntlResource(1));
  // The system writes the last four digits of the year.
  if (form != kShortDate && date.year > 9999 && text.size() >= 4) {
    text.replace(text.size() - 4, 4, std::to_string(date.year));
  }
  return text;
}

// "March 7, 2004": as the system writes them, without the weekday, unless a file has its own form.
Handle OurLongDates() {
  if (const Handle own = GetResource("itl1"_4, kOurLongDates)) return own;
  // Made at the first use and kept, so the caller must not dispose of the result. It is a changed
  // copy; the system's resource stays as it is.
  static const OwnedHandle usual = [] {
    Intl1Record record = *HPtr<Intl1Record>(GetIntlResource(1));
    record.withoutWeekday = 1;
    return OwnedHandle(NewHandleOf(&record, sizeof record));
  }();
  return usual.get();
}

// The system's short form, with all digits of the year.
OwnedHandle ShortFormWithCentury() {
  const Handle stored = GetIntlResource(0);
  // Without a system resource the form starts from an empty record, in which only the century flag
  // is set.
  Intl0Record intl = stored ? *HPtr<Intl0Record>(stored) : Intl0Record{};
  intl.shortDateFlags |= kCentury;
  return OwnedHandle(NewHandleOf(&intl, sizeof intl));
}

std::string ShortDateText(const DateRecord& date) {
  // Inside the century window the owner is empty, and the null handle selects the system's own
  // form. Otherwise it has to live until the text is written.
  const OwnedHandle withCentury =
      IsInCenturyWindow(date.year) ? OwnedHandle() : ShortFormWithCentury();
  return DateInWords(date, kShortDate, withCentury.get());
}

std::string DateText(const DateRecord& date, int32_t format) {
  // Comes before the test for the empty date, which in this form is "0000-00-00T00:00:00" and not
  // three pairs of zeros.
  if (format == kIsoDate) return IsoText(date, 0);
  // The day doesn't count here: without month and year, any day is written as the empty date.
  if (date.year == 0 && date.month == 0) {
    const char separator = gSettings.dateSeparator;
    return std::string("00") + separator + "00" + separator + "00";
  }
  switch (format) {
    case kNumericDate:
    case 4: return NumericDateText(date, false);
    case kNumericFullYear:
    case 15: return NumericDateText(date, true);
    case kSystemShortDate: return ShortDateText(date);
    case kSystemAbbreviatedDate: return DateInWords(date, kAbbreviatedDate, nullptr);
    case kSystemLongDate: return DateInWords(date, kLongDate, nullptr);
    // Every number without a case ends up here and is abbreviated, except kOurLongDate.
    default:
      return DateInWords(date, format == kOurLongDate ? kLongDate : kAbbreviatedDate,
                         OurLongDates());
  }
}

// Whole words in capitals: "8:30 Praxis" is in the morning, and "12:15 à Paris" at noon.
bool HasWord(std::string_view text, std::initializer_list<std::string_view> wanted) {
  std::string word;
  // Goes one step past the end, where the 0 closes a word that the text ends with.
  for (size_t i = 0; i <= text.size(); ++i) {
    const auto character = i < text.size() ? static_cast<uint8_t>(text[i]) : uint8_t{0};
    // Without its diacritics a character only shows whether it is a letter. The word keeps them,
    // so "à" doesn't match "A".
    const uint8_t plain = UpperChar(character);
    if (plain >= 'A' && plain <= 'Z') {
      word += static_cast<char>(UpperCharKeepDiacritics(character));
      continue;
    }
    if (!word.empty() && std::ranges::find(wanted, word) != wanted.end()) return true;
    word.clear();
  }
  return false;
}

// The letters of " odp.", in capitals.
std::string WordOf(std::string_view mark) {
  std::string word;
  for (const char character : mark) {
    const auto code = static_cast<uint8_t>(character);
    if (UpperChar(code) >= 'A' && UpperChar(code) <= 'Z')
      word += static_cast<char>(UpperCharKeepDiacritics(code));
  }
  return word;
}

}  // namespace

void NumToPString(int32_t number, PBuffer text) {
  text.Assign(std::string_view(std::to_string(number)));
}

void LongToHexPString(uint32_t value, PBuffer text, bool withPrefix) {
  std::string digits;
  // At least one digit, so that 0 isn't empty. With the prefix, 0x1F gives "0x001F" and 0x12345
  // gives "0x00012345".
  const size_t width = !withPrefix ? 1 : value > 0xFFFF ? 8 : 4;
  for (; value != 0 || digits.size() < width; value >>= 4) {
    digits.insert(digits.begin(), "0123456789ABCDEF"[value & 15]);
  }
  text.Assign(std::string_view(withPrefix ? "0x" + digits : digits));
}

int32_t PStringToLong(PView typed) {
  const std::string text = WithMinus(typed);
  int32_t value = 0;
  bool negative = false;
  for (size_t i = 0; i < text.size();) {
    const CharacterCode character = CharacterCodeAt(text, i);
    i += character.bytes;
    // The sign may stand anywhere: "12-3" is -123, and "1-2-3" with two of them is 123.
    if (character.code == '-') negative = !negative;
    if (character.code >= '0' && character.code <= '9') value = value * 10 + character.code - '0';
  }
  return negative ? -value : value;
}

int32_t PStringToHexLong(PView text) {
  uint32_t value = 0;
  for (const char c : text) {
    // Other characters are skipped, also the "x" of a prefix, whose 0 changes nothing. Beyond
    // eight digits the first ones are shifted out.
    if (const int32_t digit = HexDigitValue(c); digit >= 0) value = value << 4 | digit;
  }
  return static_cast<int32_t>(value);
}

int32_t HexDigitValue(char character) {
  if (character >= '0' && character <= '9') return character - '0';
  if (character >= 'A' && character <= 'F') return character - 'A' + 10;
  if (character >= 'a' && character <= 'f') return character - 'a' + 10;
  return -1;
}

std::string_view TrimBlanks(std::string_view text) {
  constexpr std::string_view kBlanks = " \t\r\n";
  // In a text of blanks alone nothing is found, and the limit then removes all of it. The search
  // below fails as well, and npos + 1 is 0, a valid length.
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  return text.substr(0, text.find_last_not_of(kBlanks) + 1);
}

void FormatTime(int32_t seconds, PBuffer text, int32_t format) {
  // These two formats show a time of day, so a negative time wraps into the day before. The others
  // get a sign in front: -90 is "-00:01:30" in format 0 with ":" as separator.
  const bool negative = seconds < 0 && format != k12HourClock && format != kIsoTime;
  const Clock time(negative ? -seconds : seconds);
  std::string result(negative ? "-" : "");
  switch (format) {
    case kTimeInWords: result += TimeInWords(time, true); break;
    case kTimeInWordsWithoutSeconds: result += TimeInWords(time, false); break;
    case k12HourClock: result += TimeOf12Hours(Clock(TimeOfDay(seconds))); break;
    case kIsoTime: result += IsoText({}, seconds); break;
    default: result += TimeText(time, format); break;
  }
  text.Assign(std::string_view(result));
}

bool ParseTime(PView text, int32_t& seconds) {
  // 596522 hours. They leave 4447 seconds below the largest number, enough for 59 minutes and 59
  // seconds.
  constexpr int32_t kMostHours = INT32_MAX / 3600 - 1;
  DateRecord date;
  // Has to come first, or the year of a timestamp would be read as hours.
  if (ParseIsoDateTime(text, date, seconds)) return true;
  const std::string early = WordOf(gSettings.morning.View()),
                    late = WordOf(gSettings.afternoon.View());
  // When both marks are the same they can't tell the halves of the day apart; then only the other
  // marks count.
  const bool differ = early != late;  // in Portugal both begin with "da"
  const bool afternoon = HasWord(
      text, {TextOf(kAfternoonMarkText), "P", "PM", differ ? std::string_view(late) : "P"});
  const bool morning = HasWord(text, {"A", "AM", differ ? std::string_view(early) : "A"});
  const size_t first = text.find_first_not_of(' ');
  const bool isNegative = first != text.npos && WithMinus(text)[first] == '-';
  NumberReader reader(text);
  // Results of the reader are ignored, as missing numbers are 0.
  int32_t hours, minutes, rest;
  reader.NextNumber(hours);
  reader.NextNumber(minutes);
  reader.NextNumber(rest);
  // "12:15 AM" is a quarter past midnight, and "12:15 PM" stays at 12. "8:30 PM" becomes 20:30, or
  // 73800.
  if (morning && hours == 12) hours = 0;
  if (afternoon && hours < 12) hours += 12;
  seconds = 0;
  if (hours > kMostHours) return false;
  const int64_t time = hours * int64_t{3600} + minutes * int64_t{60} + rest;
  // Minutes and seconds can be as large as the reader allows, so the sum is made in 64 bits and
  // limited.
  seconds = static_cast<int32_t>(std::min<int64_t>(time, INT32_MAX)) * (isNegative ? -1 : 1);
  // The time stays set even when the answer is false: "8:75" leaves 33300.
  return minutes <= 59 && rest <= 59;
}

void FormatDate(const DateRecord& date, PBuffer text, int32_t format) {
  text.Assign(std::string_view(DateText(date, format)));
}

DateRecord ParseDate(PView text) {
  DateRecord date;
  int32_t seconds;
  // A text in ISO form is decided here; if its date isn't in the calendar, the user's order isn't
  // tried.
  if (ParseIsoDateTime(text, date, seconds)) return IsValidDate(date) ? date : DateRecord{};
  NumberReader reader(text);
  std::array<int32_t, 3> numbers;
  for (int32_t& number : numbers) {
    // Fewer than three numbers make no date; anything after the third is ignored.
    if (!reader.NextNumber(number)) return {};
  }
  date = DateFromNumbers(numbers);
  // The empty date has month 0 and is left alone. Years from 100 on are taken as written.
  if (date.month && date.year < 100) {
    date.year = static_cast<int16_t>(YearInCenturyWindow(date.year));
  }
  return IsValidDate(date) ? date : DateRecord{};
}

DateRecord DateFromNumbers(const std::array<int32_t, 3>& numbers) {
  constexpr size_t kYearMonthDay = 2;
  constexpr int32_t kFourDigits = 1000;
  const size_t order = gSettings.dateOrder;
  if (order >= kPlaces.size()) return {};
  // A first number of four digits must be the year, even where the user's order has it elsewhere:
  // 2004, 3, 5 is then the 5th of March. An order that begins with the year is kept.
  const bool isYearAhead = numbers[0] >= kFourDigits && kPlaces[order][2] != 0;
  const auto& places = kPlaces[isYearAhead ? kYearMonthDay : order];
  const int32_t day = numbers[places[0]], month = numbers[places[1]], year = numbers[places[2]];
  // The upper limit makes the casts below exact. Whether the month has such a day is left to
  // ParseDate.
  if (day < 1 || month < 1 || year < 0 || std::max({day, month, year}) > INT16_MAX) return {};
  return {static_cast<int16_t>(day), static_cast<int16_t>(month), static_cast<int16_t>(year)};
}

int32_t FirstYearOfTwoDigits() {
  constexpr int32_t kYearsAhead = 20;
  // A chosen century 19 with pivot 30 gives 1930. Otherwise the clock decides: in 2004 it is 1925,
  // and the window ends with 2024, 20 years ahead.
  if (gSettings.century > 0) return gSettings.century * 100 + gSettings.centuryPivot;
  DateTimeRec now;
  GetTime(&now);
  return now.year + kYearsAhead - 99;
}

int32_t YearInCenturyWindow(int32_t year) {
  const int32_t first = FirstYearOfTwoDigits();
  // With 1925 as the first year, 30 becomes 1930, while 4 lies before 25 and moves on to 2004.
  return first / 100 * 100 + year + (year < first % 100 ? 100 : 0);
}

bool ParseIsoDateTime(PView text, DateRecord& date, int32_t& seconds) {
  constexpr std::string_view kForm = "0000-00-00T00:00:00";
  date = {};
  seconds = 0;
  const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
  // Texts of another length are unequal too, so nothing may stand before or after the timestamp.
  const bool matches = std::ranges::equal(
      text, kForm, [&](char c, char form) { return form == '0' ? isDigit(c) : c == form; });
  if (!matches) return false;
  const auto number = [&](size_t position, size_t count) {
    return PStringToLong(text.substr(position, count));
  };
  // Only the form has been checked: "2004-13-45T00:00:00" gets this far, and ParseDate then
  // rejects its date.
  date = {static_cast<int16_t>(number(8, 2)), static_cast<int16_t>(number(5, 2)),
          static_cast<int16_t>(number(0, 4))};
  seconds = number(11, 2) * 3600 + number(14, 2) * 60 + number(17, 2);
  return true;
}

void FormatIsoDateTime(const DateRecord& date, PBuffer text, int32_t seconds) {
  text.Assign(std::string_view(IsoText(date, seconds)));
}

void BooleanToText(bool value, PBuffer text) {
  text.Assign(GetIndexedString(value ? kTrueKeyword : kFalseKeyword));
}

bool ParseBooleanText(PView text) {
  // Whatever isn't the keyword for true is false, not just the keyword for false.
  return AreTextsEqual(text, GetIndexedString(kTrueKeyword).View());
}

}  // namespace zv
