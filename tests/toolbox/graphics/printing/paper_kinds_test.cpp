/*
 * Finds the number of the nearest paper for a size in hundredths of a millimetre: 21599 by 27949
 * still gives 1, and sizes of zero or far out of range get a number too.
 */
#include "toolbox/graphics/printing/paper_kinds.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

TEST(PaperKindsTest, FindTheNearestPaper) {
  constexpr struct {
    int32_t width, height;
    int16_t kind;
  } kCases[] = {
      {21590, 27940, 1}, {21599, 27949, 1},  {21000, 29700, 9}, {21000, 40000, 9},
      {18415, 26670, 7}, {18410, 26670, 7},  {29700, 21000, 8}, {27940, 21590, 3},
      {0, 0, 43},        {20000, 28000, 65}, {30000, 30000, 9}, {INT32_MIN, INT32_MAX, 58},
  };
  for (const auto& paper : kCases)
    EXPECT_EQ(PaperKindFromSize(paper.width, paper.height), paper.kind)
        << paper.width << " x " << paper.height;
}

}  // namespace
}  // namespace zv
