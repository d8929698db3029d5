/*
 * Shows two help tips and checks what reaches the application's callback: the selector, the text,
 * the frame and the optional place.
 */
#include "toolbox/screen/help_tip.h"

#include <gtest/gtest.h>

#include <string>

#include "toolbox/core/startup.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

std::string gLog;

TEST(HelpTipTest, TheApplicationShowsIt) {
  ToolboxInit([](int16_t selector, HostCallBlock* call) {
    const Rect& frame = *reinterpret_cast<Rect*>(call->long1);
    // long1 carries the frame's address. long2 tells whether a place was given; if so, long3 is
    // its horizontal part, 4 here.
    gLog = std::to_string(selector) + " " + std::string(PView(call->text)) + " " +
           std::to_string(frame.right) + " " + std::to_string(call->long2 ? call->long3 : -1);
  });
  const Point place{3, 4};
  ShowHelpTip(VStr<31>("Tip"), {1, 2, 30, 40});
  EXPECT_EQ(gLog, "-305 Tip 40 -1");
  ShowHelpTip(VStr<31>("Tip"), {1, 2, 30, 40}, &place);
  EXPECT_EQ(gLog, "-305 Tip 40 4");
  ToolboxShutdown();
}

}  // namespace
}  // namespace zv
