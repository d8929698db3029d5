/*
 * Writes values as text in two ways: plainly for editing, and with a display format for showing.
 * Numbers, dates, times and Boolean values pass through a Pascal string of up to 255 bytes and are
 * converted at the end. Texts go straight to the result unless a format must be applied. Types
 * without a text form empty the result and answer false.
 */
#include "forms/model/runtime/value_text.h"

#include <algorithm>
#include <array>
#include <charconv>

#include "forms/look/look_context.h"
#include "lang/values/value_ops.h"
#include "toolbox/controls/text/entry_mask.h"
#include "toolbox/core/calendar.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

constexpr int32_t kTwoDigitYears = 4;
constexpr int32_t kEntryTime = 1;

bool IsText(const TypedValue& value) {
  return value.type == kZvAlpha || value.type == kZvString || value.type == kZvText;
}

PStr<255> NumberText(const TypedValue& value) {
  PStr<255> text;
  if (value.type == kZvReal) {
    FormatReal(value.real, text);
  } else if (value.type == kZvInteger64) {
    text = int64::ToText(value.integer64);
  } else {
    NumToPString(ValueToLongint(value), text);
  }
  return text;
}

// Very large and very small reals show their first digits only, but are edited with all of them.
PStr<255> EntryNumberText(const TypedValue& value) {
  const PStr<255> shown = NumberText(value);
  // An exponent shows that digits may be missing. The shortest digits that read back as the same
  // real replace them, so editing without a change loses nothing. They come with a point, which
  // becomes the user's decimal separator.
  if (value.type != kZvReal || shown.View().find('e') == PView::npos) return shown;
  std::array<char, 32> digits;
  const auto end = std::to_chars(digits.begin(), digits.end(), value.real).ptr;
  std::replace(digits.begin(), end, '.', gSettings.decimalSeparator);
  return std::string_view(digits.begin(), end);
}

constexpr int32_t kPlacesWithoutCentury = 6;

// The years of an entered date have as many digits as the filter has room for.
int32_t EntryDateFormatForFilter(PView filter, PView format) {
  constexpr int32_t kPlacesWithCentury = 8, kAlsoWithCentury = 15;
  // The filter goes first: eight places give the full year, any other filter two digits. The
  // display format decides only when there is no filter.
  const int32_t places = EntryMask(filter).CountPlaces();
  if (places == kPlacesWithCentury) return kNumericFullYear;
  if (places == kPlacesWithoutCentury || !filter.empty()) return kTwoDigitYears;
  const int32_t code = BuiltInFormatOf(format);
  return code == kNumericFullYear || code == kAlsoWithCentury ? kNumericFullYear : kTwoDigitYears;
}

PStr<255> EntryDateText(DateRecord date, PView filter, PView format) {
  if (!IsDateSet(date)) return {};  // zeros would stand in the way
  // Years of other centuries are written with four digits, the first two of which would fill it.
  if (HidesCentury(filter)) date.year = static_cast<int16_t>(YearInCenturyWindow(date.year % 100));
  PStr<255> text;
  FormatDate(date, text, EntryDateFormatForFilter(filter, format));
  return text;
}

PStr<255> BooleanLabel(bool value, PView format) {
  // With a semicolon as list separator, "Yes;No" gives Yes for true and No for false. A format
  // without a separator is ignored.
  const size_t separator = format.find(gSettings.listSeparator);
  if (separator != format.npos)
    return value ? format.substr(0, separator) : format.substr(separator + 1);
  PStr<255> text;
  BooleanToText(value, text);
  return text;
}

}  // namespace

bool HidesCentury(PView filter) { return EntryMask(filter).CountPlaces() == kPlacesWithoutCentury; }

int32_t BuiltInFormatOf(PView format) {
  constexpr uint8_t kFirstPrintable = ' ';
  if (format.empty()) return 0;
  // A control character is itself the format's number; otherwise the length is, so "###" gives 3.
  // The unsigned cast keeps characters above 127 from looking like control characters.
  const auto code = static_cast<uint8_t>(format[0]);
  return code < kFirstPrintable ? code : static_cast<int32_t>(format.size());
}

bool WriteValueAsEntryText(const TypedValue& value, PView filter, PView format,
                           const VIntlMgr& converter, VString& text) {
  PStr<255> written;
  switch (value.type) {
    case kZvAlpha:
    case kZvString:
    case kZvText: text.SetChars(ValueText(value), kMacCharSet, &converter); return true;
    case kZvReal:
    case kZvInteger:
    case kZvLongint:
    case kZvInteger64: written = EntryNumberText(value); break;
    case kZvBoolean: BooleanToText(value.boolean != 0, written); break;
    case kZvDate: written = EntryDateText(value.date, filter, format); break;
    case kZvTime: FormatTime(value.time, written, kEntryTime); break;
    default: text.Empty(); return false;
  }
  text.FromPString(written);
  return true;
}

bool WriteFormattedValue(const TypedValue& value, PView format, const VIntlMgr& converter,
                         VString& text, int16_t* justification) {
  constexpr int32_t kFormattedText = 80, kTimeFormats = 8;
  PStr<255> written;
  // Numbers alone replace this with right alignment below. Callers that don't need it pass null.
  if (justification) *justification = kJustOfSystem;
  if (IsText(value)) {
    if (format.empty()) {
      text.SetChars(ValueText(value), kMacCharSet, &converter);
      return true;
    }
    written = ValueText(value);
    // The text is shortened before the format adds to it, and at a character boundary so that no
    // multi-byte character is split.
    converter.TrimToCharBoundary(written, kFormattedText);
    ApplyTextFormat(written, format);
    text.SetChars(written.View(), kMacCharSet, &converter);
    return true;
  }
  switch (value.type) {
    case kZvReal:
    case kZvInteger:
    case kZvLongint:
    case kZvInteger64:
      written = NumberText(value);
      if (!format.empty()) FormatWithPattern(written, format, ValueToReal(value));
      if (justification) *justification = kJustRight;
      break;
    case kZvDate: FormatDate(value.date, written, BuiltInFormatOf(format)); break;
    // The remainder keeps the code from 0 to 7: 11 selects time format 3.
    case kZvTime: FormatTime(value.time, written, BuiltInFormatOf(format) % kTimeFormats); break;
    case kZvBoolean: written = BooleanLabel(value.boolean != 0, format); break;
    default: text.Empty(); return false;
  }
  text.FromPString(written);
  return true;
}

}  // namespace zv
