// What the mouse does to a control.
#include "forms/model/records/form_lookup.h"
#include "forms/model/runtime/boolean_field.h"
#include "forms/model/runtime/button_tracking.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/drop_list.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/popup_menu.h"
#include "forms/model/runtime/tab_control.h"
#include "platform/draw/draw_screen.h"
#include "toolbox/core/window_help.h"

namespace zv {
namespace {

constexpr int16_t kQueryCursor = 306, kResizeUpDownCursor = 352;

void ShowSplitterCursor(const ActiveObjectRecord& splitter, bool isVertical, WindowRef window) {
  if (splitter.splitterOption == 0) {
    SetThemeCursor(kThemeOpenHand);
  } else if (isVertical) {
    SetThemeCursor(kThemeResizeLeftRight);
  } else {
    UpdateCursor(GetCursor(kResizeUpDownCursor), window);
  }
}

}  // namespace

void VFormObject_Control::Click(VClic& click) {
  const ObjectGuard guard(this);
  DrawFormFrameNow(GetContext());  // the focus has just moved
  const int32_t event = click.IsDoubleClick() ? kEventDoubleClick : kEventClick;
  if (!guard) return;
  if (fActive) {
    ClickActiveObject(click, event);
  } else {
    ClickField(click, event);
  }
  if (guard && MayChangeValue()) ShowChoiceListOnEntry();
}

void VFormObject_Control::ClickField(VClic& click, int32_t event) {
  const bool isEnterable = IsFieldEnterable();
  if (TextFrame()) {
    if (isEnterable || HitsTextFrame(PointOf(click))) TextFrame()->Click(click);
  } else if (isEnterable && FieldTypeOf() == kBooleanField) {
    ClickBooleanField(*this, PointOf(click), event);
  } else if (isEnterable) {
    DragIfAllowed(click);
  }
}

void VFormObject_Control::ClickActiveObject(VClic& click, int32_t event) {
  if (fActive->displayType == kButtonGridDisplay)
    return ClickButtonGrid(PointOf(click), click.IsDoubleClick());
  const ObjectGuard guard(this);
  if (TrackActiveObject(click) && guard) RunStandardAction(event);
}

// True: the click counts.
bool VFormObject_Control::TrackActiveObject(VClic& click) {
  const Point press = PointOf(click);
  switch (fActive->displayType) {
    case kEntryDisplay:
      if (TextFrame()) {
        TextFrame()->Click(click);
      } else {
        DragIfAllowed(click);
      }
      return false;
    case kShownTextDisplay:
      if (!HitsTextFrame(press)) {
        DragIfAllowed(click);
        return true;
      }
      TextFrame()->Click(click);
      return false;
    case kButtonDisplay:
    case kDefaultButtonDisplay: return TrackButton(*this, press);
    case kRadioButtonDisplay: return TrackRadioButton(*this, press);
    case kCheckBoxDisplay: return TrackCheckBox(*this, press);
    case kInvisibleButtonDisplay:
      if (IsDisabled()) return false;
      SetBoolValue(true);
      return true;
    case kHighlightButtonDisplay: return TrackHighlightButton(*this, PressedBy::kMouse);
    case kRadioPictureDisplay: return TrackRadioPicture(*this, PressedBy::kMouse);
    case kTabControlDisplay: return TrackTabControl(*this, press);
    case kPopupDisplay5:
    case kPopupListDisplay:
    case kDropDownListDisplay:
      return IsPopupListRecord(*fActive) && HasTitleFormat(*this) ? RunDropDownList(*this)
                                                                  : RunPopUpMenu(*this);
    case kHierarchicalPopupDisplay: return RunHierarchicalPopUpMenu(*this);
    case kSplitterDisplay: return click.IsDoubleClick() && !IsDisabled();
    default: return false;
  }
}

// Of its standard actions only the one that turns pages is done.
void VFormObject_Control::ClickButtonGrid(Point press, bool isDouble) {
  const ObjectGuard guard(this);
  const bool hasChanged = TrackButtonGrid(*this, press);
  EntryHost* host = guard && !IsDisabled() ? GetEntryHost() : nullptr;
  if (!host) return;
  if (hasChanged && fActive->standardAction == kTabPageAction && GetLongValue() >= 1)
    host->PerformStandardAction(*this, kEventClick);
  if (!guard) return;
  if (isDouble && GetEventMask() >> kEventDoubleClick & 1) {
    host->CommitObject(*this, kEventDoubleClick);
  } else if (hasChanged) {
    host->CommitObject(*this, kEventClick);
  }
}

void VFormObject_Control::MouseWheel(const EventRecord& event) {
  if (!HasDisplayType({kDropDownListDisplay}) || IsDisabled()) return;
  const bool isDown = static_cast<int32_t>(event.message) < 0;
  if (isDown ? SelectNextElement(*this) : SelectPreviousElement(*this))
    RunStandardAction(kEventClick);
}

void VFormObject_Control::MouseMove(Point point) {
  AdjustCursor(point);
  VFormObject::MouseMove(point);
}

void VFormObject_Control::AdjustCursor(Point point) {
  const WindowRef window = FindFormWindowRef(GetContext());
  if (bool isVertical = false; IsSplitter(&isVertical) && !IsDisabled())
    return ShowSplitterCursor(*fActive, isVertical, window);

  const Rect own = GetWindowRect(), frame = TextFrameRect();
  const bool isOverText = UsesTextFrame() && PtInRect(point, &own) && PtInRect(point, &frame);
  EntryHost* host = GetEntryHost();
  if (isOverText && !IsInIdleRow() && CanTakeFocus(FocusReason::kClick)) {
    UpdateCursor(GetCursor(kCursorIBeam), window);
  } else {
    UpdateCursor(host && host->IsQueryByForm() ? GetCursor(kQueryCursor) : nullptr, window);
  }
}

}  // namespace zv
