/*
 * Times 100000 short texts that are each measured and then drawn against the right edge of an 800
 * x 600 area, by zv::VPainter and by Pango on a cairo image. Both sides take their strings from
 * the same list, built before the timed loop. The width has to be known first, as the starting
 * point of the text is the right edge less that width.
 */
#include <benchmark/benchmark.h>
#include <pango/pangocairo.h>

#include <string>
#include <vector>

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"
#include "toolbox/graphics/painter/painter.h"

namespace {

constexpr int kTexts = 100000, kWidth = 800, kHeight = 600;

// The number repeats after 997 texts, so each text comes about 100 times, from "Firm 0" to "Firm
// 996". A cache of measured or shaped texts can therefore take effect.
std::vector<std::string> Texts() {
  std::vector<std::string> texts;
  for (int i = 0; i < kTexts; ++i) texts.push_back("Firm " + std::to_string(i % 997));
  return texts;
}

// As lists and reports do: each text is measured, then drawn at its right edge.
void ShortTexts(benchmark::State& state) {
  const std::vector<std::string> texts = Texts();
  const zv::CGrafPtr port = zv::DrawMakeWindowPort(kWidth, kHeight);
  zv::DrawSetPortVisible(port, nullptr);
  {
    // The scope destroys the painter before its port is disposed of.
    zv::VPainter painter(port, true);
    for (auto _ : state) {
      for (int i = 0; i < kTexts; ++i) {
        // The vertical position runs from 12 to 611 and then starts again.
        painter.SetTextPosition(kWidth - painter.GetTextWidth(texts[i]), 12 + i % kHeight);
        painter.DrawText(texts[i]);
      }
    }
  }
  zv::DisposePort(port);
}
BENCHMARK(ShortTexts)->Unit(benchmark::kMillisecond);

void ShortTexts_Pango(benchmark::State& state) {
  const std::vector<std::string> texts = Texts();
  cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, kWidth, kHeight);
  cairo_t* cairo = cairo_create(surface);
  PangoLayout* layout = pango_cairo_create_layout(cairo);
  PangoFontDescription* font = pango_font_description_from_string("DejaVu Sans 9");
  pango_layout_set_font_description(layout, font);
  for (auto _ : state) {
    for (int i = 0; i < kTexts; ++i) {
      pango_layout_set_text(layout, texts[i].c_str(), -1);
      int width;
      // Asking for the size makes Pango lay out the text, and the drawing below reuses that
      // layout. The height isn't needed, so its pointer is null.
      pango_layout_get_pixel_size(layout, &width, nullptr);
      cairo_move_to(cairo, kWidth - width, i % kHeight);
      pango_cairo_show_layout(cairo, layout);
    }
  }
  pango_font_description_free(font);
  g_object_unref(layout);
  cairo_destroy(cairo);
  cairo_surface_destroy(surface);
}
BENCHMARK(ShortTexts_Pango)->Unit(benchmark::kMillisecond);

}  // namespace
