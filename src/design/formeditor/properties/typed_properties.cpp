/*
 * Registers the minimum, the maximum and the default value as text properties of editable objects.
 * The data type of the object picks the reader for typed text; what can't be read gives a fault
 * and leaves the object as it was. Limits are kept as a number, a date or a time. Default values
 * are kept as text, so they need a pair of conversions: StoredDefault on the way in and
 * ShownDefault on the way out, both steered by DataOfDefault.
 */
#include "design/formeditor/properties/typed_properties.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>
#include <string>

#include "design/formeditor/properties/control_properties.h"
#include "design/formeditor/properties/more_properties.h"
#include "forms/model/layout/property_members.h"
#include "toolbox/core/calendar.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/typed_values.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

using Value = std::optional<PropertyValue>;

std::string TextOfNumber(double number) {
  PStr<80> text;
  FormatReal(number, text);
  return std::string(text.View());
}
std::string TextOfDate(const DateRecord& date) {
  PStr<80> text;
  FormatDate(date, text, kNumericFullYear);
  return std::string(text.View());
}
std::string TextOfTime(int32_t seconds) {
  PStr<80> text;
  FormatTime(seconds, text, kHoursMinutesSeconds);
  return std::string(text.View());
}

bool IsWhole(int data) {
  return data == kIntegerField || data == kLongintField || data == kInteger64Field;
}

// --- Limits ---

std::string TextOfLimit(const EntryLimit& limit) {
  switch (limit.type) {
    case EntryLimit::kReal: return TextOfNumber(limit.number);
    case EntryLimit::kDate: return TextOfDate(limit.date);
    // Times are kept as seconds in the same double that holds numbers, hence the rounding to a
    // whole number.
    case EntryLimit::kTime: return TextOfTime(static_cast<int32_t>(std::lround(limit.number)));
    case EntryLimit::kNone: break;
  }
  return {};
}

// Variables can hold anything, whatever the form says of them.
int KindOfLimit(const std::string& text, int data) {
  // The data decides first. Whole fields share the reader of real numbers, so their limits may
  // have decimals. For other data the text decides: a colon makes it a time, and a date is tried
  // only when the text is no number, so a text that can be read as both counts as a number.
  if (IsWhole(data)) return kRealField;
  if (data == kRealField || data == kDateField || data == kTimeField) return data;
  if (text.find(':') != std::string::npos) return kTimeField;
  return !ReadTypedNumber(text) && IsDateSet(ParseDate(text)) ? kDateField : kRealField;
}

std::optional<EntryLimit> LimitIn(const std::string& text, int data) {
  // An empty text is a valid answer and gives an EntryLimit without a value. Returning nothing is
  // different: the text couldn't be read, and the setter reports a fault.
  if (text.empty()) return EntryLimit();
  switch (KindOfLimit(text, data)) {
    case kDateField:
      if (const auto date = ReadTypedDate(text, {}); date && IsDateSet(*date))
        return EntryLimit{.type = EntryLimit::kDate, .date = *date};
      break;
    case kTimeField:
      if (const auto seconds = ReadTypedTime(text))
        return EntryLimit{.type = EntryLimit::kTime, .number = static_cast<double>(*seconds)};
      break;
    default:
      if (const auto number = ReadTypedNumber(text))
        return EntryLimit{.type = EntryLimit::kReal, .number = *number};
  }
  return {};
}

// The limit is a template argument, not a captured variable, so the functions below capture
// nothing and the property can be a constant.
template <EntryLimit DisplayAttributes::*limit>
constexpr ObjectProperty Limit(int16_t number) {
  return {number, PropertyForm::kText,
          [](const LayoutObject& object, TableDefinition) -> Value {
            const auto* control = As<EditableObject>(object);
            if (!control) return {};
            // An object without an entry record shows an empty text, while one that isn't editable
            // has no such property at all.
            return control->entry ? TextOfLimit((*control->entry).*limit) : std::string();
          },
          [](LayoutObject& object, const PropertyValue& value, TableDefinition formTable) {
            const auto typed = LimitIn(TextOf(value), TypeOfData(object, formTable));
            if (!typed) return PropertyFault::kNotANumber;
            // MakeEntry comes after the check, so a text that can't be read doesn't touch the
            // entry record.
            MakeEntry(object).*limit = *typed;
            return PropertyFault::kNone;
          }};
}

// --- Default values ---

// "#D" and its like stand for values that come with the record.
bool HasStamp(const std::string& text) {
  // Something must follow the sign: "#" alone is plain text, "#D" and "A#1" are stamps. Stamps
  // pass through both conversions unchanged.
  const size_t sign = text.find('#');
  return sign != std::string::npos && sign + 1 < text.size();
}

// What a default value is read as. Most variables count as texts, though methods put numbers there:
// undefined. Those of lists name an element, which has its own text.
int DataOfDefault(const LayoutObject& object, TableDefinition formTable) {
  constexpr DisplayType kHoldNumbers[] = {kEntryDisplay, kShownTextDisplay, kThermometerDisplay,
                                          kRulerDisplay, kDialDisplay};
  const int data = TypeOfData(object, formTable);
  const auto* variable = As<VarObject>(object);
  if (!variable) return data;
  // Variables of other displays count as text, so their defaults are stored just as typed.
  if (std::ranges::find(kHoldNumbers, variable->displayType) == std::end(kHoldNumbers))
    return kTextField;
  // Data such as a date or a time stays what it is. Only alpha and text become undefined, which
  // lets StoredDefault look at the text itself.
  return data == kAlphaField || data == kTextField ? int{kZvUndefined} : data;
}

std::string StoredNumber(double number) {
  PStr<80> text;
  FormatReal(number, text, true);
  return std::string(text.View());
}

std::string StoredDate(const DateRecord& date) {
  constexpr size_t kDay = 10;  // the time follows
  PStr<80> text;
  FormatDate(date, text, kIsoDate);
  // Ten characters hold year, month and day, as in "2024-03-05". An unset date becomes an empty
  // text.
  return IsDateSet(date) ? std::string(text.View().substr(0, kDay)) : std::string();
}

// "1.500" may be 1500 where it is typed, and is 1.5 in a form.
bool IsReadOtherwise(const std::string& text) {
  // Reads the text once as typed and once as stored. Where the point separates thousands, "1.500"
  // gives 1500 the first time and 1.5 the second, so it must be converted. Text that is no number
  // gives false and is left alone.
  const std::optional<double> number = ReadTypedNumber(text);
  return number && number != ReadTypedNumber(StoredNumberForUser(text));
}

bool IsAnswer(const std::string& text) {
  constexpr std::string_view kWords[] = {"Yes", "No", "1", "0"};
  return ReadTypedBoolean(text) ||
         std::ranges::any_of(kWords, [&](PView word) { return AreTextsEqual(word, text); });
}

// A number that changes when cast to the field's size doesn't fit: 40000 is fine for a longint
// field, but as 16 bits it becomes -25536, so an integer field refuses it.
std::optional<int64_t> WholeNumberIn(const std::string& typed, int data) {
  const std::optional<int64_t> number = ReadTypedInteger64(typed);
  const bool fits = !number || data == kInteger64Field ||
                    (data == kLongintField && *number == static_cast<int32_t>(*number)) ||
                    (data == kIntegerField && *number == static_cast<int16_t>(*number));
  return fits ? number : std::nullopt;
}

// Nothing: it can't be read as such data.
std::optional<std::string> StoredDefault(const std::string& typed, int data) {
  // This comes before the readers, because an empty text clears the default and a stamp is neither
  // a number nor a date.
  if (typed.empty() || HasStamp(typed)) return typed;
  switch (data) {
    case kIntegerField:
    case kLongintField:
    case kInteger64Field:
      if (const auto number = WholeNumberIn(typed, data)) return std::to_string(*number);
      return {};
    case kRealField:
      if (const auto number = ReadTypedNumber(typed)) return StoredNumber(*number);
      return {};
    case kDateField:
      if (const auto date = ReadTypedDate(typed, {})) return StoredDate(*date);
      return {};
    case kTimeField:
      // Stored and shown times have the same form, so ShownDefault writes them with TextOfTime
      // too.
      if (const auto seconds = ReadTypedTime(typed)) return TextOfTime(*seconds);
      return {};
    // The answer is stored as typed, not turned into one fixed word.
    case kBooleanField: return IsAnswer(typed) ? std::optional(typed) : std::nullopt;
    case kZvUndefined:
      // Converted only where the two readings differ, so "1.500" becomes the stored form of 1500
      // there, while words and plain numbers stay as typed. IsReadOtherwise is true only for a
      // number, so the optional holds a value here.
      return IsReadOtherwise(typed) ? StoredNumber(*ReadTypedNumber(typed)) : typed;
    default: return typed;
  }
}

// What can't be read stays as it is stored.
std::string ShownDefault(const std::string& stored, int data) {
  // The same exceptions as in StoredDefault, so that empty texts and stamps come back just as they
  // were typed.
  if (stored.empty() || HasStamp(stored)) return stored;
  switch (data) {
    case kIntegerField:
    case kLongintField:
    case kInteger64Field: return std::string(StoredNumberForUser(stored, true).View());
    case kRealField: return std::string(StoredNumberForUser(stored).View());
    case kDateField: {
      const auto date = ReadTypedDate(stored, {});
      return date ? TextOfDate(*date) : stored;
    }
    case kTimeField: {
      const auto seconds = ReadTypedTime(stored);
      return seconds ? TextOfTime(*seconds) : stored;
    }
    case kZvUndefined:
      // Undoes the conversion of StoredDefault: a stored number is rewritten for the user only if
      // the user's desktop would read it as another one.
      return IsReadOtherwise(stored) ? std::string(StoredNumberForUser(stored).View()) : stored;
    default: return stored;
  }
}

Value GetDefault(const LayoutObject& object, TableDefinition formTable) {
  const auto* control = As<EditableObject>(object);
  if (!control) return {};
  if (!control->entry) return std::string();
  return ShownDefault(std::string(control->entry->defaultValue.View()),
                      DataOfDefault(object, formTable));
}

PropertyFault SetDefault(LayoutObject& object, const PropertyValue& value,
                         TableDefinition formTable) {
  // GetDefault asks DataOfDefault as well. Both must use the same data, or a default would be
  // stored in one way and shown in another.
  const int data = DataOfDefault(object, formTable);
  const std::optional<std::string> stored = StoredDefault(TextOf(value), data);
  if (!stored) return PropertyFault::kNotANumber;
  MakeEntry(object).defaultValue = *stored;
  return PropertyFault::kNone;
}

}  // namespace

void RegisterTypedProperties() {
  static constexpr ObjectProperty kProperties[] = {
      Limit<&DisplayAttributes::minimum>(kMinimumProperty),
      Limit<&DisplayAttributes::maximum>(kMaximumProperty),
      {kDefaultValueProperty, PropertyForm::kText, GetDefault, SetDefault},
  };
  RegisterObjectProperties(kProperties);
}

}  // namespace zv
