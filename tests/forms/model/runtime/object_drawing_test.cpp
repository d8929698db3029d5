/*
 * Draws every kind of object into a test window and compares single pixels, or hashes of an area,
 * between states. The Add functions of the fixture lay out a whole form in rows, from which a test
 * takes what it needs before Show(). After that a value is changed, Draw() brings the window up to
 * date, and only then is a pixel or hash read. Equal hashes mean that two states look alike, so
 * marks, passwords and scrolling can be checked without stored pictures.
 */
#include <cstdlib>
#include <map>

#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/value_object.h"
#include "lang/interp/process/array_element.h"
#include "tests/forms/model/runtime/control_fixture.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

constexpr int32_t kSystemBorder = 6;
constexpr uint32_t kRed = 0xFF0000, kBlue = 0x0000FF, kWhite = 0xFFFFFF;

class ObjectDrawingTest : public ControlTest {
 protected:
  ObjectDrawingTest() {
    // Big enough for the whole layout, whose lowest row ends at 400 and whose rightmost object at
    // 750. Pixels outside the window couldn't be compared.
    MoveWindow(window, 20, 60, false);
    SizeWindow(window, 760, 520, true);
  }

  template <class Shape = ShapeRecord, class... Kind>
  Shape& AddShape(PView name, const Rect& bounds, Kind... kind) {
    // Named with its class, because the Add() of ControlTest hides it. The kind is a pack since a
    // matrix takes none.
    Shape& shape = FormTest::Add<Shape>(1, name, bounds, kind...);
    shape.penWidth = shape.penHeight = 1;
    shape.backColour = kWhite;
    std::ranges::fill(shape.penPattern.pat, 0xFF);
    std::ranges::fill(shape.fillPattern.pat, 0x88);
    return shape;
  }
  TextRecord& AddText(PView text, const Rect& bounds, FormObjectKind kind = kTextObject) {
    // The text serves as the name too, by which a failure can be traced to its object.
    TextRecord& record = FormTest::Add<TextRecord>(1, text, bounds, kind);
    record.text = {.font = 0, .size = 13, .foreColour = -1, .backColour = -2};
    record.characters = text;
    record.isPainted = false;
    return record;
  }

  void AddShapes() {
    AddShape("rectangle", At(10, 10, 40, 60), kRectangleObject).isFilled = true;
    AddShape("rounded", At(10, 80, 40, 60), kRoundRectObject);
    AddShape("oval", At(10, 150, 40, 60), kOvalObject);
    AddShape("line", At(10, 220, 40, 40), kLineObject).runsUp = true;
    auto& matrix = AddShape<MatrixRecord>("matrix", At(10, 270, 40, 60));
    matrix.rows = 3, matrix.columns = 4;
    for (int16_t relief = 1; relief <= 4; ++relief) {
      const Rect place = At(10, static_cast<int16_t>(300 + 40 * relief), 40, 32);
      // A negative pen width selects one of four reliefs, -1 to -4. Their left edges are 340, 380,
      // 420 and 460, so they stand side by side.
      AddShape("relief", place, kRectangleObject).penWidth = static_cast<int16_t>(-relief);
    }
    AddText("Static text", At(10, 510, 18, 90));
    AddText("Right", At(30, 510, 18, 90)).text.justification = kJustRight;
    AddText("Group box", At(6, 610, 48, 140), kGroupBoxObject);
  }

  void AddEntries() {
    SetText("name", "Firm 001"), SetText("clear", "On the ground"), SetText("secret", "secret");
    SetText("notes", "Some lines of text that wrap at the edge.\rA second paragraph.\rA third.");
    SetNumber("sum", 1234.5);
    Add(kEntryDisplay, "name", At(70, 10, 18, 130)).lookVariant = kSystemBorder;
    Add(kEntryDisplay, "sum", At(70, 155, 18, 100), "###,##0.00").lookVariant = kSystemBorder;
    ActiveObjectRecord& secret = Add(kEntryDisplay, "secret", At(70, 270, 18, 100));
    secret.lookVariant = kSystemBorder;
    secret.text.font = kPasswordFont;
    // Shows its text on the bare ground, next to the bordered entry objects.
    Add(kShownTextDisplay, "clear", At(70, 385, 18, 110)).wrapsOnBackground = true;
    ActiveObjectRecord& notes = Add(kEntryDisplay, "notes", At(70, 510, 54, 220));
    notes.lookVariant = kSystemBorder;
    // The entry settings are optional, so they have to be created before one can be set.
    notes.entry.emplace().verticalScrollBar = true;
  }

  void AddButtons() {
    Add(kCheckBoxDisplay, "active", At(104, 10, 18, 80), "Active");
    Add(kCheckBoxDisplay, "mixed", At(104, 90, 18, 80), "Mixed").hasThreeStates = true;
    Add(kRadioButtonDisplay, "r1", At(104, 170, 18, 60), "One");
    Add(kRadioButtonDisplay, "r2", At(104, 230, 18, 60), "Two");
    Add(kButtonDisplay, "cancel", At(140, 10, 20, 74), "Cancel");
    Add(kButtonDisplay, "off", At(140, 95, 20, 74), "Off");
    Add(kDefaultButtonDisplay, "ok", At(140, 180, 20, 74), "OK");
    Add(kButtonGridDisplay, "grid", At(134, 270, 36, 90), "3;2");
    AddText("Lit up", At(140, 380, 18, 50));
    // The button lies over the text and must come after it, with 2 to 5 pixels more on each side.
    Add(kRadioPictureDisplay, "lit", At(138, 375, 22, 56));
    Add(kSplitterDisplay, "splitter", At(134, 450, 36, 1)).lookVariant = 1;
    Add(kThermometerDisplay, "warmth", At(140, 470, 20, 130), "0;100;10;10;0");
    Add(kRulerDisplay, "length", At(140, 620, 24, 120), "0;100;10;10;0");
  }

  void AddChoices() {
    // Four variables with the same elements, one for each control, so that a choice in one leaves
    // the others alone.
    for (const char* name : {"menu", "drop", "classic", "combo"})
      SetTexts(name, {"customer", "supplier", "partner"}, 2);
    SetTexts("tabs", {"General", "Notes", "People"}, 1);
    // Six elements for an area that shows fewer, one of them wider than its row.
    SetTexts("rows",
             {"Anna", "Bert", "A name that is longer than its row", "Dora", "Emil", "Fred"});
    HListItem* red = HListAppendNewItem(*fColours, {.text = "red"});
    // Selects an item inside another, which a flat list couldn't show.
    HListSelectItem(*fColours, *HListAppendNewItem(*fColours, {.text = "dark red"}, red), true);
    HListAppendNewItem(*fColours, {.text = "green"});
    HListSelectItem(*fSizes, *HListAppendNewItem(*fSizes, {.text = "large"}));
    SetNumber("colours", AddrToRef(fColours.get()));
    SetNumber("sizes", AddrToRef(fSizes.get()));

    Add(kDropDownListDisplay, "menu", At(190, 10, 20, 120));
    Add(kPopupListDisplay, "drop", At(190, 145, 20, 120));
    Add(kPopupDisplay5, "classic", At(190, 280, 20, 120));
    Add(kComboBoxDisplay, "combo", At(189, 415, 22, 140));
    Add(kHierarchicalPopupDisplay, "sizes", At(190, 570, 20, 120));
    Add(kTabControlDisplay, "tabs", At(230, 10, 90, 300));
    ActiveObjectRecord& rows = Add(kArrayDisplay, "rows", At(234, 330, 80, 180));
    rows.showsScrollBar = true;
    rows.lookVariant = kSystemBorder;
    Add(kHierarchicalListDisplay, "colours", At(234, 530, 80, 200)).lookVariant = kSystemBorder;
  }

  // One of each format, from "\1" on.
  void AddPictures() {
    // The picture is 40 wide and 20 high, and its own place is 30 down and 10 across, which
    // matters to format 3 below.
    Set("picture", Picture(40, 20, {30, 10}));
    for (char format = 1; format <= 7; ++format) {
      ActiveObjectRecord& record = Add(kShownTextDisplay, "picture",
                                       At(340, static_cast<int16_t>(100 * format - 90), 60, 90),
                                       std::string_view(&format, 1));
      // All seven show the same variable, so each needs its own name to be found.
      record.name = "format " + std::to_string(format);
      record.lookVariant = kSystemBorder;
    }
  }

  uint32_t PixelOf(PView name, Point inside) {
    const Rect area = Object(name).GetWindowRect();
    // The point is relative to the object and has the vertical part first, while DrawTestPixel()
    // takes the horizontal one first.
    return DrawTestPixel(GetWindowPort(window), area.left + inside.h, area.top + inside.v);
  }

  const std::unique_ptr<HList> fColours = std::make_unique<HList>(),
                               fSizes = std::make_unique<HList>();
};

TEST_F(ObjectDrawingTest, EveryKindShowsAndGoesWhenItIsHidden) {
  AddShapes(), AddEntries(), AddButtons(), AddChoices(), AddPictures();
  Show();
  for (const char* name : {"active", "r1", "lit", "grid"}) Object(name).SetLongValue(1);
  // The third state, which the two-state buttons above don't have.
  Object("mixed").SetLongValue(2);
  SetNumber("warmth", 40), SetNumber("length", 70);
  Object("off").SetDisabled(true);
  Press("rows", {20, 20});
  Focus("name");
  Draw();
  if (const char* folder = getenv("ZV_SHOTS")) UiShot(std::string(folder) + "/objects.png", window);

  // Without a focus, nothing but the hidden object can change the picture between two hashes.
  context->host.ActivateObject(nullptr, FocusReason::kProgram);
  const auto shown = [this] {
    Draw();
    return DrawTestHash(GetWindowPort(window), At(0, 0, 410, 760));
  };
  // Objects stay hidden once they have had their turn, so the window empties step by step. The
  // answer false keeps the walk going.
  context->ForEachObject([&](VFormObject& object) {
    const uint64_t before = shown();
    object.SetHidden(true);
    EXPECT_NE(shown(), before) << object.GetRecord().name.View();
    return false;
  });
  const std::string left = DrawTestText(GetWindowPort(window), At(0, 0, 410, 760));
  // With everything hidden, the area must consist of one repeated character and line ends.
  EXPECT_EQ(left.find_first_not_of({left[0], '\n'}), std::string::npos)
      << "only the ground is left";
}

TEST_F(ObjectDrawingTest, PicturesStandAsTheirFormatSays) {
  AddPictures();
  Show();
  const struct {
    const char* name;
    Point inside;
    uint32_t colour;
  } cases[] = {
      {"format 1", {30, 45}, kBlue}, {"format 1", {10, 20}, kWhite},  // centred
      {"format 2", {50, 45}, kBlue}, {"format 2", {58, 88}, kRed},    // scaled
      {"format 3", {40, 30}, kBlue}, {"format 3", {31, 11}, kRed},    // where it was dragged to
      {"format 4", {10, 20}, kBlue}, {"format 4", {30, 45}, kWhite},  // at the top left
      {"format 7", {50, 60}, kBlue},                                  // tiled
  };
  for (const auto& each : cases)
    EXPECT_EQ(PixelOf(each.name, each.inside), each.colour) << each.name;
}

TEST_F(ObjectDrawingTest, PasswordsLookAlikeWhereverTheyShow) {
  int16_t top = 10;
  for (const DisplayType type :
       {kEntryDisplay, kArrayDisplay, kDropDownListDisplay, kPopupDisplay5, kComboBoxDisplay}) {
    // The name is made from the number of the display type. The list of names below depends on
    // these numbers.
    Add(type, "v" + std::to_string(type), At(top, 10, 22, 140)).text.font = kPasswordFont;
    top += 30;
  }
  const auto showing = [this](PView password) {
    // The entry object takes a plain text, the other four an array with that text as its current
    // element.
    SetText("v0", password);
    for (const char* name : {"v6", "v26", "v5", "v25"}) SetTexts(name, {password}, 1);
    context ? Draw() : Show();
    return DrawTestHash(GetWindowPort(window), At(0, 0, 170, 170));
  };
  // The first call loads the form. The pictures compared afterwards then all come from Draw().
  showing("");
  const uint64_t first = showing("open");
  // Passwords of the same length must look the same, so no letter shows. A longer one may differ.
  EXPECT_EQ(showing("shut"), first);
  EXPECT_NE(showing("longer"), first);
}

TEST_F(ObjectDrawingTest, ASingleLineKeepsOffItsBorder) {
  Add(kEntryDisplay, "bordered", At(10, 10, 22, 100)).lookVariant = kSystemBorder;
  Add(kEntryDisplay, "bare", At(40, 10, 22, 100));
  Add(kEntryDisplay, "lines", At(70, 10, 60, 100)).lookVariant = kSystemBorder;
  Show();
  const auto margins = [&](PView name) {
    // The cast gives access to TextAreaIn(), which tells where the text goes within the bounds.
    auto& object = static_cast<VFormObject_Value&>(Object(name));
    const Rect own = object.GetWindowRect(), text = object.TextAreaIn(own);
    return std::pair(text.left > own.left, text.top > own.top);
  };
  // A border alone isn't enough: "lines", which is 60 high and has room for several, gets no
  // margin, and neither does a single line without a border.
  EXPECT_EQ(margins("bordered"), std::pair(true, true));
  EXPECT_EQ(margins("bare"), std::pair(false, false));
  EXPECT_EQ(margins("lines"), std::pair(false, false));
}

TEST_F(ObjectDrawingTest, ALongLineShowsItsBeginningAgainAfterEntry) {
  SetText("long", "Many more words than there is room for");
  Add(kEntryDisplay, "long", At(10, 10, 18, 60));
  Add(kEntryDisplay, "other", At(40, 10, 18, 60));
  Show();
  const uint64_t before = Pixels("long");
  // The cursor goes to the end and the x scrolls the text along. Once the focus moves on, the
  // beginning shows again, and the added letter is out of sight.
  Focus("long"), Key("long", "right"), Key("long", "x"), Focus("other"), Draw();
  EXPECT_EQ(Pixels("long"), before);
}

// Without its last digits it would be another. Who enters or copies it has it whole.
TEST_F(ObjectDrawingTest, ANumberThatIsTooWideShowsAsMarksUntilItIsEntered) {
  Add(kEntryDisplay, "low", At(10, 10, 18, 50));
  ActiveObjectRecord& between = Add(kEntryDisplay, "between", At(40, 10, 0, 50));
  // The height depends on the font of the record, so it is set after the record exists. With a
  // line height of 16 it would be 24.
  between.bounds.bottom =  // has room for a line and a half
      static_cast<int16_t>(between.bounds.top + LineHeight(between.text) * 3 / 2);
  Show();
  for (const char* name : {"low", "between"}) {
    SCOPED_TRACE(name);
    const auto pixels = [&](int32_t number) {
      SetNumber(name, number);
      Draw();
      // Whatever shows, the text for editing has all the digits.
      EXPECT_EQ(EditText(name), std::to_string(number));
      return Pixels(name);
    };
    const uint64_t marks = pixels(87654321);
    EXPECT_NE(pixels(1234), marks);
    // Marks don't depend on the number, so two numbers that are too wide look the same.
    EXPECT_EQ(pixels(12345678), marks);
    // Decimals can be cut to fit without making it another number, so no marks appear.
    SetNumber(name, 10.0 / 3), Draw();
    EXPECT_NE(Pixels(name), marks) << "nobody misses the tenth decimal";
    SetNumber(name, 12345678), Draw();
    // With the focus the digits themselves show, and marks come back when it leaves.
    Focus(name), Draw();
    EXPECT_NE(Pixels(name), marks);
    context->host.ActivateObject(nullptr, FocusReason::kProgram), Draw();
    EXPECT_EQ(Pixels(name), marks);
  }
}

TEST_F(ObjectDrawingTest, AComboBoxShowsMarksForANumberThatIsTooWideUntilItIsEntered) {
  Add(kComboBoxDisplay, "price", At(10, 10, 22, 70)).format = "###,##0.00";
  // A combo box shows an element of an array, so the number is put into an array of one, with that
  // element current.
  const auto set = [](double number) {
    OwnedValue prices, price;
    DeclareArrayValue(prices, {.type = kZvReal, .count = 1});
    price.type = kZvReal, price.real = number;
    SetArrayElementValue(prices, 1, kNoElement, price);
    prices.array.current = 1;
    Set("price", std::move(prices));
  };
  set(1);
  Show();
  const auto pixels = [&](double number) {
    set(number);
    Draw();
    return Pixels("price");
  };
  const uint64_t marks = pixels(876543.21);
  // Both take ten characters in this format and are too wide next to the button, so they look the
  // same.
  EXPECT_EQ(pixels(123456.78), marks);
  EXPECT_NE(pixels(1.5), marks);
  // Numbers that fit show their digits, so two of them differ.
  EXPECT_NE(pixels(1.5), pixels(2.5));
  EXPECT_EQ(pixels(123456.78), marks);
  EXPECT_EQ(EditText("price"), "123,456.78");
  Focus("price"), Draw();
  EXPECT_NE(Pixels("price"), marks);
  context->host.ActivateObject(nullptr, FocusReason::kProgram), Draw();
  EXPECT_EQ(Pixels("price"), marks);
}

TEST_F(ObjectDrawingTest, MeasuresTextsAsItDrawsThem) {
  Add(kShownTextDisplay, "v", At(10, 10, 18, 60));
  Show();
  auto& object = static_cast<VFormObject_Control&>(Object("v"));
  const VText text(u"some words that need room");
  int32_t width = 0, line = 0, wrappedWidth = 0, wrappedHeight = 0;
  // Not wrapped, the text is one line, and the height it returns serves as the unit for the
  // wrapped one.
  object.MeasureValueText(text, object.GetWindowRect(), false, width, line);
  object.MeasureValueText(text, object.GetWindowRect(), true, wrappedWidth, wrappedHeight);
  EXPECT_GT(width, 60);
  EXPECT_LE(wrappedWidth, 60);
  // Wrapped to a width of 60, the text needs at least three such lines.
  EXPECT_GE(wrappedHeight, 3 * line);
}

}  // namespace
}  // namespace zv
