#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "platform/ui/ui_events.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/window_host.h"
#include "toolbox/views/frames/window.h"
#include "toolbox/views/frames/window_events.h"

namespace zv {

// A window whose frames get what the user does.
class ServedWindowTest : public testing::Test {
 protected:
  void SetUp() override {
    UiTestStart();
    gWindowHost.IsActive = [](WindowRef) { return true; };
    window =
        std::make_unique<VWindow>(nullptr, ToolboxWindow::kDocument, WindowBoxes{true, true, true});
    window->SetPosition(100, 100, Redraw::kLater);
    window->SetSize(300, 200, Redraw::kLater);
    window->SetVisible(true);
  }

  void TearDown() override { window.reset(); }  // before what its frames write to

  // What the script asks for reaches the window.
  void Serve() {
    EventRecord event;
    for (int quiet = 0; quiet < 3;) {
      quiet = WaitNextEvent(kEveryEvent, &event, 10, nullptr) ? 0 : quiet + 1;
      events.Handle({window.get()}, event);
    }
    EXPECT_EQ(UiFailure(), "");
  }
  void Type(std::string_view text) {
    UiType(text);
    Serve();
  }
  void Key(std::string_view key) {
    UiKey(key);
    Serve();
  }

  std::unique_ptr<VWindow> window;
  WindowEvents events{nullptr};
};

}  // namespace zv
