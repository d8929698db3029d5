// The bucket of the picture editor over four million dots, beside ImageMagick.

#include <benchmark/benchmark.h>

#include <cstdlib>

#include "design/toolkit/iconeditor/drawing_tools.h"

namespace zv {
namespace {

constexpr int kSide = 2000;

void Bucket(benchmark::State& state) {
  Dots dots(kSide, kSide);
  DotFill fill;
  for (auto _ : state) {
    fill.colour = fill.colour == kWhiteDot ? kBlackDot : kWhiteDot;
    FloodFill(dots, {0, 0, kSide, kSide}, {kSide / 2, kSide / 2}, fill);
  }
}
BENCHMARK(Bucket)->Unit(benchmark::kMillisecond);

// With the start of its program, and making the picture.
void Bucket_ImageMagick(benchmark::State& state) {
  for (auto _ : state)
    if (std::system(
            "convert -size 2000x2000 xc:white -fill red -draw 'color 1000,1000 floodfill' null:"))
      state.SkipWithError("ImageMagick is missing");
}
BENCHMARK(Bucket_ImageMagick)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace zv
