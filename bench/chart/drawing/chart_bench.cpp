// Charts laid out and drawn, beside matplotlib in the same process.
#include <Python.h>
#include <benchmark/benchmark.h>

#include <cmath>
#include <cstdlib>

#include "chart/drawing/chart_record.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"

namespace {

// Times the drawing of line, column and block charts, once through ChartRecord into an offscreen
// port and once through a Python interpreter embedded in this process. Waves makes the data,
// DrawChart lays out and draws one record again and again, and DrawWithPython runs a script that
// builds and draws a figure of the same size. The rectangles run top, left, bottom, right, so
// kLarge is 900 by 600 pixels, which is what "9,6" gives at 100 dpi.
constexpr zv::Rect kLarge{0, 0, 600, 900}, kSmall{0, 0, 250, 400};

class World {
 public:
  World() {
    zv::NewGWorld(&fPort, 32, &kLarge, nullptr, nullptr, 0);
    // Draw is given no port, so the new one must be the current one before a chart is drawn.
    zv::SetGWorld(fPort, nullptr);
  }
  ~World() { zv::DisposeGWorld(fPort); }
  // A copy would dispose of the same port a second time.
  World(const World&) = delete;
  World& operator=(const World&) = delete;

 private:
  zv::GWorldPtr fPort = nullptr;
};

// A sine wave, shifted by one radian from series to series, plus a ripple of 0 to 16, which keeps
// the values between 50 and 166. For category 1 of series 1 the ripple is (7919 + 31) % 17 = 11
// and the value about 153.3.
zv::ChartData Waves(size_t series, size_t categories) {
  zv::ChartData data;
  data.categories = zv::ChartValueList(zv::kRealValues, categories);
  data.names = zv::ChartValueList(zv::kRealValues, series);
  for (size_t i = 0; i < categories; ++i) data.categories.Set(i, static_cast<double>(i));
  for (size_t one = 0; one < series; ++one) {
    zv::ChartValueList values(zv::kRealValues, categories);
    for (size_t i = 0; i < categories; ++i)
      values.Set(i, 100 + 50 * std::sin(0.01 * static_cast<double>(i) + static_cast<double>(one)) +
                        static_cast<double>((i * 7919 + one * 31) % 17));
    data.series.push_back({.values = std::move(values)});
  }
  return data;
}

void DrawChart(benchmark::State& state, uint8_t kind, const zv::ChartData& data,
               const zv::Rect& frame) {
  const World world;
  zv::ChartRecord chart;
  // The record is made before the loop, so only layout and drawing are timed.
  if (zv::ChartRecord::Make(kind, data, frame, chart) != zv::kChartOk) std::abort();
  for (auto _ : state) {
    chart.Layout();
    chart.Draw({0, 0});
  }
}

// `draw` fills the axes "ax" of a figure of that size; the figure is drawn into an image.
void DrawWithPython(benchmark::State& state, const char* size, const char* draw) {
  Py_Initialize();
  // `draw` lands after an indent of two spaces inside chart(), so its first line has none of its
  // own and its further lines must begin with two.
  const std::string prepare = std::string(
                                  "import matplotlib; matplotlib.use('Agg')\n"
                                  "import numpy as np, matplotlib.pyplot as plt\n"
                                  "from matplotlib.figure import Figure\n"
                                  "from matplotlib.backends.backend_agg import FigureCanvasAgg\n"
                                  "def chart():\n"
                                  "  fig = Figure(figsize=(") +
                              size +
                              "), dpi=100); canvas = FigureCanvasAgg(fig)\n"
                              "  " +
                              draw + "\n  canvas.draw()\nchart()\n";
  // This also runs chart() once, so the imports and the first drawing aren't timed. After an error
  // the loop below doesn't run.
  if (PyRun_SimpleString(prepare.c_str()) != 0) state.SkipWithError("matplotlib is missing");
  for (auto _ : state) PyRun_SimpleString("chart()");
}

void FiveLines(benchmark::State& state) {
  DrawChart(state, zv::kLineChart, Waves(5, 10000), kLarge);
}
void FiveLines_Matplotlib(benchmark::State& state) {
  DrawWithPython(state, "9,6",
                 "ax = fig.add_subplot(); i = np.arange(10000)\n"
                 "  for s in range(5): ax.plot(i, 100 + 50*np.sin(0.01*i+s) + (i*7919+s*31) % 17)");
}

void BlocksInSpace(benchmark::State& state) {
  DrawChart(state, zv::kColumnsInSpace, Waves(50, 50), kLarge);
}
void BlocksInSpace_Matplotlib(benchmark::State& state) {
  DrawWithPython(state, "9,6",
                 "ax = fig.add_subplot(projection='3d')\n"
                 "  x, y = [a.ravel() for a in np.meshgrid(np.arange(50), np.arange(50))]\n"
                 "  ax.bar3d(x, y, 0, .6, .6, 100 + 50*np.sin(0.01*x+y) + (x*7919+y*31) % 17)");
}

void ThreeGroups(benchmark::State& state) {
  DrawChart(state, zv::kColumnChart, Waves(3, 3), kSmall);
}
void ThreeGroups_Matplotlib(benchmark::State& state) {
  DrawWithPython(state, "4,2.5",
                 "ax = fig.add_subplot(); i = np.arange(3)\n"
                 "  for s in range(3): ax.bar(i + s*.25, 100 + 50*np.sin(0.01*i+s), .25)");
}

// 90,000 columns on a chart 900 pixels wide, so about a hundred share one pixel column.
void ManyColumns(benchmark::State& state) {
  DrawChart(state, zv::kColumnChart, Waves(3, 30000), kLarge);
}
// vlines keeps the lines of a series in one collection, where bar would make an object for every
// column.
void ManyColumns_Matplotlib(benchmark::State& state) {
  DrawWithPython(state, "9,6",
                 "ax = fig.add_subplot(); i = np.arange(30000)\n"
                 "  for s in range(3): ax.vlines(i + s*.25, 0, 100 + 50*np.sin(0.01*i+s))");
}

BENCHMARK(FiveLines)->Unit(benchmark::kMillisecond);
BENCHMARK(FiveLines_Matplotlib)->Unit(benchmark::kMillisecond);
BENCHMARK(BlocksInSpace)->Unit(benchmark::kMillisecond);
BENCHMARK(BlocksInSpace_Matplotlib)->Unit(benchmark::kMillisecond);
BENCHMARK(ThreeGroups)->Unit(benchmark::kMillisecond);
BENCHMARK(ThreeGroups_Matplotlib)->Unit(benchmark::kMillisecond);
BENCHMARK(ManyColumns)->Unit(benchmark::kMillisecond);
BENCHMARK(ManyColumns_Matplotlib)->Unit(benchmark::kMillisecond);

}  // namespace
