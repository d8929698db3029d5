/*
 * Checks the watch that can step in before a line of a method runs. gLineWatch.Concerns chooses
 * the lines, and BeforeLine is called ahead of a chosen one and returns the line to go on with.
 * WatchAll chooses lines that hold code, notes each one in gVisited, and lets gBefore decide where
 * to go; RelinkLines makes a new choice count for code that is linked already. The tests compare
 * the trace, or what the methods leave in variables, also when the watch changes or other code is
 * evaluated in the middle of a run.
 */
#include "lang/interp/run/line_watch.h"

#include <functional>
#include <random>

#include "lang/interp/run/frame_evaluation.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/tokens/method_line.h"
#include "tests/lang/interp/run/test_methods.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

// What the watch does is told here, since it takes plain functions.
std::string gVisited;
// Called from BeforeLine when set, and its result is where the method goes on. It outlives a test,
// so the tests that set it put it back to null.
std::function<int32_t(MethodFrame&, int32_t)> gBefore;

class LineWatchTest : public MethodsTest {
 protected:
  // Lines count from 1, and the one past the last counts as code, so the end of a method is seen
  // too: an empty one visits "1 ". The size is checked first because it guards the index.
  static bool IsCode(const MethodCode& code, int32_t line) {
    return line > std::ssize(code.lines) ||
           FirstTokenKind(code.lines[line - 1].get()) != kEndOfLine;
  }
  static void WatchAll() {
    gLineWatch.Concerns = IsCode;
    gLineWatch.BeforeLine = [](MethodFrame& frame, int32_t line) {
      EXPECT_EQ(LineOfFrame(frame), line);
      gVisited += std::to_string(line) + " ";
      return gBefore ? gBefore(frame, line) : line;
    };
    RelinkLines();
  }
  static std::string Visited(std::string_view source) {
    gVisited.clear();
    Run(source);
    return gVisited;
  }
};

TEST_F(LineWatchTest, AsksBeforeEachLineInTheOrderInWhichTheyRun) {
  WatchAll();
  // Else is visited after a true branch and leads past End if; a false condition goes straight to
  // the line after Else. End for returns to the body without visiting the head again, while End
  // while does return to its head.
  const struct {
    const char* source;
    const char* visited;
  } kMethods[] = {
      {"", "1 "},
      {"a:=1\n\na:=2", "1 3 4 "},
      {"If (1=1)\na:=1\nElse\na:=2\nEnd if", "1 2 3 6 "},
      {"If (1=2)\na:=1\nElse\na:=2\nEnd if", "1 4 5 6 "},
      {"If (1=2)\na:=1\nEnd if\na:=2", "1 4 5 "},
      {"For ($i;1;2)\na:=$i\nEnd for", "1 2 3 2 3 4 "},
      {"For ($i;2;1)\na:=$i\nEnd for", "1 4 "},
      {"a:=0\nWhile (a<2)\na:=a+1\nEnd while", "1 2 3 4 2 3 4 2 5 "},
      {"a:=0\nRepeat\na:=a+1\nUntil (a=2)", "1 2 3 4 3 4 5 "},
      {"Case of\n:(1=2)\na:=1\n:(1=1)\na:=2\nElse\na:=3\nEnd case", "1 2 4 5 6 9 "},
      {"Case of\n:(1=2)\na:=1\nElse\na:=3\nEnd case", "1 2 5 6 7 "},
      {"Case of\nEnd case\na:=1", "1 3 4 "},
  };
  for (const auto& method : kMethods)
    EXPECT_EQ(Visited(method.source), method.visited) << method.source;
}

TEST_F(LineWatchTest, BeginsAndEndsWhileMethodsRun) {
  AddMethod("Inner", "b:=1\nb:=2");
  // The command isn't known here, so that a line of the outer method begins to watch.
  gLineWatch.Concerns = [](const MethodCode& code, int32_t line) {
    // The source given to Run has the id 0, which tells the outer method from Inner.
    return code.id == 0 && line == 2;
  };
  gLineWatch.BeforeLine = [](MethodFrame&, int32_t line) {
    WatchAll();
    return line;
  };
  gBefore = [](MethodFrame&, int32_t line) {
    if (gVisited.size() > 10) {
      gLineWatch.Concerns = [](const MethodCode&, int32_t) { return false; };
      RelinkLines();
    }
    return line;
  };
  EXPECT_EQ(Visited("a:=0\nInner\nFor ($i;1;5)\na:=a+$i\nEnd for"), "1 2 3 3 4 5 ");
  EXPECT_EQ(Number("a"), 15);
  gBefore = nullptr;
}

TEST_F(LineWatchTest, GoesOnAtAnotherLine) {
  WatchAll();
  gBefore = [](MethodFrame&, int32_t line) { return line == 3 && Number("n") < 2 ? 2 : line; };
  EXPECT_EQ(Visited("n:=0\nn:=n+1\nm:=n\nk:=1"), "1 2 3 3 4 5 ");
  EXPECT_EQ(Number("n"), 2);
  gBefore = [](MethodFrame&, int32_t line) { return line == 2 ? 5 : line; };  // the end
  Run("n:=0\nn:=n+1\nm:=n\nk:=7");
  // k:=7 was passed over, so k keeps the 1 from the method before.
  EXPECT_EQ(Number("k"), 1);
  gBefore = nullptr;
}

TEST_F(LineWatchTest, EndsMethodsThatAreAbortedMeanwhile) {
  WatchAll();
  gBefore = [](MethodFrame&, int32_t line) {
    if (line == 2) PendingRuntimeError() = kAborted;
    return line;
  };
  EXPECT_EQ(Visited("n:=0\nn:=1\nn:=2"), "1 2 ");
  EXPECT_EQ(Number("n"), 0);
  gBefore = nullptr;
}

// Whatever is watched, and wherever that changes, methods come to the same result.
TEST_F(LineWatchTest, ChangesNothingOfWhatMethodsDo) {
  // Fixed seeds repeat the same methods in each run of the test. The watch draws from its own
  // generator, so the number of its questions doesn't alter the sources.
  std::mt19937 random(7);
  static std::mt19937 choices(8);
  const auto any = [&](int32_t count) { return static_cast<int32_t>(random() % count); };
  const auto number = [&](int32_t count) { return std::to_string(any(count)); };
  const std::function<void(std::string&, int32_t)> write = [&](std::string& text, int32_t depth) {
    for (int32_t i = any(4); i >= 0; --i) {
      const std::string condition = "(n%" + std::to_string(2 + any(4)) + "=" + number(3) + ")\n";
      // Below the fourth level only assignments are written, which ends the recursion. Kinds 0, 4
      // and 5 are assignments as well.
      const int32_t kind = depth > 3 ? 0 : any(6);
      if (kind == 1) {
        text += "If " + condition;
        write(text, depth + 1);
        if (any(2)) {
          text += "Else\n";
          write(text, depth + 1);
        }
        text += "End if\n";
      } else if (kind == 2) {
        // The depth is part of the name, so that nested loops don't share a counter.
        const std::string counter = "$c" + std::to_string(depth);
        text += "For (" + counter + ";1;" + number(4) + ")\n";
        write(text, depth + 1);
        text += "End for\n";
      } else if (kind == 3) {
        text += "Case of\n:" + condition;
        write(text, depth + 1);
        if (any(2)) {
          text += ":" + condition;
          write(text, depth + 1);
        }
        if (any(2)) {
          text += "Else\n";
          write(text, depth + 1);
        }
        text += "End case\n";
      } else {
        // Read from left to right this is (n*3+c)%65521, which keeps n small enough to stay exact.
        text += "n:=n*3+" + number(100) + "%65521\n";
      }
    }
  };
  for (int32_t round = 0; round < 60; ++round) {
    std::string source;
    write(source, 0);
    // An empty watch gives the plain result that the watched run must match from the same start.
    gLineWatch = {};
    RelinkLines();
    Set("n", RealValue(round));
    Run(source);
    const double plain = Number("n");

    gLineWatch.Concerns = [](const MethodCode& code, int32_t line) {
      return choices() % 3 != 0 && IsCode(code, line);
    };
    gLineWatch.BeforeLine = [](MethodFrame&, int32_t line) {
      // Relinking in the middle of a run asks Concerns again, whose answers are drawn anew, so
      // lines become watched or unwatched while loops and branches are open.
      if (choices() % 4 == 0) RelinkLines();
      return line;
    };
    Set("n", RealValue(round));
    Run(source);
    ASSERT_EQ(Number("n"), plain) << source;
  }
}

TEST_F(LineWatchTest, EvaluatesInThePlaceOfAMethodWithoutATrace) {
  AddMethod("Endless", "While (1=1)\nEnd while");
  AddMethod("Change", "OK:=7\n$0:=$1*2");
  AddMethod("Inner", "$own:=2\n$own:=3");
  static MethodFrame* outer = nullptr;
  static std::string values;
  const auto evaluate = [](MethodFrame* frame, const char* text) {
    OwnedHandle tokens = NewTokenStream();
    EXPECT_TRUE(TokenizeLine({}, tokens.get(), text));
    OwnedValue value;
    const int32_t error = EvaluateInContext(frame, tokens.get(), value);
    return error ? "E" + std::to_string(error) : std::to_string(int(ValueToReal(value)));
  };
  static const auto evaluateIn = evaluate;
  WatchAll();
  gBefore = [](MethodFrame& frame, int32_t line) {
    if (IsEvaluating()) return line;
    if (frame.code->id == 0) outer = &frame;
    if (frame.code->id == 0 || line != 2) return line;
    PendingRuntimeError() = 0;
    for (const char* text : {"$own", "Change($own)", "OK", "1+nothing{5}", "Endless"})
      values += evaluateIn(&frame, text) + " ";
    values += evaluateIn(outer, "$mine");
    return line;
  };
  Set("OK", RealValue(1));
  Run("$mine:=40\nInner\nb:=$mine");
  // $own is 2 and Change doubles it to 4. Change also sets OK to 7, yet OK reads 1 right after, so
  // an evaluation must put it back.
  EXPECT_EQ(values.substr(0, 6), "2 4 1 ");
  // Endless is ended with an error whose digits are 32001, and $mine is still found in the outer
  // frame after that.
  EXPECT_EQ(values.substr(values.size() - 8), "32001 40");
  EXPECT_EQ(Number("b"), 40);
  EXPECT_EQ(Number("OK"), 1);
  EXPECT_EQ(PendingRuntimeError(), 0);
  gBefore = nullptr;
}

}  // namespace
}  // namespace zv
