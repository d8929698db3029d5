/*
 * Checks break points and catches against a small method that really runs. The interpreter's line
 * hooks ask the shared BreakManager whether a line concerns it and whether to stop, and each stop
 * is noted as a line number instead of opening a debugger. Other tests follow break points through
 * edited text and store, read and damage the lists.
 */
#include "design/debugger/breaks/break_manager.h"

#include <map>
#include <random>

#include "design/debugger/breaks/followed_lines.h"
#include "lang/interp/run/line_watch.h"
#include "tests/lang/interp/run/test_methods.h"
#include "tests/support/damage.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

class BreakManagerTest : public MethodsTest {
 protected:
  static constexpr int16_t kCounts = kFirstMethod;

  BreakManagerTest() {
    // Five lines, of which the second is empty and the fourth is the body of the loop. It runs
    // three times and leaves n at 0+1+2+3 = 6.
    AddMethod("Counts", "n:=0\n\nFor ($i;1;3)\nn:=n+$i\nEnd for");
    gLineWatch.Concerns = [](const MethodCode& code, int32_t line) {
      // A catch may have to be tried at lines without a break point, so both questions are asked.
      return BreakManager().AnyOfAllLines() || BreakManager().ConcernsLine(code, line);
    };
    gLineWatch.BeforeLine = [](MethodFrame& frame, int32_t line) {
      if (BreakManager().FindStop(frame, line)) gStops += std::to_string(line) + " ";
      // The same line goes back, so the method carries on as if nothing had stopped it.
      return line;
    };
    // The manager keeps marks for loaded code, so it has to hear when that code goes.
    gLineWatch.CodeGoes = [](const MethodCode& code) { BreakManager().ForgetCode(code); };
    gStops.clear();
  }

  static std::string Stops(std::string_view source) {
    gStops.clear();
    Run(source);
    return gStops;
  }
  static std::string BytesOf(const VStreamableObject& list) {
    OwnedHandle saved;
    EXPECT_EQ(list.SaveToHandleVIT(saved), 0);
    return std::string(*saved, size_t(GetHandleSize(saved.get())));
  }
  static int32_t Load(VStreamableObject& list, const std::string& bytes) {
    const OwnedHandle stored(NewHandleOf(bytes.data(), bytes.size()));
    return list.LoadFromHandleVIT(stored.get());
  }

  ABreakManager& breaks = BreakManager();
  const AProcDesc code{kCounts};
  // Static because the hooks capture nothing; cleared for each test and each run.
  static inline std::string gStops;
};

TEST_F(BreakManagerTest, StopsWhereItsConditionsHold) {
  const int32_t id = breaks.AddBreakPoint(code, 4);
  ASSERT_NE(id, 0);
  EXPECT_EQ(breaks.AddBreakPoint(code, 4), 0) << "the line has one";
  EXPECT_EQ(Stops("Counts"), "4 4 4 ");

  ABreakDesc& point = *breaks.FindBreakPoint(id);
  point.SetConditionFromText("$i=2");
  EXPECT_EQ(Stops("Counts"), "4 ");
  // n is no array, so this fails each time. A failure means no stop and is kept as an error,
  // whereas a value that is no boolean, as below, stops like a point without a condition.
  point.SetConditionFromText("n{7}=2");
  EXPECT_EQ(Stops("Counts"), "") << "a condition that fails";
  EXPECT_NE(point.ConditionError(), 0);
  point.SetConditionFromText("n");
  EXPECT_EQ(Stops("Counts"), "4 4 4 ") << "no boolean";
  point.SetConditionFromText("");
  // The first two passes are skipped, which leaves the stop in the third.
  point.SetSkipCount(2);
  EXPECT_EQ(Stops("Counts"), "4 ");
  breaks.ToggleBreakPoint(id);
  EXPECT_EQ(Stops("Counts"), "");
  breaks.RemoveBreakPoint(id);
  breaks.AddBreakPoint(code, 2);
  breaks.AddBreakPoint(code, 6);
  EXPECT_EQ(Stops("Counts"), "2 6 ") << "an empty line, and the end";
  EXPECT_EQ(Number("n"), 6);
}

TEST_F(BreakManagerTest, CatchesNamesAndExpressions) {
  const struct {
    const char* text;
    const char* stops;
  } kCatches[] = {{"n", "1 4 4 4 "}, {"Counts", "1 "}, {"n>1", "5 4 5 "}};
  for (const auto& each : kCatches) {
    // The run before leaves n at 6, with which n>1 would hold from the first line on.
    Set("n", RealValue(0));
    breaks.RemoveAllCatches();
    EXPECT_NE(breaks.AddCatch(MakeCatchFromText(each.text)), 0) << each.text;
    EXPECT_EQ(Stops("Counts"), each.stops) << each.text;
  }
  for (const char* nothing : {"", "5"}) EXPECT_EQ(MakeCatchFromText(nothing), nullptr);

  // Each round has removed the catches before it, so the one left is "n>1".
  const int32_t id = breaks.Catches().front()->id;
  breaks.ToggleCatch(id);
  breaks.ReplaceCatch(id, MakeCatchFromText("n"));
  EXPECT_TRUE(breaks.FindCatch(id)->isDisabled) << "it takes over the rest";
}

TEST_F(BreakManagerTest, FollowsLinesThatMove) {
  const int32_t first = breaks.AddBreakPoint(code, 1), inner = breaks.AddBreakPoint(code, 4);
  Run("Counts");                               // loads the code that is older afterwards
  const int16_t lines[] = {0, 1, 2, 5, 6, 7};  // the first line went, two came before the fourth
  breaks.MoveBreakPoints(kCounts, lines);
  EXPECT_EQ(breaks.FindBreakPoint(first), nullptr);
  EXPECT_EQ(breaks.GetMethodBreakMarks(kCounts), (std::vector<int32_t>{0, 0, 0, 0, inner}));
  const std::vector<const MethodCode*> loaded = LoadedCode(kCounts);
  ASSERT_FALSE(loaded.empty());
  // Code that is already loaded keeps its old lines, so its mark must stay at 4 although the break
  // point itself has moved to 5.
  EXPECT_EQ(breaks.MarkOfLine(*loaded.front(), 4), inner);
  EXPECT_EQ(Stops("Counts"), "4 4 4 ") << "as it was loaded";
}

TEST_F(BreakManagerTest, KeepsItsLists) {
  const int32_t id = breaks.AddBreakPoint(code, 4);
  breaks.FindBreakPoint(id)->SetConditionFromText("$i=2");
  breaks.FindBreakPoint(id)->SetSkipCount(3);
  const auto passing = MakeCounted<MethodCode>();
  breaks.AddPassingBreakPoint(code, *passing, 1);
  for (const char* text : {"Counts", "n", "n>2"}) breaks.AddCatch(MakeCatchFromText(text));
  // Copies, so that reading into them below leaves the manager's own lists alone.
  BreakList points = breaks.BreakPoints();
  CatchList catches = breaks.Catches();
  const std::string storedPoints = BytesOf(ABreakDescArray(points));
  const std::string storedCatches = BytesOf(ACatchDescArray(catches));

  // These read into the lists they are given: points and catches are replaced by what was stored.
  ABreakDescArray readPoints(points);
  ACatchDescArray readCatches(catches);
  EXPECT_EQ(Load(readPoints, storedPoints), 0);
  EXPECT_EQ(Load(readCatches, storedCatches), 0);
  ASSERT_EQ(points.size(), 1u) << "what passes isn't stored";
  EXPECT_EQ(points[0]->line, 4);
  EXPECT_EQ(points[0]->SkipCount(), 3);
  EXPECT_EQ(points[0]->GetConditionText(), "$i=2");
  ASSERT_EQ(catches.size(), 3u);
  EXPECT_EQ(catches[2]->GetTitle(), "n>2");
  EXPECT_EQ(BytesOf(readCatches), storedCatches);

  // The seed is fixed, so a failure comes again in the next run.
  std::mt19937 random(3);
  for (int round = 0; round < 2000; ++round) {
    // Whether damaged bytes are refused or partly read doesn't matter here; what is in the lists
    // afterwards must still be able to give its title.
    Load(readPoints, Damaged(storedPoints, random));
    Load(readCatches, Damaged(storedCatches, random));
    for (const auto& point : points) point->GetTitle();
    for (const auto& caught : catches) caught->GetTitle();
  }
}

TEST(FollowedLinesTest, SayWhereEachLineHasGone) {
  using Lines = std::vector<std::string>;
  using Places = std::vector<int16_t>;
  // The result has one place more than there are lines, for the end of the method, and 0 for a
  // line that has gone. A replaced line keeps its place: with "other" for the second b, nothing
  // moves. With only a and c left, both b's give 0 and c moves to 2.
  const Lines before{"a", "b", "b", "c"};
  const std::pair<Lines, Places> cases[] = {
      {before, {1, 2, 3, 4, 5}},
      {{"new", "a", "b", "b", "c"}, {2, 3, 4, 5, 6}},
      {{"a", "b", "b", "b", "c"}, {1, 2, 3, 5, 6}},
      {{"a", "b", "other", "c"}, {1, 2, 3, 4, 5}},
      {{"a", "c"}, {1, 0, 0, 2, 3}},
      {{"x", "y", "z", "b", "c"}, {1, 2, 4, 5, 6}},
      {{}, {0, 0, 0, 0, 1}},
  };
  for (const auto& [now, places] : cases)
    EXPECT_EQ(LinesAfterChange(before, now), places) << testing::PrintToString(now);
}

// Neither they nor what was made meanwhile is lost.
TEST_F(BreakManagerTest, WaitsForStoredOnesThatCannotBeRead) {
  static std::map<ResType, OwnedHandle> stored;
  static bool isRefused = false;
  // The hook from before still serves the types that aren't kept in the map.
  static const auto getOther = gStructure.GetResource;
  gStructure.IsOpen = [] { return true; };
  // A refused read and a resource that doesn't exist both give null; only this error tells them
  // apart.
  gStructure.ReadingError = [] { return isRefused ? OSErr{-10605} : OSErr{0}; };
  gStructure.GetResource = [](ResType type, int16_t id) -> Handle {
    if (type != "brkp"_4 && type != "atbl"_4) return getOther(type, id);
    return isRefused || !stored.contains(type) ? nullptr : stored[type].get();
  };
  gStructure.PutResource = [](ResType type, int16_t, std::string_view bytes) -> OSErr {
    stored[type] = OwnedHandle(NewHandleOf(bytes.data(), bytes.size()));
    return 0;
  };
  breaks.Load();
  breaks.AddBreakPoint(code, 4);
  breaks.AddCatch(MakeCatchFromText("n"));
  breaks.SaveIfChanged();
  isRefused = true;
  breaks.Load();
  EXPECT_TRUE(breaks.BreakPoints().empty());
  breaks.AddBreakPoint(code, 2);
  breaks.SaveIfChanged();
  isRefused = false;
  breaks.SaveIfChanged(true);
  breaks.Load();
  EXPECT_EQ(breaks.BreakPoints().size(), 2u);
  EXPECT_EQ(breaks.Catches().size(), 1u);
}

}  // namespace
}  // namespace zv
