/*
 * Draws and runs the form objects that show one chosen element and open the others on a click.
 * PrepareChoices fills them from an array or a choice list, DrawValue shows the chosen title, and
 * Track opens a menu or a list that drops down. Boxes with a shadow paint themselves, while the
 * other two kinds leave their drawing to the look through DrawChoice.
 */
#include "forms/model/runtime/popup_object.h"

#include <string>

#include "forms/look/edges.h"
#include "forms/look/look_context.h"
#include "forms/look/look_drawing.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/runtime/drop_list.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/list_objects.h"
#include "forms/model/runtime/popup_menu.h"
#include "forms/model/runtime/value_text.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

// The chosen one, as the title of a button of the look.
void DrawChoice(VFormObject_Control& object) {
  if (!HasTitleFormat(object)) return;
  TypedValue value;
  object.GetValue(value);
  VText text;
  // With nothing chosen the title stays empty, but the button is still drawn.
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
    // Element 0 means no choice, and leaves the text as it came.
    if (value.array.current > 0) GetElementTitle(object, value, value.array.current, text);
    return;
  }
  VZvVariables* variables = object.GetContext().GetVariableTable(kProcessScope);
  // A variable named Size that holds 3 leads to the variable Size3.
  const std::string name =
      std::string(object.Active()->variable.View()) + std::to_string(object.GetLongValue());
  // FindVariable puts what it finds into `value`, which is then written in the object's format. If
  // there is no such variable, the text stays as it was.
  if (value.type == kZvReal && variables && variables->FindVariable(name, value))
    WriteFormattedValue(value, object.GetFormatText(), *object.RetainTextConverter(), text);
}

}  // namespace

// --- Boxes with a shadow ---

void VFormObject_PopupMenu::PrepareChoices() { FillListObjectFromArray(*this, ArrayUse::kList); }

void VFormObject_PopupMenu::DrawValue(VPainter*, bool) {
  if (!HasTitleFormat(*this)) return;
  Rect box = GetWindowRect();
  // Makes room for the shadow: a frame from 0 to 100 gives a box from 0 to 98 and a shadow from 1
  // to 99.
  box.right = ClampToWord(box.right - 2);
  box.bottom = ClampToWord(box.bottom - 2);
  Rect shadow = box;
  OffsetRect(&shadow, 1, 1);
  {
    const StPortColors black(kBlackRGB, kWhiteRGB);
    PaintRect(&shadow);
  }
  SetDrawingColours(true);
  // Has to follow the shadow, of which only the strips at the right and bottom remain visible.
  EraseRect(&box);
  FrameRect(&box);
  VText text;
  GetClassicPopupText(*this, text);
  const Rect inside = InsetBy(box, 1);
  Rect line = inside;
  InsetRect(&line, 2, 0);
  DrawValueText(text, line, GetJustification());
  // Comes after the text, and spares the frame, which lies one pixel outside.
  if (IsDisabled()) EraseWithFormBackground(inside);
}

bool VFormObject_PopupMenu::Track(VClic&) { return RunPopUpMenu(*this, false); }

// --- As the look has them ---

VFormObject_Control::Focus VFormObject_DropDownList::TakesFocus() {
  // The condition before the question mark is the whole "or": either a list record or a dialog is
  // enough to take keys.
  return IsPopupListRecord(*Active()) || IsInDialog() ? Focus::kIfAsked : Focus::kNever;
}

void VFormObject_DropDownList::PrepareChoices() {
  FillListObjectFromArray(*this, ArrayUse::kShowsOne);
}

void VFormObject_DropDownList::DrawValue(VPainter*, bool) { DrawChoice(*this); }

void VFormObject_DropDownList::DescribeLook(VIObj& context) {
  VFormObject_Control::DescribeLook(context);
  if (!FollowsLook()) context.SetKind(kKindDropDownList);
}

bool VFormObject_DropDownList::Track(VClic&) {
  const bool hasTitle = HasTitleFormat(*this);
  // The list needs both a list record and a title format. In other cases a menu opens, and
  // hasTitle tells it whether it stands over a button of the theme.
  return IsPopupListRecord(*Active()) && hasTitle ? RunDropDownList(*this)
                                                  : RunPopUpMenu(*this, hasTitle);
}

void VFormObject_DropDownList::KeyDown(const EventRecord& event) {
  ScrollIntoView();
  const ObjectGuard guard(this);
  // The guard is tested last, because the key may have ended the object.
  if (TakesFocus() != Focus::kNever && DropDownKeyDown(*this, KeyOf(event), fTypeAhead) && guard)
    CallObjectMethod(kEventClick);
}

void VFormObject_DropDownList::MouseWheel(const EventRecord& event) {
  if (!FollowsLook() || IsDisabled()) return;
  // The sign gives the direction: 0xFFFFFFFF reads as -1 and selects the next element.
  const bool isDown = static_cast<int32_t>(event.message) < 0;
  if (isDown ? SelectNextElement(*this) : SelectPreviousElement(*this))
    RunStandardAction(kEventClick);
}

// --- Of hierarchical lists ---

void VFormObject_HierarchicalPopup::PrepareChoices() { AttachChoiceListAsHierList(*this); }

void VFormObject_HierarchicalPopup::DrawValue(VPainter*, bool) { DrawChoice(*this); }

bool VFormObject_HierarchicalPopup::Track(VClic&) { return RunHierarchicalPopUpMenu(*this); }

}  // namespace zv
