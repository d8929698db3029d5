/*
 * Turns typed characters into a value of the type that an entry is for, and puts stored values
 * back into an editor. ReadTypedCharacters takes the bytes from the editor, ConvertEntryToValue
 * reads them by the type of the value, and the Check functions hold the result to the choice
 * lists, then to the maximum and minimum. Refusals end in RefuseEntry, whose false can be returned
 * directly. The value is written only after reading and checks, so a refused text leaves the old
 * one in place.
 */
#include "forms/model/runtime/entry_text.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <utility>

#include "data/lists/choice_lists.h"
#include "forms/model/runtime/form_object.h"
#include "forms/model/runtime/value_text.h"
#include "lang/interp/run/value_display.h"
#include "lang/values/value_kinds.h"
#include "platform/base/numbers.h"
#include "resources/forms/entry.h"
#include "toolbox/controls/text/filtered_text_edit.h"
#include "toolbox/core/calendar.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/typed_values.h"
#include "toolbox/core/value_text.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr int32_t kMessageDate = 4, kMessageTime = 1;

// Items are single values or, with ".." between them, ranges. Sublists count too.
using ItemTest = std::function<bool(PView item)>;
// Stops at the first match. An empty list matches nothing, so a required list that was read but is
// empty refuses every value.
bool AnyItem(const std::vector<ChoiceItem>& items, const ItemTest& test) {
  return std::ranges::any_of(items, [&](const ChoiceItem& item) {
    return test(item.text) || AnyItem(item.sublist, test);
  });
}

// Both ends of a range belong to it: "10..20" takes 10, 15 and 20, while "20..10" takes nothing.
template <class Value, class Parse>
ItemTest Holds(const Value& value, Parse parse) {
  return [=](PView item) {
    const size_t range = item.find("..");
    if (range == PView::npos) return parse(item) == value;
    return parse(item.substr(0, range)) <= value && value <= parse(item.substr(range + 2));
  };
}

// Lists that can't be read forbid nothing.
bool ObeysLists(const DisplayAttributes& limits, const ItemTest& test) {
  // Both lists are loaded into the same variable, so the required one must be tested before the
  // excluded one is loaded. If the first lacks the value, the second isn't read at all.
  ChoiceList list;
  const auto isLoaded = [&list](int16_t id) {
    return id != DisplayAttributes::kNoList && LoadChoiceList(id, list) == 0;
  };
  const bool isMissing = isLoaded(limits.requiredList) && !AnyItem(list.items, test);
  const bool isForbidden = !isMissing && isLoaded(limits.excludedList) && AnyItem(list.items, test);
  return !isMissing && !isForbidden;
}

// Gives year, month and day their own decimal places, so that comparing numbers compares dates: 31
// December 2025 is 20251231. Differences between such numbers are not counts of days.
int32_t DayNumber(const DateRecord& date) {
  return (date.year * 100 + date.month) * 100 + date.day;
}

// "0,5" is the same for users who would write "0.5".
double NumberOfItem(PView text) {
  const std::optional<double> number = ReadTypedNumber(text);
  return number ? *number : ParseReal(StoredNumberForUser(text));
}

int32_t TimeFromText(PView text) {
  int32_t seconds = 0;
  ParseTime(text, seconds);
  return seconds;
}

PStr<255> RealText(double number) {
  PStr<255> text;
  FormatReal(number, text);
  return text;
}

PStr<255> DateText(const DateRecord& date) {
  PStr<255> text;
  FormatDate(date, text, kMessageDate);
  return text;
}

// Its numbers tell day, month and year apart.
PStr<255> ExampleOfDate() {
  PStr<255> text;
  FormatDate({31, 12, 2025}, text, kNumericFullYear);
  return text;
}

PStr<255> TimeText(double seconds) {
  PStr<255> text;
  FormatTime(rinttol(seconds), text, kMessageTime);
  return text;
}

bool IsWithin(double number, double smallest, double largest) {
  return number >= smallest && number <= largest;  // false for what is no number
}

bool ConvertNumber(PView text, TypedValue& value, const DisplayAttributes* limits,
                   EntryMessages messages) {
  const auto refuse = [&](TextId message) {
    return messages == EntryMessages::kShown && RefuseEntry(message);
  };
  const std::optional<double> typed = ReadTypedNumber(text);
  if (!typed) return refuse(kIsNoNumberText);
  const double number = *typed;
  switch (value.type) {
    case kZvInteger:
      // The range is tested before rounding, so the cast can't overflow: 32767.4 is refused. The
      // limits see the unrounded number too, so 10.4 breaks a maximum of 10.
      if (!IsWithin(number, INT16_MIN, INT16_MAX)) return refuse(kIsNoIntegerText);
      if (!CheckRealEntry(number, limits)) return false;
      value.integer = static_cast<int16_t>(std::nearbyint(number));
      return true;
    case kZvLongint:
      if (!IsWithin(number, INT32_MIN, INT32_MAX)) return refuse(kIsNoLongintText);
      if (!CheckRealEntry(number, limits)) return false;
      value.longint = static_cast<int32_t>(std::nearbyint(number));
      return true;
    case kZvInteger64: {
      // The text is read again as a whole number, because a double is exact only up to 2 to the
      // power 53: 9007199254740993 would come out as 9007199254740992. The double serves for the
      // limits alone.
      const std::optional<int64_t> whole = ReadTypedInteger64(text);
      if (!whole) return refuse(kIsNoNumberText);
      if (!CheckRealEntry(number, limits)) return false;
      value.integer64 = *whole;
      return true;
    }
    default:
      if (!std::isfinite(number)) return refuse(kIsNoNumberText);
      if (!CheckRealEntry(number, limits)) return false;
      value.real = number;
      return true;
  }
}

// A template may part the digits otherwise than the user writes dates: "20/24/0305".
std::string WithDigitsAsInDates(std::string typed) {
  const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
  std::string date(ExampleOfDate().View()), digits;
  std::ranges::copy_if(typed, std::back_inserter(digits), isDigit);
  // The equal count also keeps the loop below from running past the last digit.
  if (std::ranges::count_if(date, isDigit) != std::ssize(digits)) return typed;
  auto next = digits.begin();
  // The digits fill the places of the example in turn, and its separators stay. Where dates look
  // like 2025/12/31, "20/24/0305" becomes "2024/03/05".
  for (char& character : date)
    if (isDigit(character)) character = *next++;
  return date;
}

}  // namespace

// The low byte of the message holds the character. Tab, return and escape lie below the space and
// don't count; backspace lies there too and needs its own test.
bool TypesOrDeletes(const EventRecord& event) {
  const auto key = static_cast<uint8_t>(event.message);
  return key >= ' ' || key == kBackspaceCharacter;
}

std::string ReadTypedCharacters(const VFrameTextEdit& editor, uint8_t type, VIntlMgr* converter) {
  constexpr size_t kMostBytes = 2;  // of a character
  VText typed;
  editor.GetText(typed);
  const auto* filtered = dynamic_cast<const VFilteredTextEdit*>(&editor);
  const bool isText = IsTextType(type) || type == kZvAlpha || type == kZvUndefined;
  // A number, date or time with gaps in its mask must not pass for a shorter one.
  if (filtered && filtered->LacksCharacters() && !isText) return "?";  // no value of any kind
  if (filtered && filtered->GetMask().IsTemplate()) {
    VText places;
    const bool isEmpty = filtered->GetFilledCharacters(places) == 0;
    // The fixed characters keep the parts of a date or time separate, so these two types lose them
    // only when nothing was typed. Other types get just the filled places.
    if (isEmpty || (type != kZvDate && type != kZvTime)) typed = places;
  }
  VMacText inScript;
  inScript.SetConverter(converter ? converter->GetScript() : int16_t{0});
  inScript.SetUniChars(UniView(typed));  // also what lies behind a character 0
  std::string characters(static_cast<size_t>(typed.GetLength()) * kMostBytes, '\0');
  characters.resize(static_cast<size_t>(inScript.ToBlock(characters, kMacCharSet)));
  const bool isOfTemplate = filtered && filtered->GetMask().IsTemplate();
  if (type == kZvDate && isOfTemplate && !ReadTypedDate(characters, {}))
    return WithDigitsAsInDates(std::move(characters));
  return characters;
}

std::string GetTypedCharacters(VFormObject& object, uint8_t type) {
  const VFrameTextEdit* editor = object.GetEditFrame();
  // The temporary that holds the converter lives until the whole expression is done, so the
  // pointer stays good during the call.
  return editor ? ReadTypedCharacters(*editor, type, object.RetainTextConverter().get())
                : std::string();
}

void ShowStoredValue(VFilteredTextEdit& editor, const VString& text, uint8_t type) {
  if (IsArrayType(type)) type = ElementTypeOf(type);  // of a combo box
  if (IsTextType(type) || type == kZvAlpha)
    editor.ShowStoredText(text);
  else
    IsPureNumber(type) ? editor.ShowStoredNumber(text) : editor.SetText(text);
}

// Puts the whole date into the object, whose value then supplies the century that a text such as
// "31/12/25" lacks: alone it could mean 1925 or 2025. Empty dates and values of other types change
// nothing.
void KeepCentury(VFormObject& object, const DateRecord& date) {
  const DisplayAttributes* entry = object.GetOrCreateEditHandle(false);
  if (!entry || !HidesCentury(entry->filter) || !IsDateSet(date)) return;
  TypedValue value;
  if (!object.GetValue(value) || value.type != kZvDate) return;
  value.date = date;
  object.SetValue(value, false);
}

bool RefuseEntry(TextId message, PView inserted) {
  PStr<255> text = GetIndexedString(message);
  // Only the first "^" is replaced; a message without one ignores the inserted text.
  if (const size_t place = text.View().find('^'); place != PView::npos)
    text = std::string(text.View()).replace(place, 1, inserted);
  Alert(text);
  return false;
}

// The user hears only of the first rule that fails. A number equal to a limit passes, and a limit
// of another type than kReal doesn't count.
bool CheckRealEntry(double number, const DisplayAttributes* limits) {
  if (!limits) return true;
  if (!ObeysLists(*limits, Holds(number, NumberOfItem))) return RefuseEntry(kValueNotAllowedText);
  if (limits->maximum.type == EntryLimit::kReal && number > limits->maximum.number)
    return RefuseEntry(kValueTooLargeText, RealText(limits->maximum.number));
  if (limits->minimum.type == EntryLimit::kReal && number < limits->minimum.number)
    return RefuseEntry(kValueTooSmallText, RealText(limits->minimum.number));
  return true;
}

bool CheckDateEntry(const DateRecord& date, const DisplayAttributes* limits) {
  if (!limits) return true;
  // Entry, list items and limits all become day numbers, so a range over the year 2025 takes what
  // lies from 20250101 to 20251231.
  const int32_t day = DayNumber(date);
  const auto parse = [](PView text) { return DayNumber(ParseDate(text)); };
  if (!ObeysLists(*limits, Holds(day, parse))) return RefuseEntry(kValueNotAllowedText);
  if (limits->maximum.type == EntryLimit::kDate && day > DayNumber(limits->maximum.date))
    return RefuseEntry(kDateTooLateText, DateText(limits->maximum.date));
  if (limits->minimum.type == EntryLimit::kDate && day < DayNumber(limits->minimum.date))
    return RefuseEntry(kDateTooEarlyText, DateText(limits->minimum.date));
  return true;
}

bool CheckTimeEntry(int32_t seconds, const DisplayAttributes* limits) {
  if (!limits) return true;
  if (!ObeysLists(*limits, Holds(seconds, TimeFromText))) return RefuseEntry(kValueNotAllowedText);
  // Limits of time are doubles in seconds, rounded before they are compared: an hour and a half is
  // 5400.
  if (limits->maximum.type == EntryLimit::kTime && seconds > rinttol(limits->maximum.number))
    return RefuseEntry(kValueTooLargeText, TimeText(limits->maximum.number));
  if (limits->minimum.type == EntryLimit::kTime && seconds < rinttol(limits->minimum.number))
    return RefuseEntry(kValueTooSmallText, TimeText(limits->minimum.number));
  return true;
}

// Texts have no ranges: an item with ".." in it is compared as a whole, and no maximum or minimum
// applies.
bool CheckTextEntry(PView text, const DisplayAttributes* limits) {
  const auto isSame = [text](PView item) { return AreTextsEqual(item, text); };
  return !limits || ObeysLists(*limits, isSame) || RefuseEntry(kValueNotAllowedText);
}

bool ConvertEntryToValue(std::string_view text, TypedValue& value, const DisplayAttributes* limits,
                         EntryMessages messages) {
  constexpr size_t kAlphaLength = 80, kTextLength = 32000, kCheckedLength = 255;
  const bool isShown = messages == EntryMessages::kShown;
  const PView line = text.substr(0, kCheckedLength);
  switch (value.type) {
    case kZvAlpha:
      if (isShown && !CheckTextEntry(line, limits)) return false;
      PBuffer(value.alpha).Assign(text.substr(0, kAlphaLength));
      return true;
    case kZvString:
      if (isShown && !CheckTextEntry(line, limits)) return false;
      SetValueFromText(text, value);
      return true;
    case kZvText:
    case kZvUndefined: {
      // Texts over 255 bytes aren't held to the lists, since only their beginning would be
      // compared.
      if (isShown && text.size() <= kCheckedLength && !CheckTextEntry(line, limits)) return false;
      // Too great a length is no refusal: the answer of RefuseEntry is dropped, and the first
      // 32000 bytes are stored.
      if (isShown && text.size() > kTextLength)
        RefuseEntry(kTextWasCutText, std::to_string(kTextLength));
      // The old contents must go while the type still tells what they are.
      ClearValue(value);
      value.type = kZvText;
      value.text = NewText(text.substr(0, kTextLength));
      return true;
    }
    case kZvReal:
    case kZvInteger:
    case kZvLongint:
    case kZvInteger64: return ConvertNumber(line, value, limits, messages);
    case kZvDate: {
      // Where the filter hides the century, the date that the value still holds goes along to
      // supply it; otherwise an empty date does.
      const bool hidesCentury = limits && HidesCentury(limits->filter);
      const std::optional<DateRecord> date =
          ReadTypedDate(line, hidesCentury ? value.date : DateRecord{});
      if (!date) return isShown && RefuseEntry(kIsNoDateText, ExampleOfDate());
      if (isShown && !CheckDateEntry(*date, limits)) return false;
      value.date = *date;
      return true;
    }
    case kZvTime: {
      const std::optional<int32_t> seconds = ReadTypedTime(line);
      if (!seconds) return isShown && RefuseEntry(kIsNoTimeText);
      if (isShown && !CheckTimeEntry(*seconds, limits)) return false;
      value.time = *seconds;
      return true;
    }
    case kZvBoolean: {
      const std::optional<bool> answer = ReadTypedBoolean(line);
      if (!answer) return isShown && RefuseEntry(kValueNotAllowedText);
      value.boolean = *answer;
      return true;
    }
    // For the remaining types nothing is read, and the value stays as it was.
    default: return true;
  }
}

}  // namespace zv
