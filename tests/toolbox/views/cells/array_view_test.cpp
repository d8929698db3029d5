/*
 * Fills a list of twenty rows with check boxes and texts from two arrays, and works it with clicks
 * and keys. The list turns the values in the array of checks itself and sends its owner the row
 * each time one is chosen, so the tests read the results from the arrays and from what the owner
 * has noted. Further tests check scrolling and the widths of the columns.
 */
#include "toolbox/views/cells/array_view.h"

#include "tests/toolbox/views/frames/window_fixture.h"

namespace zv {
namespace {

constexpr int32_t kSelected = 100;

struct Owner final : MessageTarget {
  // The row comes as the last argument. Other messages are neither noted nor accepted.
  intptr_t HandleMessage(VObject*, int32_t message, intptr_t row) override {
    if (message == kSelected) chosen.push_back(row);
    return message == kSelected;
  }
  VCommand* GetCommand(int32_t) override { return nullptr; }
  std::vector<intptr_t> chosen;
};

class CheckListTest : public ServedWindowTest {
 protected:
  void SetUp() override {
    ServedWindowTest::SetUp();
    // Takes the place of the fixture's window, so that the messages go to this owner.
    window = std::make_unique<VWindow>(&owner, ToolboxWindow::kDocument, WindowBoxes{});
    window->SetPosition(100, 100, Redraw::kLater);
    window->SetSize(200, 90, Redraw::kLater);
    for (int i = 1; i <= 20; ++i) {
      checks.AppendBoolean(false);
      texts.AppendString(VStr<7>(std::to_string(i).c_str()));
    }
    auto* scroller = new VCheckListScroller(window.get(), kSelected, 0);
    list = &scroller->GetList();
    scroller->SetSize(200, 90, Redraw::kLater);
    list->SetArrays(checks, texts);
    window->SetVisible(true);
    list->RequestFocus();
  }
  void ClickRow(int32_t row, int16_t h) {
    // Asked anew for each click, since the place of a row depends on scrolling. Five points below
    // its top is inside the row.
    const VRect place = list->GetRowRect(row);
    UiClick(window->GetWindowRef(), {static_cast<int16_t>(place.GetY() + 5), h});
    Serve();
  }

  Owner owner;
  VArrayBoolean checks;
  VArrayString texts;
  VCheckList* list = nullptr;
};

TEST_F(CheckListTest, BoxesAreTurnedByMouseAndKeys) {
  ClickRow(2, 100);
  EXPECT_FALSE(checks.GetBoolean(2)) << "the text only selects the row";
  ClickRow(2, 10);
  EXPECT_TRUE(checks.GetBoolean(2));
  Key("down");
  Key("space");
  EXPECT_TRUE(checks.GetBoolean(3));
  Key("up");
  Key("up");
  Key("up");  // there is nothing above
  EXPECT_EQ(texts.GetCurrent(), 1);
  // Two clicks give 2 twice, the blank reports row 3 again, and the third step up finds no row and
  // sends nothing.
  EXPECT_EQ(owner.chosen, (std::vector<intptr_t>{2, 2, 3, 3, 2, 1}));
}

TEST_F(CheckListTest, ShowsTheSelectedRow) {
  list->SelectRow(20);
  // A row below the view is brought just to its lower edge, one above it to the top.
  EXPECT_EQ(list->GetRowRect(20).GetBottom(), list->GetHeight());
  list->SelectRow(1);
  EXPECT_EQ(list->GetRowRect(1).GetY(), 0);
}

TEST_F(CheckListTest, TextsHaveTheRoomBesideTheBoxes) {
  const int32_t boxes = list->GetColumns().front().width;
  for (const int32_t width : {250, 120, 10, 300}) {
    list->SetSize(width, 90, Redraw::kLater);
    EXPECT_EQ(list->GetColumns().front().width, boxes);
    // The boxes keep their width and the texts take the rest. At 10 nothing is left, and their
    // column keeps a width of 1.
    EXPECT_EQ(list->GetColumns().back().width, std::max(width - boxes, 1));
  }
}

}  // namespace
}  // namespace zv
