// The program's own forms, as the form editor opens, shows and stores them.
#include <filesystem>

#include "forms/grid/install_grids.h"
#include "forms/grid/list_box_object.h"
#include "forms/model/layout/form_preview.h"
#include "forms/model/layout/form_reader.h"
#include "platform/draw/draw_bits.h"
#include "platform/files/resources.h"
#include "tests/forms/model/runtime/control_fixture.h"

namespace zv {
namespace {

class DesignedFormsTest : public ControlTest {
 protected:
  // gtest builds a new fixture for each test, so both installers run again before each one.
  DesignedFormsTest() {
    InstallGrids();
    InstallFormReader();
  }

  // Runs `visit` on every stored form. An ASSERT inside `visit` ends only that visit and the loop
  // goes on with the next form; likewise the ASSERT here returns from this function, not from the
  // test that called it.
  template <class Visit>
  static void ForEachForm(const Visit& visit) {
    const int16_t count = CountResources("FOZv"_4);
    ASSERT_GT(count, 0);
    // GetIndResource counts from 1, so the last index is `count` itself.
    for (int16_t index = 1; index <= count; ++index) {
      int16_t id = 0;
      ResType type = 0;
      Str255 name;
      const Handle stored = GetIndResource("FOZv"_4, index);
      GetResInfo(stored, &id, &type, name);
      // Any failure reported during the visit carries the form's name, which is otherwise lost in
      // a loop over all forms.
      SCOPED_TRACE(PView(name));
      visit(stored, id, std::string(PView(name)));
    }
  }

  // Leaves the picture in the fixture's window, where LookAsTheyRun reads it back through
  // GetWindowPort. The context is replaced for each form, so nothing of the form before stays
  // loaded.
  void DrawRunning(int16_t id, const Rect& area) {
    context = std::make_unique<TestContext>();
    OSErr error = 0;
    ASSERT_TRUE(context->LoadDialogForm(id, 0, error));
    // `area` starts at 0, 0, so its right and bottom serve as width and height.
    SizeWindow(window, area.right, area.bottom, true);
    context->SetWindow(std::make_unique<VFormWindow>(window));
    context->forcedActive = true;
    context->PrepareObjectsForRecord();
    // EraseRect paints in the current port, so the window's port has to be set first.
    SetPortWindowPort(window);
    EraseRect(&area);
    context->DrawInRect(nullptr);
  }
};

// The length comes from the handle, not from a terminator, so zero bytes inside a form are kept.
// The handle must not be null.
std::string BytesOf(Handle handle) { return {*handle, static_cast<size_t>(GetHandleSize(handle))}; }

// A form that is read and written again must give the very bytes it was read from, so that storing
// an untouched form changes nothing.
TEST_F(DesignedFormsTest, KeepTheirBytes) {
  ForEachForm([](Handle stored, int16_t, const std::string&) {
    FormLayout form;
    EXPECT_EQ(FormLayout::Read(stored, form, true), FormError::kNone);
    const OwnedHandle written = form.Write();
    ASSERT_TRUE(written);
    const std::string before = BytesOf(stored), after = BytesOf(written.get());
    // When one string is the start of the other, `first` stops at the end of the shorter one: 100
    // bytes that grew to 104 are reported as "from byte 100 of 100, now 104".
    const auto [first, second] = std::ranges::mismatch(before, after);
    EXPECT_TRUE(before == after) << "from byte " << first - before.begin() << " of "
                                 << before.size() << ", now " << after.size();
  });
}

// Texts, shapes and buttons are the same dots as in the form that runs.
TEST_F(DesignedFormsTest, LookAsTheyRun) {
  // Counted over all forms, to show at the end that the filter below let enough objects through.
  int compared = 0;
  ForEachForm([&](Handle stored, int16_t id, const std::string& name) {
    FormLayout form;
    FormLayout::Read(stored, form, true);
    const FormExtent size = ComputeFormSize(form);
    // A Rect is top, left, bottom, right, so the height comes before the width.
    const Rect area{0, 0, static_cast<int16_t>(size.height), static_cast<int16_t>(size.width)};
    DrawRunning(id, area);
    const OwnedWorld world = MakeWorld(area, 32);
    ASSERT_TRUE(world);
    // The port changes only after DrawRunning, which makes the window's port current; the other
    // way round the design would be drawn into the window as well.
    const StPort inWorld(world.get());
    // The background has to come before the page, or it would cover the objects.
    LayoutDrawing(form.Traits(), {}).DrawBackground(area);
    DrawFormPage(form, {}, 1);
    if (const char* folder = std::getenv("ZV_SHOTS")) {
      std::filesystem::create_directories(folder);
      DrawTestPNG(world.get(), std::string(folder) + "/" + name + "-designed.png");
      DrawTestPNG(GetWindowPort(window), std::string(folder) + "/" + name + "-running.png");
    }
    for (const ObjectRef& object : form.pages[1]) {
      // Null for objects that are no variables, so `displayType` is read only after a check.
      const auto* variable = dynamic_cast<const VarObject*>(object.get());
      const bool isStatic = object->GetRecordKind() == kTextObject ||
                            object->GetRecordKind() == kLineObject ||
                            (variable && (variable->displayType == kButtonDisplay ||
                                          variable->displayType == kDefaultButtonDisplay));
      if (!isStatic || object->isHidden) continue;
      ++compared;
      // Both drawings start at 0, 0, so the same bounds pick the same dots in each.
      EXPECT_EQ(DrawTestHash(world.get(), object->bounds),
                DrawTestHash(GetWindowPort(window), object->bounds))
          << object->name.View();
    }
  });
  // Without this the test would also pass if no object had been compared.
  EXPECT_GT(compared, 100);
}

// The designer sees which arrays a list box shows, in rows as high and coloured as they run.
TEST_F(DesignedFormsTest, ListBoxesNameTheElementsOfTheirArrays) {
  // `second` lies 20 below `first`, just one row height, so both cover the same part of
  // neighbouring rows.
  const Rect area{0, 0, 100, 100}, first{22, 1, 36, 90}, second{42, 1, 56, 90};
  const auto box = std::make_shared<VLayoutGrid>();
  box->bounds = area;
  box->settings.rowHeight = 20;
  box->settings.columns.resize(1);
  box->settings.columns[0].width = 100;
  const auto draw = [&](PView name, int32_t odd, const Rect& row) {
    // A copy for each call, so the name and odd colour of one drawing don't leak into the next.
    const auto shown = std::make_shared<VLayoutGrid>(*box);
    shown->settings.columns[0].variable.name = name;
    shown->settings.columns[0].colours.odd = odd;
    FormLayout form;
    form.pages[1].push_back(shown);
    const OwnedWorld world = MakeWorld(area, 32);
    const StPort inWorld(world.get());
    DrawFormPage(form, {}, 1);
    return DrawTestHash(world.get(), row);
  };
  constexpr int32_t kWhite = 0xFFFFFF, kYellow = 0xFFFF;
  EXPECT_NE(draw("prices", kWhite, first), draw("names", kWhite, first));
  EXPECT_NE(draw("prices", kWhite, first), draw("prices", kWhite, second)) << "their numbers";
  // The odd colour changes the first row but not the second, so the rows are counted from 1.
  EXPECT_NE(draw("prices", kWhite, first), draw("prices", kYellow, first));
  EXPECT_EQ(draw("prices", kWhite, second), draw("prices", kYellow, second));
}

}  // namespace
}  // namespace zv
