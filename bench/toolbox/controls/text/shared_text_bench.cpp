/*
 * Times drawing 10000 short cell texts with zv::DrawTextValueInRect against drawing them with
 * Pango on a cairo image. Both spread the cells over a page of 8 columns and 40 rows, and after
 * 320 cells they start again at its top left corner. Port, surface and layout are made before the
 * timed loop and released after it.
 */
#include "toolbox/controls/text/shared_text.h"

#include <benchmark/benchmark.h>
#include <pango/pangocairo.h>

#include <string>
#include <vector>

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"

namespace {

// The cells of 200 pages of a list.
constexpr int kTexts = 10000, kColumns = 8, kWidth = 100, kHeight = 18, kRows = 40;

std::string CellText(int i) { return "Cell " + std::to_string(i); }

void MeasureAndDrawCells(benchmark::State& state) {
  std::vector<zv::VStr<31>> texts(kTexts);
  for (int i = 0; i < kTexts; ++i) texts[i].FromCString(CellText(i).c_str());
  const zv::CGrafPtr port = zv::DrawMakeWindowPort(kColumns * kWidth, kRows * kHeight);
  zv::DrawSetPortVisible(port, nullptr);
  {
    // The inner scope ends the painter's life before DisposePort gets the port it draws into.
    zv::VPainter painter(port, true);
    for (auto _ : state) {
      for (int i = 0; i < kTexts; ++i) {
        // Cell 1234 is in column 1234 % 8 = 2 and row 1234 / 8 % 40 = 34, so its corner is at
        // (200, 612).
        const zv::VRect cell(i % kColumns * kWidth, i / kColumns % kRows * kHeight, kWidth,
                             kHeight);
        zv::DrawTextValueInRect(&painter, texts[i], cell, {.truncates = true, .singleLine = true});
      }
    }
  }
  zv::DisposePort(port);
}
BENCHMARK(MeasureAndDrawCells)->Unit(benchmark::kMillisecond);

void MeasureAndDrawCells_Pango(benchmark::State& state) {
  cairo_surface_t* surface =
      cairo_image_surface_create(CAIRO_FORMAT_RGB24, kColumns * kWidth, kRows * kHeight);
  cairo_t* page = cairo_create(surface);
  PangoLayout* layout = pango_cairo_create_layout(page);
  pango_layout_set_width(layout, kWidth * PANGO_SCALE);
  pango_layout_set_ellipsize(layout, PANGO_ELLIPSIZE_END);
  for (auto _ : state) {
    for (int i = 0; i < kTexts; ++i) {
      pango_layout_set_text(layout, CellText(i).c_str(), -1);
      int width, height;
      pango_layout_get_pixel_size(layout, &width, &height);
      // Pango draws from the top of the layout, so half of the height left over centres the line
      // in its cell.
      cairo_move_to(page, i % kColumns * kWidth,
                    i / kColumns % kRows * kHeight + (kHeight - height) / 2);
      pango_cairo_show_layout(page, layout);
    }
  }
  g_object_unref(layout);
  cairo_destroy(page);
  cairo_surface_destroy(surface);
}
BENCHMARK(MeasureAndDrawCells_Pango)->Unit(benchmark::kMillisecond);

}  // namespace
