#include "forms/model/runtime/bevel_button.h"

#include "forms/look/bevel_info.h"
#include "forms/look/look_context.h"
#include "forms/model/runtime/form_window.h"
#include "forms/model/runtime/radio_group.h"

namespace zv {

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

void VFormObject_BevelButton::SetFormatTextOfPart(PView title, const VFormObjectRef* part) {
  const std::string_view stored = Settings().format.View();
  const size_t end = std::min(stored.find(';'), stored.size());
  VFormObject_Control::SetFormatText(std::string(title).append(stored.substr(end)), part);
}

void VFormObject_BevelButton::Click(VClic& click) {
  const ObjectGuard guard(this);
  DrawFormFrameNow(GetContext());
  if (!guard || IsDisabled()) return;
  VIObj look(*this);
  look.isContextPress = click.IsSecondary();
  const bool wasClicked = look.Track(PointOf(click));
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

bool VFormObject_BevelButton::Press() {
  switch (Active()->displayType) {
    case kBevelRadioButtonDisplay: SelectInGroup(*this); break;
    case kBevelCheckBoxDisplay: SetBoolValue(!GetBoolValue()); break;
    default: SetBoolValue(true); break;
  }
  return true;
}

}  // namespace zv
