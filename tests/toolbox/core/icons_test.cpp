/*
 * Prepares drawing tests by opening the test resources and making a 32-bit offscreen world, which
 * is disposed of after each test.
 */
#include "toolbox/core/icons.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/draw_bits.h"
#include "platform/draw_icon.h"
#include "platform/draw_picture.h"
#include "platform/draw_port.h"
#include "platform/draw_stored.h"
#include "platform/draw_test.h"
#include "platform/fonts.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/hooks.h"

namespace zv {
namespace {

class IconsTest : public testing::Test {
 protected:
  void SetUp() override {
    OpenTestResources();
    // A Rect is given as top, left, bottom, right: 300 wide and 60 high.
    const Rect bounds{0, 0, 60, 300};
    ASSERT_EQ(NewGWorld(&port, 32, &bounds, nullptr, nullptr, 0), 0);
    SetGWorld(port, nullptr);
    // The font calls act on the current port, so SetGWorld comes first.
    TextFont(kApplicationFont);
    TextSize(12);
  }
  void TearDown() override { DisposeGWorld(port); }
  GWorldPtr port;
};

}  // namespace
}  // namespace zv
