#include <algorithm>
#include <optional>

#include "forms/look/look_context.h"
#include "forms/look/look_drawing.h"
#include "forms/look/look_manager.h"
#include "forms/look/tab_info.h"
#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "forms/model/runtime/picture_value.h"
#include "forms/model/runtime/stored_drawing.h"
#include "forms/model/runtime/tab_control.h"
#include "platform/draw_shapes.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/core/colours.h"
#include "toolbox/core/hooks.h"
#include "toolbox/graphics/painter/painter_kinds.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

bool ShowsItemText(DisplayType type) {
  return type == kPopupDisplay5 || type == kPopupListDisplay || type == kComboBoxDisplay ||
         type == kDropDownListDisplay || type == kHierarchicalPopupDisplay;
}

}  // namespace

void VFormObject_Control::Draw(VPainter* painter, bool withValue) {
  if (IsHidden()) return;
  const StPortColors colours;
  const FontSaver font;
  const StNormalizeDrawingState state;
  if (!fActive || fActive->displayType <= kShownTextDisplay) {
    DrawText(painter, withValue);
  } else {
    DrawControl();
  }
}

// The editor draws in its own coordinates, straight into the port: a transparent text keeps what
// lies behind it.
void VFormObject_Control::DrawEditor(VPainter* painter) {
  CGrafPtr port;
  GetPort(&port);
  std::optional<VPainter> own;
  if (!painter) painter = &own.emplace(port);
  const FramePlace place = Editor()->GetPlace();
  painter->PushOrigin(place.originH, place.originV);
  Editor()->Draw(*painter);
  painter->PopOrigin();
}

void VFormObject_Control::DrawText(VPainter* painter, bool withValue) {
  if (Editor() && !IsInOtherRow() && !gSettings.drawingForPrinter) {
    DrawEditor(painter);
    return DrawBorder(fControl.takesFocus);
  }

  Rect area = GetWindowRect();
  FitRectToOneLine(area, fControl.text);
  SetDrawingColours(true);
  if (!fControl.wrapsOnBackground) EraseRect(&area);
  TypedValue value;
  if (withValue && GetValue(value)) {
    if (value.type == kZvPicture) {
      DrawPictureValue(value, area, GetFormatText(), IsFocused());
    } else if (FieldTypeOf() == kBooleanField) {
      ClipSaver clip;
      clip.ClipTo(area);
      VIObj(*this).Draw();
    } else {
      VText text;
      int16_t justification = kJustOfSystem;
      if (FormatValueText(text, &justification)) DrawValueText(text, area, justification);
    }
  }
  DrawBorder(fControl.takesFocus);
}

void VFormObject_Control::DrawValueText(const VString& text, const Rect& area,
                                        int16_t justification) {
  if (text.IsEmpty()) return;
  UseFontOf(fControl.text);
  ClipSaver clip;
  clip.ClipTo(area);
  TextInRect how;
  switch (AlignmentOf(justification)) {
    case TextAlignment::kRight: how.horizontal = kAlignEnd; break;
    case TextAlignment::kCenter: how.horizontal = kAlignCenter; break;
    default: how.horizontal = kAlignStart; break;
  }
  how.printing = gSettings.drawingForPrinter;
  how.singleLine = (area.bottom - area.top) * 2 < LineHeight(fControl.text) * 3;
  DrawTextValueInRect(nullptr, text, VRect({area.top, area.left}, {area.bottom, area.right}), how);
}

void VFormObject_Control::DrawBorder(bool showsFocus) {
  const bool isFocused = IsFocused() && !IsInOtherRow();
  if (GetBorderStyle() == 0 && !isFocused) return;
  VIObj border(*this);
  border.style = kStyleBorder;
  border.bounds.right = static_cast<int16_t>(border.bounds.right + GetVerticalScrollBarWidth());
  border.bounds.bottom =
      static_cast<int16_t>(border.bounds.bottom + GetHorizontalScrollBarHeight());
  border.enabled = border.enterable = IsEnterable();
  border.focused = isFocused && showsFocus && IsFormWindowActive(GetContext());
  border.Draw();
}

void VFormObject_Control::DrawControl() {
  const DisplayType type = fActive->displayType;
  const Rect area = GetWindowRect();
  switch (type) {
    case kArrayDisplay:
    case kInvisibleButtonDisplay:
    case kPluginAreaDisplay:
    case kAreaDisplay: return;
    case kHighlightButtonDisplay:
      if (IsDisabled()) EraseWithFormBackground(area);
      return;
    case kRadioPictureDisplay:
      if (IsDisabled()) return EraseWithFormBackground(area);
      if (GetBoolValue() && !gSettings.drawingForPrinter) InvertRect(&area);
      return;
    case kButtonDisplay:
    case kDefaultButtonDisplay:
    case kRadioButtonDisplay:
    case kCheckBoxDisplay:
      if (gSettings.drawingForPrinter) return;
      break;
    default: break;
  }

  const PStr<255> format = GetFormatText();
  if (ShowsItemText(type) && format == "!") return;
  VIObj look(*this);
  look.focused = IsFocused() && !IsInOtherRow() && IsFormWindowActive(GetContext());
  if (type == kTabControlDisplay) {
    look.SetTabs(MakeTabs(*this));
  } else if (ShowsItemText(type)) {
    TypedValue value;
    GetValue(value);
    VText text;
    PStr<255> title;
    GetElementDisplayText(*this, value, ChosenElement(value), text);
    text.ToPString(title);
    look.SetTitle(title);
    if (type != kComboBoxDisplay) look.SetKind(kKindDropDownList);
  }
  look.Draw();
}

bool VFormObject_Control::RefreshValue(bool force) {
  const bool formatChanged = !IsFocused() && std::exchange(fFormatChanged, false);
  const bool hasChanged = HasValueChanged(true);
  if (!hasChanged && !formatChanged) return false;
  if (fActive && fActive->standardAction == kGoToPageAction)
    ChooseElement(*this, GetContext().GetCurrentPage());

  // A variable can turn into a picture, and back.
  const bool wantsEditor = IsHandledByEditor();
  if (!wantsEditor) {
    DisposeEditor();
  } else if (!Editor() && !IsHidden() && !IsInIdleRow()) {
    MakeEditor(GetWindowRect());
  } else if (VFilteredTextEdit* editor = Editor()) {
    int32_t start, end;
    VText before;
    const int32_t length = editor->GetText(before);
    editor->GetSelection(start, end);
    LoadEditor(IsFocused());
    ApplyEditorColours();
    if (IsFocused() && length > 0 && end - start == length) editor->SelectAll();
  }
  InvalidateVisible(force);
  return true;
}

}  // namespace zv
