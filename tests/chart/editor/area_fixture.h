// A page in a window, and a user who works there.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "chart/document/chart_change.h"
#include "chart/editor/chart_area.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_test.h"
#include "platform/ui/ui_host.h"
#include "tests/support/test_places.h"
#include "tests/toolbox/core/test_resources.h"
#include "tests/toolbox/views/frames/window_fixture.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/look/mac_look.h"
#include "toolbox/core/startup.h"

namespace zv {

// Soft edges differ by what nobody sees when only a piece of them is drawn.
inline bool LookSame(CGrafPtr a, CGrafPtr b, const Rect& all) {
  // Two pictures pass when at most 30 dots differ by more than 40 in one of their three colour
  // bytes. Smaller differences of a dot aren't counted.
  constexpr int kTolerance = 40, kMostDots = 30;
  int differing = 0;
  for (int16_t v = all.top; v < all.bottom; ++v) {
    const Rect row{v, all.left, int16_t(v + 1), all.right};
    // Single dots are read just for rows whose hashes differ.
    if (DrawTestHash(a, row) == DrawTestHash(b, row)) continue;
    for (int h = all.left; h < all.right; ++h) {
      const uint32_t one = DrawTestPixel(a, h, v), other = DrawTestPixel(b, h, v);
      differing += std::ranges::any_of(std::array{0, 8, 16}, [&](int part) {
        return std::abs(int(one >> part & 0xFF) - int(other >> part & 0xFF)) > kTolerance;
      });
    }
  }
  return differing <= kMostDots;
}

class ChartAreaTest : public ServedWindowTest {
 protected:
  // The toolbox has to run before the base class sets up, and the window gets its size before the
  // area is placed in it. TearDown goes the other way and shuts the toolbox last.
  void SetUp() override {
    InstallBridge();
    InstallLooks();
    ToolboxInit(nullptr);
    ServedWindowTest::SetUp();
    OpenTestResources();
    window->SetSize(660, 440, Redraw::kLater);
    area = new ChartArea({window->GetWindowRef(), {0, 0, 440, 660}}, {.isWindow = true});
    Serve();
  }
  void TearDown() override {
    ServedWindowTest::TearDown();
    ToolboxShutdown();
  }

  // As the program hands them to areas.
  void ServeKeys() {
    constexpr Rect kWindow{0, 0, 440, 660};
    EventRecord event;
    // Ends after three waits in a row without an event; an event starts the count again. The empty
    // ones go to the window's handler too, so it gets its idle time.
    for (int quiet = 0; quiet < 3;) {
      quiet = WaitNextEvent(kEveryEvent, &event, 10, nullptr) ? 0 : quiet + 1;
      if (event.what != kKeyDown || quiet != 0) {
        events.Handle({window.get()}, event);
        continue;
      }
      const StPort port(GetWindowPort(window->GetWindowRef()));
      ClipRect(&kWindow);  // areas draw nothing beside it
      // A key press goes past the window's handler straight to the area, as a page event with the
      // window's whole rectangle as its place.
      area->HandlePageEvent(
          {window->GetWindowRef(), kWindow},
          {event.what, static_cast<intptr_t>(event.message), event.when, {}, event.modifiers});
    }
    EXPECT_EQ(UiFailure(), "");
  }
  void Key(std::string_view key) {
    UiKey(key);
    ServeKeys();
  }
  void Type(std::string_view text) {
    UiType(text);
    ServeKeys();
  }

  ChartDocument& Page() { return area->GetDocument(); }
  // Of a point of the page, in the window.
  VPoint InWindow(int h, int v) {
    // Page units grow upwards and dots downwards, so v is taken from the top while h is added to
    // the left.
    const Point place =
        area->PlaceInWindow().ToPort(DocPoint{Page().GetSize().extent.top - v * kUnitsPerPixel,
                                              Page().GetSize().extent.left + h * kUnitsPerPixel});
    return {place.h, place.v};
  }
  void Click(int h, int v, uint16_t modifiers = 0, int clicks = 1) {
    const VPoint place = InWindow(h, v);
    UiClick(window->GetWindowRef(),
            {static_cast<int16_t>(place.GetY()), static_cast<int16_t>(place.GetX())}, modifiers,
            clicks);
    Serve();
  }
  void Drag(VPoint from, VPoint to, uint16_t modifiers = 0) {
    // UiDrag takes places on the screen, where the window begins at 100, 100, while UiClick above
    // is given the window and a place in it.
    const auto global = [&](const VPoint& at) {
      const VPoint place = InWindow(at.GetX(), at.GetY());
      return Point{static_cast<int16_t>(place.GetY() + 100),
                   static_cast<int16_t>(place.GetX() + 100)};
    };
    UiDrag(global(from), global(to), modifiers);
    Serve();
  }
  VRect BoundsOf(const ChartObject& object) { return area->ToPage(object.bounds); }
  uint64_t Shown() { return DrawTestHash(GetWindowPort(window->GetWindowRef()), {0, 0, 440, 660}); }
  void Shot(const std::string& name) {
    // Pictures are written when ZV_SHOTS names a folder; without it the tests leave none.
    const char* folder = std::getenv("ZV_SHOTS");
    if (folder) UiShot(std::string(folder) + "/" + name + ".png", window->GetWindowRef());
  }

  // What was redrawn until now. Otherwise there are pictures of both, with this name.
  bool LooksAsDrawnAnew(const std::string& name) {
    // Keeps a copy of what stands in the window, has all of it drawn again and compares. A
    // difference is a trace that a partial redraw left, or something it missed.
    constexpr Rect kAll{0, 0, 440, 660};
    const CGrafPtr port = GetWindowPort(window->GetWindowRef());
    const OwnedWorld before = MakeWorld(kAll);
    CopyBits(GetPortBitMapForCopyBits(port), GetPortBitMapForCopyBits(before.get()), &kAll, &kAll,
             0, nullptr);
    InvalWindowRect(window->GetWindowRef(), &kAll);
    Serve();
    if (LookSame(port, before.get(), kAll)) return true;
    const char* folder = std::getenv("ZV_SHOTS");
    if (folder) DrawTestPNG(before.get(), std::string(folder) + "/" + name + "-before.png");
    Shot(name + "-after");
    return false;
  }

  ChartArea* area = nullptr;
};

}  // namespace zv
