/*
 * Decides when an object is redrawn and in which colours. MarkDirty sets a flag that
 * RefreshIfNeeded takes up later, and InvalidateVisible then marks the area unless RefreshValue
 * has dealt with it. For drawing, SetDrawingColours passes the record's colours to ApplyColours,
 * and for objects in highlighted rows has ComputeDrawColours blend them with the selection.
 */
#include "forms/look/look_context.h"
#include "forms/look/look_manager.h"
#include "forms/look/look_painter.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_object.h"
#include "toolbox/controls/look/row_colours.h"
#include "toolbox/screen/colours.h"

namespace zv {

// True while a list handles an event for one of its rows and the object lies in the row band. Such
// objects need no marks of their own, and force does not change that.
bool VFormObject::IsDrawnByRow() const {
  ListHost* list = fContext.AsFormListContext();
  return list && list->IsInRowEvent() && IsInRowBand(true);
}

void VFormObject::MarkDirty(bool force) {
  if (!IsDrawnByRow() && (force || !IsHidden())) fNeedsRedraw = true;
}

void VFormObject::InvalidateVisible(bool force) {
  if (IsDrawnByRow() || (IsHidden() && !force) || !IsOnCurrentPage()) return;
  const Rect painted = GetDrawRect(true), allowed = GetClipRect();
  Rect area;
  if (SectRect(&painted, &allowed, &area)) FormFrameInvalRect(fContext, area);
}

void VFormObject::RefreshIfNeeded() {
  ListHost* list = fContext.AsFormListContext();
  if (!IsOnCurrentPage()) {
    if (!IsInRowBand(false)) RefreshOffPage();
    return;
  }
  // Cleared before RefreshValue runs, so a mark made meanwhile is kept for the next time.
  bool redraws = std::exchange(fNeedsRedraw, false);
  // With no row entered there is no value to refresh, but a pending redraw is still carried out.
  const bool isInNoRow = list && IsInRowBand(false) && list->GetEnteredRow() == kNoRow;
  const ObjectGuard guard(this);
  if (!isInNoRow && RefreshValue(redraws)) redraws = false;
  if (redraws && guard) InvalidateVisible(true);
}

void VFormObject::ApplyColours(int32_t fore, int32_t back, VI_Handler* look) {
  // One negative colour is enough to leave both to the look.
  if (fore >= 0 && back >= 0) {
    SetPortColors({LongToRGB(back), LongToRGB(fore)});
    return;
  }
  VIObj context;
  if (const ActiveObjectRecord* active = AsActiveRecord(&fRecord)) {
    const auto kind = static_cast<LookKind>(active->displayType);
    context.SetKind(kind);
    if (kind == kKindComboBox) context.style = kStyleBorder;
    if (active->displayType == kPopupListDisplay) context.style = kStylePopup;
  } else if (const FieldInfo info = GetFieldInfo()) {
    const bool isBoolean = info.definition.HasField(info.field) &&
                           info.definition.Field(info.field).type == kBooleanField;
    context.style = isBoolean ? kStyleBooleanField : kStyleBorder;
    context.enterable = IsEnterable();
  }
  context.foreColour = fore;
  context.backColour = back;
  context.DrawBackground(IsFormWindowActive(fContext) ? kDrawActive : kDrawInactive,
                         look ? look : &GetLookHandler());
}

void VFormObject::SetDrawingColours(bool withRowColours) {
  if (const ControlRecord* control = AsControlRecord(&fRecord)) {
    ApplyColours(control->text.foreColour, control->text.backColour);
  } else if (const TextRecord* text = AsTextRecord(&fRecord)) {
    ApplyColours(text->text.foreColour, text->text.backColour);
  } else if (const ShapeRecord* shape = AsShapeRecord(&fRecord)) {
    ApplyColours(shape->foreColour, shape->backColour);
  } else {
    return;
  }
  if (!withRowColours) return;
  // Read back from the port, so that colours chosen by the look are blended as well.
  PortColors colours = SavePortColors();
  RGBColor text = colours.foreground;  // blended, it would be hard to read
  if (!ComputeDrawColours(colours.foreground, colours.background, &text)) return;
  // Shapes keep the blended colour, while text takes the readable one.
  if (!AsShapeRecord(&fRecord)) colours.foreground = text;
  SetPortColors(colours);
}

bool VFormObject::ComputeDrawColours(RGBColor& fore, RGBColor& back, RGBColor* text) const {
  ListHost* list = fContext.AsFormListContext();
  if (!list || !IsInRowBand(true) || !list->DrawObjectHighlighted()) return false;

  EntryHost* host = GetEntryHost();
  VFormObject* subform = fContext.GetSubformObject();
  // A list in a subform that takes no focus by clicks counts as focused even in an inactive
  // window; otherwise it would never look selected in full.
  const bool hasFocus =
      (IsFormWindowActive(fContext) && host && host->GetHighlightList() == list) ||
      (subform && !subform->CanTakeFocus(FocusReason::kClick));
  const RowState state = hasFocus ? RowState::kSelected : RowState::kSelectedBehind;
  // Reads the old ground and text colour, so it must come before both are overwritten.
  const RowColours row = GetRowColours(state, {back, text ? *text : kBlackRGB});
  back = row.ground;
  if (text) *text = row.text;
  fore = GetRowColours(state, {fore, fore}).ground;  // shapes are as much of the row as its ground
  return true;
}

}  // namespace zv
