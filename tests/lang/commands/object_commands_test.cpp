/*
 * Runs commands on form objects in a small form of buttons, fields and a line, then looks at the
 * objects' records for what has changed. With a star a command takes an object's name or a
 * pattern, without one the variable. RunInForm gives the commands the form to work on, and Run
 * doesn't. Wishes for the focus are read from the context's host.
 */
#include "forms/model/runtime/value_object.h"
#include "lang/commands/object_args.h"
#include "tests/lang/commands/form_commands_fixture.h"

namespace zv {
namespace {

class ObjectCommandsTest : public FormCommandsFixture {
 protected:
  // Rectangles are top, left, bottom, right, so btnOK is 80 wide and 20 high. The object "second"
  // is on page 2. Objects are added before Load, which builds the form from them.
  ObjectCommandsTest() {
    AddVariable("btnOK", {10, 10, 30, 90}, kButtonDisplay);
    AddVariable("btnCancel", {40, 10, 60, 90}, kButtonDisplay);
    AddVariable("name", {70, 10, 90, 200});
    AddVariable("second", {100, 10, 120, 200}, kEntryDisplay, 2);
    Add<ShapeRecord>(1, "line", Rect{200, 20, 240, 80}, kLineObject).runsUp = true;
    EXPECT_TRUE(Load());
  }
  // This refers to the record in the form and not to a copy, so a reference taken once shows what
  // later commands change.
  const ControlRecord& Control(PView name) { return *AsControlRecord(&Object(name).GetRecord()); }
};

TEST_F(ObjectCommandsTest, NameObjectsByPatternOrByWhatTheyShow) {
  RunInForm("Set visible(*;\"btn@\";1=2)");
  EXPECT_TRUE(Object("btnOK").IsHidden() && Object("btnCancel").IsHidden());
  EXPECT_FALSE(Object("name").IsHidden());
  // An empty name fits nothing, and "btn" without the @ fits only that very name. So btnCancel
  // stays hidden, while btnOK is shown again by its variable.
  RunInForm("Set visible(btnOK;1=1)\nSet visible(*;\"\";1=2)\nSet visible(*;\"btn\";1=1)");
  EXPECT_FALSE(Object("btnOK").IsHidden());
  EXPECT_TRUE(Object("btnCancel").IsHidden());
  EXPECT_FALSE(Object("name").IsHidden());
  RunInForm("Set visible(*;\"@\";1=2)");
  EXPECT_TRUE(Object("second").IsHidden()) << "also on other pages";
  Run("Set visible(*;\"@\";1=1)");  // in no form
  EXPECT_TRUE(Object("name").IsHidden());
}

TEST_F(ObjectCommandsTest, ChangeHowObjectsLook) {
  // Values out of range are limited or passed over: size -5 becomes 0, style 257 becomes 1, and
  // alignment 7 leaves the 3 set before it.
  RunInForm(
      "Set font size(*;\"name\";-5)\nSet font style(*;\"name\";257)\nSet "
      "title(*;\"btnOK\";\"Go\")\n"
      "Set alignment(*;\"name\";3)\nSet alignment(*;\"name\";7)\na:=Get alignment(*;\"name\")\n"
      "f:=Get format(*;\"btnOK\")\nSet enterable(name;1=2)\nSet font(name;\"No such font\")");
  const ControlRecord& name = Control("name");
  EXPECT_EQ(name.text.size, 0);
  EXPECT_EQ(name.text.face, 1);
  EXPECT_EQ(name.text.justification, kJustCentre);
  EXPECT_EQ(Number("a"), 3);
  EXPECT_EQ(Text("f"), "Go");
  EXPECT_EQ(AsActiveRecord(&Object("name").GetRecord())->displayType, kShownTextDisplay);

  RunInForm("Set RGB colours(name;255;65280)");
  EXPECT_EQ(name.text.foreColour, 255);
  EXPECT_EQ(name.text.backColour, 65280);
  RunInForm("Set colour(name;10)");
  const ColourPair colours = GetColorByIndex(2, 1);
  EXPECT_EQ(name.text.foreColour, colours.foreground);
  EXPECT_EQ(name.text.backColour, colours.background);
}

// A negative code holds two palette indexes, the foreground in its lowest byte and the background
// in the next, both counted from 256. So -(3 + 4 * 256) gives 259 and 260. A positive code that is
// too large ends at 7 and 7.
TEST_F(ObjectCommandsTest, DecodeColours) {
  const struct {
    int32_t code, foreground, background;
  } cases[] = {{10, 2, 1}, {8, 1, 1}, {1, 0, 0}, {1000, 7, 7}, {-(3 + 4 * 256), 259, 260}};
  for (const auto& [code, foreground, background] : cases) {
    const ColourPair decoded = DecodeColourCode(code);
    const ColourPair expected = GetColorByIndex(foreground, background);
    EXPECT_EQ(decoded.foreground, expected.foreground) << code;
    EXPECT_EQ(decoded.background, expected.background) << code;
  }
}

TEST_F(ObjectCommandsTest, MoveAndMeasure) {
  // Without the last star the numbers are added: right, down, wider, higher. btnOK goes from 10,
  // 10, 30, 90 to 15, 20, 35, 100.
  RunInForm("Move object(*;\"btnOK\";10;5)\nMove object(*;\"btnCancel\";0;0;10;10)");
  EXPECT_EQ(Object("btnOK").GetStoredRect(), (Rect{15, 20, 35, 100}));
  EXPECT_EQ(Object("btnCancel").GetStoredRect(), (Rect{40, 10, 70, 100}));
  // With the star they are two corners in either order: (60, 50) and (20, 10) are sorted into a
  // top of 10 and a left of 20.
  RunInForm("Move object(*;\"btnOK\";60;50;20;10;*)");
  EXPECT_EQ(Object("btnOK").GetStoredRect(), (Rect{10, 20, 50, 60}));
  // Several objects give the rectangle around them all, as left, top, right, bottom. No object
  // gives four zeros.
  RunInForm("Get object rectangle(*;\"btn@\";a;b;c;d)\nGet object rectangle(*;\"none\";e;f;g;h)");
  EXPECT_EQ((std::array{Number("a"), Number("b"), Number("c"), Number("d")}),
            (std::array<double, 4>{10, 10, 100, 70}));
  EXPECT_EQ(Number("e") + Number("f") + Number("g") + Number("h"), 0);
  // Coordinates have 16 bits. A right edge of 60 + 40000 would wrap to -25476, so it stops at the
  // largest value.
  RunInForm("Move object(*;\"btnOK\";40000;0)");
  EXPECT_EQ(Object("btnOK").GetStoredRect().right, INT16_MAX) << "it doesn't come in again";
}

TEST_F(ObjectCommandsTest, LinesKeepTheirEnds) {
  const ShapeRecord& line = *AsShapeRecord(&Object("line").GetRecord());
  RunInForm("Move object(*;\"line\";5;5)");
  EXPECT_EQ(line.bounds, (Rect{205, 25, 245, 85}));
  EXPECT_TRUE(line.runsUp && !line.runsLeft);
  // The line begins at its lower edge, 245, and ends at its upper edge, 205. Its end moves down by
  // 100 to 305, so the old beginning is now the top.
  RunInForm("Move object(*;\"line\";0;0;0;100)");  // its end goes below its beginning
  EXPECT_EQ(line.bounds, (Rect{245, 25, 305, 85}));
  EXPECT_FALSE(line.IsRising());
  // From (50, 60) to (10, 20) the line runs left and up, which looks the same as one falling to
  // the right.
  RunInForm("Move object(*;\"line\";50;60;10;20;*)");
  EXPECT_TRUE(line.runsLeft && line.runsUp && !line.IsRising());
}

TEST_F(ObjectCommandsTest, FindObjectsAndTheFocus) {
  // Names come in the order of the pages: "line" was added after "second" but stands before it, as
  // it is on page 1. With a star just the five of the current page are given.
  RunInForm(
      "Get form objects(n;p;g)\nc:=Array size(n)\na:=n{5}\nh:=n{6}\nb:=g{6}\nGet form "
      "objects(n;*)\n"
      "d:=Array size(n)\ne:=Is nil pointer(Pointer to focus object)\nf:=Focus element");
  EXPECT_EQ(Number("c"), 6);
  EXPECT_EQ(Text("a"), "line");
  EXPECT_EQ(Text("h"), "second");
  EXPECT_EQ(Number("b"), 2);
  EXPECT_EQ(Number("d"), 5);
  EXPECT_TRUE(Variable("e").boolean);
  EXPECT_EQ(Number("f"), -1);

  // The pointer leads to the variable of the object in use, so writing through it changes "name".
  context->host.current = &Object("name");
  RunInForm("q:=Pointer to focus object\nq->:=\"x\"\nGo to object(*;\"btnOK\";3)");
  EXPECT_EQ(Text("name"), "x");
  ASSERT_TRUE(context->host.target);
  EXPECT_EQ(context->host.target->GetName(), "btnOK");
  EXPECT_EQ(context->host.targetElement, 3);
  // Both buttons fit the pattern, and the last one gets the focus.
  RunInForm("Give focus(*;\"btn@\")");
  EXPECT_EQ(context->host.target->GetName(), "btnCancel");
}

TEST_F(ObjectCommandsTest, SwitchButtons) {
  // No object is called "made", yet its variable is set like that of a button.
  RunInForm("Switch button on(*;\"btn@\")\nSwitch button off(btnOK)\nSwitch button on(made)");
  EXPECT_EQ(Number("btnOK"), 0);
  EXPECT_EQ(Number("btnCancel"), 1);
  EXPECT_EQ(Number("made"), 1);
}

}  // namespace
}  // namespace zv
