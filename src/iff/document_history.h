// What a user can take back in a document that is small and can be written as a whole, as reports
// and labels are.
//
//   DocumentHistory history({.write = …, .read = …});
//   document.SetTitle(column, title);
//   history.Changed("Typing", kTyping);  // "Undo Typing"; no step, if nothing is different
//
// It belongs to the window, wherever the focus is in there. New, Open and Revert are changes too.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/base/undo_steps.h"

namespace zv {

struct HistoryDocument {
  std::function<std::string()> write;
  // Only what `write` has given. False: memory is short, and the document is as it was.
  std::function<bool(std::string_view bytes)> read;
};

class DocumentHistory {
 public:
  explicit DocumentHistory(HistoryDocument document);
  DocumentHistory(const DocumentHistory&) = delete;
  DocumentHistory& operator=(const DocumentHistory&) = delete;

  // To be called after each change. What reading changes isn't one.
  void Changed(std::string_view name, UndoSeries series = kNoSeries);
  void EndSeries() { fSteps.EndSeries(); }
  void Restart();  // the document as it is now is the first one, and counts as saved

  bool CanUndo() const { return fSteps.CanUndo(); }
  bool CanRedo() const { return fSteps.CanRedo(); }
  std::string_view GetUndoName() const { return fSteps.GetUndoName(); }
  std::string_view GetRedoName() const { return fSteps.GetRedoName(); }
  bool Undo() { return fSteps.Undo(); }  // false: nothing has changed
  bool Redo() { return fSteps.Redo(); }

  void MarkSaved() { fSteps.MarkSaved(); }
  bool IsSaved() const { return fSteps.IsSaved(); }
  const std::string& Bytes() const { return fBytes; }  // as of the last change

 private:
  class Step;

  const HistoryDocument fDocument;
  std::string fBytes;
  bool fIsReading = false;
  UndoSteps fSteps;
};

}  // namespace zv
