/*
 * Drives the controls that show lists and arrays with synthetic clicks, keys and wheel turns, and
 * checks what ends up in the variables and which events are sent. Records are added first, Show()
 * then loads and draws the form, and Press(), Key() and Focus() act on it. A menu runs inside
 * MouseDown(), so the keys or the choice for it are queued before that call. Elements count from
 * 1, element 0 holds the text of a combo box, and firstShown counts the rows scrolled away.
 */
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/list_object.h"
#include "lang/interp/process/array_element.h"
#include "shell/design_host.h"
#include "tests/forms/model/runtime/control_fixture.h"
#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

constexpr Rect kPlace{10, 10, 90, 170};

class ListControlsTest : public ControlTest {
 protected:
  HList& AddList(PView variable) {
    // "dark red" lies below the closed "red", so the visible rows are "red" and "green". That
    // makes "green" both row 2 and the last item.
    HListItem* red = HListAppendNewItem(*fList, {.text = "red"});
    HListAppendNewItem(*fList, {.text = "dark red"}, red);
    HListAppendNewItem(*fList, {.text = "green"});
    OwnedValue reference;
    reference.type = kZvLongint;
    // The variable holds the list as a number, the low 32 bits of its address. The fixture keeps
    // the list alive.
    reference.longint = static_cast<int32_t>(reinterpret_cast<uintptr_t>(fList.get()));
    Set(variable, std::move(reference));
    return *fList;
  }

  // In the only combo box, which is left then.
  void ChooseFirst(PView name) {
    Show();
    Focus(name);
    UiClick(window, {20, 120});
    // Takes the click out of the queue, so what is queued next is left for the menu that
    // MouseDown() opens.
    VClic click(Next(1 << kMouseDown), window);
    UiKey("down");
    UiKey("return");
    Object(name).MouseDown(click);
    TakeAll();
    EXPECT_TRUE(context->host.ActivateObject(nullptr, FocusReason::kProgram));
  }

  std::unique_ptr<HList> fList = std::make_unique<HList>();
};

TEST_F(ListControlsTest, ShowsAHierarchicalListAndTellsWhatHappensInIt) {
  constexpr int32_t kSelectionChange = 31;
  HList& list = AddList("colours");
  Add(kHierarchicalListDisplay, "colours", kPlace).lookVariant = 6;
  Show();
  if (const char* folder = getenv("ZV_SHOTS")) UiShot(std::string(folder) + "/list.png");
  EXPECT_EQ(list.owner == nullptr, false);
  Press("colours", {24, 80});
  EXPECT_EQ(HListGetSelectedItem(list)->text, "green");
  const std::vector<int32_t>& events = context->host.events;
  // The selection is reported once, before the click that caused it.
  EXPECT_EQ(std::ranges::count(events, kSelectionChange), 1);
  EXPECT_EQ(events.back(), kEventClick);
  // The object has to let go of the list when it is destroyed, or the list would keep pointers to
  // an owner and a scroll bar that are gone.
  context.reset();  // the list outlives the form
  EXPECT_EQ(list.owner, nullptr);
  EXPECT_EQ(list.view.scrollBar, nullptr);
}

TEST_F(ListControlsTest, LivesWithoutItsList) {
  AddList("colours");
  Add(kHierarchicalListDisplay, "colours", kPlace);
  Show();
  // The variable still holds the number of the destroyed list. Drawing and clicking must notice
  // that it names no list any more.
  fList.reset();
  Draw();
  Press("colours", {24, 80});
  EXPECT_FALSE(Object("colours").CanTakeFocus(FocusReason::kClick));
}

TEST_F(ListControlsTest, AComboBoxTakesChoicesAndTypedTexts) {
  SetTexts("colour", {"red", "green", "blue"});
  Add(kComboBoxDisplay, "colour", {10, 10, 32, 130});
  Show();
  UiClick(window, {20, 120});
  VClic click(Next(1 << kMouseDown), window);
  // No element is chosen at first, so the second press reaches "green", element 2.
  UiKey("down");
  UiKey("down");
  UiKey("return");
  Object("colour").MouseDown(click);
  TakeAll();
  EXPECT_EQ(ArrayElementText(Get("colour"), 0), "green");
  VText text;
  Object("colour").GetEditText(text);
  EXPECT_TRUE(text.EqualsCString("green"));

  // The first key replaces the whole text, or this would become "greenpink". The typed text goes
  // to element 0 when the focus leaves, and the array stays at 3 elements.
  for (const char* key : {"p", "i", "n", "k"}) Key("colour", key);
  EXPECT_TRUE(context->host.ActivateObject(nullptr, FocusReason::kProgram));
  EXPECT_EQ(ArrayElementText(Get("colour"), 0), "pink");
  EXPECT_EQ(Get("colour").array.count, 3);
}

TEST_F(ListControlsTest, AComboBoxStoresAChosenNumberWhateverItsFormat) {
  OwnedValue prices;
  InitRealArrayValue(prices);
  AppendRealArrayElement(prices, 1234.567);
  Set("price", std::move(prices));
  // The format shows two decimals, 1,234.57. Reading that text back would lose the third, so the
  // element itself has to be copied.
  Add(kComboBoxDisplay, "price", {10, 10, 32, 130}).format = "###,##0.00";
  ChooseFirst("price");
  TypedValue chosen;
  GetArrayElementValue(Get("price"), 0, kNoElement, chosen);
  EXPECT_EQ(chosen.real, 1234.567);
}

TEST_F(ListControlsTest, AComboBoxStoresTheCenturyOfAChosenDate) {
  OwnedValue days;
  MakeEmptyArray(days, kZvDateArray);
  ResizeArrayValue(days, 1);
  ElementAt<DateRecord>(days, 1) = {5, 3, 1905};
  Set("day", std::move(days));
  // The filter has two digits for the year, so what shows can't tell 1905 from 2005. Here too the
  // value must come from the element.
  Add(kComboBoxDisplay, "day", {10, 10, 32, 130}).entry.emplace().filter = "&9##/##/##";
  ChooseFirst("day");
  EXPECT_EQ(ElementAt<DateRecord>(Get("day"), 0), (DateRecord{5, 3, 1905}));
}

TEST_F(ListControlsTest, AComboBoxTakesOnlyValuesOfItsArray) {
  OwnedValue sizes;
  InitRealArrayValue(sizes);
  AppendRealArrayElement(sizes, 1.5);
  Set("size", std::move(sizes));
  Add(kComboBoxDisplay, "size", {10, 10, 32, 130});
  Show();
  Focus("size");
  Key("size", "x");
  UiKey("return");  // the alert
  // An "x" is no number, so the object refuses to give up the focus.
  EXPECT_FALSE(context->host.ActivateObject(nullptr, FocusReason::kProgram));
  EXPECT_EQ(EditText("size"), "x") << "what was typed stays";
}

// More than a menu shows, and than a byte counts.
TEST_F(ListControlsTest, ManyElementsKeepTheirNumbers) {
  OwnedValue many;
  InitTextArrayValue(many);
  for (int i = 1; i <= 300; ++i) AppendTextArrayElement(many, PStr<255>(std::to_string(i)));
  // In a byte 290 would become 290 - 256 = 34, and any such cut would show in the checks below.
  many.array.current = 290;
  Set("many", std::move(many));
  Add(kDropDownListDisplay, "many", At(10, 10, 20, 120));
  // Both objects are called after their variable, so the second needs a name of its own to be
  // found.
  Add(kPopupListDisplay, "many", At(40, 10, 20, 120)).name = "list";
  Show();
  UiPopup("");  // gives up
  // A menu closed without a choice changes nothing and sends no event.
  Press("many", {5, 5});
  EXPECT_EQ(Get("many").array.current, 290);
  EXPECT_EQ(TakeEvents(), Events{});

  UiClick(window, {50, 60});
  VClic click(Next(1 << kMouseDown), window);
  // Moves on from the current element, 290 to 291.
  UiKey("down");
  UiKey("return");
  Object("list").MouseDown(click);
  TakeAll();
  EXPECT_EQ(Get("many").array.current, 291);
}

TEST_F(ListControlsTest, ATabBeyondTheLastIsTheLast) {
  SetTexts("tabs", {"one", "two", "three"}, 3);
  Add(kTabControlDisplay, "tabs", At(10, 10, 90, 300));
  Show();
  const uint64_t last = Pixels("tabs");
  SetTexts("tabs", {"one", "two", "three"}, 2);
  Draw();
  EXPECT_NE(Pixels("tabs"), last);
  // There are three tabs, so 9 must look just like 3.
  SetTexts("tabs", {"one", "two", "three"}, 9);
  Draw();
  EXPECT_EQ(Pixels("tabs"), last);
}

TEST_F(ControlTest, GroupedAreasScrollAndSelectTogether) {
  SetTexts("a", {"1", "2", "3", "4", "5", "6", "7", "8"});
  SetTexts("b", {"1", "2", "3", "4", "5", "6"});
  ActiveObjectRecord& left = Add(kArrayDisplay, "b", At(10, 10, 40, 60));
  ActiveObjectRecord& right = Add(kArrayDisplay, "a", At(10, 80, 40, 60));
  left.rowHeight = right.rowHeight = 10;
  right.showsScrollBar = true;
  // Links the two areas. The press below goes to the other one, so the link has to work from both
  // ends.
  right.nextArea = &left;
  Show();
  // Rows are 10 high, so 25 lies in the third.
  Press("b", {25, 5});
  EXPECT_EQ(Get("a").array.current, 3);
  EXPECT_EQ(Get("b").array.current, 3);
  // Four rows fit. The longer array scrolls to 8 - 4 = 4 and the shorter one just to 6 - 4 = 2,
  // where its last element, 6, stands in for the missing 8.
  ChooseElement(Object("a"), 8);
  Draw();
  Draw();
  EXPECT_EQ(right.firstShown, 4);
  EXPECT_EQ(left.firstShown, 2);  // it has fewer
  EXPECT_EQ(Get("a").array.current, 8);
  EXPECT_EQ(Get("b").array.current, 6);
}

TEST_F(ControlTest, ADropDownListChoosesAnElement) {
  SetTexts("kind", {"customer", "-", "supplier", "partner"}, 1);
  Add(kPopupListDisplay, "kind", At(10, 10, 20, 120));
  Show();
  // Opens the list by a click, feeds it the keys and answers with the current element afterwards.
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
  // A letter moves to an element that begins with it, here from 3 back to 1.
  EXPECT_EQ(open({"c", "return"}), 1);

  SetTexts("kind", {"Bonn", "Berlin", "Bern", "Aachen"}, 0);
  EXPECT_EQ(open({"up", "return"}), 4) << "the last one, as none was chosen";
  EXPECT_EQ(open({"b", "e", "r", "return"}), 2);
  // One letter more goes past "Berlin" to "Bern".
  EXPECT_EQ(open({"b", "e", "r", "n", "return"}), 3);
  // The search starts behind the current element 3 and goes round: "Aachen" doesn't fit, so "Bonn"
  // is next.
  EXPECT_EQ(open({"b", "return"}), 1) << "the next one that begins so";
  // No element begins with x, and a key with Command isn't typed text, or "Aachen" would be
  // chosen.
  EXPECT_EQ(open({"x", "cmd+a", "return"}), 1);
}

TEST_F(ControlTest, AreasSelectElementsOfAnyArrayAndScroll) {
  OwnedValue flags;
  // More elements than a signed 16-bit number can count.
  ASSERT_TRUE(DeclareArrayValue(flags, {.type = kZvBooleanArray, .count = 40000}));
  Set("flags", std::move(flags));
  ActiveObjectRecord& area = Add(kArrayDisplay, "flags", At(10, 10, 100, 160), "on;off");
  area.rowHeight = 20;
  area.showsScrollBar = true;
  Show();
  // Five rows of 20 fit into 100, so the last position is 40000 - 5 = 39995.
  Object("flags").ScrollToElement(39999, true);
  EXPECT_EQ(area.firstShown, 39995);
  // One step of the wheel is three rows.
  Object("flags").HandleMouseWheel({.what = kWheelEvent, .message = 1});
  EXPECT_EQ(area.firstShown, 39992);
  // 30 lies in the second row: 39992 + 2 = 39994.
  Press("flags", {30, 5});
  EXPECT_EQ(Get("flags").array.current, 39994);
  // A click above the thumb goes back by a page, 39992 - 5 = 39987. Scrolling sends no event, so
  // the one click reported is the choice before it.
  Press("flags", {25, 152});  // above the thumb
  EXPECT_EQ(area.firstShown, 39987);
  EXPECT_EQ(TakeEvents(), Events{kEventClick});
}

TEST_F(ControlTest, AClosedListIsWalkedByKeysAndTheWheel) {
  SetTexts("kind", {"supplier", "-", "partner", "customer", "patron"}, 1);
  Add(kPopupListDisplay, "kind", At(10, 10, 20, 120));
  ActiveObjectRecord& menu = Add(kDropDownListDisplay, "kind", At(40, 10, 20, 120));
  menu.name = "menu";
  Show();
  Focus("kind");
  const auto after = [this](std::initializer_list<const char*> keys) {
    for (const char* key : keys) Key("kind", key);
    return Get("kind").array.current;
  };
  // The separator at 2 can't be chosen and is passed over.
  EXPECT_EQ(after({"right"}), 3);
  EXPECT_EQ(TakeEvents(), Events{kEventClick});
  // Keys that follow each other quickly make up one search text, so "pat" passes "partner" and
  // finds "patron".
  EXPECT_EQ(after({"p", "a", "t"}), 5);
  // Lets enough time go by for the search text to be dropped, or the next keys would extend "pat".
  TestAdvance(60);
  EXPECT_EQ(after({"1", "6"}), 5) << "none begins so";
  TestAdvance(60);
  EXPECT_EQ(after({"c"}), 4) << "after a pause the search begins anew";

  // Each turn goes one element back from 4: to 3, past the separator to 1, and there it stays.
  for (const int32_t expected : {3, 1, 1}) {
    Object("menu").HandleMouseWheel({.what = kWheelEvent, .message = 1});
    EXPECT_EQ(Get("kind").array.current, expected);
  }
}

TEST_F(ListControlsTest, MenusChooseElementsAndItems) {
  SetTexts("kind", {"customer", "-x", "partner"}, 1);
  Add(kDropDownListDisplay, "kind", At(10, 10, 20, 120));
  HList& list = AddList("colours");
  Add(kHierarchicalPopupDisplay, "colours", At(40, 10, 20, 120));
  Show();
  const auto choose = [this](PView name, std::string_view item) {
    const Rect area = Object(name).GetWindowRect();
    UiClick(window, {static_cast<int16_t>(area.top + 10), 60});
    VClic click(Next(1 << kMouseDown), window);
    // Tells the next menu what to choose, so it has to come before MouseDown() opens it.
    UiPopup(item);
    Object(name).MouseDown(click);
    TakeAll();
  };
  // A hyphen with text after it is an ordinary item, not a separating line.
  choose("kind", "-x");
  EXPECT_EQ(Get("kind").array.current, 2);
  choose("colours", "green");
  EXPECT_EQ(HListGetSelectedItem(list)->text, "green");
  EXPECT_EQ(TakeEvents(), (Events{kEventClick, kEventClick}));
}

TEST_F(ListControlsTest, OnlyTheTabsOfEditableItemsCanBeChosen) {
  HList& list = AddList("colours");
  Add(kTabControlDisplay, "colours", At(10, 10, 90, 300));
  Show();
  constexpr Point kSecondTab{10, 170};
  // The refusal is tried first, as the tab would otherwise be selected already.
  for (const bool isEditable : {false, true}) {
    list.items.last->isEditable = isEditable;
    Press("colours", kSecondTab);
    EXPECT_EQ(HListGetSelectedItem(list) == list.items.last, isEditable);
  }
}

TEST_F(ListControlsTest, ItemsAreEditedThroughTheFilterOfTheObject) {
  HList& list = AddList("colours");
  list.items.last->isEditable = true;
  Add(kHierarchicalListDisplay, "colours", kPlace).entry.emplace().filter = "&9";
  Show();
  Focus("colours");
  // Going to a row of a focused list starts editing it.
  Object("colours").GoToElement(2);
  // Return is missing from the object's key set while a row is edited, as it ends the editing, and
  // comes back afterwards.
  EXPECT_FALSE(Object("colours").GetKeySet().test(kReturnCharacter));
  // The filter lets digits through alone, so the x is dropped and "42" is left.
  for (const char* key : {"4", "x", "2", "return"}) Key("colours", key);
  EXPECT_EQ(list.items.last->text, "42");
  EXPECT_EQ(std::ranges::count(TakeEvents(), kEventDataChange), 1);
  EXPECT_TRUE(Object("colours").GetKeySet().test(kReturnCharacter));
}

TEST_F(ListControlsTest, WhoLeavesARowThatIsBeingEditedKeepsItsText) {
  HList& list = AddList("colours");
  Add(kHierarchicalListDisplay, "colours", kPlace);
  Show();
  // The key replaces the whole text of the row, so each round ends with one letter unless it is
  // cancelled.
  const auto type = [&](std::string_view key) {
    Focus("colours");
    Object("colours").GoToElement(2);
    Key("colours", key);
  };
  type("a");
  // Stores the text while the focus stays with the list.
  EXPECT_TRUE(Object("colours").HandleValidate(false)) << "a button that takes no focus";
  EXPECT_EQ(list.items.last->text, "a");
  EXPECT_EQ(TakeEvents(), Events{kEventDataChange});
  type("b");
  EXPECT_TRUE(context->host.ActivateObject(nullptr, FocusReason::kProgram));
  EXPECT_EQ(list.items.last->text, "b");
  type("c");
  // Cancelling drops the "c", so the "b" of the last round is still there.
  EXPECT_TRUE(Object("colours").LeaveFocus(false, true)) << "what is cancelled";
  EXPECT_EQ(list.items.last->text, "b");
}

TEST_F(ListControlsTest, ATextThatIsCutOffShowsAsATip) {
  // Static, since the callback is a lambda without captures and couldn't reach a local.
  static std::string shown;
  gDesignHost.ShowTipWindow = [](PView text, const Rect&) { shown += text; };
  constexpr const char* kLong = "a colour between green and blue that has no name";
  HList& list = AddList("colours");
  HListAppendNewItem(list, {.text = kLong});
  Add(kHierarchicalListDisplay, "colours", kPlace);
  Show();
  Press("colours", {5, 80});
  // "green" in row 2 fits and must give no tip. Tips are appended, so a second one would show in
  // the comparison.
  for (const int32_t row : {2, 3}) {
    const Rect place = HListGetRowRect(list, row);
    Object("colours").ShowHelpTip({static_cast<int16_t>(place.top + 2), 60});
  }
  EXPECT_EQ(shown, kLong);
}

}  // namespace
}  // namespace zv
