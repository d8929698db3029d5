// The screen after a change, beside cairo painting the same pictures into the same place.
#include <benchmark/benchmark.h>
#include <cairo.h>

#include <vector>

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_windows.h"

namespace {

constexpr int kWindows = 12;
constexpr int16_t kWidth = 1280, kHeight = 800;

// Windows cascade by 25 pixels and share one size. The front one, window 11, starts at 30 + 11 *
// 25 = 305 and ends at 755 down and 1005 across, inside the 1280 by 800 screen.
zv::Rect PlaceOf(int window) {
  const auto at = static_cast<int16_t>(30 + window * 25);
  return {at, at, static_cast<int16_t>(at + 450), static_cast<int16_t>(at + 700)};
}

class Desktop {
 public:
  Desktop() {
    zv::HostStart({.width = kWidth, .height = kHeight, .headless = true});
    for (int i = 0; i < kWindows; ++i) {
      const zv::Rect place = PlaceOf(i);
      // Each pass overwrites fFront, so after the loop it holds the window made last, which is the
      // one that lies at PlaceOf(kWindows - 1).
      zv::CreateNewWindow(zv::kDocumentWindow, zv::kWindowCloseBox, &place, &fFront);
      zv::ShowWindow(fFront);
    }
    // The first showing of all twelve windows happens here, outside the timed loops.
    zv::HostPresent(true);
  }
  ~Desktop() {
    while (zv::WindowRef window = zv::GetWindowList()) zv::DisposeWindow(window);
  }
  zv::WindowRef Front() const { return fFront; }

 private:
  zv::WindowRef fFront = nullptr;
};

class CairoDesktop {
 public:
  CairoDesktop() {
    // 472 rows are the 450 of PlaceOf and 22 more above them, which Show allows for by painting
    // each surface at top - 22.
    for (int i = 0; i < kWindows; ++i)
      fWindows.push_back(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 700, 472));
  }
  ~CairoDesktop() {
    for (cairo_surface_t* window : fWindows) cairo_surface_destroy(window);
    cairo_surface_destroy(fScreen);
  }
  // Repaints one part of the screen from nothing: the background, then the windows from back to
  // front, so that later ones cover earlier ones. Only the last window is shifted by `moved`.
  void Show(const zv::Rect& changed, int moved) {
    cairo_t* cr = cairo_create(fScreen);
    cairo_rectangle(cr, changed.left, changed.top, changed.right - changed.left,
                    changed.bottom - changed.top);
    // From here on each paint touches the changed rectangle alone, though all twelve windows are
    // still gone through.
    cairo_clip(cr);
    cairo_set_source_rgb(cr, 0.3, 0.4, 0.5);
    cairo_paint(cr);
    for (int i = 0; i < kWindows; ++i) {
      const int shift = i == kWindows - 1 ? moved : 0;
      cairo_set_source_surface(cr, fWindows[static_cast<size_t>(i)], PlaceOf(i).left + shift,
                               PlaceOf(i).top - 22);
      cairo_paint(cr);
    }
    cairo_destroy(cr);
  }

 private:
  std::vector<cairo_surface_t*> fWindows;
  cairo_surface_t* fScreen = cairo_image_surface_create(CAIRO_FORMAT_RGB24, kWidth, kHeight);
};

void MoveFrontWindow(benchmark::State& state) {
  const Desktop desktop;
  const zv::Rect place = PlaceOf(kWindows - 1);
  int16_t moved = 0;
  for (auto _ : state) {
    // Flips between 0 and 1, so each pass really moves the window by one pixel and there is a
    // change to show.
    moved = static_cast<int16_t>(moved ^ 1);
    zv::MoveWindow(desktop.Front(), static_cast<int16_t>(place.left + moved), place.top, false);
    zv::HostPresent(true);
  }
}
BENCHMARK(MoveFrontWindow)->Unit(benchmark::kMicrosecond);

void MoveFrontWindow_Cairo(benchmark::State& state) {
  CairoDesktop desktop;
  // Has to cover the window at both of its places: 22 rows more at the top and one column more at
  // the right, which gives rows 283 to 755 and columns 305 to 1006.
  zv::Rect changed = PlaceOf(kWindows - 1);
  changed.top = static_cast<int16_t>(changed.top - 22);
  changed.right = static_cast<int16_t>(changed.right + 1);
  int moved = 0;
  for (auto _ : state) desktop.Show(changed, moved ^= 1);
}
BENCHMARK(MoveFrontWindow_Cairo)->Unit(benchmark::kMicrosecond);

constexpr zv::Rect kTyped{100, 100, 116, 110};

void ShowTypedCharacter(benchmark::State& state) {
  const Desktop desktop;
  zv::SetPortWindowPort(desktop.Front());
  for (auto _ : state) {
    // Inverting changes the pixels on each pass, where drawing the same character again would
    // leave them as they were.
    zv::InvertRect(&kTyped);
    zv::HostPresent(true);
  }
}
BENCHMARK(ShowTypedCharacter)->Unit(benchmark::kMicrosecond);

void ShowTypedCharacter_Cairo(benchmark::State& state) {
  CairoDesktop desktop;
  // The same spot as kTyped, in coordinates of the screen: the front window starts at 305, and 305
  // + 100 = 405. It is 10 wide and 16 high.
  for (auto _ : state) desktop.Show({405, 405, 421, 415}, 0);
}
BENCHMARK(ShowTypedCharacter_Cairo)->Unit(benchmark::kMicrosecond);

}  // namespace
