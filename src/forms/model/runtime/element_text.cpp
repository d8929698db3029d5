/*
 * Gets texts and the choice out of a value that is either an array or a number standing for a
 * hierarchical list, and writes a new choice back. Counting, reading and choosing ask for a list
 * first and treat the value as an array if there is none. Elements count from 1, with 0 for no
 * choice. Stepping and searching go through GetElementDisplayText, so they work on the formatted
 * texts.
 */
#include "forms/model/runtime/element_text.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "forms/model/runtime/form_object.h"
#include "forms/model/runtime/value_text.h"
#include "lang/interp/process/array_element.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

bool StepChoice(VFormObject& object, int32_t step) {
  TypedValue value;
  object.GetValue(value);
  // At either end NextElement returns the element it began with, and ChooseElement then answers
  // false.
  return IsChoiceArray(value) &&
         ChooseElement(object, NextElement(object, value, ChosenElement(value), step));
}

}  // namespace

bool IsChoiceArray(const TypedValue& value) {
  switch (value.type) {
    case kZvRealArray:
    case kZvIntegerArray:
    case kZvLongintArray:
    case kZvDateArray:
    case kZvTextArray:
    case kZvStringArray:
    case kZvInteger64Array:
    case kZvTimeArray: return true;
    default: return false;
  }
}

HList* ListOfValue(const TypedValue& value) {
  if (value.type != kZvLongint && value.type != kZvReal) return nullptr;
  // The number is taken as an address, so nothing may be read from it before HListIsValid agrees.
  auto* list = static_cast<HList*>(RefToAddr(ValueToLongint(value)));
  return HListIsValid(list) ? list : nullptr;
}

HList* ListOfObject(VFormObject& object) {
  TypedValue value;
  object.GetValue(value);
  return ListOfValue(value);
}

int32_t CountElements(const TypedValue& value) {
  if (HList* list = ListOfValue(value)) {
    // The rows are brought up to date before they are counted.
    HListRebuildIfNeeded(*list);
    return HListGetRowCount(*list);
  }
  return IsArrayType(value.type) ? value.array.count : 0;
}

int32_t ChosenElement(const TypedValue& value) {
  if (HList* list = ListOfValue(value)) {
    HListRebuildIfNeeded(*list);
    return list->selectedRow;
  }
  return IsArrayType(value.type) ? value.array.current : 0;
}

bool HasTitleFormat(VFormObject& object) { return object.GetFormatText() != "!"; }

bool GetElementDisplayText(VFormObject& object, const TypedValue& value, int32_t element,
                           VString& text, PView dateFormat) {
  text.Empty();
  // 0 is let through, as only negative numbers and those past the end are refused.
  if (element < 0 || element > CountElements(value)) return false;
  const Counted<VIntlMgr> converter = object.RetainTextConverter();
  if (const HListItem* item = HListGetRowItem(ListOfValue(value), element)) {
    text.SetChars(item->text, kMacCharSet, converter.get());
    return true;
  }
  if (!IsArrayType(value.type)) return false;
  TypedValue single;
  GetArrayElementValue(value, element, kNoElement, single);
  // "!" counts as no format here, and `dateFormat` steps in only where there is none.
  PStr<255> format = HasTitleFormat(object) ? object.GetFormatText() : PStr<255>();
  if (format.IsEmpty() && single.type == kZvDate) format = dateFormat;
  const bool hasText = WriteFormattedValue(single, format, *converter, text);
  ReleaseElementValue(single);
  return hasText;
}

bool GetElementTitle(VFormObject& object, const TypedValue& value, int32_t element, VString& text,
                     PView dateFormat) {
  if (!GetElementDisplayText(object, value, element, text, dateFormat)) return false;
  const ControlRecord* control = AsControlRecord(&object.GetRecord());
  // One bullet for each character, so the length still shows.
  if (control && control->text.font == kPasswordFont)
    text.SetUniChars(std::u16string(static_cast<size_t>(text.GetLength()), u'\u2022'));
  return true;
}

int32_t FindElement(VFormObject& object, const TypedValue& value, PView textOrNumber) {
  const int32_t count = CountElements(value);
  VText text;
  for (int32_t element = 1; element <= count; ++element) {
    if (GetElementDisplayText(object, value, element, text) && text.EqualsPString(textOrNumber))
      return element;
  }
  // Texts go first: "3" finds the element that reads "3", even if it is the first one, and only
  // then the third. Without digits atoi gives 0, so nothing is found.
  const int32_t number = std::atoi(std::string(textOrNumber).c_str());
  return number >= 1 && number <= count ? number : 0;
}

bool IsSeparator(const VString& text) { return text.EqualsCString("-"); }

bool ChooseElement(VFormObject& object, int32_t element, bool followOwnChange) {
  TypedValue value;
  object.GetValue(value, nullptr, false);
  element = std::clamp(element, 0, CountElements(value));
  // A value that is neither list nor array also ends here, with a count and a choice of 0.
  if (element == ChosenElement(value)) return false;
  if (HList* list = ListOfValue(value)) {
    HListItem* item = HListGetRowItem(list, element);
    if (!item || !HListSelectItem(*list, *item)) return false;
  } else if (IsArrayType(value.type)) {
    object.ChangeVariable([=](TypedValue& array) { array.array.current = element; },
                          followOwnChange);
  }
  object.InvalidateVisible(false);
  return true;
}

int32_t NextElement(VFormObject& object, const TypedValue& value, int32_t from, int32_t step) {
  const int32_t count = CountElements(value);
  VText text;
  // A choice beyond the end counts as one behind the last: with 5 elements, from 9 by -1 starts at
  // 6 and tries 5 first.
  for (int32_t i = std::min(from, count + 1) + step; i >= 1 && i <= count; i += step) {
    if (GetElementDisplayText(object, value, i, text) && !IsSeparator(text)) return i;
  }
  return from;
}

bool SelectNextElement(VFormObject& object) { return StepChoice(object, 1); }

bool SelectPreviousElement(VFormObject& object) { return StepChoice(object, -1); }

int32_t StepOfArrowKey(char key) {
  if (key == kLeftArrowCharacter || key == kUpArrowCharacter) return -1;
  return key == kRightArrowCharacter || key == kDownArrowCharacter ? 1 : 0;
}

}  // namespace zv
