/*
 * Opens the program's own dialog forms by name, feeds them played keys and checks what they draw,
 * how they end and where their objects lie. Each test keeps its dialog in the fixture, and
 * HandleEvents passes it events until it ends or falls quiet. The layout tests read an object's
 * bounds again after a change and compare them with the earlier ones or with the window.
 */
#include "forms/runtime/entry/entry_dialog.h"

#include <set>

#include "data/lists/choice_list_dialogs.h"
#include "forms/model/layout/form_reader.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/ui/ui_windows.h"
#include "shell/dialogs.h"
#include "tests/forms/model/runtime/control_fixture.h"
#include "toolbox/screen/window_help.h"
#include "toolbox/views/lists/list_model.h"

namespace zv {
namespace {

// The program's dialogs as their users meet them.
class EntryDialogTest : public ControlTest {
 protected:
  EntryDialogTest() {
    InstallFormReader();
    InstallDialogForms();
  }
  // Members are destroyed in reverse order, the callback before the dialog. Resetting here lets
  // the dialog go while the callback still exists.
  ~EntryDialogTest() override { dialog.reset(); }

  // Until the dialog has ended or nothing happens any more.
  DialogPass HandleEvents() {
    constexpr int kQuietTurns = 5;  // a move of the mouse ends a wait, too
    DialogPass pass;
    // An event sets the count back to 0 and the loop then raises it to 1, so four quiet turns
    // after the last event end the loop; with no event at all it takes five. Quiet turns reach the
    // dialog, too.
    for (int quiet = 0; quiet < kQuietTurns && !pass.ended; ++quiet) {
      EventRecord event{};
      if (WaitNextEvent(kEveryEvent, &event, 1, nullptr)) quiet = 0;
      pass = DialogHandleEvent(*dialog, event, callback).pass;
    }
    return pass;
  }

  OwnedDialog dialog;
  DialogFormCallback callback;
};

TEST_F(EntryDialogTest, AsksAndTellsWhichButtonAnswered) {
  dialog = OpenDialogByName("doconfirm", {.mode = DialogMode::kModal});
  ASSERT_TRUE(dialog);
  SetDialogTextVariable(*dialog, "mess0", "Delete this record?");
  HandleEvents();
  if (const char* folder = getenv("ZV_SHOTS")) UiShot(std::string(folder) + "/confirm.png");
  const WindowRef shown = dialog->form->GetWindow();
  Rect message;
  // The rectangle has no value until it is filled here, so a failure has to stop the test before
  // it is read.
  ASSERT_TRUE(dialog->form->FindObject(ObjectsBy::kVariable, "mess0", message));
  EXPECT_NE(DrawTestText(GetWindowPort(shown), message).find('#'), std::string::npos);
  EXPECT_FALSE(WindowHasPendingUpdate(shown)) << "it would be drawn again and again";

  UiKey("return");
  const DialogPass pass = HandleEvents();
  EXPECT_TRUE(pass.ended);
  EXPECT_FALSE(pass.cancelled);
}

// It looks for methods of the database, and would find those of the program.
TEST_F(EntryDialogTest, ItsCodeSeesWhatItsProcessDoes) {
  // A set keeps each different answer once. Being equal to {false} proves both that the callback
  // ran and that it was never inside.
  std::set<bool> isInside;
  callback = [&](PView, int32_t, bool) { isInside.insert(InProgramDialog()); };
  dialog = OpenDialogByName("doconfirm", {.mode = DialogMode::kModal});
  UiKey("return");
  EXPECT_TRUE(HandleEvents().ended);
  EXPECT_EQ(isInside, std::set{false});
}

TEST_F(EntryDialogTest, ShowsAListWhereverItLiesInMemory) {
  HList list;
  ShowChoiceList({.items = {{.text = "Lima"}, {.text = "Quito"}}}, list);
  dialog = OpenDialogByName("GetEnumList", {.mode = DialogMode::kModal});
  SetDialogNumVariable(*dialog, "MyEnumList", AddrToRef(&list));
  HandleEvents();
  Rect row;
  EXPECT_TRUE(dialog->form->FindRow(ObjectsBy::kVariable, "MyEnumList", "Quito", row));
  // The list lies in this function, but the dialog belongs to the fixture and would outlive it
  // with a reference to a list that is gone.
  dialog.reset();
}

TEST_F(EntryDialogTest, ALongTitleWidensItsButtonToTheLeft) {
  dialog = OpenDialogByName("doconfirm", {.mode = DialogMode::kModal});
  const auto placeOf = [this](PView button) {
    Rect bounds{};
    dialog->form->FindObject(ObjectsBy::kVariable, button, bounds);
    return bounds;
  };
  const Rect ok = placeOf("bOK"), cancel = placeOf("bCancel");
  dialog->form->SetButtonTitles("Delete all of them", "");
  // The left edge moves towards 0, so the old place minus the new one is positive. If OK grows by
  // 30, both edges of Cancel must move by 30, which keeps its width and the gap between the two.
  const int growth = ok.left - placeOf("bOK").left;
  EXPECT_GT(growth, 0);
  EXPECT_EQ(placeOf("bOK").right, ok.right);
  EXPECT_EQ(placeOf("bCancel").left, cancel.left - growth);
  EXPECT_EQ(placeOf("bCancel").right, cancel.right - growth);
}

// It was designed for a larger one.
TEST_F(EntryDialogTest, FitsOnASmallScreen) {
  dialog = OpenDialogByName("NQR_Dialog", {.mode = DialogMode::kModal});
  ASSERT_TRUE(dialog);
  HandleEvents();
  const Rect screen = GetMainScreenBounds();
  const Rect window = GetWindowGlobalBounds(dialog->form->GetWindow());
  // On a wider screen the dialog might fit without being adapted, and the checks below would prove
  // nothing.
  ASSERT_LT(screen.right - screen.left, 1000);
  EXPECT_LE(window.right, screen.right);
  EXPECT_LE(window.bottom, screen.bottom);
  Rect done;
  ASSERT_TRUE(dialog->form->FindObject(ObjectsBy::kVariable, "b_Done", done));
  // Objects are measured from the corner of the window, while the window's bounds are global. That
  // is why the button is compared with a width and a height.
  EXPECT_LE(done.right, window.right - window.left);
  EXPECT_LE(done.bottom, window.bottom - window.top);
}

TEST_F(EntryDialogTest, GrowsWithALongMessage) {
  dialog = OpenDialogByName("doconfirm", {.mode = DialogMode::kModal});
  const auto bottomOf = [this](PView variable) {
    Rect bounds{};
    dialog->form->FindObject(ObjectsBy::kVariable, variable, bounds);
    return bounds.bottom;
  };
  const auto show = [this](const std::string& message) {
    SetDialogTextVariable(*dialog, "mess0", message);
    // The bounds are read only after an update has begun and ended, so that the new message has
    // been laid out.
    BeginDialogUpdate(*dialog);
    EndDialogUpdate(*dialog);
  };
  const int message = bottomOf("mess0"), button = bottomOf("bOK");
  show("Delete this record?");
  EXPECT_EQ(bottomOf("mess0"), message);
  std::string lines;
  for (int line = 1; line <= 9; ++line) lines += "Line " + std::to_string(line) + "\r";
  show(lines);
  const int growth = bottomOf("mess0") - message;
  EXPECT_GE(growth, 50);
  // The button keeps its distance from the message: if that ends 80 lower, so does the button.
  EXPECT_EQ(bottomOf("bOK") - button, growth);
  const Rect content = GetWindowGlobalBounds(dialog->form->GetWindow());
  EXPECT_GT(content.bottom - content.top, bottomOf("bOK"));
}

}  // namespace
}  // namespace zv
