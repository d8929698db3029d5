// What the user has entered in one field after the other: he can take it back when he has left
// them, the last one first. Each gets the focus again, with the value that stood there before.
#pragma once

#include "forms/model/runtime/text_entry.h"
#include "platform/base/undo_steps.h"

namespace zv {

class saisierec;

class EntryUndo {
 public:
  explicit EntryUndo(saisierec& entry) : fEntry(entry) {}

  void Note(VFormObject_TextEntry& object, EnteredValue before);
  void Clear() { fSteps.Clear(); }  // another record

  bool CanUndo() const { return fSteps.CanUndo(); }
  bool CanRedo() const { return fSteps.CanRedo(); }
  void Undo() { fSteps.Undo(); }
  void Redo() { fSteps.Redo(); }

 private:
  saisierec& fEntry;
  UndoSteps fSteps;
};

}  // namespace zv
