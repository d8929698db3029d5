/*
 * Copies number, date and time formats from the system's international record into gSettings,
 * which stays as it was when the record is missing or too short.
 */
#include "toolbox/system/host/regional_settings.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "platform/base/memory.h"
#include "platform/files/intl_records.h"
#include "toolbox/core/settings.h"

namespace zv::VSystem {
namespace {

// Written behind a time, with a space between them.
std::string SuffixOf(const char (&field)[4]) {
  // A field with all four characters in use has no zero at its end, so the search stops at the
  // field's end. "AM" becomes " AM", while an empty field stays empty, without a space.
  std::string text(field, std::find(field, std::end(field), '\0'));
  if (!text.empty() && text[0] != ' ') text.insert(0, 1, ' ');
  return text;
}

}  // namespace

void LoadIntlSettings() {
  const Handle numbersAndShortDates = GetIntlResource(0);
  if (!numbersAndShortDates || GetHandleSize(numbersAndShortDates) < Size{sizeof(Intl0Record)})
    return;
  const Intl0Record& record = *HPtr<Intl0Record>(numbersAndShortDates);
  gSettings.decimalSeparator = static_cast<char>(record.decimalPoint);
  gSettings.thousandsSeparator = static_cast<char>(record.thousandsSeparator);
  gSettings.dateSeparator = static_cast<char>(record.dateSeparator);
  gSettings.timeSeparator = static_cast<char>(record.timeSeparator);
  // Larger values become kYearDayMonth, the highest order accepted here.
  gSettings.dateOrder = static_cast<DateOrder>(std::min<uint8_t>(record.dateOrder, kYearDayMonth));
  gSettings.morning = SuffixOf(record.morning);
  gSettings.afternoon = SuffixOf(record.evening);
}

}  // namespace zv::VSystem
