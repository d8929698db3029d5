/*
 * Shows the elements of an array or list as tabs and lets the user choose one by mouse or keys.
 * Drawing, tracking and key handling each build a fresh VIObj and must call LayoutTabs on it
 * first, since the tab block they read comes from there. Only the chosen element and the first
 * visible tab outlast such a call.
 */
#include "forms/model/runtime/tab_control.h"

#include <algorithm>
#include <utility>

#include "forms/look/look_context.h"
#include "forms/look/tab_info.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/list_objects.h"
#include "lang/values/array_type.h"
#include "platform/ui/ui_appearance.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

// Tabs that the array doesn't cover react.
bool IsTabEnabled(const TypedValue& enabled, int32_t tab) {
  // The order of the tests matters: the bit is read only from a Boolean array that is long enough.
  // With 3 elements, tab 4 is enabled without a look at the array.
  return enabled.type != kZvBooleanArray || tab > enabled.array.count || GetArrayBit(enabled, tab);
}

}  // namespace

void VFormObject_TabControl::PrepareChoices() {
  FillListObjectFromArray(*this, ArrayUse::kOwnTexts);
  AttachChoiceListAsHierList(*this);
}

// The variable that has the object's name and "_".
TypedValue VFormObject_TabControl::FindTabEnableArray() {
  constexpr size_t kLongestName = 31;
  TypedValue value;
  MakeUndefined(value);
  const std::string name = std::string(Active()->variable.View()) + "_";
  VZvVariables* variables =
      GetContext().GetVariableTable(Active()->isInterprocess ? kInterprocessScope : kProcessScope);
  // For an object named Pages this looks for Pages_. The underscore counts, so a name of 31
  // characters makes 32 and isn't looked up; the value stays undefined and enables the tabs.
  if (variables && name.size() <= kLongestName) variables->FindVariable(name, value);
  return value;
}

void VFormObject_TabControl::LayoutTabs(VIObj& look) {
  TypedValue value;
  GetValue(value);
  const int32_t count = std::min(CountElements(value), VI_TabInfoBlock::kMostTabs);
  // Of 4 tabs, element 0 gives 1 and element 7 gives 4. Without tabs the upper bound is still 1,
  // as std::clamp needs bounds in order; the block then has current 0 but a count of 0, which
  // DrawFocus and KeyDown have to check.
  const int32_t current = std::clamp(ChosenElement(value), 1, std::max(count, 1));
  auto tabs = std::make_unique<VI_TabInfoBlock>(count, current - 1, Active()->firstShown);
  const TypedValue enabled = FindTabEnableArray();
  VText text;
  PStr<255> title;
  for (int32_t i = 0; i < count; ++i) {
    GetElementTitle(*this, value, i + 1, text);
    text.ToPString(title);
    const HListItem* item = HListGetRowItem(ListOfValue(value), i + 1);
    // A list item decides for itself; the array of states counts only where there is no item.
    const bool isEnabled = item ? item->isEditable : IsTabEnabled(enabled, i + 1);
    tabs->SetItem(i, title, isEnabled, item ? item->icon : 0);
  }
  look.SetTabs(std::move(tabs));
}

void VFormObject_TabControl::DrawValue(VPainter*, bool) {
  VIObj look(*this);
  LayoutTabs(look);
  look.Draw();
  if (ShowsFocus()) DrawFocus(look);
}

void VFormObject_TabControl::DrawFocus(const VIObj& look) {
  constexpr int16_t kInside = 5;
  const VI_TabInfoBlock& tabs = *look.Tabs();
  if (tabs.current < 0 || tabs.current >= tabs.Count()) return;
  Rect title = tabs.items[static_cast<size_t>(tabs.current)].rect;
  InsetRect(&title, kInside, kInside);
  DrawThemeFocusRect(&title, true);
}

bool VFormObject_TabControl::Track(VClic& click) {
  if (IsDisabled()) return false;
  VIObj look(*this);
  LayoutTabs(look);
  const ObjectGuard guard(this);
  const bool wasClicked = look.Track(PointOf(click));
  if (!guard) return false;
  // Tracking can scroll the tabs without choosing one, so the new first tab is kept and redrawn
  // before the click is judged.
  if (std::exchange(Active()->firstShown, look.Tabs()->firstVisible) != look.Tabs()->firstVisible)
    InvalidateVisible(false);
  if (!wasClicked || look.chosenTab < 0) return false;
  // Tabs count from 0, elements from 1.
  ChooseElement(*this, look.chosenTab + 1);
  return true;
}

// --- Keys ---

bool VFormObject_TabControl::AcceptsFocus(FocusReason reason) {
  return IsMeantForKeys(reason) && VFormObject_Control::AcceptsFocus(reason);
}

void VFormObject_TabControl::KeyDown(const EventRecord& event) {
  const int32_t step = StepOfArrowKey(KeyOf(event));
  if (step == 0) return;
  VIObj look(*this);
  LayoutTabs(look);
  const VI_TabInfoBlock& tabs = *look.Tabs();
  // Disabled tabs are passed over: from tab 1, with 2 disabled, a step of 1 ends at 3. There is no
  // wrapping, so beyond either end nothing changes.
  int32_t next = tabs.current + step;
  while (next >= 0 && next < tabs.Count() && !tabs.items[static_cast<size_t>(next)].enabled)
    next += step;
  if (next < 0 || next >= tabs.Count()) return;
  ChooseElement(*this, next + 1);
  // One key follows the other, though each page has a first object that wants the focus.
  if (EntryHost* host = GetEntryHost()) host->SetTargetObjectRef(VFormObjectRef::OfObject(*this));
  RunStandardAction(kEventClick);
}

}  // namespace zv
