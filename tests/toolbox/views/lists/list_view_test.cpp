/*
 * Checks a list as the user meets it: clicks, keys, scrolling, editing in place, pop-up menus,
 * drawing and drag images. Show gives the list a frame in a real window and draws it; Click and
 * Key then hand made-up events straight to the list. Both move one shared clock on, so the time
 * between events decides whether clicks are double and whether letters belong together. Tests look
 * at the selected texts, the recorded changes, or hashes of the pixels drawn.
 */
#include "toolbox/views/lists/list_view.h"

#include <set>
#include <string_view>

#include "platform/draw/cg_image.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_test.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_controls.h"
#include "tests/toolbox/views/frames/window_fixture.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/look/mac_look.h"
#include "toolbox/controls/text/filtered_text_edit.h"
#include "toolbox/core/startup.h"
#include "toolbox/screen/colours.h"
#include "toolbox/views/lists/list_services.h"

namespace zv {
namespace {

// The list reports its text field here, and nullptr when editing ends, so tests can tell whether
// an editor is open.
struct Owner final : ListOwner {
  VFrameTextEdit* editor = nullptr;
  bool isRoomy = false;
  bool HasRoomyRows() override { return isRoomy; }
  void SetActiveEditor(VFrameTextEdit* active) override { editor = active; }
  void Invalidate() override {}
};

class ListViewTest : public ServedWindowTest {
 protected:
  void SetUp() override {
    OpenProgramResources();
    InstallBridge();
    InstallLooks();
    ToolboxInit(nullptr);
    ServedWindowTest::SetUp();
    // LocalToGlobal in Click works from the current port, so that has to be the port of this
    // window.
    SetPortWindowPort(window->GetWindowRef());
    // Four cities with two parts each: 4 rows when closed, 12 when all are open. The hex escapes
    // end where they should because l and n are not hex digits.
    for (const char* name : {"Berlin", "Hamburg", "K\x9Aln", "M\x9Fnchen"}) {
      HListItem* city = HListAppendNewItem(list, {name});
      for (const char* part : {"north", "south"})
        HListAppendNewItem(list, {part}, city)->isEditable = true;
      city->isEditable = true;
    }
    HListAttachOwner(list, &owner);
    list.options.isEditable = true;
  }
  void Show(int16_t height = 120) {
    // The frame is given as top, left, bottom, right. A height of 120 puts the bottom at 130, and
    // 40 puts it at 50.
    HListSetupDisplay(list, {.frame = {10, 10, static_cast<int16_t>(10 + height), 200},
                             .window = window->GetWindowRef()});
    HListDraw(list);
  }
  bool Click(int32_t row, int16_t h = 60, uint16_t modifiers = 0, uint32_t after = 100) {
    const Rect place = HListGetRowRect(list, row);
    // The place is 4 below the top of the row, in window coordinates, and becomes global as in a
    // real event. By default each click comes 100 ticks after the last event, too late for a
    // double click; a test passes 5 to get one.
    EventRecord event{
        kMouseDown, 0, when += after, {static_cast<int16_t>(place.top + 4), h}, modifiers};
    LocalToGlobal(&event.where);
    return HListClick(list, event);
  }
  bool Key(char character, uint16_t modifiers = 0, uint32_t after = 100) {
    return HListKey(list,
                    {kKeyDown, static_cast<uint8_t>(character), when += after, {}, modifiers});
  }
  std::string Selected() {
    std::string rows;
    // Goes through the built rows, so the texts come in row order and a selected item in a closed
    // branch is not listed.
    for (const HListRow& row : list.rows) {
      if (HListIsItemSelected(*row.item, list)) rows += row.item->text + " ";
    }
    return rows;
  }

  Owner owner;
  HList list;
  uint32_t when = 1000;
};

TEST_F(ListViewTest, SelectsByClicks) {
  Show();
  Click(2);
  EXPECT_EQ(Selected(), "Hamburg ");
  EXPECT_TRUE(list.changes.byUser && list.changes.selection);
  // Without multiple selection the command key adds nothing: row 4 replaces row 2.
  Click(4, 60, kCommandModifier);  // one only
  EXPECT_EQ(Selected(), "M\x9Fnchen ");

  HListSetMultiSelect(list, true);
  // The range runs from the last clicked row, 4, up to 2, and selectedRow names its first row.
  Click(2, 60, kShiftModifier);
  EXPECT_EQ(Selected(), "Hamburg K\x9Aln M\x9Fnchen ");
  EXPECT_EQ(list.selectedRow, 2);
  // With the command key a click turns one row on or off. Row 3 drops out of the middle here, and
  // the same click on the sole selected row further down leaves none, so selectedRow is 0.
  Click(3, 60, kCommandModifier);
  EXPECT_EQ(Selected(), "Hamburg M\x9Fnchen ");
  Click(1);
  EXPECT_EQ(Selected(), "Berlin ");
  Click(1, 60, kCommandModifier);
  EXPECT_EQ(Selected(), "");
  EXPECT_EQ(list.selectedRow, 0);

  Click(3);
  Click(6);  // below the rows
  EXPECT_EQ(Selected(), "");
  list.options.isEnabled = false;
  Click(1);
  EXPECT_EQ(Selected(), "");
}

TEST_F(ListViewTest, OpensBranches) {
  Show();
  Click(2);
  EXPECT_TRUE(Click(2, 60, 0, 5));  // a double click
  // Hamburg opens and its two parts join the four cities.
  EXPECT_EQ(HListGetRowCount(list), 6);
  EXPECT_TRUE(list.changes.expanded);
  Key(kLeftArrowCharacter);
  EXPECT_EQ(HListGetRowCount(list), 4);
  EXPECT_TRUE(list.changes.collapsed);
  list.options.isMacStyle = false;
  Show();
  // The frame starts at 10, so 16 lies near the left edge, where a single click opens the branch
  // in this style.
  Click(1, 16);
  EXPECT_EQ(HListGetRowCount(list), 6);
}

TEST_F(ListViewTest, MovesByKeys) {
  Show(40);  // two rows and a part of the third
  // With nothing selected, the up arrow starts at the last row. To show row 4 where two rows fit,
  // the list scrolls past two, so top is 2.
  EXPECT_TRUE(Key(kUpArrowCharacter));
  EXPECT_EQ(Selected(), "M\x9Fnchen ");
  EXPECT_EQ(list.view.top, 2);
  EXPECT_FALSE(Key(kDownArrowCharacter));
  // Home scrolls without touching the selection.
  EXPECT_TRUE(Key(kHomeCharacter));
  EXPECT_EQ(list.view.top, 0);
  EXPECT_EQ(Selected(), "M\x9Fnchen ");
  EXPECT_TRUE(Key('h'));
  EXPECT_EQ(Selected(), "Hamburg ");
  Key('b');
  // Only 30 ticks after the b, so both letters count as "bx". No text begins so, and Hamburg is
  // the first that sorts after it. The next b comes 100 ticks later and starts afresh.
  Key('x', 0, 30);
  EXPECT_EQ(Selected(), "Hamburg ");  // the first one behind "bx"
  Key('b');
  EXPECT_EQ(Selected(), "Berlin ");
  EXPECT_FALSE(Key(kEscapeCharacter));
  EXPECT_FALSE(Key(kTabCharacter));
}

TEST_F(ListViewTest, ScrollsByItsBar) {
  Show(40);
  ASSERT_TRUE(list.view.scrollBar);
  // Four rows less the two that fit whole.
  EXPECT_EQ(GetControl32BitMaximum(list.view.scrollBar), 2);
  UiClick(window->GetWindowRef(), Point{42, 192});  // the lower arrow
  EventRecord event;
  // The scripted click arrives through the event queue, so the test waits for it before giving it
  // to the list.
  while (!WaitNextEvent(EventMaskOf(kMouseDown), &event, 10, nullptr)) {
  }
  bool inBar = false;
  HListClick(list, event, &inBar);
  EXPECT_TRUE(inBar);
  EXPECT_GT(list.view.top, 0);
  EXPECT_EQ(GetControl32BitValue(list.view.scrollBar), list.view.top);
  list.view.top = 0;  // for other rows
  // Setting top directly doesn't move the bar; the rebuild brings its value in line.
  HListRebuildRows(list);
  EXPECT_EQ(GetControl32BitValue(list.view.scrollBar), 0);
}

TEST_F(ListViewTest, EditsInPlace) {
  Show();
  Click(1);
  // A second, slow click on the selected row just announces editing. The editor isn't open yet, so
  // it can still be called off.
  Click(1);
  EXPECT_FALSE(HListIsEditing(list));
  EXPECT_TRUE(list.editing.isPending);
  HListCancelEditing(list);  // its owner asks something about the row meanwhile
  EXPECT_FALSE(list.editing.isPending);
  EXPECT_TRUE(Key(kReturnCharacter, kCommandModifier));
  ASSERT_TRUE(owner.editor);
  // The first letter replaces the whole old name. The item keeps "Berlin" until Return writes the
  // typed text into it.
  EXPECT_TRUE(Key('B'));
  EXPECT_TRUE(Key('o'));
  EXPECT_EQ(list.items.first->text, "Berlin");
  EXPECT_TRUE(Key(kReturnCharacter));
  EXPECT_FALSE(owner.editor);
  EXPECT_EQ(list.items.first->text, "Bo");
  EXPECT_EQ(list.changes.editedRow, 1);

  HListEditSelectedItem(list);
  Key('x');
  Key(kEscapeCharacter);
  EXPECT_EQ(list.items.first->text, "Bo");
  list.options.isFiltered = true;
  // The filter lets just y through, so the x is lost. The click on another row then ends editing
  // and keeps the text, unlike Escape above.
  list.options.filter.set('y');
  HListEditSelectedItem(list);
  Key('x');
  Key('y');
  Click(3);
  EXPECT_EQ(list.items.first->text, "y");
  EXPECT_EQ(Selected(), "K\x9Aln ");

  // Without an owner there is nobody to hold the editor, so editing is refused.
  HListDetachOwner(list, &owner);
  EXPECT_FALSE(HListEditSelectedItem(list));
}

// A method selects another one meanwhile.
TEST_F(ListViewTest, TypedTextsBelongToTheItemWhereTheyWereBegun) {
  Show();
  const auto type = [&](int32_t row, char character) {
    Click(row);
    // A failed ASSERT_TRUE leaves only this lambda; the test itself goes on.
    ASSERT_TRUE(HListEditSelectedItem(list));
    Key(character);
  };
  type(1, 'a');
  // Changing the selection from code ends editing and must store "a" in the first item, not in the
  // one selected now.
  HListSelectItem(list, *list.items.last);
  EXPECT_FALSE(HListIsEditing(list));
  EXPECT_EQ(list.changes.editedRow, 1);
  type(2, 'b');
  HListSelectNothing(list);
  Key(kReturnCharacter);
  EXPECT_EQ(list.items.first->text, "a");
  EXPECT_EQ(list.items.first->next->text, "b");
  EXPECT_EQ(list.items.last->text, "M\x9Fnchen");
}

// Of an item that a method renames while the user only looks at its name.
TEST_F(ListViewTest, OnlyTypedTextsReplaceThoseOfMethods) {
  Show();
  Click(1);
  HListItem& item = *list.items.first;
  HListEditSelectedItem(list);
  // The editor still shows "Berlin". As nothing was typed, Return must not write that over "Bonn".
  HListSetItemText(list, item, "Bonn");
  Key(kReturnCharacter);
  EXPECT_EQ(item.text, "Bonn");
  EXPECT_EQ(list.changes.editedRow, 1);

  HListEditSelectedItem(list);
  Key('a');
  // Stores the text but leaves the editor open, so the keys below go on from "a": the backspace
  // removes it and "Bonn" is typed in its place.
  HListCommitEditing(list);
  EXPECT_EQ(item.text, "a");
  for (const char typed : std::string_view("\bBonn")) Key(typed);
  Key(kReturnCharacter);
  EXPECT_EQ(item.text, "Bonn");
}

TEST_F(ListViewTest, PopsUpAsAMenu) {
  HListItem* north = list.items.first->items.first;
  HListMakePopUp(list, {140, 10, 160, 100});
  // As a menu the list has all branches open: 4 cities and 8 parts.
  EXPECT_EQ(HListGetRowCount(list), 12);
  HListSelectItem(list, *north);
  // The choice has to be scripted before the menu opens, since HListPopUpMenu returns with it
  // already made.
  UiPopup("Hamburg");
  HListPopUpMenu(list);
  EXPECT_EQ(Selected(), "Hamburg ");
}

// Drawing changes nothing but its own frame.
TEST_F(ListViewTest, StaysInItsFrame) {
  Show(40);
  const CGrafPtr port = GetWindowPort(window->GetWindowRef());
  // The frame ends at 50, so beside begins just under it, while inside stays one pixel within the
  // top, left and bottom edges.
  const Rect beside{51, 0, 200, 300}, inside{11, 11, 49, 180};
  const uint64_t before = DrawTestHash(port, beside), unchanged = DrawTestHash(port, inside);
  Key(kDownArrowCharacter);
  HListToggleRow(list);
  HListDraw(list);
  EXPECT_EQ(DrawTestHash(port, beside), before);
  EXPECT_NE(DrawTestHash(port, inside), unchanged);
}

TEST_F(ListViewTest, SelectsRoomyRowsInTheirWholeWidth) {
  owner.isRoomy = true;
  Show();
  EXPECT_GE(list.view.rowHeight, 20);
  const CGrafPtr port = GetWindowPort(window->GetWindowRef());
  // Taken with nothing selected; once the selection is gone, the rows must look exactly like this
  // again.
  const uint64_t plain = DrawTestHash(port, list.view.rowArea);
  Click(2);
  const Rect row = HListGetRowRect(list, 2);
  const auto colourAt = [&](int16_t h) {
    RGBColor colour{};
    GetCPixel(h, static_cast<int16_t>(row.top + 1), &colour);
    return RGBToLong(colour);
  };
  EXPECT_NE(colourAt(row.left), 0xFFFFFF);
  // The first and last pixel of the row have the same colour, so the highlight has no gap at
  // either side.
  EXPECT_EQ(colourAt(row.left), colourAt(static_cast<int16_t>(row.right - 1)));
  Click(2, 60, kCommandModifier);
  Click(6);  // below the rows
  EXPECT_EQ(DrawTestHash(port, list.view.rowArea), plain);
}

TEST_F(ListViewTest, TakesTheShortcutsOfMenus) {
  Show();
  Key(kDownArrowCharacter);
  // A menu shortcut has -1 as its message and carries its character in the h of the place. The
  // first one opens the editor; given to the editor's filter, the same event closes it.
  EventRecord shortcut{kKeyDown, -1, when, {0, kReturnCharacter}};
  EXPECT_TRUE(HListKey(list, shortcut));
  EXPECT_TRUE(HListIsEditing(list));
  EXPECT_TRUE(HListEditorFilter(list, shortcut));
  EXPECT_FALSE(HListIsEditing(list));
}

TEST_F(ListViewTest, ShowsTreesInBothStyles) {
  const CGrafPtr port = GetWindowPort(window->GetWindowRef());
  list.items.first->mark = 12;
  list.items.first->next->icon = 131;
  list.options.drawsFocusRing = true;
  // The selected part opens Berlin, so both levels are in the picture.
  HListSelectItem(list, *list.items.first->items.first);
  std::set<uint64_t> looks;
  const auto look = [&](const std::string& name) {
    HListDraw(list);
    // A set refuses a hash it already holds, so this fails when two of the looks are drawn alike.
    // Pictures are written only if ZV_SHOTS names a folder.
    EXPECT_TRUE(looks.insert(DrawTestHash(port, list.view.rowArea)).second) << name;
    if (const char* folder = getenv("ZV_SHOTS"))
      DrawTestPNG(port, folder + ("/list_" + name + ".png"));
  };
  Show();
  look("triangles");
  list.options.isMacStyle = false;
  Show();
  look("lines");
  HListEditSelectedItem(list);
  look("editor");
}

TEST_F(ListViewTest, DragsAnImageOfItsSelectedRows) {
  Show();
  Click(2);
  int32_t offset = 0;
  // The offset is how far the given row lies below the top of the image: one row height for row 2.
  // The image covers the whole row area, not just the selected row.
  const CGImageRef image = HListMakeDragImage(list, 2, offset);
  ASSERT_NE(image, nullptr);
  EXPECT_EQ(offset, list.view.rowHeight);
  EXPECT_EQ(CGImageGetHeight(image),
            static_cast<size_t>(list.view.rowArea.bottom - list.view.rowArea.top));
  // The caller owns the image and has to release it.
  CGImageRelease(image);
}

}  // namespace
}  // namespace zv
