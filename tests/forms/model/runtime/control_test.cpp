/*
 * Checks the controls that are pressed rather than typed into, along with defaults, help tips and
 * standard actions. A press or key goes to the object, which changes its variable and reports
 * events to the test host, and the tests compare both. Most tests add their objects, call Show and
 * then act. Those on types and defaults call Load and then Attach or PrepareForRecord themselves,
 * because they need to set variables in between.
 */
#include "forms/model/runtime/control.h"

#include <random>

#include "lang/interp/process/array_element.h"
#include "shell/design_host.h"
#include "tests/forms/model/runtime/control_fixture.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

// The radio buttons r1 and R2 exclude each other although their names differ in case, while x
// keeps its own state.
TEST_F(ControlTest, PressesSetTheirVariables) {
  Add(kCheckBoxDisplay, "active", At(10, 10, 18, 100), "Active");
  Add(kRadioButtonDisplay, "r1", At(40, 10, 18, 80), "One");
  Add(kRadioButtonDisplay, "R2", At(60, 10, 18, 80), "Two");
  Add(kRadioButtonDisplay, "x", At(80, 10, 18, 80), "Other");
  Add(kButtonDisplay, "ok", At(110, 10, 20, 74), "OK");
  Show();
  constexpr Point kInside{9, 8};
  Press("active", kInside);
  EXPECT_EQ(Get("active").longint, 1);
  Press("x", kInside);
  Press("r1", kInside);
  Press("R2", kInside);
  EXPECT_EQ(Get("r1").longint, 0);
  EXPECT_EQ(Get("R2").longint, 1);
  EXPECT_EQ(Get("x").longint, 1);  // of another group
  context->host.events.clear();
  Press("ok", kInside);
  EXPECT_EQ(Get("ok").longint, 1);
  // The focus moves to the button before the click is reported, so a method for the click finds it
  // there.
  EXPECT_EQ(context->host.events, (Events{kEventLoseFocus, kEventGainFocus, kEventClick}));

  // Set back to 0 first, so that a 1 afterwards could only come from the press on the disabled
  // button.
  Object("ok").SetLongValue(0);
  Object("ok").SetDisabled(true);
  Press("ok", kInside);
  EXPECT_EQ(Get("ok").longint, 0);
}

TEST_F(ControlTest, KeysPressButtonsAndWalkThroughRadioGroups) {
  Add(kRadioButtonDisplay, "r1", At(10, 10, 18, 80), "One");
  Add(kRadioButtonDisplay, "x", At(30, 10, 18, 80), "Other");
  Add(kRadioButtonDisplay, "r2", At(50, 10, 18, 80), "Two").isHidden = true;
  Add(kRadioButtonDisplay, "r3", At(70, 10, 18, 80), "Three");
  Add(kCheckBoxDisplay, "box", At(90, 10, 18, 80), "Box");
  Add(kButtonDisplay, "go", At(120, 10, 20, 74), "Go");
  Show();
  Focus("r1");
  // The arrow passes over x, which is of another group, and r2, which is hidden. From r3 the next
  // arrow wraps round to r1.
  Key("r1", "down");
  EXPECT_EQ(context->host.current, &Object("r3"));
  Key("r3", "space");
  Key("r3", "right");
  EXPECT_EQ(context->host.current, &Object("r1"));
  // Walking moves only the focus. r3 stays chosen after the focus has gone on to r1.
  EXPECT_EQ(Get("r3").longint, 1);

  // Return is not a press for a check box, though it is for the button below.
  Key("box", "return");
  EXPECT_EQ(Get("box").longint, 0);
  Key("box", "space");
  // A repeat from a held key must not count, or the box would go straight back to 0.
  Object("box").HandleKeyDown({.what = kAutoKey, .message = ' '});
  EXPECT_EQ(Get("box").longint, 1);
  Key("go", "return");
  EXPECT_EQ(Get("go").longint, 1);
}

TEST_F(ControlTest, ACheckBoxWithThreeStatesGoesRound) {
  Add(kCheckBoxDisplay, "box", At(10, 10, 18, 100), "Box").hasThreeStates = true;
  Show();
  for (const int32_t expected : {1, 2, 0}) {
    Press("box", {9, 8});
    EXPECT_EQ(Get("box").longint, expected);
  }
}

// Attaching turns a variable of an unfit type into a longint, but keeps a boolean or a real with
// its value.
TEST_F(ControlTest, PressedObjectsHoldNumbers) {
  for (const char* name : {"text", "yes", "real"}) Add(kCheckBoxDisplay, name, At(10, 10, 18, 100));
  ASSERT_TRUE(Load());
  SetText("text", "x");
  SetNumber("real", 1);
  OwnedValue yes;
  yes.type = kZvBoolean;
  yes.boolean = 1;
  Set("yes", std::move(yes));
  for (const char* name : {"text", "yes", "real"}) Object(name).Attach(0);
  EXPECT_EQ(Get("text").type, kZvLongint);
  EXPECT_TRUE(Get("yes").type == kZvBoolean && Get("yes").boolean);
  EXPECT_EQ(Get("real").real, 1);

  Object("real").SetDisabled(true);
  // Preparing for a record clears the value and undoes the disabling, so that nothing is carried
  // over from the record before.
  context->PrepareObjectsForRecord();
  EXPECT_EQ(Get("real").real, 0);
  EXPECT_FALSE(Object("real").IsDisabled());
}

// A variable without a type takes the one its default looks like: "-1.5" becomes a real,
// "2024-06-05" a date, and "1,5 m" stays text. A picture keeps its type whatever the default says.
TEST_F(ControlTest, NewRecordsGiveVariablesTheirDefaults) {
  const auto add = [this](PView name, PView text) {
    Add(kEntryDisplay, name, At(10, 10, 20, 100)).entry.emplace().defaultValue = text;
  };
  add("number", "-1.5"), add("word", "1,5 m"), add("day", "#D"), add("typed", "12"),
      add("pict", "1"), add("date", "2024-06-05");
  SetText("typed", "old");
  Set("pict", Picture(8, 8));
  ASSERT_TRUE(Load());
  // The comma expression does the work and then returns false, which lets the walk go on to the
  // next object.
  context->ForEachObject([](VFormObject& object) { return object.PrepareForRecord(true), false; });
  EXPECT_TRUE(Get("number").type == kZvReal && Get("number").real == -1.5);
  EXPECT_EQ(ValueText(Get("word")), "1,5 m");
  EXPECT_EQ(Get("day").type, kZvDate);
  EXPECT_EQ(Get("date").date, (DateRecord{5, 6, 2024}));
  EXPECT_EQ(ValueText(Get("typed")), "12");
  EXPECT_EQ(Get("pict").type, kZvPicture);
}

// A default must not change its meaning with the separators of the user's desktop. The type of the
// variable helps to read it: "1.500" is 1500 for a longint, while "0.125" is a fraction for a
// real.
TEST_F(ControlTest, DefaultsAreTheSameOnAllDesktops) {
  const struct {
    const char *name, *text;
    uint8_t type;
    double expected;
  } cases[] = {{"point", "1.5", kZvReal, 1.5},
               {"thousandths", "0.125", kZvReal, 0.125},
               {"comma", "0,5", kZvReal, 0.5},
               {"yes", "Yes", kZvLongint, 1},
               {"whole", "1500", kZvLongint, 1500},
               {"dotted", "1.500", kZvLongint, 1500},
               {"group", "1,500", kZvLongint, 1500},
               {"groups", "1.500.000", kZvInteger64, 1500000},
               {"negative", "-1500", kZvInteger64, -1500}};
  for (const auto& c : cases)
    Add(kEntryDisplay, c.name, At(10, 10, 20, 100)).entry.emplace().defaultValue = c.text;
  Add(kEntryDisplay, "day", At(10, 10, 20, 100)).entry.emplace().defaultValue = "2024-06-05";
  ASSERT_TRUE(Load());
  for (const char* desktop : {"English", "German"}) {
    for (const auto& c : cases) {
      // Fresh empty values in each round, or the second could pass on results of the first.
      OwnedValue empty;
      empty.type = c.type;
      Set(c.name, std::move(empty));
    }
    OwnedValue noDay;
    noDay.type = kZvDate;
    Set("day", std::move(noDay));
    context->ForEachObject(
        [](VFormObject& object) { return object.PrepareForRecord(true), false; });
    for (const auto& c : cases)
      EXPECT_EQ(Object(c.name).GetRealValue(), c.expected) << c.name << ", " << desktop;
    EXPECT_EQ(Get("day").date, (DateRecord{5, 6, 2024})) << desktop;
    // Done at the end of the round, so the first runs with the separators as they were and the
    // second with them exchanged and the day first in dates.
    std::swap(gSettings.decimalSeparator, gSettings.thousandsSeparator);
    gSettings.dateOrder = kDayMonthYear;
  }
}

TEST_F(ControlTest, TabsChooseUnlessTheyAreSwitchedOff) {
  SetTexts("tabs", {"General", "Notes"}, 1);
  Add(kTabControlDisplay, "tabs", At(10, 10, 90, 300));
  Show();
  constexpr Point kSecondTab{10, 180};
  OwnedValue enabled;
  // The array named like the control with an underscore added says which tabs are enabled. Its
  // elements are false here, so both are off. Once it is deleted, the tabs can be chosen again.
  ASSERT_TRUE(DeclareArrayValue(enabled, {.type = kZvBooleanArray, .count = 2}));
  Set("tabs_", std::move(enabled));
  Press("tabs", kSecondTab);
  EXPECT_EQ(Get("tabs").array.current, 1);
  InterprocessVariables().DeleteVariable("tabs_");
  Press("tabs", kSecondTab);
  EXPECT_EQ(Get("tabs").array.current, 2);
  // Covers both presses: the one on the disabled tab has reported nothing.
  EXPECT_EQ(TakeEvents(), Events{kEventClick});
}

// Else the user would change what nobody stores.
TEST_F(ControlTest, ValuesOfARecordThatCantBeChangedAreDimmed) {
  Add(kCheckBoxDisplay, "active", At(10, 10, 20, 80), "Active");
  Add(kThermometerDisplay, "rating", At(40, 10, 20, 80));
  Add(kButtonDisplay, "go", At(70, 10, 20, 80), "Go");
  Show();
  context->host.mayModify = false;
  for (const char* name : {"active", "rating"}) {
    Press(name, {10, 40});
    EXPECT_TRUE(Object(name).IsDisabled());
  }
  // A button holds no value of the record, so it still works. The single click event below is its
  // own.
  Object("go").HandlePerformClick({});
  EXPECT_EQ(Object("active").GetLongValue(), 0);
  EXPECT_EQ(Object("rating").GetLongValue(), 0);
  EXPECT_EQ(TakeEvents(), Events{kEventClick});
}

TEST_F(ControlTest, AGridOfButtonsTellsOnlyOfAnotherCell) {
  Add(kButtonGridDisplay, "grid", At(10, 10, 40, 60), "3;2");
  Show();
  Press("grid", {30, 30});
  // "3;2" means 3 columns and 2 rows, so the cells are 20 by 20. The point {30, 30} lies in row 2,
  // column 2: 3 + 2 = 5.
  EXPECT_EQ(Get("grid").longint, 5);
  EXPECT_EQ(TakeEvents(), Events{kEventClick});
  Press("grid", {30, 30});
  EXPECT_EQ(TakeEvents(), Events{});
}

// Formats come from databases that nobody has checked.
TEST_F(ControlTest, NoFormatHarmsAControl) {
  constexpr DisplayType kKinds[] = {
      kBevelButtonDisplay, kBevelRadioButtonDisplay, kPictureButtonDisplay, kPictureMenuDisplay,
      kButtonGridDisplay,  kThermometerDisplay,      kRulerDisplay,         kDialDisplay};
  constexpr std::string_view kParts[] = {";",    "1", "9999999999", "-7",   "0", "1e300", ":806",
                                         "?129", "x", "\xFF",       "1966", "7", "2000",  ".5"};
  // The fixed seed gives the same formats in each run, so a failure can be repeated.
  std::mt19937 random(7);
  for (int round = 0; round < 40; ++round) {
    int16_t top = 5;
    for (const DisplayType kind : kKinds) {
      std::string format;
      // Up to 23 parts, none included, so empty formats occur too. The values run from -2 to 6 and
      // can fall outside what a format allows. The test passes if drawing and pressing come to an
      // end.
      for (unsigned parts = random() % 24; parts > 0; --parts)
        format += kParts[random() % std::size(kParts)];
      const std::string name = "v" + std::to_string(kind);
      SetNumber(name, static_cast<double>(random() % 9) - 2);
      Add(kind, name, At(top, 10, 24, 80), format);
      top = static_cast<int16_t>(top + 30);
    }
    Show();
    for (const DisplayType kind : kKinds) {
      UiPopup("");
      Press("v" + std::to_string(kind), {12, 40});
    }
    Draw();
  }
}

TEST_F(ControlTest, HelpTipsAreTheDesignEnvironments) {
  // Static because the hooks are lambdas without captures. The text is appended, so a tip shown
  // twice would fail the check.
  static std::string shown;
  gDesignHost.GetHelpTipText = [](VFormObject& object) {
    return PStr<255>(object.GetRecord().name.View());
  };
  gDesignHost.ShowTipWindow = [](PView text, const Rect&) { shown += text; };
  Add(kEntryDisplay, "name", At(10, 10, 20, 160));
  Show();
  Press("name", {5, 5});
  Object("name").ShowHelpTip({});
  EXPECT_EQ(shown, "name");
}

// The standard action decides the order: 10 runs after the click event, 3 before it, and 40 runs
// none.
TEST_F(ControlTest, ActionsAndMethodsRunInTheirOrder) {
  constexpr int32_t kAction = TestEntryHost::kStandardAction;
  ActiveObjectRecord& button = Add(kButtonDisplay, "b", At(10, 10, 20, 74), "Go");
  Show();
  const auto press = [&](uint8_t action, bool succeeds) {
    // Changes the record after loading, which works because the control reads the action at each
    // click.
    button.standardAction = action;
    context->host.actionSucceeds = succeeds;
    context->host.events.clear();
    Object("b").HandlePerformClick({});
    return context->host.events;
  };
  EXPECT_EQ(press(0, true), (Events{kEventClick}));
  EXPECT_EQ(press(10, true), (Events{kEventClick, kAction}));
  EXPECT_EQ(press(3, true), (Events{kAction, kEventClick}));
  // An action that comes first and fails holds the click event back.
  EXPECT_EQ(press(3, false), (Events{kAction}));
  EXPECT_EQ(press(40, true), (Events{kEventClick}));
}

}  // namespace
}  // namespace zv
