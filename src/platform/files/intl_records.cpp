/*
 * Builds the two international records from ICU's data for the user's locale, for when the open
 * resource files hold no usable one. GetIntlResource goes through SystemRecord, which prefers a
 * resource and otherwise fills a handle with MakeIntl0 or MakeIntl1 and keeps it for later calls.
 * Both makers take ICU date patterns apart with PartsOfPattern and fit order and separators into
 * fixed fields. Text becomes bytes of the system's encoding on the way; a "?" among the names or
 * the AM and PM texts marks a letter that couldn't be written and leads to English ones.
 */
#include "platform/files/intl_records.h"

#include <unicode/uchar.h>
#include <unicode/udat.h>
#include <unicode/unum.h>

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/memory.h"
#include "platform/base/plain_letters.h"
#include "platform/base/system_locale.h"
#include "platform/base/text_encodings.h"
#include "platform/files/resources.h"
#include "platform/files/script_manager.h"

namespace zv {
namespace {

// Gives `otherwise` when the character has no code or needs more than one byte, as the callers
// store or append exactly one.
uint8_t SystemByte(UniChar character, uint8_t otherwise) {
  std::string bytes;
  if (character == 0x202F) character = 0x00A0;  // the narrow space has no code
  const bool known = TextFromUnicode({&character, 1}, CFStringGetSystemEncoding(), bytes);
  return known && bytes.size() == 1 ? static_cast<uint8_t>(bytes[0]) : otherwise;
}

// Letters that the system's set lacks are written plainly; "?" stands for those that can't be.
std::string SystemText(std::u16string_view text) {
  std::string bytes;
  for (size_t i = 0; i < text.size(); ++i) {
    // Zero means here that the set has no single byte for the character.
    if (const uint8_t own = SystemByte(text[i], 0)) {
      bytes += static_cast<char>(own);
    } else {
      for (const UniChar plain : PlainTextAt(text, i))
        bytes += static_cast<char>(SystemByte(plain, '?'));
    }
  }
  return bytes;
}

// Longer text is cut at N bytes, and text of exactly N bytes has no zero behind it: "CHF" fills
// all three bytes of the currency.
template <size_t N>
void SetPadded(char (&field)[N], std::string_view text) {
  std::memset(field, 0, N);
  std::memcpy(field, text.data(), std::min(text.size(), N));
}

// Cuts at 15 bytes, the room behind the length. Bytes after the text stay as they were, which is
// zero in a fresh record.
void SetName(unsigned char (&name)[16], std::string_view text) {
  name[0] = static_cast<uint8_t>(std::min<size_t>(text.size(), 15));
  std::memcpy(name + 1, text.data(), name[0]);
}

std::u16string NumberSymbol(UNumberFormatSymbol symbol) {
  UErrorCode error = U_ZERO_ERROR;
  UNumberFormat* format =
      unum_open(UNUM_DECIMAL, nullptr, 0, LocaleOf("LC_NUMERIC").c_str(), nullptr, &error);
  UniChar text[8];
  // ICU calls do nothing once `error` holds a failure, so the check at the end covers the opening
  // too. A symbol of more than eight units is a failure as well and gives an empty string.
  const int32_t length = unum_getSymbol(format, symbol, text, 8, &error);
  unum_close(format);
  return U_SUCCESS(error) ? std::u16string(text, static_cast<size_t>(length)) : std::u16string();
}

class DateFormat {
 public:
  // UDAT_NONE leaves the time or the date out of the pattern.
  DateFormat(UDateFormatStyle time, UDateFormatStyle date,
             const std::string& locale = LocaleOf("LC_TIME")) {
    UErrorCode error = U_ZERO_ERROR;
    fFormat = udat_open(time, date, locale.c_str(), nullptr, 0, nullptr, 0, &error);
  }
  ~DateFormat() { udat_close(fFormat); }
  DateFormat(const DateFormat&) = delete;
  DateFormat& operator=(const DateFormat&) = delete;

  std::u16string Pattern() const {
    UniChar pattern[64];
    UErrorCode error = U_ZERO_ERROR;
    const int32_t length = udat_toPattern(fFormat, false, pattern, 64, &error);
    return U_SUCCESS(error) ? std::u16string(pattern, static_cast<size_t>(length))
                            : std::u16string();
  }

  std::string Symbol(UDateFormatSymbolType type, int32_t index) const {
    UniChar symbol[64];
    UErrorCode error = U_ZERO_ERROR;
    const int32_t length = udat_getSymbols(fFormat, type, index, symbol, 64, &error);
    return U_SUCCESS(error) ? SystemText({symbol, static_cast<size_t>(length)}) : std::string();
  }

 private:
  UDateFormat* fFormat;
};

// One part of a date pattern such as "EEEE d 'de' MMMM": its letter, how often it stands there, and
// the text before it.
struct PatternPart {
  std::u16string before;
  char letter = 0;
  int count = 0;
};

// "EEEE d 'de' MMMM" gives {"", E, 4}, {" ", d, 1} and {" de ", M, 4}. Quote marks switch between
// text and letters and aren't stored. Letters beyond ASCII count as text, since pattern letters
// are ASCII.
std::vector<PatternPart> PartsOfPattern(const std::u16string& pattern) {
  std::vector<PatternPart> parts(1);
  bool quoted = false;
  for (const UniChar c : pattern) {
    if (c == '\'') {
      quoted = !quoted;
    } else if (quoted || c > 0x7F || !u_isalpha(c)) {
      if (parts.back().letter) parts.emplace_back();
      parts.back().before += c;
    } else {
      if (parts.back().letter && parts.back().letter != static_cast<char>(c)) parts.emplace_back();
      parts.back().letter = static_cast<char>(c);
      ++parts.back().count;
    }
  }
  return parts;  // the last one holds what follows the last letter, if anything does
}

// "dd.MM.yy" sets both leading zero flags but not kCentury, takes "." from before the second part
// as separator and yields the order "dMy", index 1, kDayMonthYear. An order that isn't listed
// leaves `dateOrder` as it was.
void SetShortDate(Intl0Record& intl) {
  // The index is the value stored, so this must keep the sequence of DateOrder.
  static constexpr std::string_view kOrders[] = {"Mdy", "dMy", "yMd", "Myd", "dyM", "ydM"};
  std::string order;
  for (const PatternPart& part : PartsOfPattern(DateFormat(UDAT_NONE, UDAT_SHORT).Pattern())) {
    if (part.letter == 'd' && part.count > 1) intl.shortDateFlags |= kDayLeadingZero;
    if (part.letter == 'M' && part.count > 1) intl.shortDateFlags |= kMonthLeadingZero;
    if (part.letter == 'y' && part.count != 2) intl.shortDateFlags |= kCentury;
    if (part.letter && std::string_view("dMy").find(part.letter) != std::string_view::npos)
      order += part.letter;
    if (order.size() == 2 && !part.before.empty())
      intl.dateSeparator = SystemByte(part.before[0], '/');
  }
  const auto* found = std::ranges::find(kOrders, order);
  if (found != std::end(kOrders)) intl.dateOrder = static_cast<uint8_t>(found - kOrders);
}

void SetTime(Intl0Record& intl) {
  const DateFormat format(UDAT_SHORT, UDAT_NONE);
  for (const PatternPart& part : PartsOfPattern(format.Pattern())) {
    // With neither h nor K the field stays zero, which is k24Hours.
    if (part.letter == 'h') intl.hourCycle = k1To12;
    if (part.letter == 'K') intl.hourCycle = k0To11;
    if (part.letter == 'm' && !part.before.empty())
      intl.timeSeparator = SystemByte(part.before[0], ':');
  }
  const std::string morning = format.Symbol(UDAT_AM_PMS, 0),
                    evening = format.Symbol(UDAT_AM_PMS, 1);
  // One unwritable letter in either text turns both into English, so that the pair stays in one
  // language.
  const bool areWritten = (morning + evening).find('?') == morning.npos;
  SetPadded(intl.morning, " " + (areWritten ? morning : "AM"));
  SetPadded(intl.evening, " " + (areWritten ? evening : "PM"));
}

Intl0Record MakeIntl0() {
  Intl0Record intl{};
  const auto first = [](const std::u16string& symbol) {
    return symbol.empty() ? UniChar{0} : symbol[0];
  };
  intl.decimalPoint = SystemByte(first(NumberSymbol(UNUM_DECIMAL_SEPARATOR_SYMBOL)), '.');
  intl.thousandsSeparator = SystemByte(first(NumberSymbol(UNUM_GROUPING_SEPARATOR_SYMBOL)), ',');
  // A comma that is already the decimal point can't separate list items too.
  intl.listSeparator = intl.decimalPoint == ',' ? ';' : ',';
  SetPadded(intl.currency, SystemText(NumberSymbol(UNUM_CURRENCY_SYMBOL)));
  // These come before the calls below, which replace them only when the pattern has text in the
  // right place.
  intl.dateSeparator = '/';
  intl.timeSeparator = ':';
  SetShortDate(intl);
  SetTime(intl);
  return intl;
}

// Text between weekday and day for which the separator has no room goes behind the names of the
// days, of which short dates take the first letters only.
void SetWeekdays(Intl1Record& intl, const DateFormat& format, std::string& separator) {
  // The separator has four bytes. " den " has five, so " den" moves behind each name and " "
  // remains. A separator of spaces alone is left whole here.
  std::string rest;
  if (const size_t last = separator.find_last_not_of(' ');
      separator.size() > sizeof intl.separators[1] && last != separator.npos) {
    rest = separator.substr(0, last + 1);
    separator.erase(0, last + 1);
  }
  // ICU counts weekdays from 1 for Sunday, the record from 0.
  for (int32_t i = 0; i < 7; ++i) SetName(intl.days[i], format.Symbol(UDAT_WEEKDAYS, i + 1) + rest);
}

Intl1Record MakeLongDates(const std::string& locale) {
  Intl1Record intl{};
  const DateFormat format(UDAT_NONE, UDAT_FULL, locale);
  for (int32_t i = 0; i < 12; ++i) SetName(intl.months[i], format.Symbol(UDAT_MONTHS, i));
  intl.abbreviationLength = 3;

  // The record has room for a year at the end alone, after a weekday, day and month.
  std::string order;
  // "EEEE, MMMM d, y" gives the order "EMdy" and the separators "", ", ", " ", ", " and "". The
  // letters c and L, the forms of weekday and month that stand alone, count as E and M.
  const std::vector<PatternPart> parts = PartsOfPattern(format.Pattern());
  for (const PatternPart& part : parts)
    if (part.letter) order += part.letter == 'c' ? 'E' : part.letter == 'L' ? 'M' : part.letter;
  intl.monthFirst = order == "EMdy" ? 255 : 0;
  // Other orders, such as year first, are written as weekday, day, month, year with the plain
  // separators below.
  const bool fits = order == "EMdy" || order == "EdMy";
  std::string separators[5] = {"", " ", " ", " ", ""};
  for (size_t i = 0; i < parts.size(); ++i) {
    if (fits && i < 5) separators[i] = SystemText(parts[i].before);
    const bool isBehindDay = i > 0 && parts[i - 1].letter == 'd';
    // A full stop after the day marks an ordinal number in such a pattern, and is kept although
    // the order is not.
    if (!fits && isBehindDay && parts[i].before.starts_with(u'.')) separators[2] = ". ";
  }
  SetWeekdays(intl, format, separators[1]);
  for (size_t i = 0; i < 5; ++i) SetPadded(intl.separators[i], separators[i]);
  return intl;
}

// English where the system's set lacks the letters.
Intl1Record MakeIntl1() {
  const Intl1Record intl = MakeLongDates(LocaleOf("LC_TIME"));
  // The search may run over the raw record because none of its numbers can equal the code of "?",
  // 63: lengths are at most 15, the others 0, 3 or 255.
  const std::string_view bytes(reinterpret_cast<const char*>(&intl), sizeof intl);
  return bytes.find('?') == bytes.npos ? intl : MakeLongDates("en_US");
}

template <class Record>
Handle SystemRecord(ResType type, Handle& made, Record (*make)()) {
  // Asked for on every call, so a resource file opened later still takes precedence. A resource
  // shorter than the record is passed over, as readers would run past its end.
  const Handle resource = GetResource(type, kScriptRoman);
  if (resource && GetHandleSize(resource) >= static_cast<Size>(sizeof(Record))) return resource;
  // Makes the record on first use, and again if the handle has been disposed of meanwhile. Null
  // when there is no memory.
  if (!IsHandleValid(made)) {
    made = NewHandle(sizeof(Record));
    if (made) *HPtr<Record>(made) = make();
  }
  return made;
}

}  // namespace

Handle GetIntlResource(int16_t number) {
  static Handle numbersAndShortDates, longDates;
  switch (number) {
    case 0: return SystemRecord("itl0"_4, numbersAndShortDates, MakeIntl0);
    case 1: return SystemRecord("itl1"_4, longDates, MakeIntl1);
    default: return nullptr;
  }
}

}  // namespace zv
