// What a user can take back in one document, or in one text, and do again: a row of steps, each
// with its name.
//
//   struct MoveStep : UndoStep { … };
//   document.Move(objects, distance);
//   steps.Add("Move", std::make_unique<MoveStep>(…), kArrowKeys);  // "Undo Move"
//
// A step exchanges the state before with the one after, so it serves undo and redo alike. Where a
// document is one value that can be copied, StateStep is all that is needed:
//
//   steps.Add("Move", std::make_unique<StateStep<Form>>(form, std::move(before), bytes));
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace zv {

class UndoStep {
 public:
  enum Outcome : uint8_t {
    kDone,
    kNotNow,      // nothing has changed, and the user knows why: another one has locked the object
    kNeverAgain,  // the same, and the step goes: what it would put back is no longer wanted
  };

  virtual ~UndoStep() = default;
  // Puts what the step holds into the document, and keeps what was there in its place.
  virtual Outcome Exchange() = 0;
  // In bytes, as far as the document doesn't share it.
  virtual size_t GetSize() const = 0;
  // Takes over a step of the same series that was done right after this one. False: they don't
  // touch each other and stay apart.
  virtual bool Join(UndoStep& /*next*/) { return false; }
};

// Steps of one series are taken back at once when nothing else has happened between them. Documents
// may have series of their own, from kFirstOwnSeries.
enum UndoSeries : int32_t { kNoSeries, kTyping, kArrowKeys, kFirstOwnSeries };

class UndoSteps {
 public:
  static constexpr size_t kUsualLimit = size_t{64} << 20;
  explicit UndoSteps(size_t limit = kUsualLimit) : fLimit(limit) {}

  // After the change. What was taken back before can't be done again any more; the oldest steps go
  // when all of them hold more than the limit.
  void Add(std::string_view name, std::unique_ptr<UndoStep> step, UndoSeries series = kNoSeries);
  // The user has chosen another place or other objects: what he types next is a step of its own.
  void EndSeries() { fSeries = kNoSeries; }
  void Clear();

  bool CanUndo() const { return fDone > 0; }
  bool CanRedo() const { return fDone < fSteps.size(); }
  // "Move"; empty when there is none, or it has no name.
  std::string_view GetUndoName() const;
  std::string_view GetRedoName() const;
  // False: nothing has changed.
  bool Undo();
  bool Redo();

  // Whether the document is what it was at the last call of MarkSaved; a new one counts as saved.
  void MarkSaved();
  bool IsSaved() const { return fSaved == fDone; }

 private:
  struct Entry {
    std::string name;
    std::unique_ptr<UndoStep> step;
    size_t size;
  };

  bool JoinLast(UndoStep& step, UndoSeries series);
  bool Exchange(size_t index);
  void Remove(size_t index);

  std::vector<Entry> fSteps;
  size_t fDone = 0;                  // those behind were taken back
  std::optional<size_t> fSaved = 0;  // the value of fDone then; none: nothing leads back there
  UndoSeries fSeries = kNoSeries;    // of the last step, while it may grow
  const size_t fLimit;
};

template <class State>
class StateStep : public UndoStep {
 public:
  StateStep(State& document, State before, size_t size)
      : fDocument(document), fOther(std::move(before)), fSize(size) {}

  Outcome Exchange() override {
    std::swap(fDocument, fOther);
    return kDone;
  }
  size_t GetSize() const override { return fSize; }
  bool Join(UndoStep&) override { return true; }  // it holds the state before all of them

 private:
  State& fDocument;
  State fOther;
  const size_t fSize;
};

}  // namespace zv
