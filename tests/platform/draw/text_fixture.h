#pragma once

#include <gtest/gtest.h>

#include <string_view>

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"

namespace zv {

// A current port of 200 x 100 white pixels that count as shown.
class TextPortTest : public testing::Test {
 protected:
  TextPortTest() {
    DrawSetPortVisible(fPort, nullptr);
    SetPort(fPort);
  }
  ~TextPortTest() override { DisposePort(fPort); }

  CGrafPtr fPort = DrawMakeWindowPort(200, 100);
};

inline std::string_view ViewOf(ConstStr255Param text) {
  return {reinterpret_cast<const char*>(text + 1), text[0]};
}

}  // namespace zv
