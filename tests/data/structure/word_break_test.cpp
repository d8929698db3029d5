/*
 * Draws each break in a text as a dot, so one comparison covers every position.
 */
#include "data/structure/word_break.h"

#include <gtest/gtest.h>

#include <string>

namespace zv {
namespace {

// Breaks as dots.
std::string Shape(std::string_view text) {
  std::string shape(text);
  for (size_t i = 0; i < text.size(); ++i) {
    if (IsWordBreak(text, i)) shape[i] = '.';
  }
  return shape;
}

TEST(WordBreakTest, NamesOfVariablesAreWords) {
  EXPECT_EQ(Shape("<>total:=$a_1+b>c <d"), "<>total..$a_1.b.c..d");
  // Reversed, the pair that begins a name above is two breaks.
  EXPECT_EQ(Shape("><"), "..");
}

}  // namespace
}  // namespace zv
