#include "forms/model/runtime/bevel_button.h"

#include <algorithm>
#include <optional>
#include <string>

#include "forms/look/bevel_info.h"
#include "forms/look/look_context.h"
#include "forms/model/runtime/button_tracking.h"
#include "forms/model/runtime/entry_host.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "forms/model/runtime/radio_group.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

// In dialogs of the program a button can be carried somewhere, as into a page. Answers whether the
// mouse came up over the button all the same; nothing: the mouse stayed where it was.
std::optional<bool> DragOut(VFormObject_Control& button, const VClic& click) {
  EntryHost* host = button.GetEntryHost();
  const ObjectGuard guard(&button);
  const bool mayBeCarried = host && button.GetContext().GetDialogContext() && !click.IsSecondary();
  if (!mayBeCarried || !host->DragObject(button, click) || !guard) return {};
  Point mouse;
  GetGlobalMouse(&mouse);
  const StPort port(GetWindowPort(FindFormWindowRef(button.GetContext())));
  GlobalToLocal(&mouse);
  const Rect area = button.GetWindowRect();
  return PtInRect(mouse, &area);
}

}  // namespace

bool VFormObject_BevelButton::IsInSameGroup(VFormObject& other) {
  return Active()->displayType == kBevelRadioButtonDisplay &&
         IsOfRadioGroup(*this, other, IsInDialog());
}

void VFormObject_BevelButton::DescribeLook(VIObj& context) {
  VFormObject_Control::DescribeLook(context);
  context.value = IsMomentary() ? 0 : context.value != 0;
}

void VFormObject_BevelButton::SetFormatText(PView format, const VFormObjectRef* part) {
  VFormObject_Control::SetFormatText(ParamStringMerger(Settings().format, format), part);
}

// What stands behind a ";" names the picture and the look.
void VFormObject_BevelButton::SetFormatTextOfPart(PView title, const VFormObjectRef* part) {
  const std::string_view stored = Settings().format.View();
  const size_t end = std::min(stored.find(';'), stored.size());
  std::string format(title);
  std::ranges::replace(format, ';', ',');
  VFormObject_Control::SetFormatText(format.append(stored.substr(end)), part);
}

void VFormObject_BevelButton::Click(VClic& click) {
  const ObjectGuard guard(this);
  DrawFormFrameNow(GetContext());
  if (!guard || IsDisabled()) return;
  VIObj look(*this);
  look.isContextPress = click.IsSecondary();
  const std::optional<bool> dragged = DragOut(*this, click);
  if (!guard) return;
  const bool wasClicked = dragged ? *dragged : look.Track(PointOf(click));
  if (!guard) return;
  InvalidateVisible(false);
  if (look.clickResult == kClickedArrow) {
    RunStandardAction(kEventArrowClick);
  } else if (look.isLongClick) {
    RunStandardAction(kEventLongClick);
  } else if (wasClicked && Press()) {
    RunStandardAction(click.IsDoubleClick() ? kEventDoubleClick : kEventClick);
  }
}

void VFormObject_BevelButton::PerformClick(const EventRecord& event) {
  const ObjectGuard guard(this);
  if (IsMomentary() && !IsHidden() && !IsDisabled()) FlashButton(*this);
  if (guard) VFormObject_Control::PerformClick(event);
}

bool VFormObject_BevelButton::Press() {
  switch (Active()->displayType) {
    case kBevelRadioButtonDisplay: SelectInGroup(*this); break;
    case kBevelCheckBoxDisplay: SetBoolValue(!GetBoolValue()); break;
    default: SetBoolValue(true); break;
  }
  return true;
}

}  // namespace zv
