#include <utility>

#include "forms/look/aligned_text.h"
#include "forms/look/look_context.h"
#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"

namespace zv {

void VFormObject_Control::Draw(VPainter* painter, bool withValue) {
  if (IsHidden()) return;
  const StPortColors colours;
  const FontSaver font;
  const StNormalizeDrawingState state;
  DrawValue(painter, withValue);
  if (HasBorder()) DrawBorder(fControl.takesFocus);
}

void VFormObject_Control::DrawByLook() {
  VIObj look(*this);
  look.focused = ShowsFocus();
  look.Draw();
}

void VFormObject_Control::DrawBorder(bool withFocus) {
  const bool hasRing = withFocus && ShowsFocus();
  if (GetBorderStyle() == 0 && !hasRing) return;
  VIObj border(*this);
  DescribeBorder(border);
  border.style = kStyleBorder;
  border.focused = hasRing;
  border.Draw();
}

bool VFormObject_Control::ShowsFocus() const {
  return IsFocused() && !IsInOtherRow() && IsFormWindowActive(GetContext());
}

bool VFormObject_Control::RefreshValue(bool force) {
  if (!HasValueChanged(true)) return false;
  ShowNewValue();
  InvalidateVisible(force);
  return true;
}

void VFormObject_Control::ShowNewValue() {
  FollowPage();
  if (EntryHost* host = IsSplitter() ? GetEntryHost() : nullptr)
    host->RegisterSplitterMove(*this, ClampToWord(GetLongValue()));
}

void VFormObject_Control::DrawValueText(const VString& text, const Rect& area, int16_t alignment) {
  if (text.IsEmpty()) return;
  UseFontOf(fControl.text);
  ClipSaver clip;
  clip.ClipTo(area);
  DrawAlignedText(text, area, MapAlignment(alignment), !HasSeveralLines(area));
}

void VFormObject_Control::MeasureValueText(const VString& text, const Rect& area, bool wraps,
                                           int32_t& width, int32_t& height) {
  const FontSaver font;
  UseFontOf(fControl.text);
  const bool isSingleLine = !wraps && !HasSeveralLines(area);
  const VRect room(area.left, area.top, area.right - area.left,
                   isSingleLine ? area.bottom - area.top : INT16_MAX - std::max<int>(area.top, 0));
  MeasureStyledTextInRect(nullptr, text, room, {.singleLine = isSingleLine}, width, height);
}

int16_t VFormObject_Control::MapAlignment(int16_t alignment) {
  const bool standsRight = alignment == kJustOfSystem && RetainTextConverter()->IsRightToLeft() &&
                           !GetContext().IsDirectionReversed();
  return AlignmentToJustification(standsRight ? int16_t{kJustRight} : alignment);
}

}  // namespace zv
