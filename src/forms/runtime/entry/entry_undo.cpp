/*
 * Keeps what the user enters as steps, each holding the value that isn't shown and trading it with
 * the present one when it is exchanged. Typed values come through Note together with what stood
 * there before. Choices need two calls in order: WillBePressed keeps the state of the object and
 * its group, and HasEvent makes a step of it if something has changed. While a step is exchanged,
 * gIsExchanging keeps the methods that run from adding steps of their own.
 */
#include "forms/runtime/entry/entry_undo.h"

#include <algorithm>
#include <utility>

#include "data/records/table_state.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_events.h"
#include "forms/model/runtime/form_window.h"
#include "forms/runtime/entry/saisierec.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

// That a field of another table belongs to. The entry's own record is the same for all steps.
int32_t RelatedRecordOf(VFormObject& object) {
  // Variables, fields of the entry's own table and tables without a state give kNoRecord, so for
  // them the comparison in Exchange finds no difference.
  const TableDefinition table = object.GetFieldInfo().definition;
  const bool isRelated = table && table != object.GetContext().GetTable();
  const TableState* state = isRelated ? StateOfTable(table->number) : nullptr;
  return state ? state->record : kNoRecord;
}

// Methods run meanwhile, and what they do to fields is no entry of the user.
PerProcess<bool> gIsExchanging;

class Exchanging {
 public:
  // The former value is kept, so that an inner exchange doesn't turn noting on again before the
  // outer one has ended.
  Exchanging() : fBefore(std::exchange(*gIsExchanging, true)) {}
  ~Exchanging() { *gIsExchanging = fBefore; }
  Exchanging(const Exchanging&) = delete;
  Exchanging& operator=(const Exchanging&) = delete;

 private:
  const bool fBefore;
};

class EnteredStep final : public UndoStep {
 public:
  EnteredStep(saisierec& entry, VFormObject_TextEntry& object, EnteredValue other)
      : fEntry(entry),
        fObject(&object),
        fRelatedRecord(RelatedRecordOf(object)),
        fOther(std::move(other)) {}

  // What can't succeed any more is ruled out before the page or the focus changes. If only the
  // focus can't be moved, the answer is kNotNow and the value is still untouched.
  Outcome Exchange() override {
    if (!fObject) return kNeverAgain;  // its form was loaded anew
    if (RelatedRecordOf(*fObject.get()) != fRelatedRecord) return kNeverAgain;
    if (!fObject->IsOnCurrentPage()) fEntry.pages.TurnToPage(fObject->GetPart());
    // The guard is tested again after the page has turned and again after the focus has moved,
    // since both may run methods that remove the object.
    const bool isReached =
        fObject && fEntry.focus.ActivateObject(fObject.get(), FocusReason::kProgram);
    if (!isReached || !fObject || !fObject->IsFocused()) return kNotNow;
    const ObjectClip clip(*fObject.get());
    // Begins only after the focus has moved, so what is noted when another field is left still
    // becomes a step.
    const Exchanging isNoEntry;
    // The cast holds because the constructor takes nothing but text entries.
    static_cast<VFormObject_TextEntry*>(fObject.get())->ExchangeEntered(fOther);
    return kDone;
  }
  size_t GetSize() const override {
    // Only pictures add the bytes of their handle. A text whose size is 100 counts as 200.
    const Handle bytes = fOther.whole.type == kZvPicture ? fOther.whole.bytes.data : nullptr;
    return fOther.text.size() * 2 + (bytes ? static_cast<size_t>(GetHandleSize(bytes)) : 0);
  }

 private:
  saisierec& fEntry;
  const ObjectGuard fObject;
  const int32_t fRelatedRecord;
  EnteredValue fOther;
};

// --- Choices ---

bool HoldsChoice(VFormObject& object) {
  constexpr DisplayType kKinds[] = {
      kRadioButtonDisplay,      kCheckBoxDisplay,          kPopupDisplay5,    kRadioPictureDisplay,
      kPictureMenuDisplay,      kBevelCheckBoxDisplay,     kPopupListDisplay, kDropDownListDisplay,
      kBevelRadioButtonDisplay, kHierarchicalPopupDisplay, kArrayDisplay};
  // Active objects count by their kind, and only without a standard action. Of the others, only
  // Boolean fields hold a choice.
  const ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
  if (active)
    return active->standardAction == kNoAction && std::ranges::count(kKinds, active->displayType);
  const VFormObject::FieldInfo info = object.GetFieldInfo();
  return info.definition.HasField(info.field) &&
         info.definition.Field(info.field).type == kBooleanField;
}

bool IsElement(VFormObject& object) {
  TypedValue value;
  object.GetValue(value);
  return IsChoiceArray(value) || ListOfValue(value);
}

int32_t ChoiceOf(VFormObject& object) {
  TypedValue value;
  object.GetValue(value);
  return IsElement(object) ? ChosenElement(value) : object.GetLongValue();
}

// It must branch on IsElement just as ChoiceOf does, or a number read as an element would be
// written back as a value.
void Choose(VFormObject& object, int32_t choice) {
  IsElement(object) ? void(ChooseElement(object, choice)) : object.SetLongValue(choice);
  object.InvalidateVisible(false);
}

// What has any number of places, or rows that may be others when it has been folded, is no step.
bool IsNoStep(VFormObject& object, int32_t event) {
  constexpr DisplayType kKinds[] = {kThermometerDisplay, kRulerDisplay, kDialDisplay,
                                    kHierarchicalListDisplay};
  const ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
  const bool isPressed = event == kEventClick && active;
  return (isPressed && std::ranges::count(kKinds, active->displayType)) ||
         (event == kEventDataChange && AsListBoxRecord(&object.GetRecord()));
}

// Objects that are gone count as unchanged.
bool HasChanged(const std::vector<Choice>& choices) {
  return std::ranges::any_of(choices, [](const Choice& choice) {
    return choice.object && ChoiceOf(*choice.object.get()) != choice.number;
  });
}

class ChosenStep final : public UndoStep {
 public:
  // The list must not be empty and its first object must exist. fRelatedRecord is declared before
  // fOthers and so is initialised first; the other way round it would read a list already moved
  // from.
  ChosenStep(saisierec& entry, std::vector<Choice> others)
      : fEntry(entry),
        fRelatedRecord(RelatedRecordOf(*others.front().object.get())),
        fOthers(std::move(others)) {}

  Outcome Exchange() override {
    const auto isGone = [](const Choice& choice) { return !choice.object; };
    // One missing object is enough to give up, since the rest of a group couldn't bring back its
    // state alone.
    if (std::ranges::any_of(fOthers, isGone)) return kNeverAgain;
    VFormObject* pressed = fOthers.front().object.get();
    if (RelatedRecordOf(*pressed) != fRelatedRecord) return kNeverAgain;
    if (!pressed->IsOnCurrentPage()) fEntry.pages.TurnToPage(pressed->GetPart());
    if (!fEntry.focus.ActivateObject(pressed, FocusReason::kProgram) ||
        std::ranges::any_of(fOthers, isGone))
      return kNotNow;
    const Exchanging isNoEntry;
    // If radio button A was on and B was pressed, the step holds B 0 and A 1. The loop turns A on
    // and B off and keeps B 1 and A 0, ready for the opposite direction.
    for (Choice& other : fOthers) {
      const int32_t now = ChoiceOf(*other.object.get());
      Choose(*other.object.get(), std::exchange(other.number, now));
    }
    // Of radio buttons the one that is on again.
    const auto isOn = [](const Choice& choice) { return choice.object->GetBoolValue(); };
    // A single object gets the event itself, even a check box that is now off. In a group it goes
    // to the button that is on, in the example A, and to the pressed one if none is.
    const auto chosen = fOthers.size() > 1 ? std::ranges::find_if(fOthers, isOn) : fOthers.end();
    fEntry.CommitObject(chosen == fOthers.end() ? *pressed : *chosen->object.get(), kEventClick);
    return kDone;
  }
  size_t GetSize() const override { return fOthers.size() * sizeof(Choice); }

 private:
  saisierec& fEntry;
  const int32_t fRelatedRecord;
  std::vector<Choice> fOthers;  // the pressed object first
};

}  // namespace

// Dialogs have values of their own.
bool EntryUndo::IsNoting() const { return !*gIsExchanging && !fEntry.GetDialogContext(); }

void EntryUndo::Clear() {
  fSteps.Clear();
  fBeforePress.clear();
}

// Rows share their objects. Who has changed one can't take back what he did before, lest another
// thing than the last one goes.
void EntryUndo::Note(VFormObject_TextEntry& object, EnteredValue before) {
  if (!IsNoting()) return;
  if (&object.GetContext() != &fEntry || object.IsInRowBand(false)) return fSteps.Clear();
  fSteps.Add({}, std::make_unique<EnteredStep>(fEntry, object, std::move(before)));
}

void EntryUndo::WillBePressed(VFormObject& object) {
  // Emptied before any return, so that a press without an event leaves nothing behind for the next
  // one.
  fBeforePress.clear();
  if (!IsNoting() || !HoldsChoice(object)) return;
  const auto add = [this](VFormObject& one) {
    fBeforePress.push_back({ObjectGuard(&one), ChoiceOf(one)});
  };
  // The pressed object must come first: HasEvent and ChosenStep both take the front for it.
  add(object);
  for (FormObjectRecord& record : object.GetContext().CurrentChain()) {
    VFormObject* other = ObjectOf(&record);
    if (other && other != &object && object.IsInSameGroup(*other)) add(*other);
  }
}

// Rulers and pop-ups leave the focus where it is, whose own steps would go first.
void EntryUndo::EndTypingBeside(VFormObject& pressed) {
  auto* typed = dynamic_cast<VFormObject_TextEntry*>(fEntry.GetCurrentObject());
  if (typed && typed != &pressed) typed->EndTyping();
}

void EntryUndo::HasEvent(VFormObject& object, int32_t event) {
  if (!IsNoting()) return;
  if (IsNoStep(object, event)) {
    // Typing ends before the steps are cleared, so a step that it adds goes with them.
    EndTypingBeside(object);
    return fSteps.Clear();
  }
  // The kept state stays when another object has the event or nothing has changed yet, so a later
  // event of the pressed object can still make the step.
  if (fBeforePress.empty() || fBeforePress.front().object.get() != &object ||
      !HasChanged(fBeforePress))
    return;
  // Taken out at once, so a second event of the same press finds nothing and adds no second step.
  std::vector<Choice> before = std::exchange(fBeforePress, {});
  // What was typed elsewhere came before the press, so its step has to be added before this one.
  EndTypingBeside(object);
  if (&object.GetContext() != &fEntry || object.IsInRowBand(false)) return fSteps.Clear();
  fSteps.Add({}, std::make_unique<ChosenStep>(fEntry, std::move(before)));
}

}  // namespace zv
