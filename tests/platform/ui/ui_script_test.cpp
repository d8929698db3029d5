// Scripts that play the user.
#include <filesystem>
#include <fstream>

#include "platform/ui/ui_dialogs.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_scrap.h"
#include "tests/platform/ui/ui_fixture.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

using ScriptTest = UiTest;

WindowRef ShowTitled(ConstStr255Param title, Rect content) {
  WindowRef window;
  CreateNewWindow(kDocumentWindow, kWindowCloseBox, &content, &window);
  SetWTitle(window, title);
  ShowWindow(window);
  return window;
}

// A small program: a click in "First" opens "Second", whose close box ends it. Answers what was
// typed.
std::string RunProgram() {
  // Collects characters from key presses until a close box is tracked to its end. The loop has no
  // other way out, so whoever runs it must supply the input that closes a window.
  std::string typed;
  ShowTitled("First"_p, {100, 100, 200, 300});
  for (;;) {
    EventRecord event;
    WaitNextEvent(kEveryEvent, &event, 10, nullptr);
    WindowRef window = nullptr;
    if (event.what == kKeyDown) typed += static_cast<char>(event.message);
    // Null events from the 10-tick wait, key presses and releases all go back to waiting here,
    // which gives the script time to take its next step.
    if (event.what != kMouseDown) continue;
    // TrackGoAway answers false when the button is let go elsewhere, and then the program runs on.
    if (FindWindow(event.where, &window) == kInGoAway && TrackGoAway(window, event.where))
      return typed;
    // Point is v before h, while the script writes h before v inside the window: "click 10 20" in
    // content at 100, 100 becomes v 120, h 110.
    if (event.where == (Point{120, 110})) ShowTitled("Second"_p, {250, 250, 350, 450});
  }
}

TEST_F(ScriptTest, FollowsTheProgramAsItGoes) {
  const std::string tree = TestHomeFolder() + "/tree.txt", shot = TestHomeFolder() + "/shot.png";
  // The last click is in screen coordinates: h 263, v 239 lies 13 right of the left edge of
  // "Second" and 11 above its content, in the close box.
  ASSERT_TRUE(
      UiRun("click \"First\" 10 20   # opens the other one\n"
            "wait \"Second\"\n"
            "type \"a \\ b\"\n"
            "tree " +
            tree + "\npng " + shot +
            " \"Second\"\n"
            "click @ 263 239\n"));
  EXPECT_EQ(RunProgram(), "a \\ b");
  std::ifstream file(tree);
  std::string first;
  std::getline(file, first);
  // The line gives left, top, right, bottom, so {250, 250, 350, 450} reads 250 250 450 350.
  EXPECT_EQ(first, "window 6 \"Second\" 250 250 450 350 active");
  EXPECT_TRUE(std::filesystem::exists(shot));
}

TEST_F(ScriptTest, PreparedAnswersShowNoDialog) {
  // Answers are used up in the order of the script, one for each alert.
  UiRun("alert 2\nalert 3");
  int16_t button;
  for (const int16_t expected : {2, 3}) {
    StandardAlert(kNoteAlert, "Well?"_p, nullptr, nullptr, &button);
    EXPECT_EQ(button, expected);
  }
}

TEST_F(ScriptTest, AnotherProgramFillsTheClipboard) {
  UiRun("clip \"from outside\"");
  // No event loop runs in this test, so the script is finished here before the clipboard is read.
  UiFinish();
  ScrapRef scrap;
  GetCurrentScrap(&scrap);
  int32_t size = 0;
  EXPECT_EQ(GetScrapFlavorSize(scrap, "TEXT"_4, &size), 0);
  EXPECT_EQ(size, 12);
}

TEST(ScriptFailure, IsTold) {
  struct Case {
    const char* script;
    const char* reason;
  };
  for (const Case& c : {Case{"wait \"Nowhere\"", "nothing to act on"},
                        {"menu \"File\" \"Open\"", "no menu \"File\""},
                        {"png out.png \"Nowhere\"", "no window \"Nowhere\""}}) {
    UiTestStart();
    // The script itself is well formed, so UiRun accepts it. The failure appears while it plays
    // and is handed out by UiFinish.
    ASSERT_TRUE(UiRun(c.script));
    EXPECT_NE(UiFinish().find(c.reason), std::string::npos) << UiFailure();
  }
  // An unknown command is refused at once, before anything is played.
  EXPECT_FALSE(UiRun("dance"));
}

TEST(ScriptFailureDeathTest, EndsAWholeRun) {
  // In this style the child process runs the test again from its start, so it writes the script
  // file for itself before it reaches the exit.
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  const std::string path = TestHomeFolder() + "/script.txt";
  std::ofstream(path) << "clock virtual\nwait \"Nowhere\"\n";
  const auto run = [&path] {
    HostStart({.headless = true, .script = path});
    // Nobody closes "First", so this loop would never return. The process ends through the failing
    // wait, with code 1 and the command's name in the error output.
    RunProgram();
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(1), "wait");
}

}  // namespace
}  // namespace zv
