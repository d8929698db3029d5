#include <utility>

#include "forms/look/aligned_text.h"
#include "forms/look/look_context.h"
#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "forms/model/runtime/object_drawing.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/core/colours.h"
#include "toolbox/core/settings.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {

void VFormObject_Control::Draw(VPainter* painter, bool withValue) {
  if (IsHidden()) return;
  const StPortColors colours;
  const FontSaver font;
  const StNormalizeDrawingState state;
  if (!IsText()) {
    DrawActiveObjectRecord(*this);
  } else if (TextFrame() && !IsInOtherRow() && !gSettings.drawingForPrinter) {
    EraseAroundTextFrame();
    DrawTextFrame(painter);
  } else {
    DrawRunTimeObject(*this, withValue);
  }
  if (!HasDisplayType({kDefaultButtonDisplay, kSplitterDisplay})) DrawBorder(fControl.takesFocus);
}

void VFormObject_Control::DrawBorder(bool withFocus) {
  const bool hasRing = withFocus && ShowsFocus();
  if (GetBorderStyle() == 0 && !hasRing) return;
  VIObj border(*this);
  if (border.style == kStyleBooleanField) {
    border.kind = kKindCheckBox;
  } else if (!fActive && !IsEnterable()) {
    border.kind = kKindText;
  }
  border.style = kStyleBorder;
  border.bounds = WithScrollBars(border.bounds);
  if (IsText()) border.enabled = border.enterable = border.enabled && IsEnterable();
  border.focused = hasRing;
  border.Draw();
}

bool VFormObject_Control::ShowsFocus() const {
  return IsFocused() && !IsInOtherRow() && IsFormWindowActive(GetContext());
}

bool VFormObject_Control::RefreshValue(bool force) {
  const bool hasNewFormat = TakeFormatChanged();
  if (!HasValueChanged(true) && !hasNewFormat) return false;
  if (HasDisplayType({kPopupDisplay5}) && !HasTitleFormat(*this)) return false;

  // A variable can turn into a picture, and back.
  if (!UsesTextFrame()) {
    DisposeTextFrame();
  } else if (TextFrame()) {
    RefreshTextFrame();
  } else {
    InstallTextFrame();
  }
  FollowPage();
  if (EntryHost* host = IsSplitter() ? GetEntryHost() : nullptr)
    host->RegisterSplitterMove(*this, ClampToWord(GetLongValue()));
  InvalidateVisible(force);
  return true;
}

// While the text is entered it has no format.
bool VFormObject_Control::TakeFormatChanged() {
  return !IsFocused() && std::exchange(fFormatChanged, false);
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

}  // namespace zv
