// Rows that timers, other processes and the list box's own methods move while the user is at work
// in them.
#include <ranges>

#include "lang/interp/run/dispatcher.h"
#include "tests/forms/grid/grid_fixture.h"

namespace zv {
namespace {

// Fills a small table, lets a test open a cell and type, and fills the arrays again behind the
// editor; what was typed must then reach the record it was meant for. RowWith tells where the text
// ended up.
class MovingRowsTest : public GridTest {
 protected:
  // Names of columns, "#" before those that are hidden. The user types into the last one.
  void UseColumns(std::string_view names) {
    StartNewForm();
    for (const std::string& name : Split(names, ' ')) {
      const bool isHidden = name.starts_with('#');
      // isHidden counts as 1 here and cuts off the "#".
      AddColumn(name.substr(isHidden), 50, GridArrayKind::kText).isVisible = !isHidden;
    }
  }
  // "Ann 5|Bob -" are two rows. "-" is an empty cell.
  void Fill(std::string_view rows) {
    for (size_t i = 0; i < Settings().columns.size(); ++i) FillColumn(i, rows);
  }
  void FillColumn(size_t column, std::string_view rows) {
    OwnedValue array;
    InitTextArrayValue(array);
    for (const std::string& row : Split(rows, '|')) {
      // Takes the word at the column's index, so a row needs at least that many words:
      // "lunch|free|ill" will do for column 0 alone.
      const std::string cell = Split(row, ' ')[column];
      AppendTextArrayElement(array, cell == "-" ? "" : cell);
    }
    const VariableRef& variable = Settings().columns[column].variable;
    SetVariableByName(variable.scope, variable.name, std::move(array));
  }
  const TypedValue& Last() {
    const VariableRef& variable = Settings().columns.back().variable;
    return GetVariablesOfScope(variable.scope)->FindVariableEntry(variable.name)->value;
  }
  // 0: nowhere.
  int32_t RowWith(std::string_view text) {
    for (int32_t row = 1; row <= GetArraySize(Last()); ++row)
      if (ArrayElementText(Last(), row) == text) return row;
    return 0;
  }

 private:
  static std::vector<std::string> Split(std::string_view text, char between) {
    std::vector<std::string> parts;
    for (const auto part : std::views::split(text, between))
      parts.emplace_back(part.begin(), part.end());
    return parts;
  }
};

TEST_F(MovingRowsTest, KeepWhatIsTypedIntoThem) {
  struct Refill {
    const char* what;
    std::string_view columns, before, after;
    int32_t row;  // that has the text afterwards, which is typed into row 2; 0: none
  };
  // The text follows the record and not the row number: with Zoe above, Bob goes from 2 to 3.
  // Names outweigh sums that wander: after "Ann 6|Bob 5|Cid 4" Bob is still row 2, though Ann had
  // the 5. Where the record is gone or cannot be told from others, the text is stored nowhere:
  // "1001 4|1002 3|1003 2" may be new sums or new numbers, so 0. A hidden column counts too: 72
  // finds its row, now Rob with 9.
  const Refill refills[] = {
      {"nothing is new", "name note", "Ann -|Bob -|Cid -", "Ann -|Bob -|Cid -", 2},
      {"one comes above", "name note", "Ann -|Bob -|Cid -", "Zoe -|Ann -|Bob -|Cid -", 3},
      {"one goes above", "name note", "Ann -|Bob -|Cid -", "Bob -|Cid -", 1},
      {"it goes", "name note", "Ann -|Bob -|Cid -", "Ann -|Cid -", 0},
      {"they are sorted", "name note", "Ann -|Bob -|Cid -", "Cid -|Ann -|Bob -", 3},
      {"its sum goes to another row", "name sum note", "Ann 5 -|Bob 4 -|Cid 3 -",
       "Ann 6 -|Bob 5 -|Cid 4 -", 2},
      {"the same, and one comes", "name sum note", "Ann 5 -|Bob 4 -|Cid 3 -",
       "Zoe 7 -|Ann 6 -|Bob 5 -|Cid 4 -", 3},
      {"two sums go there, and it goes itself", "name net gross note",
       "Ann 5 50 -|Bob 4 40 -|Cid 3 30 -", "Ann 6 60 -|Cid 4 40 -", 0},
      {"another one gets its place", "place name note", "1 Ann -|2 Bob -|3 Cid -",
       "1 Bob -|2 Ann -|3 Cid -", 1},
      {"another one gets its state", "no state note", "1001 ok -|1002 late -|1003 ok -|1004 ok -",
       "1001 late -|1002 ok -|1003 ok -|1004 ok -", 0},
      {"equal rows", "name sum note", "Ann 5 -|Ann 5 -|Cid 3 -", "Ann 5 -|Ann 5 -|Cid 4 -", 2},
      {"one comes above equal rows", "name sum note", "Ann 5 -|Ann 5 -|Cid 3 -",
       "Zoe 1 -|Ann 5 -|Ann 5 -|Cid 3 -", 3},
      {"one of the equal rows goes", "name sum note", "Ann 5 -|Ann 5 -|Cid 3 -", "Ann 5 -|Cid 3 -",
       0},
      {"numbers alone, of which others change", "no sum note", "1001 5 -|1002 4 -|1003 3 -",
       "1003 8 -|1002 4 -|1001 6 -", 2},
      {"numbers alone, of which its own changes", "no sum note", "1001 5 -|1002 4 -|1003 3 -",
       "1001 4 -|1002 3 -|1003 2 -", 0},
      {"numbers alone, and a new sum", "sum no note", "5 2025-17 -|4 2025-18 -",
       "6 2025-17 -|7 2025-18 -", 2},
      {"its minutes go to another call", "call firm minutes note",
       "4711 Ann 5 -|4712 Bob 4 -|4713 Ann 3 -|4714 Bob 2 -",
       "4711 Ann 6 -|4712 Bob 5 -|4713 Ann 4 -|4714 Bob 3 -", 2},
      {"the same, and a call goes", "call firm minutes note",
       "4711 Ann 5 -|4712 Bob 4 -|4713 Ann 3 -|4714 Bob 2 -",
       "4712 Bob 5 -|4713 Ann 4 -|4714 Bob 3 -", 0},
      {"another one gets its table", "table name sum note",
       "11 Ann 5 -|12 Bob 4 -|13 Ann 3 -|14 Ann 2 -", "11 Bob 6 -|12 Ann 5 -|13 Ann 3 -|14 Ann 2 -",
       0},
      {"one column", "name", "Ann|Bob|Cid", "Zoe|Ann|Bob|Cid", 3},
      {"one column with other names", "name", "Ann|Bob|Cid", "Ann|Zoe|Cid", 0},
      {"its number is hidden, and all else changes", "#id name sum note",
       "71 Ann 5 -|72 Bob 4 -|73 Cid 3 -", "70 Bob 4 -|73 Cid 3 -|72 Rob 9 -", 3},
  };
  for (const Refill& refill : refills) {
    // Once the list box sees the new arrays in a refresh before the key, once the key itself has
    // to notice them.
    for (const bool isDrawn : {true, false}) {
      SCOPED_TRACE(std::string(refill.what) + (isDrawn ? ", drawn" : ""));
      UseColumns(refill.columns);
      Fill(refill.before);
      Show();
      Focus("list");
      Grid().GoToElement(2, Part(Settings().columns.back().name).get());
      Key("list", "x");
      Fill(refill.after);
      if (isDrawn) context->RefreshObjects();
      Key("list", "return");
      EXPECT_EQ(RowWith("x"), refill.row);
    }
  }
}

// By another process, whose requests take a while.
TEST_F(MovingRowsTest, KeepWhatIsTypedWhileTheirColumnsAreFilledOneAfterTheOther) {
  struct Refill {
    const char* what;
    std::string_view before, after;
    int32_t opened, row;  // that has the text afterwards
  };
  const Refill refills[] = {
      {"one comes above", "Ann 41 -|Bob 42 -|Cid 43 -", "Aaa 40 -|Ann 41 -|Bob 42 -|Cid 43 -", 2,
       3},
      {"above the last one", "Ann 41 -|Bob 42 -|Cid 43 -", "Aaa 40 -|Ann 41 -|Bob 42 -|Cid 43 -", 3,
       4},
      {"one goes above", "Ann 41 -|Bob 42 -|Cid 43 -", "Bob 42 -|Cid 43 -", 2, 1},
      {"they are sorted", "Ann 41 -|Bob 42 -|Cid 43 -", "Cid 43 -|Ann 41 -|Bob 42 -", 2, 3},
  };
  for (const Refill& refill : refills) {
    for (const std::vector<size_t>& order : {std::vector<size_t>{0, 1, 2}, {2, 1, 0}, {1, 0, 2}}) {
      SCOPED_TRACE(std::string(refill.what) + ", first " + std::to_string(order[0]));
      UseColumns("name phone note");
      // Must come before Fill, which stores each array in the scope of its column.
      for (GridColumn& column : Settings().columns) column.variable.scope = kInterprocessScope;
      Fill(refill.before);
      Show();
      Focus("list");
      Grid().GoToElement(refill.opened, Part("note").get());
      Key("list", "x");
      // In between, old and new columns stand side by side. With Aaa above and the names first,
      // the rows read Aaa 41, Ann 42, Bob 43 for a while; the text for Bob 42 must still end in
      // row 3 when all have come.
      for (const size_t column : order) {
        FillColumn(column, refill.after);
        context->RefreshObjects();
      }
      Key("list", "return");
      EXPECT_EQ(RowWith("x"), refill.row);
    }
  }
}

TEST_F(MovingRowsTest, StayInViewWhileTheyAreTypedIn) {
  UseColumns("name note");
  Fill("Ann -|Bob -");
  Show();
  Focus("list");
  Grid().GoToElement(2, Part("note").get());
  Key("list", "x");
  Rect cell;
  // Bob is now row 10 of 12, so the list must scroll to keep the open cell in view; when he is the
  // only row, it must come back to the top.
  Fill("C -|D -|E -|F -|G -|H -|I -|J -|Ann -|Bob -|K -|L -");
  context->RefreshObjects();
  EXPECT_TRUE(View().FindCell(2, "10", cell));
  Fill("Bob -");
  context->RefreshObjects();
  EXPECT_TRUE(View().FindCell(2, "1", cell));
  EXPECT_EQ(EditText("list"), "x");
}

TEST_F(MovingRowsTest, GetAValueThatIsTypedOverLikeTheOneBefore) {
  for (const std::string_view before : {"Ann -", "Ann 7"}) {
    SCOPED_TRACE(before);
    UseColumns("name note");
    Fill(before);
    Show();
    Focus("list");
    Grid().GoToElement(1, Part("note").get());
    // Nothing was typed yet, so the editor shows the new value, and typing replaces the whole of
    // it: "2" gives "2" and not "152".
    Fill("Ann 15");
    context->RefreshObjects();
    EXPECT_EQ(EditText("list"), "15");
    for (const char* key : {"2", "return"}) Key("list", key);
    EXPECT_EQ(RowWith("2"), 1);
  }
}

// By a timer of the form.
TEST_F(MovingRowsTest, StayWhereOnlyTheirStatesAreNew) {
  UseColumns("state name note");
  Fill("free Ann -|lunch Bob -|ill Cid -");
  Show();
  Focus("list");
  Grid().GoToElement(1, Part("note").get());
  Key("list", "x");
  // Ann and Bob swap their states. By state the text would move to row 2; the names, which stayed,
  // keep it in row 1.
  FillColumn(0, "lunch|free|ill");
  context->RefreshObjects();
  Key("list", "return");
  EXPECT_EQ(RowWith("x"), 1);
}

// What a method works out from the values moves from row to row, and they stay.
TEST_F(MovingRowsTest, StayWhereTheirMethodGivesThemOtherRanks) {
  constexpr CommandNumber kBeep{151};
  static auto* running = this;
  // The function has no captures, so it reaches the test through running. It refills the ranks
  // only when the latest event is a data change.
  RegisterCommand(kBeep, [](CommandParams&) {
    if (running->context->host.events.back() == kEventDataChange)
      running->FillColumn(0, "silver|bronze|gold");
  });
  WriteCode(2000, "Beep");
  UseColumns("rank points note");
  Fill("bronze 10 -|silver 20 -|gold 30 -");
  Show();
  Focus("list");
  Grid().GoToElement(1, Part("points").get());
  // 25 lies between 20 and 30, so row 1 becomes silver and row 2 bronze. The "x" must go to the
  // note beside the 25, although the old rank of that row now stands in row 2.
  for (const char* key : {"2", "5", "tab", "x", "return"}) Key("list", key);
  EXPECT_EQ(RowWith("x"), 1);
}

class ProductsTest : public GridTest {
 protected:
  // First letters of the products whose stock is true, in the order of the rows; "LDB" at the
  // start.
  std::string InStock() {
    std::string names;
    for (int32_t row = 1; row <= Grid().Rows().Count(); ++row)
      if (GetBooleanArrayElement(Variable("stock"), row)) names += Names()[row - 1];
    return names;
  }
};

// The column's methods sort the rows as soon as a value has changed.
class SortedRowsTest : public ProductsTest {
 protected:
  // running is set anew for each test, as the command has no captures. The method of the prices
  // runs it, and it sorts by price only after a data change.
  SortedRowsTest() {
    constexpr CommandNumber kBeep{151};
    static SortedRowsTest* running;
    running = this;
    RegisterCommand(kBeep, [](CommandParams&) {
      if (running->context->host.events.back() == kEventDataChange)
        running->Grid().SortRows({{2, true}}, *Part("list"));
    });
    WriteCode(2001, "Beep");
  }
};

TEST_F(SortedRowsTest, GoOnInTheRowThatWasTypedIn) {
  Show();
  Focus("list");
  Grid().GoToElement(3, Part("prices").get());
  // With 50 replaced by 5 the prices sort to 5, 10, 20, 30, 40, and the desk goes from row 3 to 1.
  // The tab must go on from there, to the next column of the same product.
  for (const char* key : {"5", "tab"}) Key("list", key);
  EXPECT_EQ(Names(), "DSCLB");
  EXPECT_EQ(View().GetEditCell().column, 3);
  EXPECT_EQ(View().GetEditCell().row, 1) << "the desk";
}

TEST_F(SortedRowsTest, TakeAClickInTheRowThatWasPressed) {
  Show();
  Focus("list");
  EXPECT_EQ(InStock(), "LDB");
  Grid().GoToElement(3, Part("prices").get());
  Key("list", "5");
  // The press ends the editing, which stores the 5 and sorts. The chair goes from row 2 to 3, and
  // its box must change, not that of the shelf, which is now in row 2.
  PressCell(3, 2, 8);
  EXPECT_EQ(Names(), "DSCLB");
  EXPECT_EQ(InStock(), "DCLB") << "with the chair";
}

// While the user holds a button or looks at a list, other processes go on.
class RowsMovedByOthersTest : public ProductsTest {
 protected:
  RowsMovedByOthersTest() {
    static RowsMovedByOthersTest* running;
    running = this;
    // A count of 0 leaves the rows alone; otherwise the turn that brings it to 0 adds the row. The
    // answer stays false, so nothing is stopped.
    gProcesses.MustStop = [] {  // is asked in each turn
      if (running->turnsUntilTheyMove && --running->turnsUntilTheyMove == 0) running->AddRowAbove();
      return false;
    };
  }

  void AddRowAbove() {
    FormTest::Set("names", TextArray({"New", "Lamp", "Chair", "Desk", "Shelf", "Bed"}));
    // Each old price goes up by 1, and no product is in stock, so a true value found later comes
    // from the user's choice.
    FormTest::Set("prices", RealArray({1, 31, 21, 51, 11, 41}));
    OwnedValue stock;
    InitBooleanArrayValue(stock);
    for (int32_t row = 0; row < 6; ++row) AppendBooleanArrayElement(stock, false);
    FormTest::Set("stock", std::move(stock));
  }

  int turnsUntilTheyMove = 0;
};

TEST_F(RowsMovedByOthersTest, TakeAChoiceWhereItsListWasOpened) {
  GridColumn& texts = Settings().columns[2];
  texts.format.booleans = GridBooleans::kTexts;
  texts.format.trueText = "yes";
  texts.format.falseText = "no";
  Show();
  const Rect list = Grid().GetWindowRect();
  UiClick(window, {static_cast<int16_t>(list.top + kHeader + kRowHeight + 5),
                   static_cast<int16_t>(list.left + View().GetCellArea().GetWidth() - 7)});
  UiRun("key up\nidle 30\nkey return");
  VClic press(Next(1 << kMouseDown), window);
  // Set just before the press, so that earlier turns do not count. The row comes in the third
  // turn; the chair, pressed in row 2, is then row 3 and must get the choice.
  turnsUntilTheyMove = 3;
  Object("list").MouseDown(press);
  EXPECT_EQ(Names(), "NLCDSB");
  EXPECT_EQ(InStock(), "C");
}

TEST_F(RowsMovedByOthersTest, OpenACellWhereItWasClicked) {
  Show();
  PressCell(1, 2);
  TestAdvance(60);
  // The second click asks for the cell to open, which happens in Idle after a wait. The new row
  // comes before that, so row 2 is the lamp by then, and the chair in row 3 must open.
  PressCell(1, 2);
  EXPECT_EQ(UiFinish(), "");  // with the release
  AddRowAbove();
  TestAdvance(60);
  Object("list").Idle();
  EXPECT_EQ(EditText("list"), "Chair");
}

}  // namespace
}  // namespace zv
