// The toolbox's areas in a dialog of the real program.
#include "tests/app/gallery.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

constexpr char kDatabase[] =
    "database \"Gallery\"\n"
    "table 1 \"Firms\"\n"
    "  field 1 \"Name\" alpha 20\n"
    "user 1 \"Designer\"\n"
    "user 2 \"Administrator\"\n";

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

}  // namespace
}  // namespace zv
