/*
 * Exercises the operations that change a label's elements in place, and the arithmetic that puts
 * labels on a sheet. The geometry tests fill the shared label with boxes whose tops serve both as
 * positions and as names, select some, run one operation and read the tops back in list order.
 * That order is also the drawing order, back to front. The return value is checked as well,
 * because it tells whether there was anything to change.
 */
#include "labels/label_elements.h"

#include <gtest/gtest.h>

#include <vector>

#include "labels/label_drawing.h"
#include "labels/label_editor.h"
#include "labels/label_values.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

class LabelElementsTest : public testing::Test {
 protected:
  LabelElementsTest() { OpenTestResources(); }

  // Boxes of height 10, all selected.
  void MakeBoxes(const std::vector<int16_t>& tops) {
    // Starting from an empty list lets a test call this again for its next case.
    label.elements.clear();
    for (const int16_t top : tops) {
      AddShapeElement(label, {}, LabelKind::kRectangle, {top, 0, int16_t(top + 10), 20});
      label.elements.back().lineThickness = top;  // known by it afterwards
    }
    SelectAllLabelElements(label);
  }
  std::vector<int16_t> Tops() const {
    std::vector<int16_t> tops;
    for (const LabelElement& element : label.elements) tops.push_back(element.bounds.top);
    return tops;
  }
  void SelectOnly(const std::vector<size_t>& elements) {
    DeselectAllLabelElements(label);
    for (const size_t i : elements) label.elements[i].isSelected = true;
  }

  Label label;
};

TEST_F(LabelElementsTest, LineUpAndSpace) {
  using Places = std::vector<int16_t>;
  // The boxes cover 0-10, 40-50 and 100-110. Of the 110 points 30 are taken, which leaves two gaps
  // of 40, so the middle box starts at 10 + 40 = 50.
  MakeBoxes({0, 40, 100});
  EXPECT_TRUE(DistributeLabelElements(label, false, LabelSpacing::kGaps));
  EXPECT_EQ(Tops(), (Places{0, 50, 100}));
  // The lower edges are 10, 50 and 110. The middle one goes to 60, which is the same top of 50
  // because the boxes are equally high.
  MakeBoxes({0, 40, 100});
  DistributeLabelElements(label, false, LabelSpacing::kFarEdges);
  EXPECT_EQ(Tops(), (Places{0, 50, 100}));
  // With two boxes there is none in between that could move.
  MakeBoxes({0, 40});
  EXPECT_FALSE(DistributeLabelElements(label, false, LabelSpacing::kGaps));
  MakeBoxes({30, 50, 70});
  EXPECT_TRUE(AlignLabelElements(label, LabelEdge::kTop));
  EXPECT_EQ(Tops(), (Places{30, 30, 30}));
  // The boxes share one height, so a common centre shows as a common top. It is 70, where the last
  // box stood, and not 50, the middle of the three.
  MakeBoxes({30, 50, 70});
  EXPECT_TRUE(CenterLabelElements(label, false));
  EXPECT_EQ(Tops(), (Places{70, 70, 70}));
}

TEST_F(LabelElementsTest, ChangePlacesInTheirOrder) {
  struct Case {
    std::vector<size_t> selected;
    LabelOrder order;
    std::vector<int16_t> after;
  };
  // The end of the list is the front. In the first case box 0 is at the back already and stays,
  // while 2 passes 1. In the third, 0 and 1 both pass 2 and keep their order among themselves.
  for (const Case& c : std::vector<Case>{{{0, 2}, LabelOrder::kBackward, {0, 2, 1}},
                                         {{2}, LabelOrder::kBackward, {0, 2, 1}},
                                         {{0, 1}, LabelOrder::kForward, {2, 0, 1}},
                                         {{0}, LabelOrder::kToFront, {1, 2, 0}},
                                         {{1, 2}, LabelOrder::kToBack, {1, 2, 0}}}) {
    MakeBoxes({0, 1, 2});
    SelectOnly(c.selected);
    EXPECT_TRUE(OrderLabelElements(label, c.order));
    EXPECT_EQ(Tops(), c.after);
  }
  EXPECT_TRUE((SelectAllLabelElements(label), true));
  // With everything selected there is nothing left to pass, so the order can't change.
  EXPECT_FALSE(OrderLabelElements(label, LabelOrder::kToFront));
}

TEST_F(LabelElementsTest, TextsKeepAllTheirLines) {
  // The carriage return makes two lines. After the size is doubled the bounds must be measured
  // again with the new look, as two of its line heights.
  LabelLook look;
  AddTextElement(label, look, "Harbour Bakery\rQuay 4");
  look.fontSize = static_cast<int16_t>(2 * look.fontSize);
  EXPECT_TRUE(ApplyLabelLook(label, look, LabelProperty::kFontSize));
  const Rect& bounds = label.elements[0].bounds;
  EXPECT_EQ(bounds.bottom - bounds.top, 2 * LabelLineHeight(look));
  EXPECT_FALSE(ApplyLabelLook(label, look, LabelProperty::kFontSize)) << "it has that size";
}

// On a sheet without margins, which no printer reaches to the edge.
TEST_F(LabelElementsTest, NewFieldsStandWhereEachLabelCanPrintThem) {
  label.across = 3;
  label.down = 8;
  label.width = 198;
  label.height = 105;
  // With its own margins at zero, the label's printable room still has to begin at the printer's
  // left margin, so that the same element can be printed on the labels at the edge too.
  const LabelMargins printer = label.GetPrinterMargins();
  label.margins = {};
  const Rect room = PrintableRectOfLabels(label);
  EXPECT_EQ(room.left, printer.left);
  AddFieldElement(label, {}, {1, 1}, 0);
  AddFieldElement(label, {}, {1, 2}, 0);
  for (const LabelElement& element : label.elements) {
    EXPECT_GE(element.bounds.left, room.left);
    EXPECT_GE(element.bounds.top, room.top);
    EXPECT_GT(element.bounds.right, label.width / 2) << "as far as there is room";
    EXPECT_LE(element.bounds.right, room.right);
  }
}

TEST_F(LabelElementsTest, FramesLieBehindWhatTheySurround) {
  // The frame goes in at index 1, directly behind the first box it surrounds and still in front of
  // box 0. It stands 3 points outside: from 20 - 3 = 17 to 40 + 10 + 3 = 53. The selection passes
  // from the boxes to the frame.
  MakeBoxes({0, 20, 40});
  SelectOnly({1, 2});
  ASSERT_TRUE(FrameLabelElements(label, {}, 3));
  ASSERT_EQ(label.elements.size(), 4u);
  EXPECT_EQ(Tops(), (std::vector<int16_t>{0, 17, 20, 40}));
  EXPECT_EQ(GetSelectedElement(label), &label.elements[1]);
  EXPECT_EQ(label.elements[1].bounds.bottom, 53);
}

// What lies beyond isn't printed.
TEST_F(LabelElementsTest, FieldsInOneLineStayOnTheLabel) {
  label.width = 60;
  AddFieldElement(label, {}, {1, 1}, 0);
  // This reference stays valid in the loop, which adds fields to the element but no elements to
  // the label.
  LabelElement& element = label.elements[0];
  for (int16_t field = 2; field < 9; ++field)
    AddFieldToElement(element, {1, field}, 0, label.width);
  // Eight fields need more than the 60 points of the label. The text keeps its full width, while
  // the bounds stop at the label's edge.
  EXPECT_GT(LabelTextWidth(element, element.text), 60);
  EXPECT_EQ(element.bounds.right, 60);
}

TEST_F(LabelElementsTest, BackspaceTakesOneFieldAfterTheOther) {
  LabelLook bold;
  bold.textStyle = 1;
  AddFieldElement(label, bold, {1, 1}, 0);
  AddFieldToElement(label.elements[0], {1, 2}, 0);
  EXPECT_TRUE(RemoveLastLabelFields(label));
  ASSERT_EQ(label.elements.size(), 1u);
  EXPECT_EQ(label.elements[0].fields.size(), 1u);
  // Taking the last field takes the element with it, as an element without fields would show
  // nothing. Its bold style is still there afterwards as the label's usual look.
  EXPECT_TRUE(RemoveLastLabelFields(label));
  EXPECT_TRUE(label.elements.empty());
  EXPECT_EQ(label.usualLook.textStyle, 1);
}

TEST_F(LabelElementsTest, ALabelHoldsFiveHundred) {
  // The loop ends when adding is refused, so without the limit it would run on. Duplicating has to
  // respect the same limit.
  while (AddShapeElement(label, {}, LabelKind::kOval, {0, 0, 5, 5})) {
  }
  EXPECT_EQ(label.elements.size(), 500u);
  EXPECT_FALSE(DuplicateLabelElements(label));
}

TEST_F(LabelElementsTest, LiesOnItsSheet) {
  label.width = 281;
  label.height = 108;
  label.across = 2;
  label.down = 7;
  // Designated initializers must follow the order in which the struct declares its members.
  label.margins = {.top = 43, .bottom = 18, .left = 13, .right = 18};
  label.horizontalGap = 7;
  // Label numbers count from 1. The number is first turned into a row and column, which depends on
  // fillsDown, and then into a rectangle on the sheet.
  const auto at = [this](int16_t number) {
    return RectOfLabel(label, PlaceOfLabel(label, number));
  };
  EXPECT_EQ(at(1).top, 43);
  EXPECT_EQ(at(2).left, 13 + 281 + 7);
  // Number 14 is the second label of the seventh row, so six heights lie above it.
  EXPECT_EQ(at(14).top, 43 + 6 * 108) << "whatever the lower margin says";
  // Now the numbers run down the columns: 7 ends the first column and 8 starts the second.
  label.fillsDown = true;
  EXPECT_EQ(at(7).top, 43 + 6 * 108);
  EXPECT_EQ(at(8).left, 13 + 281 + 7);

  // The size now follows from the margins, so the seventh row has to end exactly at the lower
  // margin.
  label.sizesByMargins = true;
  FitLabelToPaper(label);
  EXPECT_EQ(at(7).bottom, label.GetPaper().bottom - 18) << "nothing is left over at the bottom";
}

TEST_F(LabelElementsTest, LengthsInUnits) {
  // 100 points are 35.28 mm, cut to one decimal and not rounded to 35.3. On the way back 37 mm are
  // 104.88 points, rounded to 105. Cutting loses less than 0.1 mm, or 0.28 points, so rounding to
  // whole points restores the number that was there.
  EXPECT_EQ(PointsToLabelUnit(100, LabelUnit::kMillimetres), 35.2);
  EXPECT_EQ(LabelUnitToPoints(37, LabelUnit::kMillimetres), 105);
  EXPECT_EQ(LabelUnitToPoints(1, LabelUnit::kInches), 72);
  for (int16_t points = 0; points < 900; ++points)
    EXPECT_NEAR(LabelUnitToPoints(PointsToLabelUnit(points, LabelUnit::kMillimetres),
                                  LabelUnit::kMillimetres),
                points, 0)
        << "what is shown means the same when it is entered again";
}

TEST_F(LabelElementsTest, ValuesInTheirLines) {
  // The third field begins a new line.
  const std::vector<LabelFieldRef> fields{{1, 1}, {1, 2}, {1, 3, true}, {1, 4}};
  const auto join = [&](std::vector<std::string> texts) { return JoinLabelValues(fields, texts); };
  EXPECT_EQ(join({"x", "y", "z"}), "x y\rz");
  // A separator is put before a value when its line already has text, even if the value itself is
  // empty. That leaves the space after x.
  EXPECT_EQ(join({"x", "", "z"}), "x \rz");
  // The empty third value still breaks the line, and the fourth then stands at its start without a
  // space.
  EXPECT_EQ(join({"x", "y", "", "w"}), "x y\rw");
  // Nothing has been printed before z, so the empty first line leaves no break behind.
  EXPECT_EQ(join({"", "", "z"}), "z");
}

}  // namespace
}  // namespace zv
