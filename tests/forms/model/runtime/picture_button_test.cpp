/*
 * Tests the geometry of picture grids and the behaviour of picture buttons, picture menus and
 * bevel buttons. The grid functions are called directly. The control tests put a picture into the
 * variable cells, add records that refer to it by their format, call Show, and then press the
 * control or set its value. What is drawn is judged by comparing Pixels of two states, so Draw has
 * to run between a change and the comparison.
 */
#include "forms/model/runtime/picture_button.h"

#include <random>

#include "tests/forms/model/runtime/control_fixture.h"

namespace zv {
namespace {

TEST(PictureGridTest, NeighboursShareTheLineThatIsLeftOver) {
  Rect cell;
  // Cell 2 of four columns in 101 pixels runs from 25 to 51, one pixel beyond a column's width of
  // 25. That pixel is the line it shares with cell 3, and it lets cell 4 end exactly at 101.
  ASSERT_TRUE(GetPictureCellRect({0, 0, 20, 101}, 2, 4, 1, cell));
  EXPECT_EQ(cell, (Rect{0, 25, 20, 51}));
  ASSERT_TRUE(GetPictureCellRect({0, 0, 20, 101}, 4, 4, 1, cell));
  EXPECT_EQ(cell.right, 101);
  // Cells count from 1, so 5 is outside a grid of four. A grid without columns must fail too,
  // instead of dividing by zero.
  EXPECT_FALSE(GetPictureCellRect({0, 0, 20, 101}, 5, 4, 1, cell));
  EXPECT_FALSE(GetPictureCellRect({0, 0, 20, 101}, 1, 0, 0, cell));
  // The cells are 25 wide and 20 high, so the point at v 30, h 60 is in the second row and third
  // column: 4 + 3 = 7. The next point is below the frame and yields the fallback 9.
  EXPECT_EQ(FindPictureCell({0, 0, 40, 100}, 4, 2, 0, {30, 60}), 7);
  EXPECT_EQ(FindPictureCell({0, 0, 40, 100}, 4, 2, 9, {50, 60}), 9);
}

class PictureButtonTest : public ControlTest {
 protected:
  // Each cell has a shade of its own.
  static OwnedValue Cells(int16_t count) {
    const Rect frame{0, 0, 10, static_cast<int16_t>(count * 10)};
    const PicHandle picture = OpenPicture(&frame);
    ClipRect(&frame);
    for (int16_t n = 0; n < count; ++n) {
      // The red part differs for up to eight cells. At n = 8 the product no longer fits 16 bits
      // and wraps to 0, which would repeat the first shade.
      const StPortColors colours({static_cast<uint16_t>(n * 0x2000), 0, 0x8000}, kWhiteRGB);
      const Rect cell{0, static_cast<int16_t>(n * 10), 10, static_cast<int16_t>(n * 10 + 10)};
      PaintRect(&cell);
    }
    ClosePicture();
    // The clip set for the recording stays in the port after ClosePicture, so it is opened wide
    // again. Otherwise later drawing would be cut to the small frame.
    const Rect all{0, 0, INT16_MAX, INT16_MAX};
    ClipRect(&all);
    const OwnedHandle drawn(reinterpret_cast<Handle>(picture));
    OwnedValue value;
    value.type = kZvPicture;
    const Size size = GetHandleSize(drawn.get());
    // The recorded picture goes away with drawn, so the value gets a handle of its own.
    value.bytes = {size, NewHandleOf(*drawn.get(), static_cast<size_t>(size))};
    return value;
  }
  int32_t Value() { return Object("button").GetLongValue(); }
};

TEST_F(PictureButtonTest, StepsThroughItsCells) {
  // Values count from 0. Plain four cells stop at 3, and with 2 they go round to 0. With 130 the
  // presses give 1, 2, 0, as the last cell is left out, and with 128 two cells behave like a
  // single one, which switches between 0 and 1. Without a picture a press changes nothing.
  const struct {
    const char* format;
    std::vector<int32_t> values;  // after each press
  } cases[] = {{"4;1;<>cells", {1, 2, 3, 3}},
               {"4;1;<>cells;2", {1, 2, 3, 0}},
               {"4;1;<>cells;32", {0, 0}},
               {"1;1;<>cells", {1, 0, 1}},
               {"4;1;<>cells;130", {1, 2, 0}},
               {"2;1;<>cells;128", {1, 0, 1}},
               {"4;1;none", {0}}};
  Set("cells", Cells(4));
  ActiveObjectRecord& record = Add(kPictureButtonDisplay, "button", At(10, 10, 20, 20));
  Show();
  for (const auto& [format, values] : cases) {
    // The running object uses this same record, so the new format applies to the next press. The
    // value has to go back to 0 because the last case left its own.
    record.format = format;
    Object("button").SetLongValue(0);
    for (const int32_t value : values) {
      Press("button", {5, 5});
      EXPECT_EQ(Value(), value) << format;
    }
  }
}

TEST_F(PictureButtonTest, ShowsTheCellOfItsValue) {
  Set("cells", Cells(4));
  Add(kPictureButtonDisplay, "button", At(10, 10, 20, 20), "4;1;<>cells;128");
  Add(kPictureButtonDisplay, "other", At(10, 40, 20, 20), "4;1;<>cells");
  Show();
  const uint64_t first = Pixels("button");
  Object("button").SetLongValue(1);
  Draw();
  const uint64_t second = Pixels("button");
  EXPECT_NE(second, first);
  Object("other").SetLongValue(3);
  Draw();
  const uint64_t last = Pixels("other");
  // The button keeps its value 1, but with 128 its last cell is for the disabled state. It must
  // therefore look like the other one, whose value 3 picks the same fourth cell.
  Object("button").SetDisabled(true);
  Draw();
  EXPECT_EQ(Pixels("button"), last) << "it stands for disabled";
  SetNumber("cells", 1);
  // The button's own value is unchanged, so the test asks for the redraw itself after replacing
  // the picture.
  Object("button").InvalidateVisible(true);
  Draw();
  EXPECT_NE(Pixels("button"), last) << "there is no picture any more";
}

// Of a record that somebody else has, for instance.
TEST_F(PictureButtonTest, ADimmedOneStillTellsItsValue) {
  Set("cells", Cells(5));
  Add(kPictureMenuDisplay, "button", At(10, 10, 20, 20), "5;1;<>cells;2;2;0");
  Show();
  Object("button").SetDisabled(true);
  Object("button").SetLongValue(1);
  Draw();
  const uint64_t first = Pixels("button");
  Object("button").SetLongValue(4);
  Draw();
  EXPECT_NE(Pixels("button"), first);
}

TEST_F(PictureButtonTest, AMenuOffersEveryCell) {
  Set("cells", Cells(5));
  Add(kPictureMenuDisplay, "button", At(10, 10, 20, 20), "5;1;<>cells;2;2;0");
  Show();
  Object("button").SetLongValue(1);
  // The choice has to be laid down before the press, since the menu opens and closes within it.
  UiPopup("4");
  Press("button", {5, 5});
  EXPECT_EQ(Value(), 4);
  EXPECT_EQ(TakeEvents(), (Events{kEventClick}));
  UiPopup("");
  // Closing the menu without a choice keeps the 4 and sends no click. The events taken above are
  // gone from the list, so an empty list proves it.
  Press("button", {5, 5});
  EXPECT_EQ(Value(), 4);
  EXPECT_EQ(TakeEvents(), Events{});
}

TEST_F(PictureButtonTest, ABevelButtonRunsItsEvents) {
  ActiveObjectRecord& record =
      Add(kBevelButtonDisplay, "button", At(10, 10, 24, 90), "Go;;;0;1;0;8;0;0;0;0");
  Add(kBevelCheckBoxDisplay, "switch", At(40, 10, 24, 90), "Bold;;;0;1;0;7;0;0;0;0");
  Show();
  Press("button", {5, 5});
  EXPECT_EQ(Value(), 1);
  EXPECT_EQ(TakeEvents(), (Events{kEventClick}));
  Press("switch", {5, 5});
  EXPECT_TRUE(Object("switch").GetBoolValue());
  Press("switch", {5, 5});
  EXPECT_FALSE(Object("switch").GetBoolValue());
  Object("button").SetFormatTextOfPart("Stop", nullptr);
  EXPECT_EQ(record.format, "Stop;;;0;1;0;8;0;0;0;0");
  // A semicolon would split the title and shift the parts behind it, so it becomes a comma.
  Object("button").SetFormatTextOfPart("Miller; Sons", nullptr);
  EXPECT_EQ(record.format, "Miller, Sons;;;0;1;0;8;0;0;0;0");
  Object("button").SetFormatTextOfPart("Stop", nullptr);
  // Empty parts leave the old ones alone: only the seventh changes, from 8 to 9, and the title
  // stays.
  Object("button").SetFormatText(";;;;;;9", nullptr);
  EXPECT_EQ(record.format, "Stop;;;0;1;0;9;0;0;0;0");
}

TEST_F(PictureButtonTest, BevelsHaveAShapeOfTheirOwn) {
  constexpr int16_t kKinds[] = {2, 3, 5, 6, 7, 8, 9, 1969, 1970, 1972};
  Set("cells", Picture(16, 64));
  int16_t n = 0;
  for (const int16_t kind : kKinds) {
    for (const int16_t menu : {0, 1, 2}) {
      // The name joins kind and menu, so b80 is kind 8 with menu 0. Three menus per kind make a
      // row of three in the window.
      const std::string number = std::to_string(kind), name = "b" + number + std::to_string(menu);
      const std::string title = menu == 0 ? "Title" : menu == 1 ? "Two\\lines" : "";
      Add(kBevelCheckBoxDisplay, name,
          At(static_cast<int16_t>(8 + n / 3 * 28), static_cast<int16_t>(10 + n % 3 * 120), 24, 100),
          title + ";<>cells;;" + (menu == 0 ? "3" : "0") + ";1;" + (menu == 2 ? "1;" : "0;") +
              number + ";4;4;0;" + std::to_string(menu));
      ++n;
    }
  }
  Show();
  const uint64_t plain = Pixels("b80");
  // Only the first column, at left 10, is below 100 and gets switched on, and b80 stands there.
  // Returning false keeps ForEachObject going.
  context->ForEachObject([](VFormObject& object) {
    object.SetLongValue(object.GetStoredRect().left < 100);
    return false;
  });
  Draw();
  if (const char* folder = getenv("ZV_SHOTS")) UiShot(std::string(folder) + "/bevels.png");
  EXPECT_NE(Pixels("b80"), Pixels("b90"));
  EXPECT_NE(Pixels("b80"), plain) << "it is on";
}

// Formats come from damaged forms, too, and methods put them together.
TEST_F(PictureButtonTest, NoFormatDoesHarm) {
  constexpr DisplayType kKinds[] = {
      kPictureButtonDisplay,    kPictureMenuDisplay, kBevelButtonDisplay, kBevelCheckBoxDisplay,
      kBevelRadioButtonDisplay, kThermometerDisplay, kRulerDisplay,       kDialDisplay};
  // The parts mix the limits of 16 and 32 bits, numbers beyond them, fractions, words, odd bytes
  // and references. There is no expectation on the result: the test passes if every round comes
  // through.
  constexpr const char* kParts[] = {
      "",         "0",        "1",    "3",           "4",       "-1",         "1000",
      "32767",    "-32768",   "1966", "5",           "1971",    "2147483647", "-2147483648",
      "1e300",    "0.001",    "nan",  "99999999999", "<>cells", "?1",         ":1",
      "a\\\\b\\", "\xFF\x01", "##0",  "2",           "7",       "<>"};
  constexpr int kRounds = 400, kMostParts = 14;
  Set("cells", Cells(4));
  int16_t n = 0;
  for (const DisplayType kind : kKinds) {
    Add(kind, "b" + std::to_string(kind), At(10, static_cast<int16_t>(10 + n * 45), 24, 40));
    ++n;
  }
  Show();
  // A fixed seed repeats the same rounds in each run, and the trace below names the format that
  // failed.
  std::mt19937 random(25);
  for (int round = 0; round < kRounds; ++round) {
    std::string format;
    // Up to 13 parts are joined. About one time in twenty the semicolon is left out, so that two
    // parts run together.
    for (size_t parts = random() % kMostParts; parts > 0; --parts)
      format += std::string(kParts[random() % std::size(kParts)]) + (random() % 20 ? ";" : "");
    SCOPED_TRACE(format);
    const std::string name = "b" + std::to_string(kKinds[random() % std::size(kKinds)]);
    AsActiveRecord(&Object(name).GetRecord())->format = format;
    // Shifting by 0 to 31 bits gives values of every size, from the whole range down to 0 and -1.
    Object(name).SetLongValue(static_cast<int32_t>(random()) >> random() % 32);
    Object(name).InvalidateVisible(true);
    Draw();
    UiPopup("2");
    Press(name, {static_cast<int16_t>(random() % 24), static_cast<int16_t>(random() % 40)});
    UiPopup("");
  }
}

}  // namespace
}  // namespace zv
