// Every element of each look in every state, side by side, as the sheets beside this file show
// them. With ZV_SHOTS they can be looked at.
#include <gtest/gtest.h>

#include <cstdlib>
#include <functional>
#include <set>
#include <string>
#include <vector>

#include "forms/look/edges.h"
#include "forms/look/look_context.h"
#include "forms/look/look_drawing.h"
#include "forms/look/look_manager.h"
#include "forms/look/look_painter.h"
#include "forms/look/tab_info.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_test.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_test.h"
#include "tests/support/test_places.h"
#include "toolbox/controls/look/mac_look.h"

namespace zv {
namespace {

using Change = std::function<void(VIObj&)>;

// One row of a sheet. `describe` sets up a fresh object for each cell, and `height` also decides
// the font size in Draw.
struct Element {
  std::string name;
  int16_t width, height;
  Change describe;
};

// One column of a sheet. `apply` runs after the element's `describe` and so has the last word;
// `activity` is no part of the object but is handed to its Draw.
struct State {
  std::string name;
  Change apply;
  LookActivity activity = kDrawActive;
};

// The lambda keeps the pointer, not the text, so `title` must live as long as the Change; string
// literals do. The number goes into both `value` and `real`, so that the same helper serves check
// boxes and gauges.
Change OfKind(LookKind kind, const char* title, int32_t value = 0) {
  return [=](VIObj& object) {
    object.SetKind(kind);
    object.SetTitle(title);
    object.value = value;
    object.real = value;
  };
}

Change OfStyle(LookStyle style, LookKind kind = kKindNone) {
  return [=](VIObj& object) {
    object.style = style;
    object.kind = kind;
  };
}

// `second` runs last and wins where both set the same field. Both are copied into the lambda,
// since the arguments are often temporaries that are gone when it runs.
Change Both(const Change& first, const Change& second) {
  return [=](VIObj& object) {
    first(object);
    second(object);
  };
}

const State kNormal{"normal", [](VIObj&) {}};
const State kPressed{"pressed", [](VIObj& object) { object.state = kStatePressed; }};
const State kFocused{"focused", [](VIObj& object) { object.focused = true; }};
const State kDisabled{"disabled", [](VIObj& object) { object.enabled = false; }};
// Changes nothing in the object: only the activity given to Draw differs from kNormal.
const State kBehind{"behind", [](VIObj&) {}, kDrawInactive};

// The parameter is the number of the look. Each test draws its elements through DrawSheet, which
// compares the picture with a stored sheet and returns, for each element, how many of its states
// look different.
class LookGalleryTest : public testing::TestWithParam<int16_t> {
 protected:
  // The manager has to exist before a look is selected or a handler set. Each look from 1 to
  // kPrinterLook gets a handler of its own, which is handed over to the manager.
  void SetUp() override {
    UiTestStart();
    ASSERT_NE(OpenProgramResources(), -1);
    CreateLookManager();
    SelectLook(GetParam());
    for (int32_t look = 1; look <= kPrinterLook; ++look)
      SetLookHandler(look, std::make_unique<VMacLookHandler>());
  }
  void TearDown() override { DeleteLookManager(); }

  static bool IsTheme() { return GetParam() == kThemeLook; }
  // The older looks don't tell all states apart.
  static void ExpectLooks(size_t count, size_t ofTheme, const std::string& element) {
    // The theme must show exactly `ofTheme` different looks; for the others it is enough that at
    // least one state differs from the rest.
    EXPECT_TRUE(IsTheme() ? count == ofTheme : count > 1) << element << ": " << count;
  }

  // A row for each element, a column for each state. Nothing may be painted further than `reach`
  // outside the bounds that the look names. Answers how many looks each element has.
  std::vector<size_t> DrawSheet(const std::string& name, const std::vector<Element>& elements,
                                const std::vector<State>& states, int reach = 0) {
    // The margin keeps neighbours apart and must be wider than any `reach`, or paint outside the
    // bounds would run into the next cell.
    constexpr int kMargin = 10;
    int width = 0, height = 0;
    for (const Element& element : elements) {
      // All columns are as wide as the widest element, while each row has its own height: an
      // element 130 wide and one 20 high lead to columns of 150 and a row of 40.
      width = std::max(width, element.width + 2 * kMargin);
      height += element.height + 2 * kMargin;
    }
    Rect sheet;
    SetRect(&sheet, 0, 0, width * static_cast<int>(states.size()), height);
    const OwnedWorld world = MakeWorld(sheet, 32);
    const StPort port(world.get());
    // Paints the look's own background over the whole sheet first; IsBlankOutside later takes its
    // dots as blank.
    DrawLookObject(sheet);

    std::vector<size_t> counts;
    // Starts empty, because each row begins at the bottom of the cell before it: two elements 20
    // high get the rows 0 to 40 and 40 to 80.
    Rect cell{};
    for (const Element& element : elements) {
      std::set<uint64_t> looks;
      SetRect(&cell, 0, cell.bottom, width, cell.bottom + element.height + 2 * kMargin);
      for (const State& state : states) {
        SCOPED_TRACE(element.name + ", " + state.name);
        Rect bounds = InsetBy(cell, kMargin);
        // The cell fits the widest element, so a narrower one is cut to its own width; the height
        // fits already.
        bounds.right = static_cast<int16_t>(bounds.left + element.width);
        const Rect painted = Draw(element, state, bounds);
        // A negative inset makes the rectangle larger by `reach` on each side.
        EXPECT_TRUE(IsBlankOutside(world.get(), cell, InsetBy(painted, -reach)));
        // Cells with the same dots fall together in the set. If focused looks like normal, four
        // states give three looks.
        looks.insert(DrawTestHash(world.get(), cell));
        OffsetRect(&cell, width, 0);
      }
      counts.push_back(looks.size());
    }
    // Edges of letters differ between versions of the font library.
    constexpr int kTolerance = 32;
    // The look's number is part of the name, as in "/look2_buttons.png", so each look has sheets
    // of its own.
    const std::string file = "/look" + std::to_string(GetParam()) + "_" + name + ".png";
    EXPECT_TRUE(DrawTestSame(world.get(), TestSourceFolder() + "/tests/forms/look/sheets" + file,
                             kTolerance));
    // Written after the comparison whether or not it succeeded, so a sheet that differs can be
    // looked at.
    if (const char* folder = getenv("ZV_SHOTS")) DrawTestPNG(world.get(), folder + file);
    return counts;
  }

 private:
  // The order matters: the defaults come first so that `describe` and `apply` can override them,
  // and the handler is asked for the bounds only when the object is in its final state, as they
  // may depend on it.
  static Rect Draw(const Element& element, const State& state, const Rect& bounds) {
    VIObj object;
    object.SetBounds(bounds);
    object.enabled = object.enterable = object.hasFont = true;
    // Heights up to 16 take the small font: a button of 15 gets size 10, one of 17 gets 12.
    object.size = element.height < 17 ? 10 : 12;
    element.describe(object);
    state.apply(object);
    const Rect painted = LookManager().GetCurrentHandler().GetBounds(object);
    object.Draw(state.activity);
    return painted;
  }

  static bool IsBlankOutside(CGrafPtr port, const Rect& cell, const Rect& painted) {
    // The corner of the cell serves as the sample of the background. It lies in the margin, out of
    // reach of what the element may paint.
    const uint32_t blank = DrawTestPixel(port, cell.left, cell.top);
    for (int16_t v = cell.top; v < cell.bottom; ++v) {
      for (int16_t h = cell.left; h < cell.right; ++h) {
        // Points are given as v, h, while DrawTestPixel takes h first.
        if (!PtInRect({v, h}, &painted) && DrawTestPixel(port, h, v) != blank) return false;
      }
    }
    return true;
  }
};

TEST_P(LookGalleryTest, Buttons) {
  // Goes with the value 2 of the "mixed" check box, the only one that is neither off nor on.
  const Change threeStates = [](VIObj& object) { object.hasThreeStates = true; };
  const Change boolean = OfStyle(kStyleBooleanField, kKindField);
  const std::vector<Element> buttons = {
      {"button", 90, 20, OfKind(kKindPushButton, "Cancel")},
      {"default", 90, 20,
       Both(OfKind(kKindDefaultButton, "OK"),
            [](VIObj& object) { object.isDefaultButton = true; })},
      {"small button", 90, 17, OfKind(kKindPushButton, "Small")},
      {"mini button", 90, 15, OfKind(kKindPushButton, "Mini")},
      {"long title", 90, 20, OfKind(kKindPushButton, "A title that is too long")},
      {"two lines", 110, 44, OfKind(kKindPushButton, "A title on two lines")},
      {"check box", 110, 18, OfKind(kKindCheckBox, "Paid")},
      {"checked", 110, 18, OfKind(kKindCheckBox, "Paid", 1)},
      {"mixed", 110, 18, Both(OfKind(kKindCheckBox, "Partly", 2), threeStates)},
      {"small check box", 110, 16, OfKind(kKindCheckBox, "Small", 1)},
      {"mini check box", 110, 12, OfKind(kKindCheckBox, "Mini", 1)},
      {"radio button", 110, 18, OfKind(kKindRadioButton, "Daily")},
      {"chosen", 110, 18, OfKind(kKindRadioButton, "Weekly", 1)},
      {"small radio button", 110, 14, OfKind(kKindRadioButton, "Small", 1)},
      {"mini radio button", 110, 11, OfKind(kKindRadioButton, "Mini", 1)},
      {"two buttons", 130, 18, Both(OfKind(kKindField, "Yes;No", 1), boolean)},
      {"pop-up", 130, 20, OfKind(kKindPopupMenu, "customer")},
      {"low pop-up", 130, 16, OfKind(kKindPopupMenu, "A choice that is much too long")},
      {"narrow pop-up", 22, 20, OfKind(kKindPopupMenu, "")},
      {"arrow", 18, 20, OfKind(kKindPopupMenu, "")},
      {"combo box", 130, 22, OfKind(kKindComboBox, "supplier")},
  };
  const auto looks = DrawSheet("buttons", buttons, {kNormal, kPressed, kFocused, kDisabled});
  // DrawSheet answers in the order of the elements, so both lists share an index.
  for (size_t i = 0; i < buttons.size(); ++i) ExpectLooks(looks[i], 4u, buttons[i].name);
  // Only the theme draws elements differently in a window that is behind; in the other looks both
  // cells must be the same to the dot.
  for (const size_t count : DrawSheet("buttons_behind", buttons, {kNormal, kBehind}))
    EXPECT_EQ(count, IsTheme() ? 2u : 1u);
}

TEST_P(LookGalleryTest, Borders) {
  std::vector<State> variants;
  // The seven variants take the place of the states, one column each. The lambda copies `variant`,
  // which is gone after the loop.
  for (int16_t variant = 0; variant <= 6; ++variant) {
    variants.push_back(
        {"border " + std::to_string(variant), [=](VIObj& object) { object.variant = variant; }});
  }
  const Change rises = [](VIObj& object) { object.linePattern = 1; };
  const std::vector<Element> elements = {
      {"field", 80, 16, OfStyle(kStyleBorder, kKindField)},
      {"focused field", 80, 16, Both(OfStyle(kStyleBorder, kKindField), kFocused.apply)},
      {"text", 80, 16, OfStyle(kStyleBorder, kKindText)},
      {"area", 80, 30, OfStyle(kStyleBorder, kKindScrollArea)},
      {"frame", 80, 30, OfStyle(kStyleFrame)},
      {"oval", 80, 30, OfStyle(kStyleOval)},
      {"round", 80, 30, OfStyle(kStyleRoundRect)},
      {"line", 80, 0, OfStyle(kStyleLine)},
      {"upright line", 0, 30, OfStyle(kStyleLine)},
      {"rising line", 80, 30, Both(OfStyle(kStyleLine), rises)},
      {"splitter", 80, 6, OfKind(kKindSplitter, "")},
  };
  // Borders are painted outside the bounds, up to 5 dots, which still leaves half the margin
  // blank.
  constexpr int kWidestBorder = 5;
  const auto looks = DrawSheet("borders", elements, variants, kWidestBorder);
  EXPECT_EQ(looks[0], 6u) << "the system's border of a field is the sunken one";
  for (size_t i = 0; i < elements.size(); ++i) EXPECT_GT(looks[i], 1u) << elements[i].name;
}

TEST_P(LookGalleryTest, Gauges) {
  const std::vector<Element> gauges = {
      {"thermometer", 200, 22, OfKind(kKindThermometer, "0;100;25;1;0;", 40)},
      {"thin thermometer", 200, 16, OfKind(kKindThermometer, "0;100;25;1;0;", 40)},
      {"thermometer with a scale", 200, 44, OfKind(kKindThermometer, "0;100;25;1;18;", 75)},
      {"with the scale above", 200, 48, OfKind(kKindThermometer, "0;100;25;1;19;", 75)},
      {"upright thermometer", 70, 110, OfKind(kKindThermometer, "0;100;25;1;18;", 25)},
      {"ruler", 200, 22, OfKind(kKindRuler, "0;10;2;1;0;", 4)},
      {"ruler with a scale", 200, 44, OfKind(kKindRuler, "0;10;2;1;18;", 10)},
      {"upright ruler", 70, 110, OfKind(kKindRuler, "0;10;5;1;19;", 0)},
      {"dial", 100, 50, OfKind(kKindDial, "0;100;25;1;0;", 70)},
  };
  // Moves only `real`. No gauge above starts at 2, so the indicator has to move in each of them.
  const State full{"other value", [](VIObj& object) { object.real = 2; }};
  // Here every look must tell all three states apart, not only the theme.
  for (const size_t count : DrawSheet("gauges", gauges, {kNormal, full, kDisabled}, 3))
    EXPECT_EQ(count, 3u);
}

TEST_P(LookGalleryTest, Panes) {
  // Builds new tabs on each run, as every cell has its own object, which takes them over. They
  // must be set before Tabs() is used to fill them. The third tab is the only one given false, so
  // a control with two tabs has none like it.
  const auto tabs = [](int32_t count, int16_t side, IconRef icon = 0) -> Change {
    return [=](VIObj& object) {
      object.SetKind(kKindTabControl);
      object.justification = side;
      object.SetTabs(std::make_unique<VI_TabInfoBlock>(count, 1, 0));
      for (int32_t i = 0; i < count; ++i)
        object.Tabs()->SetItem(i, "Page " + std::to_string(i + 1), i != 2, icon);
    };
  };
  const auto group = [](const char* title, int16_t just) -> Change {
    return [=](VIObj& object) {
      object.style = kStyleGroupBox;
      object.text = title;
      object.justification = just;
    };
  };
  const std::vector<Element> panes = {
      {"tabs", 280, 50, tabs(3, kJustOfSystem)},
      {"tabs with icons", 280, 50, tabs(3, kJustOfSystem, 131)},
      {"icons alone", 280, 50, tabs(5, kJustOfSystem, 131)},
      {"many tabs below", 280, 50, tabs(9, kJustRight)},
      {"tabs at the left", 280, 190, tabs(2, kJustCentre, 131)},
      {"many at the right", 280, 150, tabs(9, kJustDefault)},
      {"group", 280, 50, group("Address", kJustLeft)},
      {"centred group", 280, 50, group("Address", kJustCentre)},
  };
  // As with the buttons, only the theme shows that a window is behind.
  for (const size_t count : DrawSheet("panes", panes, {kNormal, kBehind}))
    EXPECT_EQ(count, IsTheme() ? 2u : 1u);
}

// Runs the four tests for each of the six looks, 24 in all. A look added here needs its own five
// stored sheets: two of buttons and one each of borders, gauges and panes.
INSTANTIATE_TEST_SUITE_P(Looks, LookGalleryTest,
                         testing::Values(kThemeLook, 1, 2, 3, 4, kPrinterLook));

}  // namespace
}  // namespace zv
