/*
 * Checks the drawing tools on small grids of dots, whose outcome is shown as text, and then the
 * picture being edited, which adds a selection, cells and undo steps. The tools work on Dots
 * within a given area and know nothing of steps; a PictureEdit in scope around the changes records
 * them for undoing. Selections travel over the clipboard as dots with a shape, and whole pictures
 * are built from dots and read back.
 */
#include "design/toolkit/iconeditor/edited_picture.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

#include "platform/base/text_memory.h"
#include "platform/draw/draw_picture.h"
#include "tests/platform/ui/ui_fixture.h"
#include "toolbox/graphics/pictures/picture_scan.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

constexpr uint32_t kRed = 0xFF0000;

// Black dots are "#", red ones "r".
std::string Shown(const Dots& dots) {
  std::string text;
  for (int y = 0; y < dots.height; ++y) {
    for (int x = 0; x < dots.width; ++x) {
      const uint32_t colour = dots.At(x, y);
      // Any other colour would show as # too, so the test with more colours compares the dots
      // themselves.
      text += colour == kWhiteDot ? '.' : colour == kRed ? 'r' : '#';
    }
    text += '\n';
  }
  return text;
}

DotRect All(const Dots& dots) { return ToDots(dots.Frame()); }

TEST(DrawingToolsTest, DrawWhatTheyAreCalled) {
  const struct {
    void (*draw)(Dots& dots);
    const char* expected;
  } cases[] = {
      {[](Dots& dots) {
         // A brush of 2 reaches up and left from its point: at 1,1 it covers 0 and 1 in both
         // directions.
         DrawBrushLine(dots, All(dots), {1, 1}, {1, 1}, {kBlackDot, 2});
       },
       "##...\n##...\n.....\n.....\n.....\n"},
      {[](Dots& dots) {
         DrawBrushLine(dots, All(dots), {0, 0}, {4, 2}, {});
       },
       "#....\n.##..\n...##\n.....\n.....\n"},
      {[](Dots& dots) {
         DrawBrushLine(dots, All(dots), {-9, 3}, {99, 3}, {});
       },
       ".....\n.....\n.....\n#####\n.....\n"},
      {[](Dots& dots) {
         // Right and bottom are not included: 1 to 4 covers the dots 1, 2 and 3.
         FrameShape(dots, All(dots), DotShape::kRectangle, {1, 1, 4, 4}, {});
       },
       ".....\n.###.\n.#.#.\n.###.\n.....\n"},
      {[](Dots& dots) {
         FrameShape(dots, All(dots), DotShape::kRectangle, {0, 2, 5, 3}, {});
       },
       ".....\n.....\n#####\n.....\n.....\n"},
      {[](Dots& dots) {
         FillShape(dots, All(dots), DotShape::kOval, {0, 0, 5, 5}, {kBlackDot});
       },
       ".###.\n#####\n#####\n#####\n.###.\n"},
  };
  for (const auto& [draw, expected] : cases) {
    Dots dots(5, 5);
    draw(dots);
    EXPECT_EQ(Shown(dots), expected);
  }
}

// Against the plainest way to do it.
TEST(DrawingToolsTest, FillAllThatIsConnected) {
  std::mt19937 random(7);
  for (int round = 0; round < 200; ++round) {
    Dots dots(9, 7);
    for (uint32_t& dot : dots.colours) dot = random() % 3 ? kWhiteDot : kBlackDot;
    // The area leaves out column 0 and rows 0 and 6, so a fill that ignored its limits would show.
    const DotRect area{1, 1, 9, 6};
    const DotPoint start{1 + static_cast<int>(random() % 8), 1 + static_cast<int>(random() % 5)};
    std::set<std::pair<int, int>> reached{{start.x, start.y}};
    // Grows the set by direct neighbours of the start's colour until a pass adds none; the inner
    // loop reads a copy because the set changes meanwhile.
    for (size_t before = 0; before != reached.size();) {
      before = reached.size();
      for (const auto& [x, y] : std::set(reached))
        for (const auto& [dx, dy] : {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}})
          if (x + dx >= area.left && x + dx < area.right && y + dy >= area.top &&
              y + dy < area.bottom && dots.At(x + dx, y + dy) == dots.At(start.x, start.y))
            reached.insert({x + dx, y + dy});
    }
    Dots expected = dots;
    for (const auto& [x, y] : reached) expected.At(x, y) = kRed;
    FloodFill(dots, area, start, {kRed});
    EXPECT_EQ(Shown(dots), Shown(expected)) << round;
  }
}

class EditedPictureTest : public UiTest {};

TEST_F(EditedPictureTest, TakesEachStepBackAndDoesItAgain) {
  EditedPicture picture(Dots(12, 10), {});
  std::mt19937 random(3);
  std::vector<std::string> seen{Shown(picture.GetSeen())};
  const auto any = [&](int most) {
    return static_cast<int>(random() % static_cast<unsigned>(most));
  };
  for (int step = 0; step < 60; ++step) {
    {
      // The inner block ends the edit before the picture is looked at.
      PictureEdit edit(picture, "Step");
      const int left = any(8), top = any(6);
      switch (any(5)) {
        case 0:
          DrawBrushLine(picture.dots, picture.GetArea(), {any(12), any(10)}, {any(12), any(10)},
                        {});
          break;
        case 1:
          picture.DropSelection();
          picture.selection = LiftSelection(picture.dots, left, top,
                                            MaskOfShape(DotShape::kOval, any(4) + 1, any(4) + 1));
          break;
        case 2:
          if (picture.selection) picture.selection->left += any(5) - 2;
          break;
        case 3: picture.DropSelection(); break;
        case 4:
          picture.dots =
              *ArrangeCells(picture.dots, {}, SameCells({}), 12 + any(3), 10, CellFit::kTopLeft);
      }
    }
    // Some steps change nothing that can be seen, such as moving a selection when there is none;
    // neither this list nor the one on the way back holds such repeats, so the two can be
    // compared.
    if (const std::string now = Shown(picture.GetSeen()); now != seen.back()) seen.push_back(now);
  }
  const auto expectAt = [&](size_t place) { EXPECT_EQ(Shown(picture.GetSeen()), seen[place]); };
  std::vector<std::string> back{seen.back()};
  while (picture.steps.Undo())
    if (Shown(picture.GetSeen()) != back.back()) back.push_back(Shown(picture.GetSeen()));
  expectAt(0);
  EXPECT_EQ(std::vector(back.rbegin(), back.rend()), seen);
  while (picture.steps.Redo()) {
  }
  expectAt(seen.size() - 1);
}

TEST_F(EditedPictureTest, KeepsToTheCellThatIsEdited) {
  EditedPicture picture(Dots(4, 2), {2, 1});
  // Cells are 2 wide here, so cell 1 has columns 2 and 3; the line from 0 and the fill both stop
  // at its edge.
  picture.cell = 1;
  DrawBrushLine(picture.dots, picture.GetArea(), {0, 0}, {3, 0}, {});
  FloodFill(picture.dots, picture.GetArea(), {2, 1}, {kRed});
  EXPECT_EQ(Shown(picture.dots), "..##\n..rr\n");
}

TEST_F(EditedPictureTest, HoldsLinesToTheNextAxisOrDiagonal) {
  const struct {
    // A distance of 2 beside 4 is still pulled to the axis, but 3 beside 5 to the diagonal, where
    // both distances become the smaller one.
    DotPoint to, expected;
  } cases[] = {{{4, 2}, {4, 0}}, {{5, 3}, {3, 3}}, {{-2, 4}, {0, 4}}, {{-3, 4}, {-3, 3}}};
  for (const auto& [to, expected] : cases) {
    const DotPoint end = Aligned({0, 0}, to);
    EXPECT_EQ(end.x, expected.x) << to.x;
    EXPECT_EQ(end.y, expected.y) << to.x;
  }
}

// Also wider than what is drawn at once.
TEST_F(EditedPictureTest, BecomesAPictureDotByDot) {
  for (const int width : {1, 37, 4500}) {
    Dots dots(width, 3);
    for (size_t i = 0; i < dots.colours.size(); ++i)
      dots.colours[i] = static_cast<uint32_t>(i * 2654435761U) & kWhiteDot;
    const OwnedHandle picture = PictureOfDots(dots);
    ASSERT_TRUE(picture);
    const auto read = DotsOfPicture(picture.get());
    ASSERT_TRUE(read);
    EXPECT_TRUE(*read == dots) << width;
    EXPECT_TRUE(IsPictureOfImages(BytesOfHandle(picture.get()))) << width;
  }
  EXPECT_FALSE(DotsOfPicture(nullptr));
  const OwnedHandle damaged(NewHandleOf("\0\0\0", 3));
  EXPECT_FALSE(DotsOfPicture(damaged.get()));
}

TEST_F(EditedPictureTest, PastesWhatWasCopiedInItsShape) {
  EditedPicture picture(Dots(8, 6, kRed), {});
  const std::vector<DotPoint> path = {{0, 0}, {4, 0}, {0, 4}};
  // The triangle's mask has 5 dots in row 0, 4 in row 1, and 1 in row 4.
  const PictureSelection lifted = LiftSelection(picture.dots, 1, 1, MaskOfPath(path, 5, 5));
  ASSERT_TRUE(CopySelection(lifted));
  const auto pasted = PastedSelection();
  ASSERT_TRUE(pasted);
  EXPECT_EQ(pasted->mask, lifted.mask);
  EXPECT_TRUE(pasted->Contains({1, 1}));
  EXPECT_FALSE(pasted->Contains({4, 4}));
  EXPECT_EQ(pasted->dots.At(4, 4), kWhiteDot);  // as programs see it that know no shapes
  Dots empty(8, 6);
  PutSelection(*pasted, empty, ToDots(empty.Frame()));
  EXPECT_EQ(Shown(empty), "rrrrr...\nrrrr....\nrrr.....\nrr......\nr.......\n........\n");
}

// A polygon is stored as its mark, the number of its corners, and the corners.
TEST_F(EditedPictureTest, PastesShapesOfOtherPrograms) {
  // The octal corners are 7,5 and 10,5 and 7,8, drawn from their own top left as a triangle 4 dots
  // wide. The lengths are explicit because of the zeros in the text; a length of 12 ends in the
  // middle of the first corner.
  const struct {
    std::string_view shape;
    const char* expected;  // empty: nothing
  } cases[] = {
      {"RECT", "rrrr\nrrrr\nrrrr\nrrrr\n"},
      {"OVAL", ".rr.\nrrrr\nrrrr\n.rr.\n"},
      {{"POLYPOLY\0\3\0\0\0\7\0\0\0\5\0\0\0\12\0\0\0\5\0\0\0\7\0\0\0\10", 34},
       "rrrr\nrrr.\nrr..\nr...\n"},
      {{"POLYPOLY\0\3\0\0", 12}, ""},
      {"RGN_", ""},
      {"ODD!", ""},
  };
  for (const auto& [shape, expected] : cases) {
    Dots red(4, 4, kRed);
    ASSERT_TRUE(CopySelection(LiftSelection(red, 0, 0, MaskOfShape(DotShape::kRectangle, 4, 4))));
    // Put beside the copied dots, this shape takes the place of the rectangle's; one that cannot
    // be read makes the paste fail instead of falling back to the full square.
    PutClipboardData(static_cast<int32_t>(shape.size()), "sinf"_4, shape.data());
    const auto pasted = PastedSelection();
    Dots shown(4, 4);
    if (pasted) PutSelection(*pasted, shown, ToDots(shown.Frame()));
    EXPECT_EQ(pasted ? Shown(shown) : "", expected) << shape.substr(0, 4);
  }
}

}  // namespace
}  // namespace zv
