// What the user has entered in one field after the other: he can take it back when he has left
// them, the last one first. Each gets the focus again, with the value that stood there before.
#pragma once

#include <vector>

#include "forms/model/runtime/text_entry.h"
#include "platform/base/undo_steps.h"

namespace zv {

class saisierec;

// What is chosen by a press: a check box, a radio button among its others, an element of a pop-up.
struct Choice {
  ObjectGuard object;
  int32_t number;  // the value, or of arrays and lists the chosen element
};

class EntryUndo {
 public:
  explicit EntryUndo(saisierec& entry) : fEntry(entry) {}

  void Note(VFormObject_TextEntry& object, EnteredValue before);
  // A press may change what the object holds. It has when an event of the object follows.
  void WillBePressed(VFormObject& object);
  void HasEvent(VFormObject& object, int32_t event);
  void Clear();  // another record

  bool CanUndo() const { return fSteps.CanUndo(); }
  bool CanRedo() const { return fSteps.CanRedo(); }
  void Undo() { fSteps.Undo(); }
  void Redo() { fSteps.Redo(); }

 private:
  bool IsNoting() const;
  void EndTypingBeside(VFormObject& pressed);

  saisierec& fEntry;
  UndoSteps fSteps;
  std::vector<Choice> fBeforePress;  // the pressed object first
};

}  // namespace zv
