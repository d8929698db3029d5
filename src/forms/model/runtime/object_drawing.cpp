/*
 * Paints form controls into the current port straight from their records and current values. One
 * entry point serves objects that show a text, a picture or a Boolean, the other picks a helper by
 * the display type of an active object. Both lead to the shared drawing of a look, to the object's
 * own text drawing or to the small helpers for pop-ups and highlight areas. Where EraseRect is
 * used, SetDrawingColours comes before it, because erasing fills with the port's background
 * colour.
 */
#include "forms/model/runtime/object_drawing.h"

#include <string>

#include "forms/look/edges.h"
#include "forms/look/look_context.h"
#include "forms/look/look_drawing.h"
#include "forms/look/tab_info.h"
#include "forms/model/runtime/button_tracking.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/picture_value.h"
#include "forms/model/runtime/stored_drawing.h"
#include "forms/model/runtime/tab_control.h"
#include "forms/model/runtime/value_text.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/core/colours.h"
#include "toolbox/core/settings.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

void DrawByLook(VFormObject_Control& object) {
  VIObj look(object);
  look.focused = object.ShowsFocus();
  look.Draw();
}

void DrawActiveObjectText(VFormObject_Control& object, const Rect& area) {
  VText text;
  int16_t alignment = kJustOfSystem;
  if (object.FormatValueText(text, &alignment)) object.DrawValueText(text, area, alignment);
}

// With no element chosen the title stays empty, but the control itself is still drawn.
void DrawPopupValueText(VFormObject_Control& object) {
  TypedValue value;
  object.GetValue(value);
  VText text;
  if (const int32_t chosen = ChosenElement(value); chosen > 0)
    GetElementTitle(object, value, chosen, text);
  VIObj look(object);
  look.focused = object.ShowsFocus();
  text.ToPString(look.title);
  look.Draw();
}

// In place of an array the variable may hold a number: the choices are then the variables that have
// its name and their number.
void GetClassicPopupText(VFormObject_Control& object, VString& text) {
  TypedValue value;
  object.GetValue(value);
  if (IsArrayType(value.type)) {
    if (value.array.current > 0) GetElementTitle(object, value, value.array.current, text);
    return;
  }
  VZvVariables* variables = object.GetContext().GetVariableTable(kProcessScope);
  // A variable "size" that holds 3 leads to the variable "size3". A successful lookup puts that
  // variable's value in place of the number, and this is what gets formatted below.
  const std::string name =
      std::string(object.Active()->variable.View()) + std::to_string(object.GetLongValue());
  if (value.type == kZvReal && variables && variables->FindVariable(name, value))
    WriteFormattedValue(value, object.GetFormatText(), *object.RetainTextConverter(), text);
}

void DrawClassicPopupObject(VFormObject_Control& object) {
  Rect box = object.GetWindowRect();
  // Two pixels are given up at the right and bottom for the shadow. A window rectangle of 0, 0,
  // 100, 20 (left, top, right, bottom) makes a box to 98, 18 and a shadow from 1, 1 to 99, 19.
  SetRect(&box, box.left, box.top, box.right - 2, box.bottom - 2);
  Rect shadow = box;
  OffsetRect(&shadow, 1, 1);
  {
    const StPortColors black(kBlackRGB, kWhiteRGB);
    PaintRect(&shadow);
  }
  object.SetDrawingColours(true);
  // This covers the shadow except for one pixel at the right and at the bottom, so it has to
  // follow the painting of the shadow.
  EraseRect(&box);
  FrameRect(&box);
  VText text;
  GetClassicPopupText(object, text);
  const Rect inside = InsetBy(box, 1);
  Rect line = inside;
  InsetRect(&line, 2, 0);
  object.DrawValueText(text, line, object.GetJustification());
  // Only the inside is passed, which leaves the frame and the shadow as they are.
  if (object.IsDisabled()) EraseWithFormBackground(inside);
}

// These have no picture of their own: they change what lies under them.
void DrawHighlightArea(VFormObject_Control& object) {
  if (object.IsDisabled()) return EraseWithFormBackground(object.GetWindowRect());
  // Only the radio picture type can be on here. An enabled highlight button draws nothing.
  const bool isOn = object.HasDisplayType({kRadioPictureDisplay}) && object.GetBoolValue();
  if (isOn && !gSettings.drawingForPrinter) InvertHighlightArea(object);
}

}  // namespace

void DrawRunTimeObject(VFormObject_Control& object, bool withValue) {
  Rect area = object.GetWindowRect();
  FitRectToOneLine(area, object.Settings().text);
  object.SetDrawingColours(true);
  TypedValue value;
  // Without withValue the value isn't even read. A failed read ends the same way, with the ground
  // alone.
  const bool hasValue = withValue && object.GetValue(value);
  // Pictures leave before the erase below, so their ground isn't cleared here.
  if (hasValue && value.type == kZvPicture)
    return DrawPictureValue(value, area, object.GetFormatText(), object.ShowsFocus());

  const bool isBoolean = object.FieldTypeOf() == kBooleanField;
  if (!object.Settings().wrapsOnBackground) EraseRect(&area);
  if (!hasValue) return;
  if (!isBoolean) return DrawActiveObjectText(object, object.TextAreaIn(area));
  // The look draws by the object and not by the fitted area, so the clip keeps it inside that
  // area.
  ClipSaver clip;
  clip.ClipTo(area);
  DrawByLook(object);
}

void DrawActiveObjectRecord(VFormObject_Control& object) {
  switch (object.Active()->displayType) {
    case kButtonDisplay:
    case kDefaultButtonDisplay:
    case kRadioButtonDisplay:
    case kCheckBoxDisplay:
      // These four types leave no mark when the drawing is for a printer, unlike the next group.
      if (!gSettings.drawingForPrinter) DrawByLook(object);
      return;
    case kThermometerDisplay:
    case kRulerDisplay:
    case kDialDisplay:
    case kBevelButtonDisplay:
    case kBevelCheckBoxDisplay:
    case kBevelRadioButtonDisplay:
    case kButtonGridDisplay:
    case kSplitterDisplay: return DrawByLook(object);
    case kHighlightButtonDisplay:
    case kRadioPictureDisplay: return DrawHighlightArea(object);
    case kTabControlDisplay: return DrawTabControl(object);
    case kPopupDisplay5:
      // Pop-ups without a title format are left undrawn here.
      if (HasTitleFormat(object)) DrawClassicPopupObject(object);
      return;
    case kPopupListDisplay:
    case kDropDownListDisplay:
    case kHierarchicalPopupDisplay:
      if (HasTitleFormat(object)) DrawPopupValueText(object);
      return;
    default: return;
  }
}

}  // namespace zv
