/*
 * Checks how TextLayout breaks text into lines, aligns them, and maps between offsets, points,
 * words and characters. LaidOutBytes holds a text together with its source and layout, and LinesOf
 * cuts the text at the line bounds for comparison. The last two tests use UnicodeText instead, for
 * characters of more than one unit and for hidden text.
 */
#include "platform/draw/text_layout.h"

#include <random>
#include <string>

#include "tests/platform/draw/text_fixture.h"

namespace zv {
namespace {

// A line runs up to the start of the next one, so it includes its trailing blanks and its return.
std::vector<std::string> LinesOf(const TextLayout& layout, const std::string& text) {
  std::vector<std::string> lines;
  for (const TextLine& line : layout.Lines())
    lines.push_back(
        text.substr(static_cast<size_t>(line.start), static_cast<size_t>(line.end - line.start)));
  return lines;
}

// The source points into the text, so text must be declared before it, and a copy of the object
// would still refer to the bytes of the first.
struct LaidOutBytes {
  LaidOutBytes(const std::string& given, const LayoutParams& params) : text(given) {
    layout.Build(source, params);
  }
  std::string text;
  ByteText source{text.data(), static_cast<int32_t>(text.size()), {}};
  TextLayout layout;
};

int32_t WidthOf(const std::string& text) { return LaidOutBytes(text, {}).layout.Width(); }

TEST(TextLayout, BreaksAfterTheLastBlanksThatFit) {
  const int32_t width = WidthOf("one two");
  using Lines = std::vector<std::string>;
  // The width is exactly that of "one two", so the blanks after it don't count. A return at the
  // end opens one more, empty line, and an empty text still has one line.
  const std::pair<std::string, Lines> cases[] = {
      {"one two three", {"one two ", "three"}},
      {"one two   three", {"one two   ", "three"}},  // trailing blanks hang over the edge
      {"one\rtwo", {"one\r", "two"}},
      {"one\r", {"one\r", ""}},
      {"\r\r", {"\r", "\r", ""}},
      {"", {""}},
      {"one two", {"one two"}},
  };
  for (const auto& [text, lines] : cases)
    EXPECT_EQ(LinesOf(LaidOutBytes(text, {.wrapWidth = width}).layout, text), lines) << text;
}

TEST(TextLayout, NoLineIsWiderThanTheWrapWidth) {
  std::mt19937 random(7);
  for (int round = 0; round < 200; ++round) {
    std::string text(random() % 300, ' ');
    // About one character in five is a blank, return or tab.
    for (char& c : text)
      c = random() % 5 ? static_cast<char>('a' + random() % 26) : " \r\t"[random() % 3];
    const auto width = static_cast<int32_t>(random() % 120);
    const LaidOutBytes laid(text, {.wrapWidth = width});
    int32_t end = 0;
    for (const TextLine& line : laid.layout.Lines()) {
      // Lines must follow each other without gap or overlap, and the last must end with the text.
      ASSERT_EQ(line.start, end);
      end = line.end;
      // A single character that doesn't fit has a line of its own.
      ASSERT_TRUE(line.width <= width || line.visibleEnd - line.start <= 1) << text;
    }
    ASSERT_EQ(end, static_cast<int32_t>(text.size()));
  }
}

TEST(TextLayout, AlignsWithoutTrailingBlanks) {
  const int32_t width = WidthOf("ab");
  auto left = [&](TextAlign align) {
    // The box has 20 to spare around "ab", so centring gives 10 and flush right 20. If the two
    // blanks counted, both would be smaller.
    return LaidOutBytes("ab  ", {.boxWidth = width + 20, .align = align}).layout.Lines()[0].left;
  };
  EXPECT_EQ(left(TextAlign::kDefault), 0);
  EXPECT_EQ(left(TextAlign::kCenter), 10);
  EXPECT_EQ(left(TextAlign::kRight), 20);
}

TEST(TextLayout, PointsAndOffsetsAgree) {
  const LaidOutBytes laid("The quick brown fox\rjumps",
                          {.wrapWidth = 70, .align = TextAlign::kCenter});
  for (int32_t offset = 0; offset <= laid.source.Length(); ++offset) {
    const LayoutPoint point = laid.layout.PointOfOffset(offset);
    // Two below the top of the line, to be inside it rather than on its edge.
    EXPECT_EQ(laid.layout.OffsetAtPoint({point.h, point.v + 2}), offset);
  }
  EXPECT_EQ(laid.layout.OffsetAtPoint({-50, -50}), 0);
  EXPECT_EQ(laid.layout.OffsetAtPoint({500, 500}), laid.source.Length());
  // Beyond the end of a broken line, the caret stays in that line.
  EXPECT_EQ(laid.layout.LineOfOffset(laid.layout.OffsetAtPoint({500, 2})), 0);
}

TEST(TextLayout, DoubleClickTakesWordsOfOldCharacterSet) {
  const std::string text = "l'\x8Et\x8E $total_2, a.b";  // l'été
  const LaidOutBytes laid(text, {});
  auto word = [&](int32_t offset) {
    int32_t start, end;
    laid.layout.WordAt(offset, start, end);
    return text.substr(static_cast<size_t>(start), static_cast<size_t>(end - start));
  };
  // Apostrophes, dollar signs, underscores and digits belong to words; a comma stands alone, and a
  // full stop separates a from b.
  EXPECT_EQ(word(2), "l'\x8Et\x8E");
  EXPECT_EQ(word(7), "$total_2");
  EXPECT_EQ(word(14), ",");
  EXPECT_EQ(word(16), "a");
}

TEST(TextLayout, MarksAndPairsStayWithTheirCharacter) {
  const std::u16string text = u"ae\u0301b\U0001D11Ec";
  const UnicodeText source(text, {});
  TextLayout layout;
  layout.Build(source, {});
  std::vector<int32_t> stops;
  for (int32_t offset = 0; offset < source.Length();)
    stops.push_back(offset = layout.NextCharacter(offset));
  // The accent is unit 2 and the pair takes units 4 and 5, so 2 and 5 are no stops. Going
  // backwards must meet the same ones.
  EXPECT_EQ(stops, (std::vector<int32_t>{1, 3, 4, 6, 7}));
  for (int32_t offset = source.Length(); offset > 0; offset = layout.PreviousCharacter(offset)) {
    EXPECT_EQ(offset, stops.back());
    stops.pop_back();
  }
  // The accent adds no width of its own; the e before it has the width of both.
  EXPECT_EQ(layout.WidthOf(2, 3), 0);
  EXPECT_GT(layout.WidthOf(1, 2), 0);
  layout.Build(source, {.wrapWidth = 1});
  // Nothing fits into a width of 1, so each of the five characters gets a line, and no accent or
  // half of a pair is split off.
  EXPECT_EQ(layout.Lines().size(), 5u);
}

TEST(TextLayout, HidesCharactersBehindTheEcho) {
  const UnicodeText bullets(u"\u2022\u2022\u2022", {}), secret(u"iW ", {});
  TextLayout shown, hidden;
  shown.Build(bullets, {});
  hidden.Build(secret, {.echo = 0x2022});
  // The letters and the blank differ in width, but each must count as one bullet, even the blank
  // at the end.
  EXPECT_EQ(hidden.Width(), shown.Width());
}

}  // namespace
}  // namespace zv
