/*
 * Plays a user in the sort dialog and checks the order that SortSelection leaves. Fields are
 * chosen in tFields and become criteria in tSortedFields, by button, by an event on the list or by
 * dropping; clicks and keys there turn or remove them. Each step first runs its function, which
 * selects a row or checks the state, and then sends its event. Confirming sorts the selection,
 * cancelling leaves it as it was.
 */
#include "forms/runtime/userenv/order_by_editor.h"

#include "data/records/client_sort.h"
#include "platform/draw/draw_port.h"
#include "tests/forms/runtime/userenv/editor_fixture.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

class OrderByEditorTest : public EditorTest {
 protected:
  void SetUp() override {
    EditorTest::SetUp();
    InstallOrderByEditor();
    FakeForm::Install({"Order By"});
  }

  static std::string Rows(DialogContext& dialog) {
    std::string text;
    HList* list = ListOf(dialog, "tSortedFields");
    for (int32_t row = 1; row <= HListGetRowCount(*list); ++row)
      text += HListGetRowItem(list, row)->text + " ";
    return text;
  }
  static std::function<void(DialogContext&)> Expect(const char* rows, bool mayAccept) {
    return [=](DialogContext& dialog) {
      EXPECT_EQ(Rows(dialog), rows);
      EXPECT_EQ(IsDialogVariableEnabled(dialog, "bOK"), mayAccept);
    };
  }
};

TEST_F(OrderByEditorTest, SortsByTheFieldsThatTheUserAdds) {
  // Since is added twice but listed once, and event 13 on tFields adds Name just as bOne does. The
  // order of adding is the order of the criteria.
  FakeForm::gSteps = {
      {"bOne", 4, Select("tFields", "Since")},
      {"bOne", 4, Select("tFields", "Since")},  // once is enough
      {"tFields", 13, Select("tFields", "Name")},
      {"bOK", 4, Expect("[Firms]Since [Firms]Name ", true)},
  };
  EXPECT_TRUE(SortSelection(kFirms));
  EXPECT_EQ(Names(), "Avila Oslo Rio ");
  EXPECT_EQ(State(kFirms).sortCriteria.size(), 2u);
}

TEST_F(OrderByEditorTest, ClicksTurnAndKeysRemoveCriteria) {
  const auto showList = [](DialogContext& dialog) {
    // Gives the list a frame 90 high and 180 wide for the clicks to fall into. Points name the
    // vertical place first, so both are in the top row, 150 at the arrow and 50 on the text.
    HListSetupDisplay(*ListOf(dialog, "tSortedFields"), {.frame = {0, 0, 90, 180}});
  };
  const Point onArrow{5, 150}, onText{5, 50};
  const auto global = [](Point local) { return EventRecord{.what = kMouseDown, .where = local}; };
  FakeForm::gSteps = {
      {"bOne", 4, Select("tFields", "Name")},
      {"tSortedFields", 4, showList, global(onArrow)},
      {"bOne", 4, Select("tFields", "Size")},
      {"tSortedFields", 4, Expect("[Firms]Name [Firms]Size ", true), global(onText)},
      {"tSortedFields", 17, {}, {.what = kKeyDown, .message = 8}},
      {"bOK", 4, Expect("[Firms]Name ", true)},
  };
  // Clicks come in global coordinates.
  FakeForm::gOnOpen = [](DialogContext& dialog) {
    // The steps hold local points, which can be converted only once the window exists.
    // LocalToGlobal goes by the current port, so the window's port is set first.
    SetPortWindowPort(dialog.form->GetWindow());
    for (FakeForm::Step& step : FakeForm::gSteps)
      if (step.by.what == kMouseDown) LocalToGlobal(&step.by.where);
  };
  EXPECT_TRUE(SortSelection(kFirms));
  // The arrow turned Name to descending and the click on its text left it so. The key removed
  // Size, the criterion added last.
  EXPECT_EQ(Names(), "Rio Oslo Avila ");
}

TEST_F(OrderByEditorTest, SpaceTurnsTheCriterionToo) {
  // The key works on the criterion just added, with no selecting in between.
  FakeForm::gSteps = {{"bOne", 4, Select("tFields", "Name")},
                      {"tSortedFields", 17, {}, {.what = kKeyDown, .message = ' '}},
                      {"bOK"}};
  EXPECT_TRUE(SortSelection(kFirms));
  EXPECT_EQ(Names(), "Rio Oslo Avila ");
}

TEST_F(OrderByEditorTest, NothingIsSelectedWhereNothingIsLeft) {
  const auto mayWorkOnRow = [](bool may) {
    return [=](DialogContext& dialog) {
      for (const char* button : {"bRemoveOne", "bEdit"})
        EXPECT_EQ(IsDialogVariableEnabled(dialog, button), may) << button;
    };
  };
  // The look comes before the event of its step, so the buttons are checked once with a row
  // selected and once after bRemoveAll has emptied the list.
  FakeForm::gSteps = {
      {"tFields", 13, Select("tFields", "Name")},
      {"tSortedFields", 4, Select("tSortedFields", "[Firms]Name")},
      {"bRemoveAll", 4, mayWorkOnRow(true)},
      {"bCancel", 4, mayWorkOnRow(false)},
  };
  EXPECT_FALSE(SortSelection(kFirms));
}

TEST_F(OrderByEditorTest, FieldsGoWhereTheyAreDropped) {
  const auto drag = [](const char* list, const char* text, int32_t row) {
    return [=](DialogContext& dialog) {
      Select(list, text)(dialog);
      FakeForm::gDrop = {list, row};
    };
  };
  // A drop at row 1 goes before the first criterion. One dragged within its own list moves there
  // and isn't listed twice.
  FakeForm::gSteps = {
      {"bOne", 4, Select("tFields", "Name")},
      {"tSortedFields", 16, drag("tFields", "Since", 1)},
      {"tSortedFields", 16, drag("tFields", "Size", 0)},  // below the last one
      {"tSortedFields", 4, Expect("[Firms]Since [Firms]Name [Firms]Size ", true)},
      {"tSortedFields", 16, drag("tSortedFields", "[Firms]Size", 1)},
      {"bOK", 4, Expect("[Firms]Size [Firms]Since [Firms]Name ", true)},
  };
  EXPECT_TRUE(SortSelection(kFirms));
}

TEST_F(OrderByEditorTest, CancellingSortsNothing) {
  // Once bRemoveAll has emptied the list, bOK must be disabled again; the look in the third step
  // comes before bOne is pressed.
  FakeForm::gSteps = {
      {"bOne", 4, Select("tFields", "Name")},
      {"bRemoveAll"},
      {"bOne", 4, Expect("", false)},
      {"bCancel"},
  };
  EXPECT_FALSE(SortSelection(kFirms));
  EXPECT_EQ(ProcessOK(), 0);
  EXPECT_EQ(Names(), "Rio Avila Oslo ");
}

}  // namespace
}  // namespace zv
