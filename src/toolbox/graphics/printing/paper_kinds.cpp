#include "toolbox/graphics/printing/paper_kinds.h"

#include <cstdlib>

namespace zv {
namespace {

// Of several with one size the first one counts.
constexpr struct {
  int16_t kind;
  int32_t width, height;
} kPapers[] = {
    {1, 21590, 27940},   // Letter
    {2, 21590, 27940},   // Letter small
    {3, 27940, 43180},   // Tabloid
    {4, 43180, 27940},   // Ledger
    {5, 21590, 35560},   // Legal
    {6, 13970, 21590},   // Statement
    {7, 18415, 26670},   // Executive
    {8, 29700, 42000},   // A3
    {9, 21000, 29700},   // A4
    {10, 21000, 29700},  // A4 small
    {11, 14800, 21000},  // A5
    {12, 25000, 35400},  // B4 (JIS)
    {13, 18200, 25700},  // B5 (JIS)
    {14, 21590, 33020},  // Folio
    {15, 21500, 27500},  // Quarto
    {16, 25400, 35560},  // 10 x 14 in
    {17, 27940, 43180},  // 11 x 17 in
    {18, 21590, 27940},  // Note
    {19, 9840, 22540},   // Envelope #9
    {20, 10470, 24130},  // Envelope #10
    {21, 11430, 26350},  // Envelope #11
    {22, 12060, 27940},  // Envelope #12
    {23, 12700, 29210},  // Envelope #14
    {27, 11000, 22000},  // Envelope DL
    {28, 16000, 22900},  // Envelope C5
    {29, 32400, 45800},  // Envelope C3
    {30, 22900, 32400},  // Envelope C4
    {31, 11400, 16200},  // Envelope C6
    {32, 11400, 22900},  // Envelope C65
    {33, 25000, 35300},  // Envelope B4
    {34, 17600, 25000},  // Envelope B5
    {35, 17600, 12500},  // Envelope B6
    {36, 11000, 23000},  // Envelope Italy
    {37, 9840, 19050},   // Envelope Monarch
    {38, 9200, 16510},   // Envelope 6 3/4
    {39, 37780, 27940},  // US standard fanfold
    {40, 21590, 30480},  // German standard fanfold
    {41, 21590, 33020},  // German legal fanfold
    {42, 25000, 35300},  // B4 (ISO)
    {43, 10000, 14800},  // Japanese postcard
    {44, 22860, 27940},  // 9 x 11 in
    {45, 25400, 27940},  // 10 x 11 in
    {46, 38100, 27940},  // 15 x 11 in
    {47, 22000, 22000},  // Envelope invite
    {50, 23550, 30480},  // Letter extra
    {51, 23550, 38100},  // Legal extra
    {52, 29690, 45720},  // Tabloid extra
    {53, 23540, 32230},  // A4 extra
    {54, 21010, 27940},  // Letter transverse
    {55, 21000, 29700},  // A4 transverse
    {56, 23550, 30480},  // Letter extra transverse
    {57, 22700, 35600},  // Super A
    {58, 30500, 48700},  // Super B
    {59, 21590, 32230},  // Letter plus
    {60, 21000, 33000},  // A4 plus
    {61, 14800, 21000},  // A5 transverse
    {62, 18200, 25700},  // B5 (JIS) transverse
    {63, 32200, 44500},  // A3 extra
    {64, 17400, 23500},  // A5 extra
    {65, 20100, 27600},  // B5 (ISO) extra
    {66, 42000, 59400},  // A2
    {67, 29700, 42000},  // A3 transverse
    {68, 32200, 44500},  // A3 extra transverse
};

}  // namespace

// Without an equal one, that whose sides differ least, both differences multiplied: so a side that
// fits is enough.
int16_t PaperKindFromSize(int32_t width, int32_t height) {
  constexpr int32_t kStep = 10;
  const int32_t w = width / kStep * kStep, h = height / kStep * kStep;
  for (const auto& paper : kPapers)
    if (paper.width == w && paper.height == h) return paper.kind;
  int16_t nearest = 0;
  int64_t least = INT64_MAX;
  for (const auto& paper : kPapers) {
    const int64_t distance = std::llabs((int64_t{w} - paper.width) * (int64_t{h} - paper.height));
    if (distance >= least) continue;
    least = distance;
    nearest = paper.kind;
  }
  return nearest;
}

}  // namespace zv
