/*
 * Checks that system alerts show a button and wait for it, whatever kind of window is already
 * open. Shown scripts the answer first, then calls the alert and returns the window tree that the
 * script wrote while the alert was up. TearDown requires that no script failed and no window is
 * left.
 */
#include "shell/system_alerts.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <string>

#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/grow_zone.h"
#include "toolbox/core/last_error.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

class SystemAlertsTest : public testing::Test {
 protected:
  void SetUp() override {
    UiTestStart();
    OpenTestResources();
    InstallSystemAlerts();
  }
  void TearDown() override {
    EXPECT_EQ(UiFailure(), "");
    EXPECT_EQ(GetWindowList(), nullptr);
  }
};

// The windows while the alert waits for its button.
template <class Show>
std::string Shown(const Show& show) {
  const std::string path = TestHomeFolder() + "/tree.txt";
  // Has to come before show(), which doesn't return until the button is pressed: the script writes
  // the tree first and then presses return.
  EXPECT_TRUE(UiRun("tree \"" + path + "\"\nkey return"));
  show();
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

TEST_F(SystemAlertsTest, WaitForTheirButton) {
  const std::string button = "button \"OK\"";
  EXPECT_NE(Shown(MemoryLowAlert).find(button), std::string::npos);
  EXPECT_EQ(LastError, kMemoryLowError);
  EXPECT_NE(Shown([] { gDialogHost.MemoryIsLow(900); }).find(button), std::string::npos);
  EXPECT_NE(Shown([] { StandardAlertMessage("No network"); }).find(button), std::string::npos);

  const Rect bounds{100, 100, 200, 200};
  // The alert must also get its key while a floating or a modal window is open.
  for (const uint32_t other : {kFloatingWindow, kModalWindow}) {
    WindowRef window;
    CreateNewWindow(other, 0, &bounds, &window);
    ShowWindow(window);
    EXPECT_NE(Shown(MemoryLowAlert).find(button), std::string::npos);
    DisposeWindow(window);
  }
}

// Passes if the call returns and TearDown finds no window.
TEST_F(SystemAlertsTest, GoOnWithoutADialogThatIsMissing) { gDialogHost.MemoryIsLow(1); }

}  // namespace
}  // namespace zv
