/*
 * Tests a list that draws the selected records of a table as rows of a form and lets them be
 * highlighted, scrolled, entered in place, added and deleted. Show() builds a form of two fields,
 * selects the records and draws the list. The helpers then hand clicks and keys straight to the
 * list, with no event queue between, and the tests judge the outcome by highlighted rows, hashes
 * of pixels and the state of the table. Most changes to the table reach the list only with the
 * next Refresh(), which Draw() includes.
 */
#include "forms/runtime/list/list_context.h"

#include "data/records/record_save.h"
#include "forms/model/records/form_lookup.h"
#include "platform/draw/draw_test.h"
#include "platform/ui/ui_events.h"
#include "tests/forms/runtime/records_form.h"

namespace zv {
namespace {

// Rows of 20 below a header of 24, a footer of 16.
class TestList final : public VFormListContext {
 public:
  // VFormContext is a virtual base, so the most derived class has to construct it here. The table
  // given to it by VFormListContext alone would not count.
  explicit TestList(int16_t table)
      : VFormContext(zv::GetTable(table), true), VFormListContext(zv::GetTable(table)) {
    host.list = this;
  }
  EntryHost* GetInputContext() override { return &host; }
  // Only notes what was asked for and reports success, so that a test can compare the calls
  // without a second form being opened.
  bool OpenRecord(int32_t row, bool modify, int32_t) override {
    opened.emplace_back(row, modify);
    return true;
  }

  TestEntryHost host{*this};
  std::vector<std::pair<int32_t, bool>> opened;

 protected:
  void NormaliseMarkers(ListMarkers& markers) const override {
    // Rows are 44 - 24 = 20 high and the footer 60 - 44 = 16. The fields that Show() adds lie at
    // 26 to 42, inside the detail.
    markers = {.footer = 60, .header = 24, .detail = 44, .breakEnd = 44};
  }
};

class ListContextTest : public RecordsFormTest {
 protected:
  void TearDown() override {
    // The list has to go before the base class takes down what the list was built on.
    list.reset();
    RecordsFormTest::TearDown();
  }

  // A failed ASSERT_TRUE leaves only this helper: the test itself would go on with a list that has
  // no form.
  void Show(HighlightMode mode = HighlightMode::kOne) {
    AddField("ID", kFirms, 1, {26, 10, 42, 60});
    AddField("Name", kFirms, 2, {26, 70, 42, 270});
    OfferForm();
    SelectAllRecords(kFirms);
    list = std::make_unique<TestList>(kFirms);
    list->highlightMode = mode;
    list->forcedActive = true;
    OSErr error;
    ASSERT_TRUE(list->LoadDialogForm(kForm, 0, error));
    list->SetWindow(std::make_unique<VFormWindow>(window));
    list->SetVisibleWidth(400);
    list->SetVisibleHeight(300);
    list->Refresh();
    Draw();
  }
  void Draw() {
    list->Refresh();
    DrawFormFrameNow(*list);
  }
  // Pictures are saved only if ZV_SHOTS names a folder. An ordinary run skips this.
  void Shot(const char* name) {
    if (const char* folder = getenv("ZV_SHOTS")) UiShot(std::string(folder) + "/" + name);
  }

  // In the middle of a row's name.
  void Click(int32_t row, int clicks = 1, uint16_t modifiers = 0) {
    const EventRecord event{.what = kMouseDown, .modifiers = modifiers};
    VClic click(event, window, clicks > 1);
    // Row 1 gives 24 + 20 + 10 = 54, the middle of 44 to 64, and 100 lies within Name, which runs
    // from 70 to 270. Row 8 gives 194, below three rows that end at 84. The sum doesn't allow for
    // scrolling.
    click.Set(100, 24 + 20 * row + 10);
    list->HandleClick(click);
  }
  void Key(uint8_t keyCode, uint16_t modifiers = 0) {
    // The key code belongs in the second byte of the message. The character in the lowest byte
    // stays 0, so the list has to go by the code.
    list->HandleKey({.what = kKeyDown, .message = uint32_t{keyCode} << 8, .modifiers = modifiers});
  }
  uint64_t RowPixels(int32_t row) {
    return DrawTestHash(GetWindowPort(window), list->GetRowBounds(row));
  }
  VFormObject& Object(PView name) {
    return *ObjectOf(FormFindObjectByName(*list->GetForm(), name));
  }
  std::vector<int32_t> HighlightedRows() {
    std::vector<int32_t> rows;
    // Looks at the three records the tests begin with; a highlight in a later row would not be
    // seen.
    for (int32_t row = 0; row < 3; ++row) {
      if (list->IsRowHighlighted(row)) rows.push_back(row);
    }
    return rows;
  }

  static constexpr uint8_t kDownArrow = 0x7D, kUpArrow = 0x7E;
  std::unique_ptr<TestList> list;
};

using RowList = std::vector<int32_t>;

TEST_F(ListContextTest, DrawsARowForEachRecord) {
  Show();
  Shot("list.png");
  EXPECT_NE(RowPixels(0), RowPixels(1));
  EXPECT_NE(RowPixels(2), RowPixels(4)) << "below the last record nothing shows";
  EXPECT_EQ(RowPixels(4), RowPixels(5));
  EXPECT_EQ(State(kFirms).record, 0) << "that which was selected stays";

  // Points have the vertical part first: 49 falls into row 1, which runs from 44 to 64. Below, 89
  // is past the last row's end at 84, and 290 is in the footer, which begins at 300 - 16 = 284.
  const auto hit = list->HitTest({24 + 20 + 5, 100}, false);
  EXPECT_EQ(hit.row, 1);
  EXPECT_EQ(hit.object, &Object("Name"));
  EXPECT_EQ(list->HitTest({24 + 65, 100}, false).area, VFormListContext::Area::kBelowRows);
  EXPECT_EQ(list->HitTest({290, 100}, false).area, VFormListContext::Area::kOutside);
}

TEST_F(ListContextTest, ScrollsByRowsAndFollowsTheSelection) {
  Show();
  const uint64_t second = RowPixels(1);
  // Leaves 30 for the rows. Three of them need 60, so 30 remain to be scrolled.
  list->SetVisibleHeight(24 + 16 + 30);
  list->UpdateScrollBars(true);
  EXPECT_EQ(list->GetMaxScrollV(), 30);
  list->ScrollToV(20, true, VFormContext::ScrollDrawing::kNow);
  // Scrolled by a whole row, row 0 is out of sight and has empty bounds, while row 1 looks as
  // before at its new place.
  EXPECT_EQ(list->GetRowBounds(0), Rect{});
  EXPECT_EQ(RowPixels(1), second);

  SetSelectionSize(kFirms, 1);
  // The changed stamp stands for a new selection. The first Refresh() takes it in and goes back to
  // the top, the second finds nothing new.
  ++State(kFirms).selectionStamp;
  EXPECT_TRUE(list->Refresh());
  EXPECT_EQ(list->GetScrollV(), 0);
  EXPECT_FALSE(list->Refresh());
}

TEST_F(ListContextTest, HighlightsRowsByMouseAndKeys) {
  Show(HighlightMode::kSeveral);
  const uint64_t plain = RowPixels(1);
  Click(1);
  Draw();
  Shot("highlighted.png");
  EXPECT_NE(RowPixels(1), plain);
  EXPECT_EQ(HighlightedRows(), (RowList{1}));
  EXPECT_EQ(list->host.events, (RowList{kEventSelectionChange, kEventClick}));
  Click(1);
  EXPECT_EQ(list->host.events.size(), 3u) << "the same row: a click only";
  // Shift extends from row 1 to row 2, and the command key then takes row 1 out again, which
  // leaves row 2 for the arrow to start from.
  Click(2, 1, kShiftModifier);
  EXPECT_EQ(HighlightedRows(), (RowList{1, 2}));
  Click(1, 1, kCommandModifier);
  EXPECT_EQ(HighlightedRows(), (RowList{2}));
  Key(kUpArrow);
  EXPECT_EQ(HighlightedRows(), (RowList{1}));
  Click(8);
  EXPECT_EQ(HighlightedRows(), RowList{});
  Key(kUpArrow);
  EXPECT_EQ(HighlightedRows(), (RowList{2})) << "with none before: the last one";
  list->HighlightAll();
  EXPECT_EQ(HighlightedRows(), (RowList{0, 1, 2}));
}

// This form is of the kind whose rows are inverted in place.
TEST_F(ListContextTest, InvertedRowsLookAsIfTheyWereDrawnAnew) {
  Show(HighlightMode::kSeveral);
  const Rect rows = list->GetRowsAreaRect();
  // The highlight should go from {0} to {0, 1, 2}, then {0, 2}, then none. Each step changes some
  // pixels, and a full redraw must then give the same picture as the inversion did.
  for (const auto& [row, modifiers] :
       {std::pair<int32_t, uint16_t>{0, 0}, {2, kShiftModifier}, {1, kCommandModifier}, {8, 0}}) {
    const uint64_t before = DrawTestHash(GetWindowPort(window), rows);
    Click(row, 1, modifiers);
    const uint64_t inverted = DrawTestHash(GetWindowPort(window), rows);
    EXPECT_NE(inverted, before) << row;
    FormFrameInvalRect(*list, rows);
    Draw();
    EXPECT_EQ(DrawTestHash(GetWindowPort(window), rows), inverted) << row;
  }
}

TEST_F(ListContextTest, FollowsTheCurrentRecord) {
  Show();
  Click(1);
  EXPECT_EQ(Text(kFirms, 2), "Avila");
  Key(kDownArrow);
  EXPECT_EQ(Text(kFirms, 2), "Oslo");
  // Here the table moves and the list follows, the other way round from the click and the key
  // above.
  list->GetTableContext()->GoToPosition(0);
  list->Refresh();
  EXPECT_EQ(HighlightedRows(), (RowList{0}));
  Click(2, 2);
  list->doubleClickAction = kShowRecordAction;
  Click(1, 2);
  EXPECT_EQ(list->opened, (std::vector<std::pair<int32_t, bool>>{{2, true}, {1, false}}));
}

TEST_F(ListContextTest, OpensOneHighlightedRow) {
  Show(HighlightMode::kSeveral);
  // Exactly one highlighted row can be opened: none and two are both refused, so only row 1 is
  // noted.
  EXPECT_FALSE(list->OpenHighlightedRow());
  Click(1);
  EXPECT_TRUE(list->OpenHighlightedRow());
  Click(2, 1, kShiftModifier);
  EXPECT_FALSE(list->OpenHighlightedRow());
  EXPECT_EQ(list->opened, (std::vector<std::pair<int32_t, bool>>{{1, true}}));
}

TEST_F(ListContextTest, EntersRowsInPlace) {
  Show();
  ASSERT_TRUE(list->EnterRowWithFocus(1));
  Draw();
  Shot("entered.png");
  ASSERT_EQ(list->host.current, &Object("ID"));
  SetAlpha(kFirms, 2, "Lima");
  // Scrolling first ends the entry and saves it. Loading the record again then shows whether the
  // new name was stored.
  ASSERT_TRUE(list->BeforeScroll(true));
  EXPECT_EQ(list->GetEnteredRow(), kNoRow);
  GotoRecordNumber(1, kFirms);
  EXPECT_EQ(Text(kFirms, 2), "Lima");
}

TEST_F(ListContextTest, KeepsARowThatCantBeSaved) {
  Show();
  ASSERT_TRUE(list->EnterRowWithFocus(1));
  SetLongint(kFirms, 1, 3);  // the key of another record
  EXPECT_FALSE(list->EndRowEntry(true));
  EXPECT_EQ(list->GetEnteredRow(), 1);
  EXPECT_EQ(list->host.current, &Object("ID"));
  EXPECT_EQ(Text(kFirms, 1), "3");

  // Leaves room for one row of three, so 40 could be scrolled. That the list stays at 0 is thus
  // due to the row that can't be saved; once its entry is dropped, the same command scrolls.
  list->SetVisibleHeight(60);
  const auto bars = MakeCounted<VFormScroller>(*list, true, false, true);
  list->AddScroller(bars);
  list->UpdateScrollBars(true);
  bars->ScrollByCommand(kScrollToEnd);
  EXPECT_EQ(list->GetScrollV(), 0) << "the row stays in sight";
  EXPECT_TRUE(list->EndRowEntry(false));
  bars->ScrollByCommand(kScrollToEnd);
  EXPECT_GT(list->GetScrollV(), 0);
}

TEST_F(ListContextTest, DeletesAndAddsRecords) {
  Show(HighlightMode::kSeveral);
  Click(0);
  Click(2, 1, kCommandModifier);
  ASSERT_TRUE(list->DeleteHighlighted(false));
  EXPECT_EQ(State(kFirms).selectionCount, 1);
  EXPECT_TRUE(list->IsHighlightEmpty());
  // One record is left, so the added one becomes row 1. Giving it up while it is still unsaved
  // takes it out of the selection again.
  list->doubleClickBelowAction = kAddRowAction;
  Draw();
  Click(8, 2);
  EXPECT_EQ(State(kFirms).selectionCount, 2);
  EXPECT_EQ(list->GetEnteredRow(), 1);
  list->GiveUpRow();
  EXPECT_EQ(State(kFirms).selectionCount, 1);
  ASSERT_TRUE(list->AddRowInPlace() && list->EndRowEntry(true) && list->EnterRow(1));
  list->GiveUpRow();
  EXPECT_EQ(State(kFirms).selectionCount, 2) << "it is one of the others now";
}

}  // namespace
}  // namespace zv
