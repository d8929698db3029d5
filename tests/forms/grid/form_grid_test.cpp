/*
 * Drives a list box whose columns show form arrays with mouse presses, keys and direct calls, then
 * reads back the arrays, the selection and the open cell. Most tests set up columns first, call
 * Show, focus the list and open a cell with GoToElement; keys type into it, and closing it stores
 * the text in the column's array. RefreshValue and RefreshObjects let the grid notice what code
 * has done to the arrays meanwhile. The last tests run methods that take away the form, the
 * columns or an array in the middle of an event.
 */
#include "forms/grid/form_grid.h"

#include <filesystem>

#include "data/lists/choice_lists.h"
#include "data/pseudores/pseudo_res_chain.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "lang/interp/run/dispatcher.h"
#include "platform/draw/draw_test.h"
#include "platform/ui/ui_test.h"
#include "tests/forms/grid/grid_fixture.h"
#include "tests/support/test_places.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"
#include "toolbox/views/drag/data_drag.h"
#include "toolbox/views/frames/frame_messages.h"

namespace zv {
namespace {

TEST_F(GridTest, SelectsRowsWithTheMouse) {
  Show();
  PressCell(1, 2);
  EXPECT_EQ(Selected(), "2");
  // The first press also brings the focus, and that event comes before the click and the new
  // selection.
  EXPECT_EQ(TakeEvents(), (Events{kEventGainFocus, kEventClick, kEventSelectionChange}));
  PressCell(1, 2);
  EXPECT_EQ(Selected(), "2");
  PressCell(1, 4);
  EXPECT_EQ(Selected(), "4");
  Key("list", "down");
  EXPECT_EQ(Selected(), "5");
  // Row 5 stays the fixed end: two steps up select 3 to 5, and one step down gives row 3 back.
  Key("list", "shift+up");
  Key("list", "shift+up");
  EXPECT_EQ(Selected(), "345");
  Key("list", "shift+down");
  EXPECT_EQ(Selected(), "45");
  PressCell(1, 6);
  EXPECT_EQ(Selected(), "") << "below the last row";
  EXPECT_TRUE(Grid().GetEditStatus().selectAll);
  Grid().SelectAll();
  EXPECT_EQ(Selected(), "12345");
}

TEST_F(GridTest, SortsByItsHeaders) {
  // The column's method returns answer. With 0 the grid sorts after a press on the header, with 1
  // it leaves the rows alone.
  WriteCode(2001, "$0:=answer");
  Run("answer:=0");
  Show();
  // Row 0 is the header. The prices 30, 20, 50, 10 and 40 of L, C, D, S and B give S, C, L, B, D
  // when they ascend.
  PressCell(2, 0);
  EXPECT_EQ(Names(), "SCLBD");
  EXPECT_EQ(Number("h_prices"), kSortedUp);
  PressCell(2, 0);
  EXPECT_EQ(Names(), "DBLCS");
  // Sorting by another column has to clear the mark of the former one, or two headers would claim
  // the order.
  PressCell(1, 0);
  EXPECT_EQ(Names(), "BCDLS");
  EXPECT_EQ(Number("h_prices"), kNotSorted);
  Run("answer:=1");
  PressCell(2, 0);
  EXPECT_EQ(Names(), "BCDLS") << "the column's method refuses";
}

TEST_F(GridTest, ForgetsItsSortingWhenOtherRowsCome) {
  Show();
  PressCell(2, 0);
  // Nothing has changed here, so a mere refresh must not cost the mark.
  Grid().RefreshValue(false);
  EXPECT_EQ(Number("h_prices"), kSortedUp);
  Run("prices{1}:=11");
  Grid().RefreshValue(false);
  EXPECT_EQ(Number("h_prices"), kSortedUp) << "one value is no other row";
  FormTest::Set("names", TextArray({"Tent", "Rope", "Boots"}));
  FormTest::Set("prices", RealArray({90, 20, 70}));
  Grid().RefreshValue(false);
  EXPECT_EQ(Number("h_prices"), kNotSorted);
  Run("prices{1}:=10");
  Run("names{1}:=\"Lamp\"");
  // Rows and header variable change before the same refresh, so the mark belongs to the new rows
  // and stays.
  Run("h_prices:=1");
  Grid().RefreshValue(false);
  EXPECT_EQ(Number("h_prices"), kSortedUp) << "the method has sorted them";
}

TEST_F(GridTest, ChangesCellsWhereTheyStand) {
  Show();
  Focus("list");
  Grid().GoToElement(2, Part("prices").get());
  ASSERT_TRUE(Grid().GetEditFrame());
  EXPECT_EQ(EditText("list"), "20");
  for (const char* key : {"1", "2", ".", "5"}) Key("list", key);
  Key("list", "tab");
  EXPECT_EQ(GetArrayElementAsReal(Variable("prices"), 2), 12.5);
  // Element 0 of the array is no row. It receives the value that the cell had before the new one
  // was stored.
  EXPECT_EQ(GetArrayElementAsReal(Variable("prices"), 0), 20) << "the former value";
  EXPECT_EQ(View().GetEditCell().column, 3);
  EXPECT_FALSE(Grid().GetEditFrame()) << "a box has no editor";
  Key("list", "space");
  EXPECT_TRUE(GetBooleanArrayElement(Variable("stock"), 2));
  // From the last column tab goes on to the first column of the next row, so row 3 with the desk
  // opens.
  Key("list", "tab");
  EXPECT_EQ(EditText("list"), "Desk");
  Key("list", "x");
  // Escape closes the cell without storing the x, and the row it was in becomes the selected one.
  Key("list", "escape");
  EXPECT_EQ(Names(), "LCDSB") << "nothing was stored";
  EXPECT_EQ(View().GetEditCell().column, 0);
  EXPECT_EQ(Selected(), "3");
}

// Buttons beside the list box work on the selected rows.
TEST_F(GridTest, SelectsTheRowWhoseCellCloses) {
  Settings().rowHeight = 2 * kRowHeight;  // not all rows fit
  Show();
  // Selects row 1 before it opens a cell in row 2. A later selection of 2 can therefore only come
  // from the closing or storing of that cell.
  const auto open = [&](const char* column) {
    View().ScrollRowIntoView(1, true);
    PressCell(1, 1);
    Focus("list");
    Grid().GoToElement(2, Part(column).get());
  };
  open("names");
  // Scrolling closes the open cell, which counts like any other way of closing it.
  View().HandleMessage(&View(), kScrollV, 3 * kRowHeight);
  EXPECT_EQ(View().GetEditCell().column, 0);
  EXPECT_EQ(Selected(), "2");
  open("stock");
  Key("list", "down");  // a box has no caret to move
  EXPECT_EQ(Selected(), "3");
  open("names");
  // Validate stores and selects the row but leaves the cell open, as the typing further down
  // shows.
  EXPECT_TRUE(Grid().Validate(false));
  EXPECT_EQ(Selected(), "2") << "also for buttons that leave the focus where it is";
  // Nothing has been typed since the last Validate, so the next one must respect this selection
  // instead of going back to row 2.
  Grid().SelectRow(4, 0, *Part("list"));
  EXPECT_TRUE(Grid().Validate(false));
  EXPECT_EQ(Selected(), "4") << "the method of such a button has selected it for the next one";
  // Typing makes the open cell count again. The new name still begins with C, so the letters that
  // Names gives stay the same.
  Key("list", "shift+c");
  EXPECT_TRUE(Grid().Validate(false));
  EXPECT_EQ(Selected(), "2") << "who types on means this row";
  // The selection moves with its row: by price the chair, at 20, comes second again, behind the
  // shelf at 10.
  PressCell(2, 0);
  EXPECT_EQ(Names(), "SCLBD");
  EXPECT_EQ(Selected(), "2") << "the chair";
  open("names");
  EXPECT_TRUE(Grid().Validate(false));
  Grid().SelectRow(4, 0, *Part("list"));
  EXPECT_TRUE(Grid().LoseFocus(true));
  EXPECT_EQ(Selected(), "4") << "also for a button that takes the focus";
}

// The dash belongs to the template, not to the value: four digits are stored as 9876, and the
// stored 5551234 is edited as 555-1234. An emptied cell has to store an empty text and not the
// dash that is left.
TEST_F(GridTest, StoresOfATemplateWhatWasTyped) {
  AddColumn("phones", 60, GridArrayKind::kText).filter = "&9###-####";
  FormTest::Set("phones", TextArray({"", "5551234", "", "", ""}));
  Show();
  Focus("list");
  Grid().GoToElement(1, Part("phones").get());
  for (const char* key : {"9", "8", "7", "6", "return"}) Key("list", key);
  EXPECT_EQ(ArrayElementText(Variable("phones"), 1), "9876");
  Grid().GoToElement(2, Part("phones").get());
  EXPECT_EQ(EditText("list"), "555-1234");
  Grid().GetEditFrame()->SelectAll();
  for (const char* key : {"del", "return"}) Key("list", key);
  EXPECT_EQ(ArrayElementText(Variable("phones"), 2), "");
}

TEST_F(GridTest, StoresWhatWasTypedWhenAMethodOpensAnotherCell) {
  Show();
  Focus("list");
  Grid().GoToElement(1, Part("prices").get());
  Key("list", "7");
  // No key ends the first cell here. Opening the second one has to store the 7 before the editor
  // goes.
  Grid().GoToElement(2, Part("names").get());
  EXPECT_EQ(GetArrayElementAsReal(Variable("prices"), 1), 7);
}

TEST_F(GridTest, TakesWhatTheListsOfItsColumnsAllow) {
  FSRef home;
  FSSpec place;
  ASSERT_EQ(FSPathMakeRef(std::filesystem::canonical(TestHomeFolder()).string(), &home), 0);
  ASSERT_EQ(VFile(VFolder(home), VText("lists")).GetFSSpec(place), 0);
  // Choice lists are saved in the structure's resources, so the test needs such a file before
  // SaveChoiceList can work.
  gPseudoResManager.LendStructure(CreatePseudoResFileFromSpec(place, "test"_4, "test"_4));
  ChoiceList list;
  list.items.emplace_back().text = "13..15";
  constexpr int16_t kList = 1;
  ASSERT_EQ(SaveChoiceList(kList, list), 0);
  // The same list serves both ways: the names must come from it, while the prices must not be in
  // it.
  Settings().columns[0].requiredList = kList;
  Settings().columns[1].excludedList = kList;
  Show();
  Focus("list");
  Grid().GoToElement(1, Part("names").get());
  EXPECT_FALSE(Grid().GetEditFrame()) << "its values are only chosen";
  Grid().GoToElement(1, Part("prices").get());
  // 14 lies in 13..15 and is refused, so the price stays 30. 16 is allowed, and it is stored as 16
  // and not as 1416 because typing after a refusal replaces the refused text.
  for (const auto& [last, stored] : {std::pair{"4", 30}, {"6", 16}}) {
    for (const char* key : {"1", last, "return"}) Key("list", key);
    EXPECT_EQ(GetArrayElementAsReal(Variable("prices"), 1), stored) << last;
  }
}

TEST_F(GridTest, KeepsTheOldValueWhenTheNewOneIsNone) {
  Show();
  Focus("list");
  Grid().GoToElement(1, Part("prices").get());
  for (const char* key : {"a", "b", "c"}) Key("list", key);
  // What was typed is no number, so return leaves the cell open with its text. Only escape gives
  // it up, and the array still has 30.
  Key("list", "return");
  EXPECT_EQ(EditText("list"), "abc");
  Key("list", "escape");
  EXPECT_EQ(GetArrayElementAsReal(Variable("prices"), 1), 30);
  EXPECT_EQ(View().GetEditCell().column, 0);
}

TEST_F(GridTest, KeepsWhatItRefusesWhenTheFormIsToClose) {
  Show();
  Focus("list");
  Grid().GoToElement(1, Part("prices").get());
  for (const char* key : {"a", "b", "c"}) Key("list", key);
  // Validate returns false here, which tells the caller that a value still waits for its user. The
  // text stays, and the next key replaces it.
  EXPECT_FALSE(Grid().Validate(false));
  EXPECT_EQ(EditText("list"), "abc");
  Key("list", "7");
  EXPECT_TRUE(Grid().Validate(false));
  EXPECT_EQ(GetArrayElementAsReal(Variable("prices"), 1), 7);
}

TEST_F(GridTest, StaysInTheCellWhoseValueIsRefused) {
  Show();
  Focus("list");
  Grid().GoToElement(1, Part("prices").get());
  // The text begins like a number, yet the x makes the whole of it invalid. Storing the part
  // before it would be a value that nobody typed.
  for (const char* key : {"1", "e", "5", "x", "tab"}) Key("list", key);
  EXPECT_EQ(EditText("list"), "1e5x");
  // Neither another cell nor a header may take the user away while the value is refused; column 2
  // stays open.
  PressCell(1, 1);
  EXPECT_EQ(View().GetEditCell().column, 2);
  PressCell(1, 0);
  EXPECT_EQ(EditText("list"), "1e5x");
  for (const char* key : {"7", "tab"}) Key("list", key);
  EXPECT_EQ(GetArrayElementAsReal(Variable("prices"), 1), 7);
  EXPECT_EQ(View().GetEditCell().column, 3);
}

TEST_F(GridTest, StoresWhatWasTypedBeforeItsCellMoves) {
  // Each change shifts or reorders cells while one is open. The second deletes the column that the
  // first has inserted, so the later ones find the fixture's columns again.
  const std::vector<std::function<void()>> changes = {
      [&] { Grid().InsertColumn(1, {.name = "new"}, *Part("list")); },
      [&] { Grid().DeleteColumns(1, 1, *Part("list")); },
      [&] { Grid().InsertRow(1, *Part("list")); },
      [&] { Grid().DeleteRow(1, *Part("list")); },
      [&] {
        Grid().SortRows({{1, true}}, *Part("list"));
      },
  };
  Show();
  Focus("list");
  for (size_t i = 0; i < changes.size(); ++i) {
    SCOPED_TRACE(i);
    // Earlier changes have moved, added or removed rows, so each round begins with the same five.
    FormTest::Set("names", TextArray({"Lamp", "Chair", "Desk", "Shelf", "Bed"}));
    FormTest::Set("prices", RealArray({30, 20, 50, 10, 40}));
    context->RefreshObjects();
    Grid().GoToElement(3, Part("prices").get());
    Key("list", "7");
    changes[i]();
    // Opening another cell closes whatever is still open, so a value stored too late would show up
    // in the prices below.
    Grid().GoToElement(1, Part("stock").get());
    std::vector<double> prices;
    for (int32_t row = 1; row <= GetArraySize(Variable("prices")); ++row)
      prices.push_back(GetArrayElementAsReal(Variable("prices"), row));
    // The 7 must replace the desk's 50 wherever that row is now. After row 1 is deleted, index 3
    // belongs to the shelf with 10, which a store by the old index would overwrite.
    EXPECT_EQ(std::ranges::count(prices, 7), 1);
    EXPECT_EQ(std::ranges::count(prices, 50), 0);
    EXPECT_EQ(std::ranges::count(prices, 10), 1) << "of another row";
  }
}

TEST_F(GridTest, KeepsWhatIsTypedWhileOtherRowsChange) {
  Show();
  Focus("list");
  Grid().GoToElement(1, Part("names").get());
  Key("list", "x");
  // A change in another row leaves the typed text alone, but one in the open cell itself, as
  // below, replaces it.
  Run("names{2}:=\"Sofa\"");
  context->RefreshObjects();
  EXPECT_EQ(EditText("list"), "x");
  Run("names{1}:=\"Bench\"");
  context->RefreshObjects();
  EXPECT_EQ(EditText("list"), "Bench");
}

// As timers and other processes do that follow the records of colleagues.
TEST_F(GridTest, StoresWhatWasTypedInItsRowWhereverMethodsMoveThat) {
  struct Change {
    const char* what;
    std::string_view names;   // afterwards, a letter for each
    std::string_view stored;  // the row that has the typed price
  };
  // The open row is D, the third of LCDSB. In NLCDSB it is the fourth and gets the price there.
  // When D is gone, or stands twice as in DLCSD, the price must go to no row.
  const Change changes[] = {
      {"one comes above it", "NLCDSB", "D"},     {"one goes above it", "CDSB", "D"},
      {"it becomes the last one", "BCLSD", "D"}, {"it goes", "LCSB", ""},
      {"nobody knows which it is", "DLCSD", ""},
  };
  // Gives names and prices new arrays of the same size. The prices begin at 0, so a 7 can only be
  // the typed one.
  const auto fill = [](std::string_view letters) {
    OwnedValue names, prices;
    InitTextArrayValue(names);
    MakeEmptyArray(prices, kZvRealArray);
    ResizeArrayValue(prices, static_cast<int32_t>(letters.size()));
    for (const char& letter : letters) AppendTextArrayElement(names, std::string_view(&letter, 1));
    FormTest::Set("names", std::move(names));
    FormTest::Set("prices", std::move(prices));
  };
  // fill doesn't touch the stock array, so its column goes and the rows are told apart by what
  // fill sets.
  Settings().columns.pop_back();
  Show();
  Focus("list");
  for (const Change& change : changes) {
    // The grid may learn of the new arrays by a refresh or only when return stores the value. Both
    // ways have to find the same row.
    for (const bool isDrawn : {true, false}) {
      SCOPED_TRACE(std::string(change.what) + (isDrawn ? ", drawn" : ""));
      fill("LCDSB");
      context->RefreshObjects();
      Grid().GoToElement(3, Part("prices").get());
      Key("list", "7");
      fill(change.names);
      if (isDrawn) context->RefreshObjects();
      Key("list", "return");
      // Collects the name of each row that has a 7, so a price stored twice would show as two
      // letters.
      std::string stored;
      for (int32_t row = 1; row <= GetArraySize(Variable("prices")); ++row)
        if (GetArrayElementAsReal(Variable("prices"), row) == 7)
          stored += ArrayElementText(Variable("names"), row);
      EXPECT_EQ(stored, change.stored);
    }
  }
}

// As a time does that somebody has waited.
TEST_F(GridTest, StoresWhatWasTypedBesideValuesThatChangeAllTheTime) {
  Show();
  Focus("list");
  Grid().GoToElement(3, Part("prices").get());
  Key("list", "7");
  // The copies have equal contents but are new arrays. The grid must not take them for other rows
  // and drop what is typed.
  for (const char* array : {"names", "stock"}) {
    OwnedValue copy;
    DuplicateValue(Variable(array), copy);
    FormTest::Set(array, std::move(copy));
  }
  Run("stock{3}:=(stock{3}=False)");
  context->RefreshObjects();
  // The 5 joins the 7 typed before the changes, so 75 shows that the editor stayed open with its
  // text.
  for (const char* key : {"5", "return"}) Key("list", key);
  EXPECT_EQ(GetArrayElementAsReal(Variable("prices"), 3), 75);
}

TEST_F(GridTest, StoresWhatWasTypedBesideValuesThatComeToLookLikeThoseOfOtherRows) {
  Settings().columns.pop_back();
  Show();
  Focus("list");
  Grid().GoToElement(2, Part("names").get());
  Key("list", "x");
  const double next = GetArrayElementAsReal(Variable("prices"), 3);
  // Now row 2 has the price of row 3, and row 1 gets the 20 that row 2 had. A search by price
  // alone would store the name in one of those rows.
  Run("prices{2}:=prices{3}");
  Run("prices{1}:=20");  // which the open row had
  context->RefreshObjects();
  EXPECT_EQ(GetArrayElementAsReal(Variable("prices"), 2), next);
  Key("list", "return");
  EXPECT_EQ(Names(), "LxDSB");
}

TEST_F(GridTest, StoresWhatWasTypedInTheRowThatItsMethodsChange) {
  // The method changes both other cells of the open row, so afterwards none of them looks as it
  // did when the cell was opened.
  WriteCode(2001, "names{3}:=names{3}+\"x\"\nstock{3}:=(stock{3}=False)");
  Show();
  Focus("list");
  Grid().GoToElement(3, Part("prices").get());
  for (const char* key : {"7", "5", "return"}) Key("list", key);
  EXPECT_EQ(GetArrayElementAsReal(Variable("prices"), 3), 75);
}

TEST_F(GridTest, SelectedTextIsDraggedInsideItsCell) {
  InstallDataDrags();
  Show();
  Focus("list");
  Grid().GoToElement(1, Part("names").get());
  Grid().GetEditFrame()->SetSelection(0, 2);
  const VFrame& editor = *Grid().GetEditFrame();
  int32_t h, v;
  editor.GetScreenOrigin(h, v);
  // A Point has its vertical part first, so the offset goes into the second one.
  const auto at = [&](int32_t offset) {
    return Point{static_cast<int16_t>(v + 5), static_cast<int16_t>(h + offset)};
  };
  // Starts inside the selected "La" and ends behind the last letter. The drag is set up before
  // MouseDown follows it, and the text moves instead of being copied: Lamp becomes mpLa.
  UiDrag(at(3), at(80));
  VClic press(Next(1 << kMouseDown), window);
  Object("list").MouseDown(press);
  Object("list").Idle();
  EXPECT_EQ(EditText("list"), "mpLa");
  Key("list", "return");
  EXPECT_EQ(ArrayElementText(Variable("names"), 1), "mpLa");
}

TEST_F(GridTest, ColumnsHaveTheirOwnWidthsBeforeTheLastOne) {
  Show();
  // The last column stretches over the room that is left. Once moved to the front it has its own
  // 40 again, and the prices, now last, grow beyond their 60.
  EXPECT_GT(View().GetColumnWidth(3), 40) << "up to the scroll bar";
  Grid().MoveColumn(3, 1);
  EXPECT_EQ(View().GetColumnWidth(1), 40);
  EXPECT_GT(View().GetColumnWidth(3), 60);
}

TEST_F(GridTest, FindsTheCellsThatSomethingIsDraggedOver) {
  Show();
  const Rect list = Grid().GetWindowRect();
  const auto at = [&](int h, int v) {
    return Point{static_cast<int16_t>(list.top + v), static_cast<int16_t>(list.left + h)};
  };
  EXPECT_EQ(Grid().GetElementAt(at(20, 5)), kNoElement) << "in a header";
  // Five pixels into row 2: below the header and one whole row. Taking the 5 away again gives the
  // top that GetElementRect must report.
  const int row2 = View().GetHeaderHeight() + kRowHeight + 5;
  EXPECT_EQ(Grid().GetElementAt(at(20, row2)), 2);
  EXPECT_EQ(Grid().GetColumnAt(at(120, row2)), 2);
  EXPECT_EQ(Grid().GetElementRect(2).top, list.top + row2 - 5);
  // Below the rows the answer is 0, which is another one than kNoElement for the header.
  EXPECT_EQ(Grid().GetElementAt(at(20, 135)), 0) << "below the last row";
}

TEST_F(GridTest, DrawsItsRowsOnPaper) {
  ASSERT_TRUE(Load());
  SetPortWindowPort(window);
  Grid().Draw(nullptr, true);
  EXPECT_EQ(View().GetRowCount(), 5);
  EXPECT_EQ(View().GetRowAt(5), 1);
  const Rect place = Grid().GetStoredRect();
  {
    // While part lives, the grid shows two rows from row 4 on, and its frame is just high enough
    // for them and the header. At the end of the block the former frame comes back, as the last
    // check wants.
    const VFormGrid::StPaperPart part(Grid(), 4, 2);
    Grid().Draw(nullptr, true);
    EXPECT_EQ(View().GetRowAt(5), 4);
    EXPECT_EQ(Grid().GetStoredRect().bottom, place.top + View().GetHeaderHeight() + 2 * kRowHeight);
  }
  EXPECT_EQ(Grid().GetStoredRect(), place);
}

TEST_F(GridTest, ANumberWithoutRoomIsNoOtherNumber) {
  Settings().columns[1].width = 30;
  Show();
  const auto pixelsWith = [this](double price) {
    FormTest::Set("prices", RealArray({price, 2, 3, 4, 5}));
    Grid().Draw(nullptr, true);
    return DrawTestHash(GetWindowPort(window), Grid().GetStoredRect());
  };
  // The two numbers differ in their first digit only. Without room both must look the same,
  // because a clipped number would pass for a smaller one; 300 and 400 fit and have to differ.
  EXPECT_EQ(pixelsWith(300200100), pixelsWith(400200100));
  EXPECT_NE(pixelsWith(300), pixelsWith(400));
}

// 1845, of which "12/31/18" is a part.
TEST_F(GridTest, ADateWithoutRoomIsNoOtherDate) {
  Settings().columns[1].kind = GridArrayKind::kDate;
  Settings().columns[1].width = 60;
  Show();
  const auto pixelsWith = [this](int16_t year) {
    OwnedValue days;
    MakeEmptyArray(days, kZvDateArray);
    TypedValue day{};
    day.type = kZvDate;
    day.date = {31, 12, year};
    AppendValueToArray(days, day);
    FormTest::Set("prices", std::move(days));
    Grid().Draw(nullptr, true);
    return DrawTestHash(GetWindowPort(window), Grid().GetStoredRect());
  };
  // Equal pixels mean that no part of the year is shown as if it were the whole date. The years
  // below do fit, in a form that tells 2019 from 2011.
  EXPECT_EQ(pixelsWith(1845), pixelsWith(1811));
  EXPECT_NE(pixelsWith(2019), pixelsWith(2011));
}

TEST_F(GridTest, TogglesBoxesWithAClick) {
  Show();
  PressCell(3, 2, 8);
  EXPECT_TRUE(GetBooleanArrayElement(Variable("stock"), 2));
  EXPECT_EQ(Selected(), "") << "the row isn't selected";
  const Events events = TakeEvents();
  // One click must report one change, not one for the press and another for the release.
  EXPECT_EQ(std::ranges::count(events, kEventDataChange), 1);
}

// The button is held, and nobody closes the list.
TEST_F(GridTest, EndsWhatItFollowsWhenItsProcessMustStop) {
  Settings().hasMovableRows = true;
  GridColumn& texts = AddColumn("stock", 60, GridArrayKind::kBoolean);
  texts.format.booleans = GridBooleans::kTexts;
  texts.format.trueText = "yes";
  texts.format.falseText = "no";
  Show();
  // The function given to MustStop captures nothing, so the counter has to be static for it to
  // reach.
  static int looks;
  gProcesses.MustStop = [] { return ++looks > 10; };
  const Rect list = Grid().GetWindowRect();
  const int header = 5, row = View().GetHeaderHeight() + 5,
            arrow = View().GetCellArea().GetWidth() - 7;
  for (const auto& [h, v] : {std::pair(30, row), {30, header}, {99, header}, {arrow, row}}) {
    SCOPED_TRACE(h + 1000 * v);
    looks = 0;
    Point at{static_cast<int16_t>(list.top + v), static_cast<int16_t>(list.left + h)};
    // The script's places are on the screen, while the list's rectangle is in the window.
    LocalToGlobal(&at);
    const auto place = [&](int way) {
      return " @ " + std::to_string(at.h + way) + " " + std::to_string(at.v + way) + "\n";
    };
    // The script holds the button long after the press and releases it only then. MouseDown has to
    // come back because MustStop says so after ten looks.
    UiRun("press" + place(0) + "move" + place(20) + "idle 600\nrelease\nidle 60");
    VClic press(Next(1 << kMouseDown), window);
    Object("list").MouseDown(press);
    EXPECT_GT(looks, 10);
    EXPECT_EQ(UiFinish(), "");
    TakeAll();
  }
  // Whatever was under way must be dropped: the rows keep their order and the first box its value.
  EXPECT_EQ(Names(), "LCDSB");
  EXPECT_TRUE(GetBooleanArrayElement(Variable("stock"), 1));
}

TEST_F(GridTest, FollowsItsArrays) {
  Show();
  EXPECT_EQ(View().GetRowCount(), 5);
  // Element 0 is no row, so setting it must not count as one.
  Run("names{0}:=\"\"");
  FormTest::Set("names", TextArray({"a", "b"}));
  context->RefreshObjects();
  EXPECT_EQ(View().GetRowCount(), 2);
  FormTest::Set("names", TextValue("no array"));
  context->RefreshObjects();
  // names holds no array any more, so the count comes from the arrays of the other columns, which
  // still have five elements.
  EXPECT_EQ(View().GetRowCount(), 5);
  Draw();
}

// A method closes the form, deletes the columns or clears an array, in each event of each thing
// that a user does.
class GridMethodsTest : public GridTest {
 protected:
  // kDeeds is the number of deeds and ends the loop over them, so new ones go before it.
  enum Deed { kCloses, kDeletesColumns, kClearsArray, kDeeds };

  GridMethodsTest() {
    constexpr CommandNumber kBeep{151};
    RegisterCommand(kBeep, [](CommandParams&) {
      // A countdown of 2 lets two calls pass and acts in the third. It is below 0 afterwards, so
      // gAct runs once, and a start at -1 means that it doesn't run.
      if (gCountdown-- == 0) gAct();
    });
    WriteCode(2000, "Beep");
    WriteCode(2001, "Beep");
  }

  void Do(Deed deed) {
    switch (deed) {
      case kCloses:
        // First nothing is current, then each object is detached, and only then the running form
        // is let go. Tests read record->running to know whether there is still a form to use.
        context->host.current = nullptr;
        context->ForEachObject([](VFormObject& object) {
          object.Detach(0);
          return false;
        });
        record->running.reset();
        break;
      case kDeletesColumns: Grid().DeleteColumns(1, 3, *Part("list")); break;
      default: FormTest::Set("prices", OwnedValue()); break;
    }
  }

  // The command's function captures nothing, so what it counts and what it calls must be static.
  static inline int gCountdown = -1;
  static inline std::function<void()> gAct;
};

// Buttons would work on the next row, which the user hasn't chosen.
TEST_F(GridMethodsTest, TakeAwayTheRowThatIsLeft) {
  Show();
  gAct = [&] {
    // The method acts only once the cell is closed, so the row goes between the storing and the
    // selecting of it.
    if (View().GetEditCell().column == 0) Grid().DeleteRow(2, *Part("list"));
  };
  Focus("list");
  Grid().GoToElement(2, Part("prices").get());
  // Set after the cell is open, so that events of opening it don't use up the countdown.
  gCountdown = 0;
  EXPECT_TRUE(Grid().LeaveFocus(true, true));
  EXPECT_EQ(Names(), "LDSB");
  // Row 2 is the desk now, and selecting by the old number would pick it.
  EXPECT_EQ(Selected(), "");
}

TEST_F(GridMethodsTest, EndTheEventTheyAreIn) {
  const std::vector<std::function<void()>> actions = {
      [&] { PressCell(1, 2); }, [&] { PressCell(2, 0); }, [&] { PressCell(3, 1, 8); },
      [&] {
        Focus("list");
        // An event of the focus or of an earlier key may already have closed the form, so it is
        // looked at again before each step.
        if (record->running) Grid().GoToElement(2, Part("prices").get());
        for (const char* key : {"7", "tab", "space", "tab", "return", "down"})
          if (record->running) Key("list", key);
      }};
  // Deleting columns changes the settings, so they are kept from before the first run.
  const ListBoxSettings whole = Settings();
  int runs = 0;
  for (const auto& action : actions) {
    for (int deed = 0; deed < kDeeds; ++deed) {
      // Repeats the action with the deed in its first event, then in its second, and so on, until
      // the action has no event left to disturb.
      for (int event = 0; event < 30; ++event) {
        if (runs++ > 0) {  // a new form with the same list box
          StartNewForm();
          Settings() = whole;
          FormTest::Set("prices", RealArray({30, 20, 50, 10, 40}));
        }
        // Events of showing the form aren't counted; the countdown starts with the action itself.
        gCountdown = -1;
        Show();
        gAct = [&] { Do(static_cast<Deed>(deed)); };
        gCountdown = event;
        action();
        const bool hasActed = gCountdown < 0;
        // If the form is still there, it has to be drawable with its columns or its array gone.
        if (record->running) Draw();
        if (!hasActed) break;  // there are no more events
      }
    }
  }
}

}  // namespace
}  // namespace zv
