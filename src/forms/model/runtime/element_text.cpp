#include "forms/model/runtime/element_text.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "data/lists/choice_lists.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/value_text.h"
#include "lang/interp/process/array_element.h"
#include "toolbox/views/lists/list_model.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

// In the variable itself: large arrays aren't copied for that.
bool SetChosenElement(VFormObject& object, int32_t element) {
  const ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
  if (!active) return false;
  VZvVariables* variables = object.GetContext().GetVariableTable(
      active->isInterprocess ? kInterprocessScope : kProcessScope);
  VariableEntry* variable = variables ? variables->FindVariableEntry(active->variable) : nullptr;
  if (!variable || !IsChoiceArray(variable->value)) return false;
  variable->value.array.current = element;
  variables->SetVariableEntryMarks(*variable, {.stamp = variable->changeStamp + 1});
  return true;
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
  const auto address = static_cast<uint32_t>(ValueToLongint(value));
  HList* list = reinterpret_cast<HList*>(static_cast<uintptr_t>(address));
  return HListIsValid(list) ? list : nullptr;
}

HList* ListOfObject(VFormObject& object) {
  TypedValue value;
  object.GetValue(value);
  return ListOfValue(value);
}

int32_t CountElements(const TypedValue& value) {
  if (HList* list = ListOfValue(value)) {
    HListRebuildIfNeeded(*list);
    return static_cast<int32_t>(list->rows.size());
  }
  return IsChoiceArray(value) ? value.array.count : 0;
}

int32_t ChosenElement(const TypedValue& value) {
  if (const HList* list = ListOfValue(value)) return list->selectedRow;
  return IsChoiceArray(value) ? value.array.current : 0;
}

bool GetElementDisplayText(VFormObject& object, const TypedValue& value, int32_t element,
                           VString& text) {
  text.Empty();
  if (element < 0 || element > CountElements(value)) return false;
  if (const HList* list = ListOfValue(value)) {
    if (element == 0) return false;
    text.SetChars(list->rows[element - 1].item->text, kMacCharSet);
    return true;
  }
  TypedValue single;
  GetArrayElementValue(value, element, kNoElement, single);
  const PStr<255> format = object.GetFormatText();
  const bool hasText = WriteFormattedValue(single, format == "!" ? PView() : PView(format),
                                           *object.RetainTextConverter(), text);
  ReleaseElementValue(single);
  return hasText;
}

int32_t FindElement(VFormObject& object, const TypedValue& value, PView textOrNumber) {
  const int32_t count = CountElements(value);
  VText text;
  for (int32_t element = 1; element <= count; ++element) {
    if (GetElementDisplayText(object, value, element, text) && text.EqualsPString(textOrNumber))
      return element;
  }
  const int32_t number = std::atoi(std::string(textOrNumber).c_str());
  return number >= 1 && number <= count ? number : 0;
}

bool IsSeparator(const VString& text) { return text.EqualsCString("-"); }

bool ChooseElement(VFormObject& object, int32_t element) {
  TypedValue value;
  object.GetValue(value);
  element = std::clamp(element, 0, CountElements(value));
  if (element == ChosenElement(value)) return false;
  if (HList* list = ListOfValue(value)) {
    HListItem* item = HListGetRowItem(list, element);
    if (!item || !HListSelectItem(*list, *item)) return false;
  } else if (!SetChosenElement(object, element)) {
    return false;
  }
  object.InvalidateVisible(false);
  return true;
}

int32_t NextElement(VFormObject& object, const TypedValue& value, int32_t from, int32_t step) {
  const int32_t count = CountElements(value);
  VText text;
  for (int32_t i = from + step; i >= 1 && i <= count; i += step) {
    if (GetElementDisplayText(object, value, i, text) && !IsSeparator(text)) return i;
  }
  return from;
}

void FillArrayFromChoices(VFormObject& object) {
  const ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
  if (!active) return;
  switch (active->displayType) {
    case kPopupDisplay5:
    case kArrayDisplay:
    case kTabControlDisplay:
    case kPopupListDisplay:
    case kComboBoxDisplay:
    case kDropDownListDisplay: break;
    default: return;
  }
  OwnedValue array;
  InitTextArrayValue(array);
  if (active->choices) {
    for (const PStr<255>& choice : *active->choices) AppendTextArrayElement(array, choice);
  } else if (active->entry && active->entry->choiceList != DisplayAttributes::kNoList) {
    ChoiceList list;
    if (LoadChoiceList(active->entry->choiceList, list)) return;
    for (const ChoiceItem& item : list.items) AppendTextArrayElement(array, item.text);
  } else {
    return;
  }
  object.SetValue(array, false);
}

}  // namespace zv
