/*
 * Lays out and draws lists: their rows, tree lines, expanders, icons, marks, pop-up boxes and drag
 * images. HListSetupDisplay must come first, as it measures the font and the expander and sets the
 * areas and the scroll position in list.view, from which row places are worked out. Rows count
 * from 1, and view.top is how many are scrolled off above. HListDraw goes through the visible
 * rows, and HListDrawRow saves the port's state and hands each to a RowDrawing, which paints
 * ground, tree and content in that order. Right-to-left lists mirror the same distances from the
 * right edge.
 */
#include <algorithm>

#include "platform/draw/cg_image.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/ui/ui_appearance.h"
#include "platform/ui/ui_controls.h"
#include "platform/ui/ui_windows.h"
#include "resources/toolbox/system.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/look/row_colours.h"
#include "toolbox/controls/text/filtered_text_edit.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/look_handler.h"
#include "toolbox/core/scopes.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/graphics/quickdraw/hilite.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/system/intl/intl_manager.h"
#include "toolbox/views/lists/icon_ref.h"
#include "toolbox/views/lists/list_parts.h"
#include "toolbox/views/lists/list_services.h"

namespace zv {
namespace {

constexpr int32_t kPlainIndent = 10;
// Each is the closed icon; the open one has the next number, so 139 and 141 are taken too.
enum ExpanderIcon : IconRef { kBoxExpander = 138, kTriangleExpander = 140 };

// While it lives, pictures of the list come from where the list wants them.
class QListResSwitcher {
 public:
  explicit QListResSwitcher(const HList& list) {
    if (list.options.usesStructurePictures) gListServices.UseStructureResources();
  }

 private:
  // Initialised before the constructor's body runs, so it keeps the file that was current before
  // the switch.
  const StResFile fBefore{CurResFile()};
};

int16_t Clamp(int64_t coordinate) { return ClampToPort(coordinate); }

// Pictures of the database that are higher than the rows show smaller.
IconSize SizeInRow(const HList& list, IconRef icon) {
  IconSize size = GetIconRefSize(icon);
  const int16_t room = list.view.rowHeight;
  const bool isOfDatabase = (icon & ~0xFFFF) == kStructurePictureIcon;
  if (!isOfDatabase || room <= 0 || size.height <= room) return size;
  // A picture 48 wide and 32 high in rows of 16 becomes 24 by 16. Very narrow ones keep at least
  // one pixel.
  size.width = std::max<int16_t>(static_cast<int16_t>(size.width * room / size.height), 1);
  size.height = room;
  return size;
}

void DrawIconInRow(const HList& list, IconRef icon, Point topLeft) {
  const IconSize size = SizeInRow(list, icon);
  // Comparing heights is enough, since SizeInRow never changes the width alone.
  if (size.height == GetIconRefSize(icon).height)
    return DrawIconRef(icon, topLeft, list.options.isEnabled);
  const Rect frame{topLeft.v, topLeft.h, Clamp(topLeft.v + size.height),
                   Clamp(topLeft.h + size.width)};
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  DrawPicture(gListServices.StructurePicture(static_cast<int16_t>(icon & 0xFFFF)), &frame);
}

IconRef ExpanderOf(const HList& list, bool isExpanded) {
  const IconRef usual = list.options.isMacStyle ? kTriangleExpander : kBoxExpander;
  // An expanded item adds 1, so an expander of the list's own needs its open icon at the next
  // number too.
  return (list.options.expander ? list.options.expander : usual) + isExpanded;
}

void FrameSelection(const Rect& area) {
  PenState before;
  GetPenState(&before);
  PenNormal();
  Pattern grey;
  PenPat(GetQDGlobalsGray(&grey));
  FrameRect(&area);
  SetPenState(&before);
}

void UseFont(const HList& list, uint8_t face) {
  TextFont(list.options.font);
  TextSize(list.options.size);
  TextFace(face);
}

void UseColors(const HList& list, const HListItem* item) {
  // Without an item these are the colours of the list itself, used to erase its ground. An item
  // without a colour of its own takes the list's text colour.
  const int32_t color = item ? HListGetItemColor(item, list) : kListTextColor;
  gListServices.SetColors(color == kListTextColor ? list.options.textColor : color,
                          list.options.backgroundColor);
}

bool HasRoomyRows(const HList& list) { return list.owner && list.owner->HasRoomyRows(); }

// Beside what each row keeps free at its edges.
int32_t MarginOf(const HList& list) {
  constexpr int32_t kRoomyMargin = 4;
  return HasRoomyRows(list) && list.options.isMacStyle ? kRoomyMargin : 0;
}

// How far the text of a row is from the edge where rows start.
int32_t IndentOf(const HList& list, int32_t level) {
  const int32_t indent = MarginOf(list) + level * HListGetIndentStep(list);
  if (!list.isTree) return MarginOf(list) + level * kPlainIndent;
  // The text starts after the expander's column: at level 1 with an expander width of 13 that is
  // 13 + 13 + 4 = 30, or in roomy Mac style 4 + 10 + 13 = 27.
  return indent + list.view.expanderWidth + (list.options.isMacStyle ? 0 : 4);
}

// Above zero the mark is a number to show, -1 is the check mark from the resources, and anything
// lower is a character by its negated code: -42 gives an asterisk. Zero gives no text.
VStr<255> MarkText(int16_t mark) {
  VStr<255> text;
  if (mark > 0) {
    text.AppendLong(mark);
  } else if (mark == -1) {
    if (VMacResFile* file = VEngine::GetHostResFile())
      file->GetString(text, kCheckMarkText.list, kCheckMarkText.item);
  } else if (mark < 0) {
    text.FromChar(static_cast<char>(-mark));
  }
  return text;
}

// One row on its way to the port.
class RowDrawing {
 public:
  // The row must exist, and the rows must not be rebuilt while this lives, as it keeps references
  // into them. It sets the port's font and colours and leaves it to the caller to put them back.
  RowDrawing(HList& list, int32_t row, bool isSelected)
      : fList(list),
        fRow(list.rows[row - 1]),
        fItem(*fRow.item),
        fIsEdited(list.editing.item.get() == &fItem),
        fIsSelected(isSelected),
        fIsRightToLeft(HListIsRightToLeft(list)),
        fPlace(HListGetRowRect(list, row)),
        fText(HListGetRowTextRect(list, row)) {
    UseFont(list, fItem.style);
    UseColors(list, &fItem);
  }

  void DrawGround() {
    if (!HasRoomyRows(fList)) return;
    // Keeps the colours that the constructor set for the text from being changed by the ground.
    const StPortColors own;
    const bool isLit = fIsSelected && fList.options.isEnabled;
    DrawRowGround(fPlace, isLit ? RowState::kSelected : RowState::kPlain);
  }

  void DrawTree() {
    if (!fList.isTree) return;
    // Lines go first, so that the expander covers the place where they meet.
    if (!fList.options.isMacStyle) DrawLines();
    if (HListGetChildren(fItem)) DrawExpander(false);
  }

  void DrawExpander(bool isPressed) {
    const int16_t top = Middle(fList.view.expanderHeight);
    const Rect& area = fList.view.rowArea;
    int32_t left = area.left + MarginOf(fList) + 2;
    if (!fList.options.isMacStyle) {
      // Here the expander stands on the vertical line of its level. With a step of 13, the line of
      // level 1 is 9 + 13 = 22 from the edge and the icon starts at 17.
      left = LineOf(fRow.level) - kHalfBox;
    } else if (fIsRightToLeft) {
      left = area.right - MarginOf(fList) - 2 - fList.view.expanderWidth;
    }
    DrawIconRef(ExpanderOf(fList, HListGetItemExpanded(&fItem, fList)), {top, Clamp(left)},
                fList.options.isEnabled, isPressed);
  }

  void DrawContent() {
    // An item that draws itself gets the place and the pen and does the rest, icon and mark
    // included. While it is edited it goes the usual way, so that the ground under the editor is
    // erased.
    if (fItem.draw && !fIsEdited) {
      fItem.draw({fList, fItem, fIsSelected, fText.area, fText.pen});
      return;
    }
    const IconSize icon = SizeInRow(fList, fItem.icon);
    if (icon.height) {
      // HListGetRowTextRect has kept the icon's width plus 3 free: 1 goes between icon and text, 2
      // to the outer side.
      const int32_t left = fIsRightToLeft ? fText.area.right + 1 : fText.area.left - icon.width - 1;
      DrawIconInRow(fList, fItem.icon, {Middle(icon.height), Clamp(left)});
    }
    DrawText();
  }

  void DrawText() {
    if (fIsEdited) {  // the editor shows it
      EraseRect(&fText.area);
      return;
    }
    // A disabled list shows its selected rows like the others.
    if (fIsSelected && fList.options.isEnabled) {
      DrawRowGround(fText.area, RowState::kSelected);
      if (!fList.options.isMacStyle) FrameSelection(fText.area);
    } else {
      EraseRect(&fText.area);
    }
    VStr<255> text;
    text.SetChars(fItem.text, kMacCharSet);
    Rect area = fText.area;
    (fIsRightToLeft ? area.right : area.left) += fIsRightToLeft ? -2 : 2;
    HListDrawRowText(text, area, fList, fIsRightToLeft);
    if (!fItem.mark) return;
    TextFace(kFacePlain);
    // The mark goes to the opposite edge of the whole row, in the plain face whatever the style of
    // the item.
    area = fPlace;
    const int32_t margin = MarginOf(fList) + 2;
    (fIsRightToLeft ? area.left : area.right) += fIsRightToLeft ? margin : -margin;
    HListDrawRowText(MarkText(fItem.mark), area, fList, !fIsRightToLeft);
  }

 private:
  static constexpr int32_t kHalfBox = 5, kFirstLine = 9;

  int16_t Middle(int32_t height) const {
    return Clamp(fPlace.top + (fList.view.rowHeight - height) / 2);
  }
  // Where the vertical line of a level stands.
  int32_t LineOf(int32_t level) const {
    const int32_t indent = kFirstLine + level * HListGetIndentStep(fList);
    const Rect& area = fList.view.rowArea;
    return fIsRightToLeft ? area.right - indent : area.left + indent;
  }
  // Not limited to port coordinates, as a next sibling may be far below the window; DrawVertical
  // cuts the line at the row's end.
  int64_t TopOf(int32_t row) const {
    return fList.view.rowArea.top + int64_t{fList.view.rowHeight} * (row - fList.view.top - 1);
  }

  void DrawLines() {
    PenState before;
    GetPenState(&before);
    PenNormal();
    constexpr Pattern kDots[] = {{{0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA}},
                                 {{0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55}}};
    // Patterns are fixed to the port, not to the rows. After scrolling by an odd number of pixels
    // the dots would no longer meet those already moved, so the other phase is taken: 3 rows of 17
    // make 51, which is odd.
    PenPat(&kDots[fList.view.rowHeight * fList.view.top & 1]);
    const int16_t middle = Middle(0), line = Clamp(LineOf(fRow.level));
    const int32_t reach = fList.view.expanderWidth - 6;
    MoveTo(line, middle);
    LineTo(Clamp(line + (fIsRightToLeft ? -reach : reach)), middle);
    // The last child's line ends at the middle of its row; otherwise it runs on through the row
    // towards the next sibling.
    DrawVertical(line, fPlace.top, fRow.nextSibling ? TopOf(fRow.nextSibling) : middle);
    // Ancestors that have siblings further down need their lines carried through this row. Parent
    // 0 ends the walk.
    for (int32_t parent = fRow.parent; parent; parent = fList.rows[parent - 1].parent) {
      const HListRow& ancestor = fList.rows[parent - 1];
      if (ancestor.nextSibling) DrawVertical(LineOf(ancestor.level), fPlace.top, fPlace.bottom);
    }
    SetPenState(&before);
  }

  void DrawVertical(int32_t h, int32_t from, int64_t to) const {
    MoveTo(Clamp(h), Clamp(from));
    LineTo(Clamp(h), Clamp(std::min<int64_t>(to, fPlace.bottom)));
  }

  HList& fList;
  const HListRow& fRow;
  HListItem& fItem;
  bool fIsEdited, fIsSelected, fIsRightToLeft;
  Rect fPlace;
  HListRowText fText;
};

// There must be an editor; HListDraw checks this and calls it after the rows, whose erasing would
// otherwise wipe it out.
void DrawEditor(const HList& list) {
  VFilteredTextEdit& editor = *list.editing.editor;
  VPainter painter(GetWindowPort(list.view.window));
  editor.Draw(painter);
  if (!list.options.drawsFocusRing) return;
  Rect place;
  VRect(editor).ToQDRect(place);
  DrawThemeFocusRect(&place, true);
}

void MeasureFont(HList& list) {
  const FontSaver font;
  UseFont(list, kFacePlain);
  FontInfo info;
  GetFontInfo(&info);
  HList::View& view = list.view;
  view.ascent = info.ascent;
  view.descent = info.descent;
  view.leading = info.leading;
  view.rowHeight = static_cast<int16_t>(info.ascent + info.descent + info.leading);
  constexpr int16_t kRoomyHeight = 20;
  const int16_t minimum =
      std::max(list.options.minimumRowHeight, HasRoomyRows(list) ? kRoomyHeight : int16_t{0});
  if (view.rowHeight >= minimum) return;
  // Half of the missing height goes below the baseline, the rest above. Ascent 12, descent 3 and
  // leading 1 make 16; for a minimum of 20 the descent becomes 5 and the leading 3, so the three
  // still add up to the row height.
  view.descent = static_cast<int16_t>(view.descent + (minimum - view.rowHeight) / 2);
  view.leading = static_cast<int16_t>(minimum - view.descent - view.ascent);
  view.rowHeight = minimum;
}

void MeasureExpander(HList& list) {
  const IconSize closed = GetIconRefSize(ExpanderOf(list, false));
  const IconSize open = GetIconRefSize(ExpanderOf(list, true));
  // The wider of both states counts, so that the text stays in place when an item opens.
  list.view.expanderWidth = static_cast<int16_t>(std::max(closed.width, open.width) + 4);
  list.view.expanderHeight = std::max(closed.height, open.height);
}

void CenterSelection(HList& list) {
  HList::View& view = list.view;
  view.top = 0;
  if (list.selectedRow <= view.visibleRows) return;
  const int32_t last = std::max(HListGetRowCount(list) - view.visibleRows, 0);
  // With 10 visible of 50 rows and row 30 selected, 25 rows are scrolled off and rows 26 to 35
  // show. For row 48 the limit of 40 applies, which leaves no empty space at the end.
  view.top = std::min(list.selectedRow - view.visibleRows / 2, last);
}

}  // namespace

bool HListIsRightToLeft(const HList& list) {
  return list.owner ? list.owner->IsRightToLeft() : GetIntlMgr()->IsRightToLeft();
}

int32_t HListGetIndentStep(const HList& list) {
  if (list.options.isMacStyle) return kPlainIndent;
  return std::max<int32_t>(list.view.expanderWidth, 1);
}

void HListSetupDisplay(HList& list, const HListDisplay& display) {
  HList::View& view = list.view;
  const StPort before;
  if (display.window) SetPortWindowPort(display.window);
  CGrafPtr port;
  GetPort(&port);
  view.window = display.window ? display.window : GetWindowFromPort(port);
  view.isPopUp = false;
  // Holds on to the item itself, as rebuilding the rows may give it another number.
  const Counted<HListItem> selected = Counted<HListItem>::Share(HListGetSelectedItem(list));
  // The measures come before the rest, since the visible rows are counted with the row height, and
  // the expander's width sets the indents.
  MeasureFont(list);
  MeasureExpander(list);
  view.frame = view.clickArea = view.rowArea = display.frame;
  InsetRect(&view.rowArea, 1, 1);
  HListRebuildIfNeeded(list);
  const int32_t height = view.rowArea.bottom - view.rowArea.top;
  // Rounded up, so a row that shows in part counts: a height of 100 with rows of 16 gives 7.
  view.visibleRows = (height + view.rowHeight - 1) / view.rowHeight;

  // The wish to centre holds for one display and is cleared as it is read.
  if (std::exchange(list.options.centersSelection, false)) {
    CenterSelection(list);
  } else if (selected) {
    if (!view.wasShown) view.top = 0;
    const int32_t top = view.top;
    list.scrollToken = view.wasShown ? selected.get() : nullptr;
    HListSelectItem(list, *selected, false, selected.get());
    if (view.top != top && view.window) gListServices.Invalidate(view.window, view.rowArea);
  } else {
    view.top = 0;
    // Row 0 means that nothing is selected.
    list.selectedRow = display.selectsFirst && HListGetRowCount(list) > 0 ? 1 : 0;
    HListMoveMark(list, 0, list.selectedRow);
  }
  if (view.window) HListPlaceScrollBar(list, display);
  view.wasShown = true;
  view.isOld = list.editing.isPending = false;
}

void HListMakePopUp(HList& list, const Rect& frame) {
  const Counted<HListItem> selected = Counted<HListItem>::Share(HListGetSelectedItem(list));
  list.view.isPopUp = true;
  list.view.scrollBar = nullptr;
  list.view.frame = list.view.clickArea = list.view.rowArea = frame;
  // Rebuilding may renumber the rows, so the selection is found again by its item afterwards.
  HListRebuildRows(list);
  list.selectedRow = HListGetItemRow(selected.get(), &list);
}

Rect HListGetRowRect(const HList& list, int32_t row) {
  const HList::View& view = list.view;
  // With rows of 16 from 1 on and 3 scrolled off, row 5 starts at 1 + 16 * (5 - 3 - 1) = 17. The
  // sum is made in 64 bits and then limited, so that rows far away don't wrap round into view.
  const int64_t top = view.rowArea.top + int64_t{view.rowHeight} * (row - view.top - 1);
  return {Clamp(top), view.rowArea.left, Clamp(top + view.rowHeight), view.rowArea.right};
}

HListRowText HListGetRowTextRect(const HList& list, int32_t row) {
  const HListItem* item = HListGetRowItem(&list, row);
  // A row that isn't there gives an empty area, which HListInvertSelection tests for.
  if (!item) return {};
  HListRowText text{HListGetRowRect(list, row), {}};
  int32_t indent = IndentOf(list, list.rows[row - 1].level);
  const IconSize icon = item->draw ? IconSize() : SizeInRow(list, item->icon);
  if (icon.height) indent += icon.width + 3;
  text.pen.v = Clamp(text.area.top + list.view.ascent + list.view.leading);
  if (!HListIsRightToLeft(list)) {
    text.area.left = Clamp(text.area.left + indent);
    text.pen.h = Clamp(text.area.left + 2);
    return text;
  }
  const FontSaver font;
  UseFont(list, item->style);
  const auto length = static_cast<int16_t>(item->text.size());
  text.area.right = Clamp(text.area.right - indent);
  // The pen stands at the left end of the text even here, so the text must be measured in the
  // item's own style.
  text.pen.h = Clamp(text.area.right - 2 - TextWidth(item->text.data(), 0, length));
  return text;
}

void HListDraw(HList& list) {
  const QListResSwitcher pictures(list);
  HListRebuildIfNeeded(list);
  if (list.view.isPopUp) return HListDrawPopUp(list);
  const StNormalizeDrawingState normal;
  ClipSaver clip;
  clip.ClipTo(list.view.rowArea);
  UseColors(list, nullptr);
  EraseRect(&list.view.rowArea);
  for (int32_t row = list.view.top + 1; row <= list.view.top + list.view.visibleRows; ++row) {
    if (const HListItem* item = HListGetRowItem(&list, row)) {
      HListDrawRow(list, row, HListIsItemSelected(*item, list));
    }
  }
  if (list.editing.editor) DrawEditor(list);
  // Comes last, so that it lies over the rows and the editor alike.
  if (!list.options.isEnabled) gListServices.DrawDisabled(list.view.rowArea);
}

void HListDrawRow(HList& list, int32_t row, bool isSelected) {
  if (!HListGetRowItem(&list, row)) return;
  // These undo what RowDrawing does to the font, the colours and the clipping.
  const FontSaver font;
  const StPortColors colours;
  ClipSaver clip;
  clip.ClipTo(list.view.rowArea);
  RowDrawing drawing(list, row, isSelected);
  drawing.DrawGround();
  drawing.DrawTree();
  drawing.DrawContent();
}

void HListRedrawRow(HList& list, int32_t row, bool isSelected) {
  const HListItem* item = HListGetRowItem(&list, row);
  if (!item || !list.options.isEnabled) return;
  const QListResSwitcher pictures(list);
  const StNormalizeDrawingState normal;
  // Items that draw themselves don't get their ground erased by RowDrawing, so it is done here;
  // HListDraw has erased the whole area beforehand.
  if (item->draw) {
    const Rect place = HListGetRowRect(list, row);
    ClipSaver clip;
    clip.ClipTo(list.view.rowArea);
    UseColors(list, item);
    EraseRect(&place);
  }
  // While the selection is being extended, rows that already belong to it stay lit.
  HListDrawRow(list, row, isSelected || (list.isExtending && item->isSelected));
}

// The caller must release the image; null means that it couldn't be made. The offset says how far
// the row is below the image's top: row 5 with 3 scrolled off and rows of 16 gives 16.
CGImage* HListMakeDragImage(HList& list, int32_t row, int32_t& offset) {
  const Rect area = list.view.rowArea;
  offset = list.view.rowHeight * (row - list.view.top - 1);
  const OwnedWorld world = MakeWorld(area, 32);
  if (!world) return nullptr;
  const StPort port(world.get());
  const QListResSwitcher pictures(list);
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  EraseRect(&area);
  for (int32_t shown = list.view.top + 1; shown <= list.view.top + list.view.visibleRows; ++shown) {
    const HListItem* item = HListGetRowItem(&list, shown);
    // Selected rows are drawn as if they weren't, so the image has no highlight; the others stay
    // blank.
    if (item && HListIsItemSelected(*item, list)) HListDrawRow(list, shown, false);
  }
  const PixMapHandle pixels = GetGWorldPixMap(world.get());
  CGImageRef image = nullptr;
  CreateCGImageFromPixMaps(pixels, pixels, &image);
  return image;
}

void HListInvertSelection(const HList& list) {
  const HListRowText text = HListGetRowTextRect(list, list.selectedRow);
  if (!list.options.isEnabled || EmptyRect(&text.area)) return;
  ClipSaver clip;
  clip.ClipTo(list.view.rowArea);
  InvertRectHilite(text.area);
}

void HListDrawRowText(const VString& text, const Rect& area, const HList& list, bool atRight) {
  FontInfo font;
  GetFontInfo(&font);
  // Centres the line in the area by the port's current font, which the caller must have set: a
  // font 16 high in 20 starts 2 down.
  const int32_t height = font.ascent + font.descent + font.leading;
  const VRect line(area.left, area.top + (area.bottom - area.top - height) / 2,
                   area.right - area.left, height);
  DrawTextValueInRect(nullptr, text, line,
                      {.horizontal = atRight ? kAlignEnd : kAlignStart,
                       .truncates = !list.owner || list.owner->DrawsInTheme()});
}

void HListDrawPopUp(HList& list) {
  Rect box = list.view.frame;
  box.right -= 2;
  box.bottom -= 2;
  const StNormalizeDrawingState normal;
  const FontSaver font;
  Rect shadow = box;
  OffsetRect(&shadow, 1, 1);
  // The shadow lies one pixel right and down. Erasing the box over it leaves just its right and
  // bottom edges, so the order matters.
  PaintRect(&shadow);
  EraseRect(&box);
  FrameRect(&box);
  InsetRect(&box, 1, 1);
  const HListItem* item = HListGetSelectedItem(list);
  if (!item) return;
  ClipSaver clip;
  clip.ClipTo(box);
  UseFont(list, kFacePlain);
  VStr<31> text;
  text.SetChars(item->text, kMacCharSet);
  const bool atRight = HListIsRightToLeft(list);
  (atRight ? box.right : box.left) += atRight ? -2 : 2;
  HListDrawRowText(text, box, list, atRight);
}

ExpanderPress HListTrackExpander(HList& list, int32_t row, Point local) {
  Rect place = HListGetRowRect(list, row);
  if (HListIsRightToLeft(list)) {
    place.left = Clamp(place.right - MarginOf(list) - list.view.expanderWidth + 2);
    place.right -= 2;
  } else {
    // The whole height of the row takes the press, not just the icon. The right edge is worked out
    // before the left one moves; without a margin, a width of 13 gives 2 to 11.
    place.right = Clamp(place.left + MarginOf(list) + list.view.expanderWidth - 2);
    place.left += 2;
  }
  if (!PtInRect(local, &place)) return ExpanderPress::kBeside;
  const auto draw = [&](bool isPressed) {
    const FontSaver font;
    const StPortColors colours;
    ClipSaver clip;
    clip.ClipTo(list.view.rowArea);
    RowDrawing(list, row, false).DrawExpander(isPressed);
  };
  bool isInside = true;
  draw(true);
  while (TrackMouseInWindow(list.view.window, local)) {
    // Redraws only when the mouse crosses the edge, which avoids flicker while it is held.
    if (isInside == static_cast<bool>(PtInRect(local, &place))) continue;
    isInside = !isInside;
    draw(isInside);
  }
  // Ends unpressed wherever the mouse was released; expanding the item is left to the caller, who
  // learns from the result whether it was on the expander.
  draw(false);
  return isInside ? ExpanderPress::kReleasedOn : ExpanderPress::kReleasedOff;
}

}  // namespace zv
