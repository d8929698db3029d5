/*
 * Times shapes, copying, scrolling and picture playback in offscreen images, with cairo doing
 * several of the same beside them. A World makes itself the current port, and the drawing calls
 * name no target, so they draw into the World made last. Where a benchmark takes arguments, BoxOf
 * turns the first into a small or a large box.
 */
#include <benchmark/benchmark.h>
#include <cairo.h>

#include <memory>
#include <string>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"

namespace {

using zv::operator""_p;

constexpr zv::Rect kWindow{0, 0, 700, 1000};
// The order is top, left, bottom, right: the cell is 120 wide and 16 high, the form 900 wide and
// 600 high.
constexpr zv::Rect kCell{100, 100, 116, 220}, kForm{50, 50, 650, 950};

class World {
 public:
  explicit World(int16_t depth = 32) {
    zv::NewGWorld(&fPort, depth, &kWindow, nullptr, nullptr, 0);
    zv::SetGWorld(fPort, nullptr);
  }
  ~World() { zv::DisposeGWorld(fPort); }
  const zv::BitMap* Map() const { return zv::GetPortBitMapForCopyBits(fPort); }

 private:
  zv::GWorldPtr fPort = nullptr;
};

// The known library on an image of the same size and pixels.
class Cairo {
 public:
  Cairo()
      : fSurface(cairo_image_surface_create(CAIRO_FORMAT_RGB24, kWindow.right, kWindow.bottom)),
        fCairo(cairo_create(fSurface)) {
    // Without antialiasing an edge pixel is either painted or left alone, so no blending is timed.
    cairo_set_antialias(fCairo, CAIRO_ANTIALIAS_NONE);
    cairo_set_source_rgb(fCairo, 1, 1, 1);
    cairo_paint(fCairo);
    cairo_set_source_rgb(fCairo, 0, 0, 0);
  }
  ~Cairo() {
    cairo_destroy(fCairo);
    cairo_surface_destroy(fSurface);
  }
  operator cairo_t*() const { return fCairo; }
  cairo_surface_t* Surface() const { return fSurface; }

 private:
  cairo_surface_t* fSurface;
  cairo_t* fCairo;
};

const zv::Rect& BoxOf(const benchmark::State& state) { return state.range(0) ? kForm : kCell; }

void FillRectangle(benchmark::State& state) {
  const World world;
  for (auto _ : state) zv::PaintRect(&BoxOf(state));
}
BENCHMARK(FillRectangle)->Arg(0)->Arg(1);

void FillRectangle_Cairo(benchmark::State& state) {
  const Cairo cairo;
  const zv::Rect& box = BoxOf(state);
  for (auto _ : state) {
    cairo_rectangle(cairo, box.left, box.top, box.right - box.left, box.bottom - box.top);
    // Filling also clears the path, so each pass has to add its rectangle again.
    cairo_fill(cairo);
  }
}
BENCHMARK(FillRectangle_Cairo)->Arg(0)->Arg(1);

void FillOval(benchmark::State& state) {
  const World world;
  for (auto _ : state) zv::PaintOval(&BoxOf(state));
}
BENCHMARK(FillOval)->Arg(0)->Arg(1);

void FillOval_Cairo(benchmark::State& state) {
  const Cairo cairo;
  const zv::Rect& box = BoxOf(state);
  for (auto _ : state) {
    cairo_save(cairo);
    cairo_translate(cairo, (box.left + box.right) / 2.0, (box.top + box.bottom) / 2.0);
    // The oval is a unit circle stretched to the box. For kCell the centre is (160, 108) and the
    // scales are 60 and 8.
    cairo_scale(cairo, (box.right - box.left) / 2.0, (box.bottom - box.top) / 2.0);
    cairo_arc(cairo, 0, 0, 1, 0, 6.2831853);
    // The path keeps the shape it got under the scaling, so the matrix can go back before the
    // fill. Without the restore, the next pass would scale on top of this one.
    cairo_restore(cairo);
    cairo_fill(cairo);
  }
}
BENCHMARK(FillOval_Cairo)->Arg(0)->Arg(1);

void Wedge(benchmark::State& state) {  // of a pie chart
  const World world;
  for (auto _ : state) zv::PaintArc(&BoxOf(state), 30, 100);
}
BENCHMARK(Wedge)->Arg(0)->Arg(1);

void Line(benchmark::State& state) {
  const World world;
  const zv::Rect& box = BoxOf(state);
  for (auto _ : state) {
    // LineTo starts at the pen and leaves it at the far end, so the pen must be set back in each
    // pass.
    zv::MoveTo(box.left, box.top);
    zv::LineTo(box.right, box.bottom);
  }
}
BENCHMARK(Line)->Arg(0)->Arg(1);

void Line_Cairo(benchmark::State& state) {
  const Cairo cairo;
  const zv::Rect& box = BoxOf(state);
  cairo_set_line_width(cairo, 1);
  for (auto _ : state) {
    cairo_move_to(cairo, box.left, box.top);
    cairo_line_to(cairo, box.right, box.bottom);
    cairo_stroke(cairo);
  }
}
BENCHMARK(Line_Cairo)->Arg(0)->Arg(1);

void CopyWorld(benchmark::State& state) {  // a form drawn offscreen, then shown
  // The second argument is the depth of the source; the target stays at 32 bits, so {1, 8} also
  // times the conversion of pixels.
  const World source(static_cast<int16_t>(state.range(1))), target;
  for (auto _ : state)
    zv::CopyBits(source.Map(), target.Map(), &BoxOf(state), &BoxOf(state), zv::kSrcCopy, nullptr);
}
BENCHMARK(CopyWorld)->Args({0, 32})->Args({1, 32})->Args({1, 8});

void CopyWorld_Cairo(benchmark::State& state) {
  const Cairo source, target;
  const zv::Rect& box = BoxOf(state);
  // Set once, since a fill keeps the source. The offset of 0, 0 puts each pixel at its own place,
  // as CopyWorld does with equal boxes.
  cairo_set_source_surface(target, source.Surface(), 0, 0);
  for (auto _ : state) {
    cairo_rectangle(target, box.left, box.top, box.right - box.left, box.bottom - box.top);
    cairo_fill(target);
  }
}
// The 32 is not read here; it makes the names of the results match those of CopyWorld.
BENCHMARK(CopyWorld_Cairo)->Args({0, 32})->Args({1, 32});

void ScrollList(benchmark::State& state) {
  const World world;
  const auto uncovered =
      std::unique_ptr<zv::Region, void (*)(zv::RgnHandle)>(zv::NewRgn(), zv::DisposeRgn);
  // Moves the form's content up by 16, which uncovers a strip of that height at the bottom,
  // reported in the region.
  for (auto _ : state) zv::ScrollRect(&kForm, 0, -16, uncovered.get());
}
BENCHMARK(ScrollList);

void PlayPicture(benchmark::State& state) {  // 100 rectangles with a text in each
  const World world;
  // Until ClosePicture the drawing calls are recorded into the picture.
  const zv::PicHandle picture = zv::OpenPicture(&kWindow);
  for (int i = 0; i < 100; ++i) {
    zv::Rect box = kCell;
    // Five columns of twenty rows. The last, i = 99, moves by 520 and 380, so its box ends at 740,
    // 496, still inside the window.
    zv::OffsetRect(&box, i % 5 * 130, i / 5 * 20);
    zv::FrameRect(&box);
    zv::MoveTo(box.left + 4, box.bottom - 4);
    zv::DrawString("Andr\x8E Dupont"_p);
  }
  zv::ClosePicture();
  // The same frame as in OpenPicture, so playback does not scale.
  for (auto _ : state) zv::DrawPicture(picture, &kWindow);
  zv::KillPicture(picture);
}
BENCHMARK(PlayPicture);

}  // namespace
