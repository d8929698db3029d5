// The toolbox's areas in a dialog of the real program.
#include "tests/app/gallery.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>
#include <string>

namespace zv {
namespace {

constexpr char kDatabase[] =
    "database \"Gallery\"\n"
    "table 1 \"Firms\"\n"
    "  field 1 \"Name\" alpha 20\n"
    "user 1 \"Designer\"\n"
    "user 2 \"Administrator\"\n";

// The steps must close the dialog themselves and end with a line break: the script then waits
// until the gallery is gone and quits the client, and only after that are the values read.
std::string PlayInGallery(std::string_view steps) {
  const ServerProcess server(kDatabase);
  std::string script =
      "wait \"Firms\"\n"
      "menu 1801 1\n"
      "wait \"Gallery\"\n";
  script += steps;
  ExpectCleanRun(RunGallery(server, script + "gone \"Gallery\"\nkey cmd+q\n"));
  return ReadGalleryValues();
}

TEST(Gallery, StandsBetweenTheFieldsOfADialog) {
  // Width first gets 120, as the x is refused, and the 7 typed after coming back replaces it.
  // "two!" shows that the menu's step took back "one" and that typing went on behind "two" after
  // the alert. 202 is kRight; Bold, Side and Kind are empty and have no line.
  EXPECT_EQ(PlayInGallery(R"(
type "f"
click obj "tools" "Width"
type "12x0"                      # the x is refused
png gallery1.png
key tab                          # stores it, and leaves the area
type "abc"
key cmd+z                        # nothing in the area
type "last"
key shift+tab                    # back to where the user was
type "7"
click obj "tools" "Name"
type "one"
menu 1701 1
type "two"
click obj "tools" "Alert"
png gallery2.png
key return
type "!"                         # where he was before the alert
click obj "tools" "Right"
click obj "bOK"
)"),
            "first=f\nlast=last\nWidth=7\nName=two!\nAlignment=202\n");
}

TEST(Gallery, OffersListsAndGrids) {
  // The row first chosen for Side gives way to Left, which "le" finds. Kind keeps "other", though
  // no row has it. 201 is kLeft, which holds without a click. The pictures alone show the fill and
  // the pattern, as CloseArea doesn't write them.
  EXPECT_EQ(PlayInGallery(R"(
click obj "tools" "Side"
key down
key down
png gallery3.png
key return
click obj "tools" "Side"         # characters look for a row, and the tab key takes it
type "le"
key tab
click obj "tools" "Kind"
type "other"
click obj "tools" "Fill"
key right
key right
png gallery4.png
key return
click obj "tools" "Pattern"
png gallery5.png
key escape
click obj "tools" "Menu"
png gallery6.png
popup "Bold"
move obj "tools" "Line"
idle 60
png gallery7.png
clip "pasted"
popup "Paste"                    # under the mouse
click obj "tools" "Name" right
png gallery8.png
click obj "tools" "Close"
)"),
            "Name=pasted\nBold=1\nSide=Left\nKind=other\nAlignment=201\n");
}

TEST(Gallery, LeavesTheKeysToItsDialogWhenItEnds) {
  // With the area gone, the dialog's Closing writes the file, so no command has a line, not even
  // Alignment. The tab key goes from first straight to last, where the "!" lands.
  EXPECT_EQ(PlayInGallery(R"(
click obj "tools" "Width"
click obj "tools" "End"          # the whole area
click obj "first"
key tab                          # where it was there is no stop
type "!"
key return
)"),
            "last=!\n");
}

// A user who does anything, while the commands of the dialog delete what has sent them. The test is
// short; ZV_RANDOM_STEPS=10000 makes it long.
std::string RandomSteps(unsigned seed, int count) {
  // There is no cmd+q here, as the client must outlive the steps. Return and escape may close the
  // dialog, which then opens again.
  constexpr const char* kKeys[] = {"tab",         "shift+tab", "return",   "escape", "left",
                                   "right",       "up",        "down",     "home",   "end",
                                   "space",       "delete",    "cmd+z",    "cmd+a",  "cmd+v",
                                   "cmd+shift+z", "cmd+x",     "pagedown", "f5"};
  constexpr const char* kManners[] = {"", "", "", " right", " shift", " x2", " cmd"};
  // The steps depend on the seed alone, and a larger count only adds more at their end, so a
  // failed run can be played again.
  std::mt19937 random(seed);
  const auto below = [&](size_t end) { return static_cast<int>(random() % end); };
  const auto place = [&] {  // the dialog, and somewhat around it
    return std::to_string(230 + below(540)) + ' ' + std::to_string(150 + below(420));
  };
  std::string steps;
  for (int i = 0; i < count; ++i) {
    switch (below(8)) {
      case 0:
      case 1:
      case 2: steps += "click @ " + place() + kManners[below(std::size(kManners))]; break;
      case 3:
      case 4: steps += std::string("key ") + kKeys[below(std::size(kKeys))]; break;
      case 5: steps += "drag @ " + place() + ' ' + place() + " steps 3"; break;
      case 6: steps += std::string("wheel ") + (below(2) ? "2" : "-2"); break;
      default: steps += std::string("type \"") + static_cast<char>('0' + below(10)) + '"';
    }
    steps += '\n';
  }
  return steps;
}

TEST(Gallery, NothingIsLeftBehindByAnyUser) {
  constexpr int kStepsOfRun = 500, kUsual = 250;
  const char* const wanted = std::getenv("ZV_RANDOM_STEPS");
  const ServerProcess server(kDatabase);
  unsigned seed = 1;
  // 1200 steps make runs of 500, 500 and 200 with the seeds 1 to 3. Without the variable there is
  // one run of 250.
  for (int left = wanted ? std::atoi(wanted) : kUsual; left > 0; left -= kStepsOfRun) {
    const std::string steps = RandomSteps(seed, std::min(left, kStepsOfRun));
    ExpectCleanRun(
        RunRestlessGallery(server, "wait \"Firms\"\nmenu 1801 1\nwait \"Gallery\"\n" + steps));
    // Stops at the first bad run, before the seed is raised, so the message names the run that
    // failed.
    if (testing::Test::HasFailure()) FAIL() << "seed " << seed;
    ++seed;
  }
}

}  // namespace
}  // namespace zv
