/*
 * Keeps the undo history of a document as whole copies of its written bytes. fBytes matches the
 * present state, and each step holds the state it leads to; exchanging the two lets one step serve
 * for undo and redo.
 */
#include "iff/document_history.h"

#include <memory>
#include <utility>

namespace zv {

class DocumentHistory::Step final : public UndoStep {
 public:
  Step(DocumentHistory& history, std::string before)
      : fHistory(history), fOther(std::move(before)) {}

  Outcome Exchange() override {
    // Makes Changed ignore calls that come while the document is being read.
    fHistory.fIsReading = true;
    const bool isRead = fHistory.fDocument.read(fOther);
    fHistory.fIsReading = false;
    if (!isRead) return kNotNow;
    std::swap(fHistory.fBytes, fOther);
    return kDone;
  }
  size_t GetSize() const override { return fOther.size(); }
  bool Join(UndoStep&) override { return true; }  // it holds the document before all of them

 private:
  DocumentHistory& fHistory;
  std::string fOther;
};

DocumentHistory::DocumentHistory(HistoryDocument document)
    : fDocument(std::move(document)), fBytes(fDocument.write()) {}

void DocumentHistory::Changed(std::string_view name, UndoSeries series) {
  if (fIsReading) return;
  std::string now = fDocument.write();
  if (now == fBytes) return;
  // From here on, now holds the bytes before the change.
  std::swap(now, fBytes);
  fSteps.Add(name, std::make_unique<Step>(*this, std::move(now)), series);
}

void DocumentHistory::Restart() {
  fSteps.Clear();
  fSteps.MarkSaved();
  fBytes = fDocument.write();
}

}  // namespace zv
