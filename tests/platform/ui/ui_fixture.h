// A headless screen for one test, and its events.
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/ui/ui_events.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"

namespace zv {

class UiTest : public testing::Test {
 protected:
  void SetUp() override { UiTestStart(); }
  void TearDown() override { EXPECT_EQ(UiFailure(), ""); }

  // The next event of these kinds; a null event when there is none within ten seconds.
  static EventRecord Next(uint16_t mask = kEveryEvent) {
    EventRecord record;
    const uint32_t end = TickCount() + 600;
    while (!WaitNextEvent(mask, &record, 60, nullptr) && TickCount() < end) {
    }
    return record;
  }

  // What is in the queue now, without nulls.
  static std::vector<EventRecord> TakeAll(uint16_t mask = kEveryEvent) {
    std::vector<EventRecord> records;
    for (EventRecord record; WaitNextEvent(mask, &record, 0, nullptr);) records.push_back(record);
    return records;
  }

  static WindowRef MakeWindow(Rect content, uint32_t windowClass = kDocumentWindow,
                              uint32_t attributes = kWindowCloseBox | kWindowFullZoom |
                                                    kWindowCollapseBox | kWindowResizable) {
    WindowRef window;
    EXPECT_EQ(CreateNewWindow(windowClass, attributes, &content, &window), 0);
    return window;
  }

  static WindowRef ShowNew(Rect content, uint32_t windowClass = kDocumentWindow) {
    const WindowRef window = MakeWindow(content, windowClass);
    ShowWindow(window);
    return window;
  }

  static Rect ContentOf(WindowRef window) {
    Rect content;
    EXPECT_EQ(GetWindowBounds(window, kWindowContentRgn, &content), 0);
    return content;
  }
};

}  // namespace zv
