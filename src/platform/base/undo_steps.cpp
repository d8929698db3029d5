/*
 * Keeps the steps in one row, of which the first fDone are in effect and the rest can be done
 * again. Undo and redo move that border only after a step has exchanged its state. The saved state
 * is a position in the same row, so whatever shortens the row has to correct or drop it.
 */
#include "platform/base/undo_steps.h"

#include <numeric>

namespace zv {

void UndoSteps::Add(std::string_view name, std::unique_ptr<UndoStep> step, UndoSeries series) {
  if (fSaved > fDone) fSaved.reset();
  fSteps.resize(fDone);
  if (!JoinLast(*step, series)) {
    const size_t size = step->GetSize();
    fSteps.push_back({std::string(name), std::move(step), size});
    ++fDone;
  }
  fSeries = series;
  const auto add = [](size_t sum, const Entry& entry) { return sum + entry.size; };
  size_t total = std::accumulate(fSteps.begin(), fSteps.end(), size_t{0}, add);
  // The newest step stays even when it alone exceeds the limit.
  for (; total > fLimit && fDone > 1; Remove(0)) total -= fSteps.front().size;
}

bool UndoSteps::JoinLast(UndoStep& step, UndoSeries series) {
  if (series == kNoSeries || series != fSeries || fDone == 0) return false;
  Entry& last = fSteps.back();
  if (!last.step->Join(step)) return false;
  last.size = last.step->GetSize();
  return true;
}

void UndoSteps::Clear() {
  fSteps.clear();
  fDone = 0;
  fSaved = 0;
  fSeries = kNoSeries;
}

std::string_view UndoSteps::GetUndoName() const {
  return CanUndo() ? std::string_view(fSteps[fDone - 1].name) : std::string_view();
}
std::string_view UndoSteps::GetRedoName() const {
  return CanRedo() ? std::string_view(fSteps[fDone].name) : std::string_view();
}

bool UndoSteps::Undo() {
  if (!CanUndo() || !Exchange(fDone - 1)) return false;
  --fDone;
  return true;
}

bool UndoSteps::Redo() {
  if (!CanRedo() || !Exchange(fDone)) return false;
  ++fDone;
  return true;
}

bool UndoSteps::Exchange(size_t index) {
  EndSeries();
  // Taken out of the row while it runs, so that a Clear from within doesn't destroy it. The empty
  // slot also tells afterwards whether the row is still the same.
  std::unique_ptr<UndoStep> step = std::move(fSteps[index].step);
  const UndoStep::Outcome outcome = step->Exchange();
  // Whoever follows the change may have cleared all steps, or made others.
  if (index >= fSteps.size() || fSteps[index].step) return false;
  fSteps[index].step = std::move(step);
  if (outcome == UndoStep::kNeverAgain) Remove(index);
  if (outcome != UndoStep::kDone) return false;
  fSteps[index].size = fSteps[index].step->GetSize();
  return true;
}

void UndoSteps::Remove(size_t index) {
  // A saved state on the other side of the step can't be reached any more.
  const bool isSavedBehind = fSaved > index;
  // With five steps done and fSaved at 2, removing the first leaves 4 and 1. With fSaved at 0, the
  // state before that step is lost, so fSaved goes.
  if (fSaved && isSavedBehind != (fDone > index)) fSaved.reset();
  if (fSaved && isSavedBehind) --*fSaved;
  if (fDone > index) --fDone;
  fSteps.erase(fSteps.begin() + static_cast<ptrdiff_t>(index));
}

void UndoSteps::MarkSaved() {
  fSaved = fDone;
  // A step joined after this would change the document but not fDone, and IsSaved would still say
  // true.
  EndSeries();
}

}  // namespace zv
