/*
 * Drives UndoSteps over a string, where a change is a StateStep that holds the text from before
 * and trades it with the present one on undo and redo. Steps of one series are taken back
 * together. The sizes of the steps are held against a limit of 10, and a mark tells whether the
 * present state is the saved one.
 */
#include "platform/base/undo_steps.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

// A document that is a text: each change adds to it.
class UndoStepsTest : public testing::Test {
 protected:
  void Change(std::string_view name, std::string_view added, UndoSeries series = kNoSeries,
              size_t size = 1) {
    std::string before = fText;
    fText += added;
    fSteps.Add(name, std::make_unique<StateStep<std::string>>(fText, before, size), series);
  }

  std::string fText;
  // Steps refer to fText, so it is declared first and outlives them.
  UndoSteps fSteps{10};
};

TEST_F(UndoStepsTest, GoBackAndForthByName) {
  Change("Draw", "a");
  Change("Move", "b");
  EXPECT_EQ(fSteps.GetUndoName(), "Move");
  EXPECT_TRUE(fSteps.Undo());
  EXPECT_TRUE(fSteps.Undo());
  EXPECT_FALSE(fSteps.Undo());
  EXPECT_EQ(fText, "");
  EXPECT_EQ(fSteps.GetUndoName(), "");
  EXPECT_EQ(fSteps.GetRedoName(), "Draw");
  EXPECT_TRUE(fSteps.Redo());
  EXPECT_TRUE(fSteps.Redo());
  EXPECT_EQ(fText, "ab");
  fSteps.Undo();
  Change("Paste", "c");
  EXPECT_FALSE(fSteps.CanRedo());
  EXPECT_EQ(fText, "ac");
}

TEST_F(UndoStepsTest, TakeBackASeriesAtOnce) {
  Change("Typing", "a", kTyping);
  Change("Typing", "b", kTyping);
  fSteps.EndSeries();
  Change("Typing", "c", kTyping);
  Change("Move", "d", kArrowKeys);
  Change("Move", "e", kArrowKeys);
  // EndSeries parts c from ab, and the other series parts de from c.
  for (const char* text : {"abc", "ab", ""}) {
    fSteps.Undo();
    EXPECT_EQ(fText, text);
  }
  fSteps.Redo();
  Change("Typing", "x", kTyping);
  fSteps.Undo();
  EXPECT_EQ(fText, "ab") << "what was done again doesn't grow";
}

TEST_F(UndoStepsTest, ForgetTheOldestOnesWhenTheyHoldTooMuch) {
  // Three steps of 4 make 12, more than 10, so the first is forgotten and its a can't be taken
  // back.
  for (const char* letter : {"a", "b", "c"}) Change("Typing", letter, kNoSeries, 4);
  while (fSteps.Undo()) {
  }
  EXPECT_EQ(fText, "a");
  Change("Paste", "z", kNoSeries, 100);
  EXPECT_TRUE(fSteps.Undo()) << "the last one stays, whatever it holds";
}

TEST_F(UndoStepsTest, KnowWhatWasSaved) {
  EXPECT_TRUE(fSteps.IsSaved());
  Change("Typing", "a", kTyping);
  fSteps.MarkSaved();
  // MarkSaved ends the series, or the Undo below would take a away along with b.
  Change("Typing", "b", kTyping);
  EXPECT_FALSE(fSteps.IsSaved());
  fSteps.Undo();
  EXPECT_TRUE(fSteps.IsSaved());
  fSteps.Undo();
  EXPECT_FALSE(fSteps.IsSaved());
  Change("Typing", "c");
  EXPECT_FALSE(fSteps.IsSaved()) << "as many steps, but others";
  fSteps.MarkSaved();
  Change("Paste", "z", kNoSeries, 100);
  fSteps.Undo();
  EXPECT_TRUE(fSteps.IsSaved()) << "also when older ones are forgotten";
}

TEST_F(UndoStepsTest, KeepOrDropWhatCantBeTakenBack) {
  // Undo returns false for either outcome, but kNotNow keeps the step for another try and
  // kNeverAgain drops it.
  struct Refusing : UndoStep {
    explicit Refusing(Outcome outcome) : outcome(outcome) {}
    Outcome Exchange() override { return outcome; }
    size_t GetSize() const override { return 1; }
    const Outcome outcome;
  };
  Change("Draw", "a");
  fSteps.Add("Rename", std::make_unique<Refusing>(UndoStep::kNotNow));
  EXPECT_FALSE(fSteps.Undo());
  EXPECT_EQ(fSteps.GetUndoName(), "Rename");
  fSteps.Add("Delete", std::make_unique<Refusing>(UndoStep::kNeverAgain));
  fSteps.MarkSaved();
  EXPECT_FALSE(fSteps.Undo());
  EXPECT_EQ(fSteps.GetUndoName(), "Rename");
  // Dropping the step left the text as it was saved, so the mark has to move to the step below.
  EXPECT_TRUE(fSteps.IsSaved());
}

}  // namespace
}  // namespace zv
