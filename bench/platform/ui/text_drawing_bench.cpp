/*
 * Times drawing a page of short list cells and laying out a long text, beside Pango doing the
 * same. The list is drawn into the current port, so a Port must live as long as ListOfTexts runs.
 * The layout benchmarks draw nothing themselves: they set the whole text and ask for its line
 * count. Cells and Article give both sides the same words, in the encoding each one takes.
 */
#include <benchmark/benchmark.h>
#include <pango/pangocairo.h>

#include <string>
#include <vector>

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/text_box.h"
#include "platform/ui/text_object.h"

namespace {

// The page is 800 by 800: 50 rows of 16 and 8 columns of 100.
constexpr int kRows = 50, kColumns = 8, kRowHeight = 16, kColumnWidth = 100;

// A page of a list: every cell is measured, then drawn.
std::vector<std::string> Cells() {
  std::vector<std::string> cells;
  for (int i = 0; i < kRows * kColumns; ++i) cells.push_back("Customer " + std::to_string(i * 37));
  return cells;
}

std::u16string Article() {
  std::u16string text;
  // Adds whole sentences, so the text ends less than one sentence beyond 10,000 units.
  while (text.size() < 10000)
    text += u"Words that wrap at the edge of their box, sooner or later. ";
  return text;
}

struct Port {
  Port() {
    zv::DrawSetPortVisible(port, nullptr);
    zv::SetPort(port);
  }
  ~Port() { zv::DisposePort(port); }
  // Made before the constructor's body runs, which can therefore show it and make it current.
  zv::CGrafPtr port = zv::DrawMakeWindowPort(kColumns * kColumnWidth, kRows* kRowHeight);
};

void ListOfTexts(benchmark::State& state) {
  const Port port;
  std::vector<std::u16string> cells;
  // Widening byte by byte is right here because the cells are plain ASCII.
  for (const std::string& cell : Cells()) cells.emplace_back(cell.begin(), cell.end());
  const zv::TextStyle style;
  for (auto _ : state)
    for (int i = 0; i < kRows * kColumns; ++i) {
      // Cells run along the rows: i = 13 is row 1, column 5, so top is 16 and left is 500.
      const auto top = static_cast<int16_t>(i / kColumns * kRowHeight);
      const auto left = static_cast<int16_t>(i % kColumns * kColumnWidth);
      zv::Rect box{top, left, static_cast<int16_t>(top + kRowHeight),
                   static_cast<int16_t>(left + kColumnWidth)};
      // Measuring gets a copy, so whatever it writes into the rectangle cannot move the box used
      // for drawing.
      zv::Rect bounds = box;
      const std::u16string& text = cells[static_cast<size_t>(i)];
      zv::TXNDrawUnicodeTextBox(text, &bounds, &style, {.noWrap = true, .measureOnly = true});
      zv::TXNDrawUnicodeTextBox(text, &box, &style, {.noWrap = true, .keepBox = true});
    }
}
BENCHMARK(ListOfTexts)->Unit(benchmark::kMillisecond);

void ListOfTexts_Pango(benchmark::State& state) {
  cairo_surface_t* surface =
      cairo_image_surface_create(CAIRO_FORMAT_RGB24, kColumns * kColumnWidth, kRows * kRowHeight);
  cairo_t* cairo = cairo_create(surface);
  PangoLayout* layout = pango_cairo_create_layout(cairo);
  PangoFontDescription* font = pango_font_description_from_string("DejaVu Sans 9");
  pango_layout_set_font_description(layout, font);
  const std::vector<std::string> cells = Cells();
  for (auto _ : state)
    for (int i = 0; i < kRows * kColumns; ++i) {
      // One layout serves all the cells. New text discards its old lines; the size request lays
      // them out, and drawing uses that result again.
      pango_layout_set_text(layout, cells[static_cast<size_t>(i)].c_str(), -1);
      int width, height;
      pango_layout_get_pixel_size(layout, &width, &height);
      benchmark::DoNotOptimize(width);
      cairo_move_to(cairo, i % kColumns * kColumnWidth, i / kColumns * kRowHeight);
      pango_cairo_show_layout(cairo, layout);
    }
  pango_font_description_free(font);
  g_object_unref(layout);
  cairo_destroy(cairo);
  cairo_surface_destroy(surface);
}
BENCHMARK(ListOfTexts_Pango)->Unit(benchmark::kMillisecond);

// What a key costs in a long text: everything is laid out again.
void LayOutArticle(benchmark::State& state) {
  const std::u16string article = Article();
  const zv::Rect frame{0, 0, 400, 400};
  zv::TXNObject object;
  zv::TXNNewObject(nullptr, &frame, 0, nullptr, &object, nullptr);
  for (auto _ : state) {
    uint32_t lines;
    // The size is in bytes, two for each UTF-16 unit. The range from 0 to the end replaces the
    // text of the pass before, so it does not grow.
    zv::TXNSetData(object, article.data(), static_cast<int32_t>(article.size() * 2), 0,
                   zv::kTXNEnd);
    // Needs finished lines, so the layout falls within the pass even if setting the text puts it
    // off.
    zv::TXNGetLineCount(object, &lines);
    benchmark::DoNotOptimize(lines);
  }
  zv::TXNDeleteObject(object);
}
BENCHMARK(LayOutArticle)->Unit(benchmark::kMillisecond);

void LayOutArticle_Pango(benchmark::State& state) {
  const std::u16string article = Article();
  // Narrowing each unit to a char loses nothing, as the article is plain ASCII.
  const std::string text(article.begin(), article.end());
  PangoContext* context = pango_font_map_create_context(pango_cairo_font_map_get_default());
  PangoLayout* layout = pango_layout_new(context);
  // Pango counts in fractions of a pixel, so the scale makes this 400 pixels, the width of the
  // frame in LayOutArticle.
  pango_layout_set_width(layout, 400 * PANGO_SCALE);
  for (auto _ : state) {
    pango_layout_set_text(layout, text.c_str(), -1);
    // Setting the text drops the old lines, so the count makes Pango break them anew in each pass.
    benchmark::DoNotOptimize(pango_layout_get_line_count(layout));
  }
  g_object_unref(layout);
  g_object_unref(context);
}
BENCHMARK(LayOutArticle_Pango)->Unit(benchmark::kMillisecond);

}  // namespace
