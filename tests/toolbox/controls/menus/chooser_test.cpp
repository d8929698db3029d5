/*
 * Drives a chooser in a served window with clicks and keys, and checks the index it has selected
 * and the messages it sends. Numbers stands in for a real chooser: it notes select and open
 * messages on their way to the base class, and counts context menus instead of showing them.
 * Events are queued first and take effect when the window is served.
 */
#include "toolbox/controls/menus/chooser.h"

#include "tests/toolbox/views/frames/window_fixture.h"

namespace zv {
namespace {

constexpr int32_t kSelect = 100, kOpen = 101;

class Numbers final : public VChooser {
 public:
  explicit Numbers(VView* parent) : VChooser(parent, 30, 20, kSelect, kOpen) {}
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override {
    if (message == kSelect || message == kOpen) heard.emplace_back(message, parameter);
    return VChooser::HandleMessage(sender, message, parameter);
  }
  std::vector<std::pair<int32_t, intptr_t>> heard;
  int menus = 0;

 private:
  void ShowContextMenu(VClic&) override { ++menus; }
  void DrawCell(VPainter&, int32_t, bool) override {}
};

class ChooserTest : public ServedWindowTest {
 protected:
  using Heard = std::vector<std::pair<int32_t, intptr_t>>;
  void SetUp() override {
    ServedWindowTest::SetUp();
    chooser = new Numbers(window.get());
    chooser->SetSize(110, 60, Redraw::kLater);  // three columns beside the bar
    new VFrame(window.get(), &kNowhere);
  }
  // Takes h before v, while a Point is written the other way round.
  void Click(int16_t h, int16_t v, int clicks = 1) {
    UiClick(window->GetWindowRef(), {v, h}, 0, clicks);
    Serve();
  }
  const VRect kNowhere{250, 150, 10, 10};
  Numbers* chooser = nullptr;
};

TEST_F(ChooserTest, IsChosenFromByMouseAndKeys) {
  chooser->SetItemCount(20);
  ASSERT_EQ(chooser->GetColumnCount(), 3);
  // Cells are 30 by 20, so (40, 30) lies in the second column of the second row: 3 + 2 = 5,
  // counted from 1.
  Click(40, 30);
  EXPECT_EQ(chooser->GetSelectedIndex(), 5);
  // The cell is selected already, so the double click sends only the open message. Down then adds
  // a row of three, 5 + 3 = 8, End goes to 20, and Right has nowhere to go and sends nothing.
  Click(40, 30, 2);
  Key("down");
  Key("end");
  Key("right");
  EXPECT_EQ(chooser->heard, (Heard{{kSelect, 5}, {kOpen, 5}, {kSelect, 8}, {kSelect, 20}}));
  chooser->SelectItem(19, true);
  Key("tab");
  EXPECT_EQ(chooser->GetSelectedIndex(), 20);
  Key("shift+tab");
  EXPECT_EQ(chooser->GetSelectedIndex(), 19);
  // Without items there is no selection, which is index 0, and keys must leave it so.
  chooser->SetItemCount(0);
  Key("pageup");
  EXPECT_EQ(chooser->GetSelectedIndex(), 0);
}

TEST_F(ChooserTest, QuickClicksOfTheOtherButtonOpenNothing) {
  constexpr int kOtherButton = 2;
  chooser->SetItemCount(20);
  // The same cell 5, as v and h. Both clicks ask for a menu, but the selection changes only once.
  UiClick(window->GetWindowRef(), {30, 40}, 0, 2, kOtherButton);
  Serve();
  EXPECT_EQ(chooser->heard, (Heard{{kSelect, 5}}));
  EXPECT_EQ(chooser->menus, 2);
}

}  // namespace
}  // namespace zv
