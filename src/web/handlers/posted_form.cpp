/*
 * Puts what a visitor has posted into a form that is open for entry, as if it were entered by
 * hand. The body is parsed into parts, and each object's part is compared with what the page had;
 * only changed or formerly refused objects are entered, in the order of the page. The first
 * refusal ends this: that value and the changed ones behind it are returned for the next page. A
 * pressed button is only remembered meanwhile and acts at the end, when all methods of the objects
 * have run. Those methods may remove objects, hence the guards around nearly every step.
 */
#include "web/handlers/posted_form.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <map>
#include <tuple>

#include "data/records/table_state.h"
#include "forms/model/runtime/combo_box.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/picture_grid.h"
#include "forms/model/runtime/text_entry.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_validation.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/entry/standard_actions.h"
#include "lang/interp/scheduler/record_locks.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "resources/web/server.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/outside_text.h"
#include "toolbox/screen/alerts.h"
#include "web/forms/form_page.h"
#include "web/forms/html_pictures.h"
#include "web/forms/input_names.h"
#include "web/handlers/posted_values.h"
#include "web/server/web_text.h"
#include "xml/http/http_text.h"

namespace zv {
namespace {

// A filter may leave out the signs between them.
ptrdiff_t CountLettersAndDigits(PView text) {
  // Takes bytes, as isalnum must not get negative numbers, and counts all from 0x80 on as letters.
  // "(012) 345" and "012345" both give 6.
  return std::ranges::count_if(
      text, [](uint8_t character) { return character >= 0x80 || std::isalnum(character) != 0; });
}

// Points in names are lines by now, as for methods.
const PostedPart* FindPart(const std::vector<PostedPart>& posted, std::string name) {
  std::ranges::replace(name, '.', '_');
  // Of several parts with one name the first counts. The pointer leads into `posted`, which must
  // not change while it is used.
  const auto found = std::ranges::find(posted, name, &PostedPart::name);
  return found == posted.end() ? nullptr : &*found;
}

// Nothing sent and an empty text sent are different answers: a switch that is off sends nothing,
// an emptied input sends "".
std::optional<std::string> SentValue(const std::vector<PostedPart>& posted,
                                     const std::string& name) {
  const PostedPart* part = FindPart(posted, name);
  return part ? std::optional(WithOwnLineEnds(part->value)) : std::nullopt;
}

// Serves for one post, and holds references to the caller's data. Apply, ApplyButton and Leave are
// called object by object; the pressed button and what is left are read after that.
class PostedForm {
 public:
  PostedForm(saisierec& entry, const std::vector<PostedPart>& posted, const WebInputValues& taken,
             std::vector<ObjectGuard>& refused)
      : fEntry(entry), fPosted(posted), fTaken(taken), fRefused(refused) {
    for (FormObjectRecord& record : entry.CurrentChain())
      if (VFormObject* object = ObjectOf(&record)) fNames[object] = WebInputNameOf(*object);
  }

  // False: it was refused, and the form holds what it held before: he may go on where nobody asks
  // for the value again.
  bool Apply(VFormObject& object) {
    const bool wasRefused = IsRefused(object);
    // An untouched object is skipped, so a value that the form has changed since the page was made
    // isn't overwritten by the old one.
    if (!wasRefused && !IsChanged(InputNameOf(object))) return true;
    const ObjectGuard guard(&object);
    TypedValue held;
    object.GetValue(held);
    const OwnedValue before = OwnedValue::CopyOf(held);
    // Compared after a refusal, to see whether the refused text is still in the object.
    const std::string textBefore = HeldText(object);
    const bool isTaken = object.GetKind() == kFieldObject    ? ApplyField(object)
                         : object.GetKind() == kActiveObject ? ApplyVariable(object)
                                                             : true;
    // Off the list whatever the outcome, together with objects that are gone; a new refusal puts
    // it back below.
    std::erase_if(fRefused, [&](const ObjectGuard& one) { return !one || one.get() == &object; });
    // The object may be gone after its method has run; then there is nothing to restore.
    if (isTaken || !guard) return isTaken;
    const bool hasChanged = HeldText(object) != textBefore;
    if (hasChanged) {
      object.SetValue(before, true);
      // The form would go on with the record to which the refused number has led.
      std::ignore = FollowRelationAfterEntry(object);
    }
    // An object joins the list only if the refused text had got into it. One that was on it before
    // stays there until a value is accepted.
    if (hasChanged || wasRefused) fRefused.push_back(guard);
    return false;
  }
  // Nothing behind a refused value is looked at but the buttons.
  void ApplyButton(VFormObject& object) {
    const ActiveObjectRecord* record = AsActiveRecord(&object.GetRecord());
    if (record &&
        (record->displayType == kButtonDisplay || record->displayType == kDefaultButtonDisplay))
      ApplyVariable(object);
  }
  void Leave(VFormObject& object) {
    const std::string name = InputNameOf(object);
    // What is neither changed nor refused isn't kept, so the next page shows what the form itself
    // holds.
    if (name.empty() || (!IsChanged(name) && !IsRefused(object))) return;
    const std::string* value = Find(name);
    left[name] = value ? std::optional(*value) : std::nullopt;
  }
  WebInputValues left;

  // What was entered doesn't count then. A method may want to look at it.
  bool Cancels(VFormObject& object) const {
    const ActiveObjectRecord* record = AsActiveRecord(&object.GetRecord());
    // A button with a method of its own doesn't count here: the values are applied first, and its
    // method finds them in the form.
    return record && record->standardAction == kCancelAction && record->objectMethod == 0 &&
           Find(InputNameOf(object)) != nullptr;
  }

  VFormObject* PressedButton() const { return fPressed.get(); }
  // One of the buttons that the page had because the form has none.
  bool Presses(const char* button) const {
    return Find(WebVariableInputName(button, false)) != nullptr;
  }

  // A picture is pressed for the button that lies over it, which may have several cells.
  void FindPressedPicture() {
    for (const FormObjectRecord& picture : fEntry.CurrentChain()) {
      const std::string key = WebObjectKey(fEntry, picture);
      const std::string *x = Find(key + ".x"), *y = Find(key + ".y");
      // The first picture for which both coordinates were sent decides, even if no enabled button
      // lies over it.
      if (!IsWebPicture(picture) || !x || !y) continue;
      // From the picture to the form, vertical first: with top 100, left 50, x 12 and y 7 the
      // place is 107, 62. Added in 64 bits and then clamped, so that huge numbers from outside
      // can't wrap around.
      const Point place{ClampToWord(int64_t{picture.bounds.top} + NumberOf(*y)),
                        ClampToWord(int64_t{picture.bounds.left} + NumberOf(*x))};
      VFormObject* button = ObjectOf(FindButtonOverPicture(fEntry.CurrentChain(), place));
      if (!button || button->IsDisabled()) return;
      fPressed = ObjectGuard(button);
      const auto& record = static_cast<const ActiveObjectRecord&>(button->GetRecord());
      if (record.displayType != kButtonGridDisplay) return;
      const VPictureButtonInfoBlock cells(record.format, false);
      fCell = FindPictureCell(record.bounds, cells.columns, cells.rows, 0, place);
      return;
    }
  }
  // The button must still exist: the caller asks PressedButton just before. Without a cell it is
  // clicked as by the Return key; a grid gets the number of the cell as its value and then runs
  // its action.
  void Press() {
    VFormObject& button = *fPressed.get();
    if (fCell == 0) return button.HandlePerformClick({.what = kKeyDown, .message = '\r'});
    button.SetLongValue(fCell);
    static_cast<VFormObject_Control&>(button).RunStandardAction(kEventClick);
  }

 private:
  // On the page. A switch that this one didn't have, or disabled, isn't off when nothing was sent.
  bool IsChanged(const std::string& name) const {
    const auto taken = fTaken.find(name);
    const PostedPart* part = FindPart(fPosted, name);
    // The page had no such input, or had it disabled: only something sent is a change.
    if (taken == fTaken.end()) return part != nullptr;
    // A value that was cut counts as changed even if the rest looks the same, so that Type gets to
    // refuse it. A switch that was on and sent nothing differs from what was taken: it has been
    // turned off.
    return (part && !part->isWhole) || taken->second != SentValue(fPosted, name);
  }

  // Its method has seen that value, and wants to hear of the next one, also of the old.
  bool IsRefused(const VFormObject& object) const {
    return std::ranges::find(fRefused, &object, &ObjectGuard::get) != fRefused.end();
  }

  static std::string HeldText(VFormObject& object) {
    VMacText text;
    if (!object.GetValueText(text)) text.Empty();  // nothing has given the variable a value yet
    return std::string(text.GetView());
  }

  static int32_t NumberOf(std::string_view text) {
    int32_t number = 0;
    // Leaves 0 where no number begins or where it is too large; "12abc" gives 12. Negative numbers
    // become 0 below, which callers read as no choice.
    std::from_chars(text.data(), text.data() + text.size(), number);
    return std::max(number, 0);
  }

  const std::string* Find(std::string name) const {
    const PostedPart* part = FindPart(fPosted, std::move(name));
    return part ? &part->value : nullptr;
  }

  // Empty for objects that weren't in the chain when the names were collected.
  std::string InputNameOf(VFormObject& object) const {
    const auto found = fNames.find(&object);
    return found == fNames.end() ? std::string() : found->second;
  }

  bool ApplyField(VFormObject& object) {
    const PostedPart* part = FindPart(fPosted, InputNameOf(object));
    if (object.GetValueType() != kZvBoolean) return !part || Type(object, *part);
    // Unlike other fields, a Boolean one takes silence as an answer: nothing sent means off, as
    // does "off" itself.
    const bool isOn = part && part->value != "off";
    if (isOn == object.GetBoolValue()) return true;
    // A change to a field that can't be entered is passed over as if taken. Only a record locked
    // by somebody else makes it a refusal, after the alert.
    if (!MayEnter(object)) return !TellOfOthersAt(object);
    // Turned over with the space key instead of being set, so that the object handles it as a
    // keystroke.
    if (Activate(object)) object.HandleKeyDown({.what = kKeyDown, .message = ' '});
    return true;
  }

  bool ApplyVariable(VFormObject& object) {
    const auto& record = static_cast<const ActiveObjectRecord&>(object.GetRecord());
    const PostedPart* part = FindPart(fPosted, InputNameOf(object));
    const std::string* value = part ? &part->value : nullptr;
    switch (record.displayType) {
      case kEntryDisplay: return !part || Type(object, *part);
      case kButtonDisplay:
      case kDefaultButtonDisplay:
        // Only remembered: the values behind it in the order of the page have yet to be applied.
        // If several were sent, the last one stays.
        if (value && !object.IsDisabled()) fPressed = ObjectGuard(&object);
        return true;
      case kCheckBoxDisplay: return Switch(object, value != nullptr);
      case kRadioButtonDisplay:
        // The value is the name of the chosen button's variable, so each button compares it with
        // its own. The others aren't switched off here.
        return !value || *value != record.variable.View() || Switch(object, true);
      case kPopupDisplay5:
      case kArrayDisplay:
      case kPopupListDisplay:
      case kDropDownListDisplay: return !value || Choose(object, NumberOf(*value));
      case kComboBoxDisplay: return !value || TypeElement(object, NumberOf(*value));
      default: return true;
    }
  }

  static bool MayEnter(VFormObject& object) {
    // Objects of other classes can't be typed into, and give false.
    auto* entry = dynamic_cast<VFormObject_TextEntry*>(&object);
    return entry && entry->MayChangeValue();
  }

  // What he has entered before may have brought a related record on which somebody works.
  static bool TellOfOthersAt(VFormObject& object) {
    const TableDefinition table = object.GetFieldInfo().definition;
    const TableState* state = table ? StateOfTable(table->number) : nullptr;
    if (!state || !state->lockedByOther || !object.IsEnterable()) return false;
    ShowRecordLockedAlert(table->number);
    return true;
  }

  // What was entered before is looked at now.
  bool Activate(VFormObject& object) {
    return fEntry.focus.ActivateObject(&object, FocusReason::kClick);
  }

  static bool Refuse(TextId message, std::string_view text) {
    constexpr size_t kLongestExample = 100;
    // At most 100 characters of the text are added, to leave room for the message in a string of
    // 255.
    Alert(PStr<255>(TextOf(message) + std::string(text.substr(0, kLongestExample))));
    return false;
  }
  // The visitor sees what has become of his characters before it is stored.
  static bool RefuseChanged(std::string_view text) {
    return Refuse(kWebCharactersChangedText, text);
  }

  bool Type(VFormObject& object, const PostedPart& part) {
    const std::string text = WithOwnLineEnds(part.value);
    // Only where he could enter something. Otherwise the cut value goes the way of any other that
    // can't be entered.
    if (!part.isWhole && MayEnter(object)) return RefuseChanged(text);
    // The same text again isn't entered, so no method runs for it. After a refusal it is, since
    // the method has yet to accept it.
    if (!IsRefused(object) && HeldText(object) == text) return true;
    return TypeText(object, text);
  }

  bool TypeText(VFormObject& object, PView text) {
    constexpr size_t kLongestText = 32000;
    if (!MayEnter(object)) return !TellOfOthersAt(object);
    if (text.size() > kLongestText) return Refuse(kWebTextTooLongText, text);
    const ObjectGuard guard(&object);
    // Activating looks at the former object's entry, and a method that runs for it may remove this
    // one.
    if (!Activate(object) || !guard) return false;
    object.SetEditText(VMacText(text));
    VMacText taken;  // by the object's filter and length
    object.GetEditText(taken);
    // Read back and counted, as the object may have dropped characters. "ABCDE" in a field for
    // three leaves 3 of 5 and is refused; "012-345" kept as "012345" has 6 in both and passes.
    if (CountLettersAndDigits(taken.GetView()) < CountLettersAndDigits(text))
      return Refuse(kWebEntryCutText, taken.GetView());
    // Marked before the focus is validated, so that the text set by the program counts as entered.
    static_cast<VFormObject_Control&>(object).SetModified(true);
    return fEntry.focus.ValidateFocus(true);
  }

  bool Switch(VFormObject& object, bool isOn) {
    // Clicked only when the state differs, as a click turns it over. A disabled switch stays as it
    // is, and that is no refusal.
    if (isOn != object.GetBoolValue() && !object.IsDisabled() && Activate(object))
      object.HandlePerformClick({.what = kKeyDown, .message = ' '});
    return true;
  }

  // 0: as it was.
  static bool Choose(VFormObject& object, int32_t element) {
    if (element > 0 && !object.IsDisabled() && ChooseElement(object, element))
      static_cast<VFormObject_Control&>(object).RunStandardAction(kEventClick);
    return true;
  }

  // What is chosen in a combo box counts as typed.
  bool TypeElement(VFormObject& object, int32_t element) {
    TypedValue choices;
    object.GetValue(choices);
    VMacText text, shown;
    // An element without a text, such as a number beyond the end of the list, is ignored.
    if (element == 0 || !GetElementDisplayText(object, choices, element, text)) return true;
    GetElementDisplayText(object, choices, ChosenElement(choices), shown);
    // Compared by text, not by number: choosing what the box already shows enters nothing.
    if (shown.GetView() == text.GetView()) return true;
    if (!MayEnter(object)) return !TellOfOthersAt(object);
    const ObjectGuard guard(&object);
    if (!Activate(object) || !guard) return false;
    static_cast<VFormObject_ComboBox&>(object).EnterElement(element);
    return fEntry.focus.ValidateFocus(true);
  }

  saisierec& fEntry;
  const std::vector<PostedPart>& fPosted;
  const WebInputValues& fTaken;
  std::vector<ObjectGuard>& fRefused;
  std::map<VFormObject*, std::string> fNames;  // on the page; methods may turn to another one
  // Set by a button's own input or, if there is none, by a pressed picture. Guarded, since methods
  // that run before the press may remove the button.
  ObjectGuard fPressed;
  int32_t fCell = 0;  // of a grid of buttons
};

// The rows of a list are shown only.
bool TakesPosts(VFormObject& object) {
  return !object.GetContext().IsListForm() || !object.IsInRowBand(true);
}

bool Has(std::string_view name, std::string_view word) {
  // Looks at each position, without regard to case: "btnAccept" holds "accept" from its fourth
  // letter on.
  for (; name.size() >= word.size(); name.remove_prefix(1))
    if (EqualIgnoringCase(name.substr(0, word.size()), word)) return true;
  return false;
}

std::vector<ObjectGuard> ObjectsForPosts(saisierec& entry) {
  std::vector<ObjectGuard> objects;
  for (const FormObjectRecord* record : WebObjectsOf({.form = entry}))
    if (VFormObject* object = ObjectOf(record); object && TakesPosts(*object))
      objects.emplace_back(object);
  return objects;
}

// What pages that a form includes have for inputs of their own belongs to no object: a variable of
// the process, or a button that ends the form.
StandardAction TakeFreeInputs(const std::vector<PostedPart>& posted) {
  StandardAction end = kNoAction;
  for (const PostedPart& part : posted) {
    // These belong to objects of the form, and are applied later by their names.
    if (IsWebInputName(part.name)) continue;
    if (Has(part.name, "accept"))
      end = kAcceptAction;
    else if (Has(part.name, "cancel"))
      end = end == kAcceptAction ? end : kCancelAction;
    else
      WebAssignPostedValue(part, PostedTo::kProcess);
  }
  return end;
}

}  // namespace

std::vector<PostedPart> ReadPostedForm(const VWebContext& request) {
  std::vector<PostedPart> posted;
  WebParseMultipartFormData(
      request.body, request.MultipartBoundary(),
      [&](const PostedPart& part) { posted.push_back(part); }, EnteredIn::kUtf8);
  return posted;
}

WebInputValues WebApplyPostedValues(saisierec& entry, const std::vector<PostedPart>& posted,
                                    const WebInputValues& taken, std::vector<ObjectGuard>& refused,
                                    bool mayEnter) {
  const StPort port(GetWindowPort(entry.GetEntryWindow()));
  // Their methods may take objects away.
  const std::vector<ObjectGuard> objects = ObjectsForPosts(entry);
  std::ignore = entry.focus.ValidateFocus(false);  // drops what was refused before
  ReleaseButtons(entry);
  // Before the objects, so that their methods find these variables set.
  const StandardAction end = TakeFreeInputs(posted);
  PostedForm form(entry, posted, taken, refused);
  // Known before the first value is applied: after a cancel none of them may reach the form.
  const bool isCancelled = end == kCancelAction || form.Presses(kWebCancelButton) ||
                           std::ranges::any_of(objects, [&](const ObjectGuard& one) {
                             return form.Cancels(*one.get());
                           });
  bool isAccepted = mayEnter && !isCancelled;
  for (const ObjectGuard& object : objects) {
    // A method may have removed the object or ended the entry; nothing more is applied then.
    if (!object || entry.entryDone) continue;
    if (isAccepted)
      isAccepted = form.Apply(*object.get());
    else
      form.ApplyButton(*object.get());
    // With A, B and C changed and B refused, A is in the form, B and C come back. The refused
    // object itself passes here too, as Apply has just cleared the flag.
    if (!isAccepted && object) form.Leave(*object.get());
  }
  // The form is over, so there is no next page of it to show values again.
  if (entry.entryDone) return {};
  if (!form.PressedButton()) form.FindPressedPicture();
  if (end == kCancelAction || (isAccepted && end == kAcceptAction))
    RecordEntryPerformStandardAction(entry, end);
  else if (form.Presses(kWebCancelButton))
    RecordEntryButtonAction(entry, kCancelAction);
  else if (isAccepted && form.Presses(kWebDoneButton))
    RecordEntryButtonAction(entry, kAcceptAction);
  VFormObject* button = form.PressedButton();
  // After a refusal only a button that leaves the form may still act; one that would go on with
  // the entry waits until the values are right.
  const bool mayPress = button && !entry.entryDone && (isAccepted || LeadsOut(*button));
  // Activating may run the method of the last object entered, which can remove the button; so it
  // is asked for once more before it is pressed.
  if (mayPress && entry.focus.ActivateObject(button, FocusReason::kClick) && form.PressedButton())
    form.Press();
  return std::move(form.left);
}

WebInputValues WebChangedValues(const std::vector<PostedPart>& posted,
                                const WebInputValues& taken) {
  WebInputValues changed;
  // Goes by what the page had: parts with other names are ignored. An entry without a value means
  // that nothing was sent for that name.
  for (const auto& [name, value] : taken)
    if (std::optional<std::string> sent = SentValue(posted, name); sent != value)
      changed.emplace(name, std::move(sent));
  return changed;
}

}  // namespace zv
