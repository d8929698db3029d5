// What an object tells the looks about itself.
#include "forms/look/look_context.h"
#include "forms/look/look_manager.h"
#include "forms/model/runtime/boolean_field.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_object.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

void FillText(VIObj& context, const TextLook& text) {
  context.justification = text.justification;
  context.hasFont = true;
  context.font = text.font;
  context.size = text.size;
  context.face = text.face;
  context.foreColour = text.foreColour;
  context.backColour = text.backColour;
}

LookStyle StyleOfShape(FormObjectKind kind) {
  switch (kind) {
    case kLineObject: return kStyleLine;
    case kOvalObject: return kStyleOval;
    case kRoundRectObject: return kStyleRoundRect;
    // Any other kind is drawn as a plain frame.
    default: return kStyleFrame;
  }
}

void DescribeField(VFormObject& object, VIObj& context) {
  const VFormObject::FieldInfo info = object.GetFieldInfo();
  context.kind = kKindField;
  EntryHost* host = object.GetEntryHost();
  // Without a host, being enterable is enough; with one, the host must allow changes as well.
  context.enabled = context.enterable = object.IsEnterable() && (!host || host->MayModify());
  // HasField comes first, as the number may not belong to the definition. Such a field is
  // described like one that is not Boolean.
  if (!info.definition.HasField(info.field) ||
      info.definition.Field(info.field).type != kBooleanField)
    return;
  context.style = kStyleBooleanField;
  context.hasThreeStates = host && host->IsQueryByForm();
  // DescribeControl has already put the object's value here; only a query by form needs it swapped
  // for the three states.
  if (context.hasThreeStates) context.value = SwapChoiceAndCheckValue(context.value);
}

// What only some kinds have, they add themselves.
void DescribeActiveObject(VFormObject& object, const ActiveObjectRecord& active, VIObj& context) {
  // The cast relies on display types and look kinds sharing their numbers.
  context.SetKind(static_cast<LookKind>(active.displayType));
  // Both start out alike. An indicator, for one, replaces enterable after this has run.
  context.enabled = context.enterable =
      active.displayType != kShownTextDisplay && !object.IsDisabled();
}

}  // namespace

// Sets what all objects share, then lets the first record type that fits refine it. Overrides call
// this first and change the result afterwards, so later assignments win.
void VFormObject::DescribeLook(VIObj& context) {
  context.SetIntlMgr(fConverter);
  context.SetBounds(GetWindowRect());
  context.source = this;
  context.painter = fRecord.look;
  context.variant = static_cast<int16_t>(fRecord.lookVariant);
  context.style = kStyleBorder;
  if (const ShapeRecord* shape = AsShapeRecord(&fRecord)) {
    context.style = StyleOfShape(fRecord.kind);
    context.foreColour = shape->foreColour;
    context.backColour = shape->backColour;
    // A line has no other place to tell its direction, so the pattern carries whether it rises.
    context.linePattern = shape->IsRising();
  } else if (const TextRecord* text = AsTextRecord(&fRecord)) {
    FillText(context, text->text);
    context.text = text->characters;
    context.enabled = true;
    if (fRecord.kind == kGroupBoxObject) context.style = kStyleGroupBox;
  } else if (const SubformRecord* subform = AsSubformRecord(&fRecord)) {
    const int16_t bar = GetScrollBarWidth();
    context.kind = kKindScrollArea;
    context.enabled = true;
    // The bars lie outside the object's rectangle, so the bounds grow by them: a right edge of 300
    // with a bar of 15 becomes 315. Each direction is tested on its own, as a subform can have
    // both.
    if (subform->options & SubformRecord::kVerticalScrollBar)
      context.bounds.right = static_cast<int16_t>(context.bounds.right + bar);
    if (subform->options & SubformRecord::kHorizontalScrollBar)
      context.bounds.bottom = static_cast<int16_t>(context.bounds.bottom + bar);
  } else if (const ListBoxRecord* list = AsListBoxRecord(&fRecord); list) {
    // Replaces the look of the record set above: list boxes are drawn by the interface's handler
    // whatever the record names.
    context.painter = &LookManager().GetInterfaceHandler();
    context.enabled = true;
    context.focused = IsFocused();
  } else if (const ControlRecord* control = AsControlRecord(&fRecord)) {
    DescribeControl(context, *control);
  }
}

void VFormObject::DescribeControl(VIObj& context, const ControlRecord& control) {
  FillText(context, control.text);
  context.SetTitle(control.format);
  context.focused = IsFocused();
  // Must be set before DescribeField, which may swap it.
  context.value = GetLongValue();
  if (const ActiveObjectRecord* active = AsActiveRecord(&fRecord)) {
    DescribeActiveObject(*this, *active, context);
  } else {
    DescribeField(*this, context);
  }
  // Stands last because the calls above decide whether the object is enabled.
  if (context.focused && context.enabled) context.state = kStateActive;
}

WindowRef VFormObject::GetLookWindow() { return FindFormWindowRef(fContext); }

bool VFormObject::IsLookWindowActive() { return IsFormWindowActive(fContext); }

void VFormObject::DrawUnderObject(const Rect& area) { fContext.DrawBehind(*this, area); }

// The look learns from this whether the form wants the event at all.
bool VFormObject::WantsLongClicks() { return IsEventEnabled(kEventLongClick).enabled; }

bool VFormObject::WantsArrowClicks() { return IsEventEnabled(kEventArrowClick).enabled; }

}  // namespace zv
