/*
 * Puts data on the clipboard and takes it off again, then tries small tools for windows, menus and
 * printing. Both groups use the UiTest fixture under another name. The clipboard is shared, so its
 * tests depend on the order of their calls: what was put, remembered or cleared before decides
 * each answer.
 */
#include "toolbox/system/files/clipboard.h"

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/ui/ui_menus.h"
#include "tests/platform/ui/ui_fixture.h"
#include "toolbox/system/files/port_tools.h"

namespace zv {
namespace {

using Clipboard = UiTest;

std::string ClipboardText() {
  const OwnedHandle data(NewHandle(0));
  const int32_t size = GetClipboardData(data.get(), "TEXT"_4);
  // A negative size means that there is no text, which "none" sets apart from an empty one.
  return size < 0 ? "none" : std::string(*data, size);
}

TEST_F(Clipboard, GivesWhatWasPut) {
  EXPECT_EQ(ClearClipboard(), 0);
  RememberClipboard();
  const OwnedHandle data(NewHandle(5));
  EXPECT_LT(GetClipboardData(data.get(), "TEXT"_4), 0);
  // The Handle had five bytes; a failed call empties it, so no old contents can be taken for data.
  EXPECT_EQ(GetHandleSize(data.get()), 0);
  EXPECT_FALSE(ClipboardHasFlavor("TEXT"_4));
  EXPECT_FALSE(MayPaste({"utxt"_4, "TEXT"_4}));

  EXPECT_EQ(PutClipboardData(4, "TEXT"_4, "text"), 0);
  // Without a Handle only the size is asked for.
  EXPECT_EQ(GetClipboardData(nullptr, "TEXT"_4), 4);
  EXPECT_EQ(ClipboardText(), "text");
  EXPECT_TRUE(MayPaste({"utxt"_4, "TEXT"_4}));
  // Putting data through these functions doesn't count as a change, but clearing does.
  EXPECT_FALSE(ClipboardHasChanged());
  ClearClipboard();
  EXPECT_TRUE(ClipboardHasChanged());
}

TEST_F(Clipboard, TakesWhatTextFieldsCopiedOnce) {
  const WindowRef window = ShowNew({100, 100, 200, 400});
  // TENew ties the field to the current port, so this has to come first.
  SetPortWindowPort(window);
  const Rect box = {0, 0, 100, 300};
  const TEHandle edit = TENew(&box, &box);
  TESetText("some words", 10, edit);
  TESetSelect(5, 10, edit);
  CopyTextEditSelection(edit, true);
  // The true makes it a cut: "some " is left.
  EXPECT_EQ((*edit)->teLength, 5);
  EXPECT_EQ(ExportTextEditClipboard(), 0);
  EXPECT_EQ(ClipboardText(), "words");

  PutClipboardData(5, "TEXT"_4, "later");
  // The cut text has been handed over already; a second export must not put it over what came
  // later.
  EXPECT_EQ(ExportTextEditClipboard(), 0);
  EXPECT_EQ(ClipboardText(), "later");
  TEDispose(edit);
  DisposeWindow(window);
}

using PortTools = UiTest;

TEST_F(PortTools, TellWhatShows) {
  const WindowRef window = ShowNew({100, 100, 200, 400});
  Rect bounds = {};
  GetWindowVisibleBounds(window, &bounds);
  EXPECT_EQ(bounds, (Rect{0, 0, 100, 300}));
  EXPECT_TRUE(FlushWindowBuffer(window));

  Next(EventMaskOf(kUpdateEvent));
  BeginUpdate(window);
  EndUpdate(window);
  // No update may be left waiting, or the event below wouldn't prove that InvalidateAllWindows
  // caused it.
  TakeAll(EventMaskOf(kUpdateEvent));
  InvalidateAllWindows();
  EXPECT_EQ(Next(EventMaskOf(kUpdateEvent)).what, kUpdateEvent);
  BeginUpdate(window);
  GetWindowVisibleBounds(window, &bounds);
  EXPECT_EQ(bounds, (Rect{0, 0, 100, 300}));  // the whole content has to be drawn
  EndUpdate(window);
  DisposeWindow(window);
}

TEST_F(PortTools, ReportTheFirstItemsOfMenus) {
  const MenuRef menu = NewMenu(200, "Menu"_p);
  for (int i = 0; i < 40; ++i) AppendMenu(menu, "Item"_p);
  DisableMenuItem(menu, 3);
  // Item 3 has bit 3, so 8 is missing from the full mask. Bit 0 is that of the menu itself, and 32
  // bits can't show all of the 40 items.
  EXPECT_EQ(GetMenuEnableBits(menu), 0xFFFFFFF7u);
  DisposeMenu(menu);
}

TEST_F(PortTools, SwitchPostScriptByOneAlone) {
  SetPictPostScriptPrinting(1);
  EXPECT_TRUE(IsPictPostScriptPrinting());
  // Any true value might be expected to switch it on, but 2 even switches it off.
  SetPictPostScriptPrinting(2);
  EXPECT_FALSE(IsPictPostScriptPrinting());
}

}  // namespace
}  // namespace zv
