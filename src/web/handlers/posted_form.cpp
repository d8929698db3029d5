#include "web/handlers/posted_form.h"

#include <algorithm>
#include <charconv>

#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/text_entry.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_focus.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "web/forms/form_page.h"
#include "web/forms/input_names.h"

namespace zv {
namespace {

// Browsers end lines in their own way.
std::string WithOwnLineEnds(std::string text) {
  std::erase(text, '\n');
  return text;
}

class PostedForm {
 public:
  PostedForm(saisierec& entry, const std::vector<PostedPart>& posted)
      : fEntry(entry), fPosted(posted) {}

  // False: it was refused.
  bool Apply(VFormObject& object) {
    if (object.GetKind() == kFieldObject) return ApplyField(object);
    return object.GetKind() != kActiveObject || ApplyVariable(object);
  }
  VFormObject* PressedButton() const { return fPressed.get(); }

 private:
  // Points in names are lines by now, as for methods.
  const std::string* Find(std::string name) const {
    std::ranges::replace(name, '.', '_');
    const auto found = std::ranges::find(fPosted, name, &PostedPart::name);
    return found == fPosted.end() ? nullptr : &found->value;
  }

  bool ApplyField(VFormObject& object) {
    const auto& record = static_cast<const FieldObjectRecord&>(object.GetRecord());
    const int16_t table = record.table != 0 ? record.table : fEntry.GetTableNumber();
    const std::string* value = Find(WebFieldInputName(table, record.field));
    if (object.GetValueType() != kZvBoolean) return !value || Type(object, *value);
    const bool isOn = value && *value != "off";
    if (MayEnter(object) && isOn != object.GetBoolValue() && Activate(object))
      object.HandleKeyDown({.what = kKeyDown, .message = ' '});
    return true;
  }

  bool ApplyVariable(VFormObject& object) {
    const auto& record = static_cast<const ActiveObjectRecord&>(object.GetRecord());
    const std::string* value = Find(WebVariableInputName(record.variable, record.isInterprocess));
    switch (record.displayType) {
      case kEntryDisplay: return !value || Type(object, *value);
      case kButtonDisplay:
      case kDefaultButtonDisplay:
        if (value && !object.IsDisabled()) fPressed = ObjectGuard(&object);
        return true;
      case kCheckBoxDisplay: return Switch(object, value != nullptr);
      case kRadioButtonDisplay: {
        const std::string* chosen = Find(WebRadioGroupName(record.variable, record.isInterprocess));
        return !chosen || *chosen != record.variable.View() || Switch(object, true);
      }
      case kPopupDisplay5:
      case kArrayDisplay:
      case kPopupListDisplay:
      case kDropDownListDisplay: return !value || Choose(object, *value);
      default: return true;
    }
  }

  static bool MayEnter(VFormObject& object) {
    auto* entry = dynamic_cast<VFormObject_TextEntry*>(&object);
    return entry && entry->MayChangeValue();
  }

  // What was entered before is looked at now.
  bool Activate(VFormObject& object) {
    return RecordEntryActivateObject(fEntry, &object, FocusReason::kClick);
  }

  bool Type(VFormObject& object, const std::string& value) {
    VMacText shown;
    const std::string text = WithOwnLineEnds(value);
    if (!MayEnter(object) || !object.GetValueText(shown) || shown.GetView() == text) return true;
    const ObjectGuard guard(&object);
    if (!Activate(object) || !guard) return false;
    object.SetEditText(VMacText(PView(text)));
    static_cast<VFormObject_Control&>(object).SetModified(true);
    return RecordEntryValidateFocus(fEntry, true);
  }

  bool Switch(VFormObject& object, bool isOn) {
    if (isOn != object.GetBoolValue() && !object.IsDisabled() && Activate(object))
      object.HandlePerformClick({.what = kKeyDown, .message = ' '});
    return true;
  }

  static bool Choose(VFormObject& object, const std::string& value) {
    int32_t element = 0;
    std::from_chars(value.data(), value.data() + value.size(), element);
    if (!object.IsDisabled() && ChooseElement(object, element))
      object.CallObjectMethod(kEventClick);
    return true;
  }

  saisierec& fEntry;
  const std::vector<PostedPart>& fPosted;
  ObjectGuard fPressed;
};

}  // namespace

void WebApplyPostedValues(saisierec& entry, const std::vector<PostedPart>& posted) {
  const StPort port(GetWindowPort(entry.GetEntryWindow()));
  // Their methods may take objects away.
  std::vector<ObjectGuard> objects;
  for (const FormObjectRecord* record : WebObjectsOf({.form = entry}))
    if (VFormObject* object = ObjectOf(record)) objects.emplace_back(object);
  PostedForm form(entry, posted);
  bool isAccepted = true;
  for (const ObjectGuard& object : objects)
    if (object && !entry.entryDone) isAccepted &= form.Apply(*object.get());
  VFormObject* button = form.PressedButton();
  const bool mayPress = button && !entry.entryDone && (isAccepted || LeadsOut(*button));
  if (mayPress && RecordEntryActivateObject(entry, button, FocusReason::kClick) &&
      form.PressedButton())
    button->HandlePerformClick({.what = kKeyDown, .message = '\r'});
  if (!entry.entryDone) RecordEntrySendMessage(entry, kFormIdle);
}

}  // namespace zv
