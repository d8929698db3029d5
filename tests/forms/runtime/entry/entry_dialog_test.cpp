#include "forms/runtime/entry/entry_dialog.h"

#include "forms/model/layout/form_reader.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/ui_windows.h"
#include "shell/dialogs.h"
#include "tests/forms/model/runtime/control_fixture.h"

namespace zv {
namespace {

// The program's dialogs as their users meet them.
class EntryDialogTest : public ControlTest {
 protected:
  EntryDialogTest() {
    InstallFormReader();
    InstallDialogForms();
  }
  ~EntryDialogTest() override { dialog.reset(); }

  // Until the dialog has ended or nothing happens any more.
  DialogPass HandleEvents() {
    constexpr int kQuietTurns = 5;  // a move of the mouse ends a wait, too
    DialogPass pass;
    for (int quiet = 0; quiet < kQuietTurns && !pass.ended; ++quiet) {
      EventRecord event{};
      if (WaitNextEvent(kEveryEvent, &event, 1, nullptr)) quiet = 0;
      pass = DialogHandleEvent(*dialog, event, nullptr).pass;
    }
    return pass;
  }

  OwnedDialog dialog;
};

TEST_F(EntryDialogTest, AsksAndTellsWhichButtonAnswered) {
  dialog = OpenDialogByName("doconfirm", {.mode = DialogMode::kModal});
  ASSERT_TRUE(dialog);
  SetDialogTextVariable(*dialog, "mess0", "Delete this record?");
  HandleEvents();
  if (const char* folder = getenv("ZV_SHOTS")) UiShot(std::string(folder) + "/confirm.png");
  const WindowRef shown = dialog->form->GetWindow();
  Rect message;
  ASSERT_TRUE(dialog->form->FindObject(ObjectsBy::kVariable, "mess0", message));
  EXPECT_NE(DrawTestText(GetWindowPort(shown), message).find('#'), std::string::npos);
  EXPECT_FALSE(WindowHasPendingUpdate(shown)) << "it would be drawn again and again";

  UiKey("return");
  const DialogPass pass = HandleEvents();
  EXPECT_TRUE(pass.ended);
  EXPECT_FALSE(pass.cancelled);
}

}  // namespace
}  // namespace zv
