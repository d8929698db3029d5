#include "forms/model/runtime/control.h"

#include "tests/forms/model/runtime/control_fixture.h"

namespace zv {
namespace {

constexpr Rect At(int16_t top, int16_t left, int16_t height, int16_t width) {
  return {top, left, static_cast<int16_t>(top + height), static_cast<int16_t>(left + width)};
}

using Events = std::vector<int32_t>;

TEST_F(ControlTest, DrawsAllKinds) {
  SetText("name", "Firm 001");
  SetTexts("kind", {"customer", "supplier", "partner"}, 2);
  SetTexts("tabs", {"General", "Notes", "People"}, 1);
  SetTexts("list", {"Anna 001", "Bert 001", "Carl 001", "Dora 001", "Emil 001", "Fred 001"}, 2);
  SetTexts("combo", {"red", "green"}, 1);
  Add(kEntryDisplay, "name", At(10, 10, 20, 160)).lookVariant = 6;
  Add(kShownTextDisplay, "name", At(10, 190, 20, 160));
  SetText("clear", "On the ground");
  Add(kShownTextDisplay, "clear", At(40, 300, 20, 90)).wrapsOnBackground = true;
  Add(kCheckBoxDisplay, "active", At(40, 10, 18, 100), "Active");
  Add(kRadioButtonDisplay, "r1", At(40, 120, 18, 80), "One");
  Add(kRadioButtonDisplay, "r2", At(40, 210, 18, 80), "Two");
  Add(kButtonDisplay, "cancel", At(70, 10, 20, 74), "Cancel");
  Add(kDefaultButtonDisplay, "ok", At(70, 100, 20, 74), "OK");
  Add(kDropDownListDisplay, "kind", At(70, 200, 20, 120));
  Add(kPopupListDisplay, "kind", At(70, 330, 20, 60));
  Add(kTabControlDisplay, "tabs", At(110, 10, 90, 300));
  Add(kArrayDisplay, "list", At(210, 10, 70, 160)).showsScrollBar = true;
  Add(kComboBoxDisplay, "combo", At(210, 200, 22, 120));
  Show();
  Object("list").GoToElement(2);
  context->host.ActivateObject(&Object("name"), FocusReason::kKeyboard);
  Draw();
  if (const char* folder = getenv("ZV_SHOTS")) UiShot(std::string(folder) + "/controls.png");
  // Each draws something where it stands.
  for (const char* name :
       {"name", "clear", "active", "r1", "cancel", "ok", "kind", "tabs", "list", "combo"})
    EXPECT_NE(DrawTestText(GetWindowPort(window), Object(name).GetWindowRect()).find('#'),
              std::string::npos)
        << name;
}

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
  EXPECT_EQ(context->host.events, (Events{kEventLoseFocus, kEventGainFocus, kEventClick}));

  Object("ok").SetLongValue(0);
  Object("ok").SetDisabled(true);
  Press("ok", kInside);
  EXPECT_EQ(Get("ok").longint, 0);
}

TEST_F(ControlTest, ActionsAndMethodsRunInTheirOrder) {
  constexpr int32_t kAction = TestEntryHost::kStandardAction;
  ActiveObjectRecord& button = Add(kButtonDisplay, "b", At(10, 10, 20, 74), "Go");
  Show();
  const auto press = [&](uint8_t action, bool succeeds) {
    button.standardAction = action;
    context->host.actionSucceeds = succeeds;
    context->host.events.clear();
    Object("b").HandlePerformClick({});
    return context->host.events;
  };
  EXPECT_EQ(press(0, true), (Events{kEventClick}));
  EXPECT_EQ(press(10, true), (Events{kEventClick, kAction}));
  EXPECT_EQ(press(3, true), (Events{kAction, kEventClick}));
  EXPECT_EQ(press(3, false), (Events{kAction}));
  EXPECT_EQ(press(40, true), (Events{kEventClick}));
}

TEST_F(ControlTest, TypedTextReachesTheVariableWhenTheFocusLeaves) {
  SetText("name", "Firm");
  Add(kEntryDisplay, "name", At(10, 10, 20, 160));
  Add(kEntryDisplay, "other", At(40, 10, 20, 160));
  Show();
  ASSERT_TRUE(context->host.ActivateObject(&Object("name"), FocusReason::kKeyboard));
  Key("name", "N");
  Key("name", "o");
  Draw();
  EXPECT_EQ(ValueText(Get("name")), "Firm");
  EXPECT_TRUE(context->host.ActivateObject(&Object("other"), FocusReason::kKeyboard));
  EXPECT_EQ(ValueText(Get("name")), "No");  // the text was selected when the focus came

  ASSERT_TRUE(context->host.ActivateObject(&Object("name"), FocusReason::kKeyboard));
  for (const char* key : {"b", "a", "d"}) Key("name", key);
  EXPECT_FALSE(context->host.ActivateObject(&Object("other"), FocusReason::kKeyboard));
  EXPECT_EQ(context->host.current, &Object("name"));
  VText text;
  Object("name").GetEditText(text);
  EXPECT_TRUE(text.EqualsCString("bad"));  // to be corrected
}

TEST_F(ControlTest, MethodsMayReplaceKeys) {
  Add(kEntryDisplay, "name", At(10, 10, 20, 160));
  Show();
  context->host.ActivateObject(&Object("name"), FocusReason::kKeyboard);
  VText text;
  context->host.replacedKey = 'x';
  Key("name", "a");
  context->host.replacedKey = 0;
  Key("name", "b");
  Object("name").GetEditText(text);
  EXPECT_TRUE(text.EqualsCString("x"));
  context->host.replacedKey = kEnterCharacter;
  Key("name", "c");
  EXPECT_EQ(context->host.moves, "<");
}

TEST_F(ControlTest, GroupedAreasScrollAndSelectTogether) {
  SetTexts("a", {"1", "2", "3", "4", "5", "6", "7", "8"});
  SetTexts("b", {"1", "2", "3", "4", "5", "6"});
  ActiveObjectRecord& left = Add(kArrayDisplay, "b", At(10, 10, 40, 60));
  ActiveObjectRecord& right = Add(kArrayDisplay, "a", At(10, 80, 40, 60));
  left.rowHeight = right.rowHeight = 10;
  right.showsScrollBar = true;
  right.nextArea = &left;
  Show();
  Press("b", {25, 5});
  EXPECT_EQ(Get("a").array.current, 3);
  EXPECT_EQ(Get("b").array.current, 3);
  Object("a").GoToElement(8);
  EXPECT_EQ(right.firstShown, 4);
  EXPECT_EQ(left.firstShown, 2);  // it has fewer
  EXPECT_EQ(Get("b").array.current, 6);
}

TEST_F(ControlTest, ADropDownListChoosesAnElement) {
  SetTexts("kind", {"customer", "-", "supplier", "partner"}, 1);
  Add(kPopupListDisplay, "kind", At(10, 10, 20, 120));
  Show();
  const auto open = [this](std::initializer_list<std::string_view> keys) {
    UiClick(window, {20, 60});
    VClic click(Next(1 << kMouseDown), window);
    if (const char* folder = getenv("ZV_SHOTS"))
      UiRun("png " + std::string(folder) + "/drop_list.png");
    for (std::string_view key : keys) UiKey(key);
    Object("kind").MouseDown(click);
    TakeAll();
    return Get("kind").array.current;
  };
  EXPECT_EQ(open({"down", "return"}), 3);  // the line can't be chosen
  EXPECT_EQ(open({"down", "escape"}), 3);
  EXPECT_EQ(open({"c", "return"}), 1);
}

}  // namespace
}  // namespace zv
