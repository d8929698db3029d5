// The program's own forms, as its readers see them.

#include <filesystem>

#include "forms/model/layout/form_reader.h"
#include "forms/model/records/form_lookup.h"
#include "platform/draw/draw_shapes.h"
#include "tests/forms/model/runtime/control_fixture.h"

namespace zv {
namespace {

class ProgramFormsTest : public ControlTest {
 protected:
  // The reader has to be installed before a test loads its first form.
  ProgramFormsTest() { InstallFormReader(); }

  // What a user sees when the form opens. Texts that the program gives it show their names.
  void Draw(int16_t id, const std::string& name) {
    // Each form gets a context of its own, so nothing is carried over from the form before.
    context = std::make_unique<TestContext>();
    OSErr error = 0;
    // A failed assertion leaves only this method, so the test still goes on to the remaining
    // forms.
    ASSERT_TRUE(context->LoadDialogForm(id, 0, error)) << name;
    FormPageTable& stored = *context->GetForm();
    // Pages count from 1. The window is resized for each of them, because two pages of a form may
    // need different sizes.
    for (int32_t page = 1; page <= stored.PageCount(); ++page) {
      const auto size = ComputeFormWindowSize(stored, FormRootGetPart(&stored, page));
      ASSERT_GT(size.width, 100) << name;
      ASSERT_GT(size.height, 50) << name;
      SizeWindow(window, static_cast<int16_t>(size.width), static_cast<int16_t>(size.height), true);
      // The objects are prepared and attached once, when the window already has the size of the
      // first page; later pages only switch the current page and draw.
      if (page == 1) ShowLoaded();
      context->SetCurrentPage(page);
      DrawPage();
      SavePicture(name + "-" + std::to_string(page) + ".png");
    }
  }

 private:
  void ShowLoaded() {
    // The window wrapper belongs to the context and also needs the way back to it, so both links
    // are set before the objects are prepared.
    context->SetWindow(std::make_unique<VFormWindow>(window));
    context->forcedActive = true;
    context->GetWindow()->SetContext(context.get());
    context->PrepareObjectsForRecord();
    context->ForEachObject([](VFormObject& object) {
      const ActiveObjectRecord* record = AsActiveRecord(&object.GetRecord());
      // Such texts get their value from running code, which isn't there in this test. Their own
      // name stands in for it, and it is set before the object is attached.
      if (record && record->displayType == kShownTextDisplay) {
        OwnedValue name;
        SetValueFromPString(record->name, name);
        object.SetValue(name, false);
      }
      object.Attach(0);
      return false;
    });
  }
  void DrawPage() {
    SetPortWindowPort(window);
    // Larger than the forms are expected to be, so that nothing of the page before remains in the
    // picture.
    const Rect all{0, 0, 2000, 2000};
    EraseRect(&all);
    context->RefreshObjects();
    context->DrawInRect(nullptr);
  }
  void SavePicture(const std::string& name) {
    // Pictures are written only if the variable names a folder; without it the test just checks
    // that drawing works.
    if (const char* folder = std::getenv("ZV_SHOTS")) {
      std::filesystem::create_directories(folder);
      EXPECT_TRUE(DrawTestPNG(GetWindowPort(window), std::string(folder) + "/" + name));
    }
  }
};

TEST_F(ProgramFormsTest, AllCanBeDrawn) {
  const int16_t count = CountResources("FOZv"_4);
  // Without this check a missing resource file would let the loop pass without drawing anything.
  ASSERT_GT(count, 0);
  for (int16_t index = 1; index <= count; ++index) {
    int16_t id = 0;
    ResType type = 0;
    Str255 name;
    GetResInfo(GetIndResource("FOZv"_4, index), &id, &type, name);
    Draw(id, std::string(PView(name)));
  }
}

// What nobody should do by mistake isn't done by Return, and Escape leads out of every form that
// can be cancelled.
TEST_F(ProgramFormsTest, LeadOutByTheirKeys) {
  constexpr int kCancel = 1;
  constexpr char kEscape = '\x1B';
  for (int16_t index = 1; index <= CountResources("FOZv"_4); ++index) {
    int16_t id = 0;
    ResType type = 0;
    Str255 name;
    const Handle resource = GetIndResource("FOZv"_4, index);
    GetResInfo(resource, &id, &type, name);
    const auto form = ReadFormFromIFF(resource, true);
    ASSERT_TRUE(form);
    int cancels = 0, escapes = 0;
    for (const FormPart& part : form->parts)
      for (const auto& record : part) {
        const ActiveObjectRecord* object = AsActiveRecord(record.get());
        // Records that aren't active objects give null here and can't cancel.
        if (!object || object->standardAction != kCancel) continue;
        ++cancels;
        escapes += object->shortcut.character == kEscape && object->shortcut.modifiers == 0;
      }
    // The comparison yields 0 or 1: a form without a cancel button must have no Escape among them,
    // and one with cancel buttons exactly one. Two cancel buttons that both answer to Escape would
    // fail with 2 against 1.
    EXPECT_EQ(escapes, cancels > 0) << PView(name);
  }
  // Pairs of a form's name and the variable of its harmless button. That button must be the
  // default one, which Return presses.
  constexpr const char* kCarefulAlerts[][2] = {
      {"danger", "bCancel"}, {"delete", "bCancel"}, {"areyousur", "no"}};
  for (const auto& [name, button] : kCarefulAlerts) {
    const auto alert = ReadFormFromIFF(GetNamedResource("FOZv"_4, PStr<31>(name)), true);
    ASSERT_TRUE(alert) << name;
    EXPECT_EQ(FormFindActiveObjectByVariable(*alert, button)->displayType, kDefaultButtonDisplay)
        << name;
  }
}

TEST_F(ProgramFormsTest, SayWhatTheirSourcesSay) {
  // One form is compared value by value, so an error in reading a member shows up even if the form
  // still draws well.
  const auto stored = ReadFormFromIFF(GetNamedResource("FOZv"_4, PStr<31>("passbootnolist")), true);
  ASSERT_TRUE(stored);
  EXPECT_EQ(stored->PageCount(), 1);
  EXPECT_FALSE(stored->size.isResizable);
  EXPECT_EQ(stored->size.horizontal, -20);

  const ActiveObjectRecord& name = *FormFindActiveObjectByVariable(*stored, "username");
  // Top, left, bottom, right: the entry is 22 high and 222 wide.
  EXPECT_EQ(name.bounds, (Rect{20, 138, 42, 360}));
  EXPECT_EQ(name.displayType, kEntryDisplay);
  EXPECT_EQ(name.lookVariant, 6);
  EXPECT_TRUE(name.takesFocus && name.isTabStop && name.multiLine);
  EXPECT_EQ(name.text.size, 13);
  EXPECT_EQ(FormFindActiveObjectByVariable(*stored, "password")->text.font, 102);

  const ActiveObjectRecord& cancel = *FormFindActiveObjectByVariable(*stored, "bCancel");
  EXPECT_EQ(cancel.format, "Cancel");
  EXPECT_EQ(cancel.standardAction, 1);
  EXPECT_EQ(cancel.shortcut.character, 0x1B);
  EXPECT_EQ(cancel.shortcut.modifiers, 0);

  // The label is found by its object name, the others above by their variable. AsTextRecord also
  // checks that it is a text record.
  const TextRecord* label = AsTextRecord(FormFindObjectByName(*stored, "Text1"));
  ASSERT_TRUE(label);
  EXPECT_EQ(label->characters, "User name:");
  EXPECT_EQ(label->text.justification, kJustRight);
}

}  // namespace
}  // namespace zv
