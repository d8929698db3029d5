#include "toolbox/graphics/quickdraw/text_boxes.h"

#include <benchmark/benchmark.h>
#include <pango/pangocairo.h>

#include <string>

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"

namespace {

constexpr int kLineWidth = 400;

// 1 MB without an end of line.
std::string Text() {
  std::string text;
  // The sentence has 59 characters, so 17773 copies make 1048607, the first length that isn't
  // below 1048576.
  while (text.size() < 1 << 20)
    text += "Words that wrap at the edge of their box, sooner or later. ";
  return text;
}

void WrapText(benchmark::State& state) {
  const std::string text = Text();
  const zv::CGrafPtr port = zv::DrawMakeWindowPort(kLineWidth, kLineWidth);
  zv::DrawSetPortVisible(port, nullptr);
  // MeasureTextLines isn't given a port, so the current one has to be set first.
  zv::SetPort(port);
  for (auto _ : state) benchmark::DoNotOptimize(zv::MeasureTextLines(text, kLineWidth));
  zv::DisposePort(port);
}
BENCHMARK(WrapText)->Unit(benchmark::kMillisecond);

void WrapText_Pango(benchmark::State& state) {
  const std::string text = Text();
  PangoContext* context = pango_font_map_create_context(pango_cairo_font_map_get_default());
  PangoLayout* layout = pango_layout_new(context);
  pango_layout_set_width(layout, kLineWidth * PANGO_SCALE);
  for (auto _ : state) {
    // Pango keeps the lines it has worked out. Setting the text again discards them, or later
    // rounds would just read the stored count.
    pango_layout_set_text(layout, text.c_str(), -1);
    benchmark::DoNotOptimize(pango_layout_get_line_count(layout));
  }
  g_object_unref(layout);
  g_object_unref(context);
}
BENCHMARK(WrapText_Pango)->Unit(benchmark::kMillisecond);

}  // namespace
