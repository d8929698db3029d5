#include "forms/model/runtime/tab_control.h"

#include <algorithm>
#include <utility>

#include "forms/look/look_context.h"
#include "forms/look/tab_info.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_context.h"
#include "lang/values/array_value.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

// Tabs that the array doesn't cover react.
bool IsTabEnabled(const TypedValue& enabled, int32_t tab) {
  return enabled.type != kZvBooleanArray || tab > enabled.array.count || GetArrayBit(enabled, tab);
}

TypedValue FindTabEnableArray(VFormObject_Control& object) {
  constexpr size_t kLongestName = 31;
  TypedValue value;
  MakeUndefined(value);
  const ActiveObjectRecord& active = *object.Active();
  const std::string name = std::string(active.variable.View()) + "_";
  VZvVariables* variables = object.GetContext().GetVariableTable(
      active.isInterprocess ? kInterprocessScope : kProcessScope);
  if (variables && name.size() <= kLongestName) variables->FindVariable(name, value);
  return value;
}

// Gives the look the tabs; that decides where they stand.
void LayoutTabControl(VFormObject_Control& object, VIObj& look) {
  TypedValue value;
  object.GetValue(value);
  const int32_t count = std::min(CountElements(value), VI_TabInfoBlock::kMostTabs);
  const int32_t current = std::clamp(ChosenElement(value), 1, std::max(count, 1));
  auto tabs = std::make_unique<VI_TabInfoBlock>(count, current - 1, object.Active()->firstShown);
  const TypedValue enabled = FindTabEnableArray(object);
  VText text;
  PStr<255> title;
  for (int32_t i = 0; i < count; ++i) {
    GetElementTitle(object, value, i + 1, text);
    text.ToPString(title);
    const HListItem* item = HListGetRowItem(ListOfValue(value), i + 1);
    const bool isEnabled = item ? item->isEditable : IsTabEnabled(enabled, i + 1);
    tabs->SetItem(i, title, isEnabled, item ? item->icon : 0);
  }
  look.SetTabs(std::move(tabs));
}

}  // namespace

void DrawTabControl(VFormObject_Control& object) {
  VIObj look(object);
  LayoutTabControl(object, look);
  look.Draw();
}

bool TrackTabControl(VFormObject_Control& object, Point press) {
  if (object.IsDisabled()) return false;
  VIObj look(object);
  LayoutTabControl(object, look);
  const ObjectGuard guard(&object);
  const bool wasClicked = look.Track(press);
  if (!guard) return false;
  if (std::exchange(object.Active()->firstShown, look.Tabs()->firstVisible) !=
      look.Tabs()->firstVisible)
    object.InvalidateVisible(false);
  if (!wasClicked || look.chosenTab < 0) return false;
  ChooseElement(object, look.chosenTab + 1);
  return true;
}

}  // namespace zv
