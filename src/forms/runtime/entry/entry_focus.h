// Which object of an entry has the focus, and how it moves. An object keeps it as long as what was
// typed there is refused.
#pragma once

#include <optional>

#include "forms/model/runtime/entry_host.h"
#include "forms/model/runtime/form_object.h"

namespace zv {

class EntryList;
class VFrameTextEdit;
class saisierec;

class EntryFocus {
 public:
  explicit EntryFocus(saisierec& entry) : fEntry(entry) {}

  // --- Who has it. Null: none. ---

  VFormObject* GetObject() const { return fObject.get(); }
  void SetObject(VFormObject* object) { fObject = ObjectGuard(object); }  // for objects only
  VFrameTextEdit* GetTextEditor() const;                                  // that is in use
  bool HasTypedText() const;  // that no field has taken yet
  // The list of the subform that has the focus, or one of whose objects has it.
  EntryList* GetFocusedSubform() const;
  // Whose highlighted rows commands work on: of such a subform, or the entry itself.
  EntryList* GetHighlightList() const;
  // To which commands add records: that one, or else the only one that shows.
  EntryList* GetListToExtend() const;

  // --- Leaving. False: the value is refused, and the focus stays. ---

  [[nodiscard]] bool CanLeaveFocus();  // stores what was typed; the focus stays too
  // Nothing has the focus afterwards, and no row is entered. Without `validate` what was typed is
  // dropped, with a row that was just added.
  [[nodiscard]] bool ValidateFocus(bool validate);
  // The same for who is about to accept the entry. False also when a method has ended it meanwhile:
  // that has the last word.
  [[nodiscard]] bool LeaveToEnd();
  // Of the entry's own list, or of the subform in which the focus is. False: it can't be saved, and
  // the user knows why.
  [[nodiscard]] bool SaveEnteredRow();
  // Or what the form shows of related records, which waits until the row is left.
  bool IsEnteredRowChanged() const;
  // Of a subform. For who is about to drop the entry with what it has changed in related records.
  void GiveUpRow();

  // --- Moving ---

  bool IsMoving() const { return fMoves > 0; }
  // An object that takes no focus leaves it where it is, with the value stored. Null: nobody gets
  // it.
  bool ActivateObject(VFormObject* object, FocusReason reason);
  // The target, if there is one, else the first object in the order of entry.
  void ActivateFirstObject();
  void MoveFocus(bool forward);  // as the tab key does, also from row to row of a list
  // The object has no place for further characters. People don't see at once that the focus has
  // moved on: they type what doesn't belong there, or press the tab key as behind other fields.
  void LeaveFullMask();
  // Such a key, which does nothing. The first one after a pause, or another kind of key, counts
  // again.
  bool IsTypedOn(const EventRecord& event);
  void EndTypingOn() { fTypesSince.reset(); }  // a command came in between
  // An accept has been refused after it was left. One in a row stays left, as its row is.
  void GoBackTo(const ObjectGuard& left);

  // --- What methods ask for. It happens when their event is over. ---

  void SetTarget(Counted<VFormObjectRef> target, std::optional<int32_t> element = {});
  // Without a target, it only leaves an object that can no longer have the focus.
  void GoToTargetObject();
  struct TextRange {
    int32_t start, end;
  };
  void RequestSelection(TextRange range) { fSelection = range; }
  void SelectRequestedText();

 private:
  struct Target {
    Counted<VFormObjectRef> object;  // none: nothing is asked for
    std::optional<int32_t> element;
  };
  VFormObject* FindTarget(const VFormObjectRef& target) const;
  VFormObject* FirstObjectBesideRows() const;
  [[nodiscard]] bool LeaveFocusFor(VFormObject& object, bool isEnterable);
  [[nodiscard]] bool LeaveObjectFor(VFormObject& object, bool isEnterable);
  void TellWhyNothingIsEntered(VFormObject& object);
  void GiveFocusTo(const ObjectGuard& object, FocusReason reason);
  void LeaveLostObject();
  void TabTo(VFormObject* object);
  void TabInList(EntryList& list, VFormObject& left, bool forward);

  saisierec& fEntry;
  ObjectGuard fObject;
  int32_t fMoves = 0;                   // that are under way
  std::optional<uint32_t> fTypesSince;  // ticks: the last key that was typed at a full mask
  Target fTarget;
  std::optional<TextRange> fSelection;
};

// A press of a button that cancels: nothing of what was typed is looked at any more.
bool LeadsOut(VFormObject& object);

}  // namespace zv
