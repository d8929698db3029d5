// Whatever a designer does to a form, it is the same when it is opened again; Undo brings back the
// bytes that were stored, and Redo the last ones. ZV_STEPS: how much he does.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>

#include "design/formeditor/edit/arrange.h"
#include "design/formeditor/edit/copies.h"
#include "design/formeditor/edit/entry_order_edit.h"
#include "design/formeditor/edit/natural_size.h"
#include "design/formeditor/edit/new_objects.h"
#include "design/formeditor/edit/pages.h"
#include "design/formeditor/edit/paste.h"
#include "design/formeditor/listbox/columns.h"
#include "design/formeditor/properties/more_properties.h"
#include "design/formeditor/properties/property_rows.h"
#include "forms/grid/install_grids.h"
#include "platform/base/text_memory.h"
#include "tests/platform/ui/ui_fixture.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

// Plays a designer who does things by chance, each step being a random selection and then one
// command on it. The same seed and form give the same choices, so a failure can be repeated.
class Designer {
 public:
  Designer(LayoutEditor& editor, uint32_t seed) : fEditor(editor), fRandom(seed) {}

  void ChangeSomething() {
    SelectSome();
    // Cases 0 to 10 are commands, and the five numbers from 11 to 15 all set a property, the step
    // with the most variants.
    switch (Below(16)) {
      case 0: return ChangeOrder(fEditor, static_cast<OrderChange>(Below(4)));
      case 1: return CanGroup(fEditor) ? GroupSelection(fEditor) : UngroupIfPossible();
      case 2: return UngroupIfPossible();
      // One time in four the selection is deleted, otherwise doubled, so a form seldom runs out of
      // objects.
      case 3: return Below(4) == 0 ? DeleteSelection(fEditor) : DuplicateSelection(fEditor);
      case 4: return InsertPage(fEditor);
      case 5: return CanDeletePage(fEditor) ? DeletePage(fEditor) : void();
      case 6: return Draw();
      case 7: return ScaleForm(fEditor, 90 + static_cast<int32_t>(Below(20)), true);
      case 8: return UseNaturalSize(fEditor);
      case 9: return ChangeColumns();
      case 10: return OrderByPlace(fEditor, fEditor.GetSelection());
      default: return SetSomeProperty();
    }
  }

 private:
  // The limit must be above 0. The plain remainder is used because the standard's distributions
  // may give other numbers with another library.
  size_t Below(size_t limit) { return fRandom() % limit; }

  void SelectSome() {
    fEditor.GotoPage(static_cast<int32_t>(Below(fEditor.GetForm().pages.size())));
    std::vector<ObjectKey> keys;
    const PageObjects& page = fEditor.GetPageObjects();
    // Picks none to three objects, and may pick one twice.
    for (size_t n = page.empty() ? 0 : Below(4); n > 0; --n)
      keys.push_back(page[Below(page.size())]->key);
    // unique drops only equal neighbours, so the keys are sorted first: 5, 3, 5 becomes 3, 5, 5
    // and then 3, 5.
    std::ranges::sort(keys);
    keys.erase(std::ranges::unique(keys).begin(), keys.end());
    fEditor.Select(std::move(keys));
  }
  void UngroupIfPossible() {
    if (CanUngroup(fEditor)) UngroupSelection(fEditor);
  }
  void ChangeColumns() {
    // From 1 to 4, whether or not a list box with that many columns is selected; the commands have
    // to put up with both.
    const auto column = [&] { return static_cast<int32_t>(Below(4)) + 1; };
    switch (Below(4)) {
      case 0: return InsertColumn(fEditor, column());
      case 1: return RemoveColumns(fEditor, {column()});
      case 2: return MoveColumn(fEditor, column(), column());
      default: fEditor.SelectColumn(column()); return SetSomeProperty();
    }
  }
  void Draw() {
    constexpr int16_t kTools[] = {kTextTool,   kRectangleTool,   kLineTool,    kEntryTool,
                                  kButtonTool, kListBoxTool,     kPopupTool,   kMatrixTool,
                                  kTabsTool,   kThermometerTool, kSubformTool, kPictureMenuTool};
    const auto left = static_cast<int16_t>(Below(300)), top = static_cast<int16_t>(Below(300));
    InsertNewObject(fEditor, NewObjectOfTool(kTools[Below(std::size(kTools))], fEditor),
                    {top, left, static_cast<int16_t>(top + 40), static_cast<int16_t>(left + 90)});
  }
  // One of the choices, else a number or a text.
  void SetSomeProperty() {
    std::vector<PropertyRow> rows = ListProperties(fEditor);
    // Rows without a set only show something, and calling them would fail.
    std::erase_if(rows, [](const PropertyRow& row) { return !row.set; });
    if (rows.empty()) return;
    const PropertyRow& row = rows[Below(rows.size())];
    // The value needn't suit the row. A refusal is as welcome as a change, so the answer of set
    // isn't looked at.
    std::string value = Below(2) ? std::to_string(Below(200)) : "Text";
    if (!row.choices.empty()) value = row.choices[Below(row.choices.size())];
    if (!value.ends_with("\xC9")) row.set(value);  // "Choose…" asks the designer
  }

  LayoutEditor& fEditor;
  std::mt19937 fRandom;
};

std::string BytesOf(const LayoutEditor& editor) {
  // The handle is freed at the end, so the bytes are copied into the string.
  const OwnedHandle stored = editor.GetForm().Write();
  return stored ? std::string(BytesOfHandle(stored.get())) : "not stored";
}

// All that the list of properties says of the form and its objects.
std::vector<std::string> Describe(LayoutEditor& editor) {
  // Goes through the pages and selects one object after the other, so the editor's page and
  // selection are different afterwards.
  std::vector<std::string> rows;
  const auto add = [&] {
    for (const PropertyRow& row : ListProperties(editor)) rows.push_back(row.name + "=" + row.text);
  };
  editor.Select({});
  add();
  for (size_t page = 0; page < editor.GetForm().pages.size(); ++page) {
    editor.GotoPage(static_cast<int32_t>(page));
    for (const ObjectRef& object : PageObjects(editor.GetPageObjects())) {
      editor.Select({object->key});
      add();
      const auto* box = dynamic_cast<const VLayoutGrid*>(object.get());
      // Columns count from 1, and objects that are no list box skip the loop.
      for (int32_t column = 1; box && column <= std::ssize(box->settings.columns); ++column) {
        editor.SelectColumn(column);
        add();
      }
    }
  }
  return rows;
}

// The first row that differs after the form was stored and opened again; empty: none.
std::string ChangedByOpening(LayoutEditor& editor) {
  const OwnedHandle stored = editor.GetForm().Write();
  // The stored bytes hold the layout only; the entry is handed over from the editor.
  DesignedForm form{.entry = editor.GetEntry()};
  if (!stored || FormLayout::Read(stored.get(), form.layout, true) != FormError::kNone)
    return "it can't be stored";
  LayoutEditor opened(TableDefinition(), editor.GetId(), std::move(form));
  // Both lists are made in the same order, form, pages, objects, columns, so that equal places can
  // be compared.
  const std::vector<std::string> before = Describe(editor), after = Describe(opened);
  const auto [old, now] = std::ranges::mismatch(before, after);
  // Only if both lists ended together are they equal. The bytes are compared then, which finds
  // what no row shows.
  if (old == before.end() && now == after.end())
    return BytesOf(opened) == BytesOf(editor) ? "" : "its bytes";
  return (old == before.end() ? "nothing" : *old) + " became " +
         (now == after.end() ? "nothing" : *now);
}

class RandomEditsTest : public UiTest {
 protected:
  void SetUp() override {
    UiTest::SetUp();
    OpenTestResources();
    RegisterMoreProperties();
    InstallGrids();
  }
};

TEST_F(RandomEditsTest, AreAllTakenBackAndDoneAgain) {
  const char* const steps = std::getenv("ZV_STEPS");
  // Text that is no number gives 0 edits, and the test then fails because nothing has changed.
  const int edits = steps ? std::atoi(steps) : 20;
  const int16_t count = CountResources("FOZv"_4);
  // Without this, missing resources would let the loop run over nothing and pass.
  ASSERT_GT(count, 50);
  for (int16_t index = 1; index <= count; ++index) {
    const Handle stored = GetIndResource("FOZv"_4, index);
    int16_t id = 0;
    ResType type = 0;
    Str255 name;
    GetResInfo(stored, &id, &type, name);
    DesignedForm form;
    ASSERT_EQ(FormLayout::Read(stored, form.layout, true), FormError::kNone) << PView(name);
    LayoutEditor editor(TableDefinition(), id, std::move(form));
    // What the editor writes before the first edit is the measure for Undo, not the bytes of the
    // resource.
    const std::string first = BytesOf(editor);
    // The form's id is the seed, so each form has its own course of edits, the same in each run.
    Designer designer(editor, static_cast<uint32_t>(id));
    for (int n = 0; n < edits; ++n) designer.ChangeSomething();
    const std::string last = BytesOf(editor);
    ASSERT_NE(last, first) << PView(name);
    // Selects objects and turns pages in the editor, which must add no steps, or the loops below
    // would not end at these bytes.
    EXPECT_EQ(ChangedByOpening(editor), "") << PView(name);
    while (editor.GetSteps().CanUndo()) editor.Undo();
    ASSERT_EQ(BytesOf(editor), first) << PView(name);
    while (editor.GetSteps().CanRedo()) editor.Redo();
    ASSERT_EQ(BytesOf(editor), last) << PView(name);
  }
}

}  // namespace
}  // namespace zv
