/*
 * Shows the flat tree of ATreeView as a list with one or two columns, and turns clicks, keys and
 * edit commands into calls of virtual methods that derived classes fill in. Items count from 0 but
 * cells from 1, so the code adds or takes away 1 wherever it passes between them. The selection is
 * a row number, which has to be moved along when rows come or go. One cell at a time can be
 * edited: EditCell puts an editor into it, and EndEdit takes the editor out and offers the text to
 * TakeEdit.
 */
#include "design/debugger/aview/tree_list_view.h"

#include <algorithm>
#include <cstdlib>

#include "design/debugger/aview/control_views.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_events.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/controls/look/row_colours.h"
#include "toolbox/core/keys.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/window_help.h"
#include "toolbox/system/files/clipboard.h"
#include "toolbox/views/cells/cell_editor.h"
#include "toolbox/views/drag/dragger.h"
#include "toolbox/views/frames/held_mouse.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr int32_t kRowHeight = 18, kIndent = 14, kOpener = 14, kIcon = 18, kMargin = 4;
constexpr int32_t kLineColor = 0xE6E6E6;

// Points to the right, or down when the row is open.
void DrawOpener(VPainter& painter, int32_t x, int32_t y, bool isOpen) {
  // Five lines, each shorter by one pixel at both ends. For an open row they run from 9 pixels
  // wide at y - 2 to a single point at y + 2.
  constexpr int32_t kHalf = 4;
  painter.SetLineWidth(1);
  painter.SetLinePattern(kPatternSolid);
  painter.SetLineColorIndex(kGreyTextRole);
  for (int32_t i = 0; i <= kHalf; ++i) {
    if (isOpen)
      painter.DrawLine(x - kHalf + i, y - 2 + i, x + kHalf - i, y - 2 + i);
    else
      painter.DrawLine(x + i - 2, y - kHalf + i, x + i - 2, y + kHalf - i);
  }
}

// Ends of lines as the sign for them.
std::string OneLine(std::string text) {
  constexpr char kLineEnd = '\xA6';
  std::ranges::replace(text, '\r', kLineEnd);
  std::ranges::replace(text, '\n', kLineEnd);
  return text;
}

}  // namespace

class ATreeListView::ColumnDragger final : public VDragger {
 public:
  // Remembers the width of the names at the start. Each move is measured from the point of the
  // press, so rounding does not add up while dragging.
  ColumnDragger(ATreeListView& list, const VClic& click)
      : VDragger(list.GetHeaderStrip(), click), fList(list), fBefore(list.GetColumnWidth(1)) {}

 protected:
  void TrackMove(int32_t, int32_t) override {
    // At least 1, because it is the divisor below. With columns of 100 and 100, a drag by 30 gives
    // 130 * 100 / 200 = 65 percent.
    const int32_t whole = std::max(fList.GetColumnWidth(1) + fList.GetColumnWidth(2), 1);
    fList.SetNameShare((fBefore + CurrentPoint().GetX() - StartPoint().GetX()) * 100 / whole);
  }

 private:
  ATreeListView& fList;
  const int32_t fBefore;
};

ATreeListView::ATreeListView(VView* parent, std::string nameTitle, std::string valueTitle)
    : VCellView(parent), fTitles{std::move(nameTitle), std::move(valueTitle)} {
  constexpr int32_t kHeaderHeight = 18;
  // Asks the member, since the parameter has been moved from by now.
  InsertColumns(1, fTitles[1].empty() ? 1 : 2);
  SetRowHeight(kRowHeight);
  ShowHeaders(true, kHeaderHeight);
  ShowScrollBars(true, false);
  SetActive(true);
}

// --- Rows ---

// The selected item stays so when others come or go above it.
void ATreeListView::SetItems(std::vector<TreeItem> items) {
  // A copy, because SetAll replaces the items it is compared with. With no selection its name is
  // empty, and the search below is skipped.
  const TreeItem selected = fItems.Has(fSelected) ? fItems.At(fSelected) : TreeItem();
  // The new items are in place even then, with their ids and data; there is just nothing to
  // redraw.
  if (!fItems.SetAll(std::move(items))) return;
  const auto isSelected = [&](int32_t row) {
    const TreeItem& item = fItems.At(row);
    return item.name == selected.name && item.depth == selected.depth;
  };
  // The old row is tried first. Among several items with the same name and depth the selection
  // thus stays where it is, and does not jump to the first of them.
  if (!selected.name.empty() && !(fItems.Has(fSelected) && isSelected(fSelected))) {
    int32_t row = 0;
    while (row < fItems.GetCount() && !isSelected(row)) ++row;
    if (fItems.Has(row)) fSelected = row;
  }
  ItemsChanged();
}

void ATreeListView::ItemsChanged() {
  // When nothing took the place of the selected row, the last row is selected. In an empty list
  // this gives -1, which also stands for no selection.
  if (!fItems.Has(fSelected)) fSelected = std::min(fSelected, fItems.GetCount() - 1);
  SetRowCount(fItems.GetCount());
  GetCellArea().Refresh(Redraw::kLater);
}

void ATreeListView::SelectRow(int32_t row) {
  if (std::exchange(fSelected, row) != row) GetCellArea().Refresh(Redraw::kLater);
  // Scrolls even if the row was selected already, as it may have been moved out of sight since.
  if (fItems.Has(row)) ScrollCellIntoView(0, row + 1);
}

void ATreeListView::SetOpen(int32_t row, bool open) {
  if (!fItems.Has(row) || !fItems.At(row).canOpen || fItems.At(row).isOpen == open) return;
  // An open editor belongs to a row number, and the numbers below this row are about to change.
  EndEdit(true);
  const int32_t before = fItems.GetCount();
  std::vector<TreeItem> children;
  // When closing, the list stays empty, and SetChildren with no children removes the branch.
  if (open) children = GetChildren(row);
  fItems.At(row).isOpen = open;
  fItems.SetChildren(row, std::move(children));
  const int32_t added = fItems.GetCount() - before;
  // Keeps the selection on its item. Opening row 2 with 3 children moves a selected row 5 to 8.
  // Closing it again moves 8 back to 5, while a selected child, say row 4, would come to 1 and
  // goes to row 2 itself instead.
  if (fSelected > row) fSelected = fSelected + added > row ? fSelected + added : row;
  ItemsChanged();
}

void ATreeListView::SetAllOpen(bool open) {
  // The count is asked anew on each pass, because SetOpen changes it. Children that were just
  // inserted are deeper than 0 and are passed over.
  for (int32_t row = 0; row < fItems.GetCount(); ++row)
    if (fItems.At(row).depth == 0) SetOpen(row, open);
}

// "name" or "name=value", or the beginning of these.
bool ATreeListView::FindRow(PView name, Rect& inWindow) {
  const FramePlace place = GetCellArea().GetPlace();
  VRect found(0, 0, place.width, place.height);
  if (!name.empty()) {
    const auto isMeant = [&](int32_t row) {
      const TreeItem& item = fItems.At(row);
      // For an item "size" with the value "12", the names "si", "size" and "size=1" all match. The
      // first matching row wins, so a short name may find an earlier row that merely begins like
      // it.
      return (item.name + "=" + item.value).starts_with(name);
    };
    int32_t row = 0;
    while (row < fItems.GetCount() && !isMeant(row)) ++row;
    if (row == fItems.GetCount()) return false;
    // Scrolled first, since the rectangle of the cell depends on what is in sight.
    ScrollCellIntoView(0, row + 1);
    found = GetCellRect(kNameColumn, row + 1);
  }
  found.SetPosition(found.GetX() + place.originH, found.GetY() + place.originV);
  found.ToQDRect(inWindow);
  return true;
}

// --- Columns ---

void ATreeListView::SetNameShare(int32_t percent) {
  constexpr int32_t kLeast = 10, kMost = 90;
  // Neither column can be dragged away altogether.
  fNameShare = std::clamp(percent, kLeast, kMost);
  LayOutColumns();
}

void ATreeListView::LayOutColumns() {
  const int32_t width = GetCellArea().GetWidth();
  const int32_t names = GetColumnCount() == 1 ? width : width * fNameShare / 100;
  SuspendRedraw();
  SetColumnWidth(kNameColumn, names);
  // The values get the rest and not a percentage of their own, so no pixel is lost by rounding:
  // 301 at 33 percent gives 99 and 202.
  if (GetColumnCount() > 1) SetColumnWidth(kValueColumn, width - names);
  ResumeRedraw();
}

void ATreeListView::SetSize(int32_t width, int32_t height, Redraw redraw) {
  if (width == GetWidth() && height == GetHeight()) return;
  VCellView::SetSize(width, height, redraw);
  LayOutColumns();
}

// --- Drawing ---

void ATreeListView::BeginDrawCells(VPainter& painter, const VRect& area) {
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kFieldRole);
  painter.FillRect(area);
}

int32_t ATreeListView::TextLeft(const TreeItem& item) const {
  // Room for the triangle is kept in all rows as soon as one item can open, so that names of the
  // same depth line up. At depth 1 with a triangle and an icon the text begins at 4 + 14 + 14 + 18
  // = 50.
  const int32_t opener = fItems.HasOpeners() ? kOpener : 0;
  return kMargin + item.depth * kIndent + opener + (item.icon ? kIcon : 0);
}

void ATreeListView::DrawCells(VPainter& painter, int32_t column, int32_t firstRow,
                              int32_t lastRow) {
  // The view may ask for more rows than there are items; drawing stops at the first row without
  // one.
  for (int32_t row = firstRow; row <= lastRow && fItems.Has(row - 1); ++row)
    DrawItem(painter, fItems.At(row - 1), column, GetCellRect(column, row), row - 1 == fSelected);
}

void ATreeListView::DrawItem(VPainter& painter, const TreeItem& item, int32_t column,
                             const VRect& cell, bool isSelected) {
  // The selection looks different without the focus, which is why TakeFocus and LoseFocus redraw
  // the list.
  const RowState state = !isSelected  ? RowState::kPlain
                         : HasFocus() ? RowState::kSelected
                                      : RowState::kSelectedBehind;
  const RowColours colours = GetRowColours(state);
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColor(LongFromRGB(colours.ground));
  painter.FillRect(cell);
  painter.SetLineWidth(1);
  painter.SetLinePattern(kPatternSolid);
  painter.SetLineColor(kLineColor);
  painter.DrawLine(cell.GetX(), cell.GetBottom() - 1, cell.GetRight(), cell.GetBottom() - 1);

  painter.SetFontByIndex(kSmallFont);
  painter.SetBold(item.isTitle);
  // Not in a selected row, where the text has to keep the colour that goes with the ground of the
  // selection.
  const bool isGrey = item.isDimmed && column == kValueColumn && !isSelected;
  painter.SetTextColorRGB(LongFromRGB(colours.text));
  if (isGrey) painter.SetTextColorIndex(kGreyTextRole);
  int32_t left = cell.GetX() + kMargin;
  if (column == kNameColumn) {
    left = cell.GetX() + TextLeft(item);
    // The middle of the strip that CellsClicked takes for the triangle. Both begin at kMargin +
    // depth * kIndent and have to change together.
    const int32_t opener = cell.GetX() + kMargin + item.depth * kIndent + kOpener / 2 - 1;
    if (item.canOpen) DrawOpener(painter, opener, cell.GetY() + kRowHeight / 2, item.isOpen);
    PlotDebuggerIcon(painter, {left - kIcon, cell.GetY(), kIcon - 2, kRowHeight}, item.icon);
  }
  const std::string& text = column == kNameColumn ? item.name : item.value;
  // Deep rows in a narrow column may begin beyond the right edge, hence the width of at least 0.
  // GetTip counts with the same 2 pixels at the end.
  const VRect place(left, cell.GetY(), std::max(cell.GetRight() - left - 2, 0), kRowHeight - 1);
  painter.DrawTextInRect(VText(PView(OneLine(text))), kAlignStart, kAlignCenter, place, true);
  painter.SetBold(false);
}

void ATreeListView::DrawColumnHeader(VPainter& painter, int32_t column, const VRect& header) {
  const std::string title = column == 0 ? std::string() : fTitles[column - 1];
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kFaceRole);
  painter.FillRect(header);
  painter.SetLineWidth(1);
  painter.SetLinePattern(kPatternSolid);
  painter.SetLineColorIndex(kShadowEdgeRole);
  painter.DrawLine(header.GetX(), header.GetBottom() - 1, header.GetRight(),
                   header.GetBottom() - 1);
  if (column == kValueColumn)
    painter.DrawLine(header.GetX(), header.GetY() + 3, header.GetX(), header.GetBottom() - 4);
  // While a cell is edited the focus is with the editor, but the list should still look like the
  // one in use.
  if (fIsTarget || IsEditing() || HasFocus())
    DrawFocusLine(painter, *this,
                  {header.GetX(), header.GetBottom() - kFocusLine, header.GetWidth(), kFocusLine});
  painter.SetFontByIndex(kSmallFont);
  painter.SetBold(false);
  painter.SetTextColorIndex(kTextRole);
  const VRect place(header.GetX() + kMargin, header.GetY(), header.GetWidth() - 2 * kMargin,
                    header.GetHeight() - 1);
  painter.DrawTextInRect(VText(PView(title)), kAlignStart, kAlignCenter, place, true);
}

// --- Mouse ---

void ATreeListView::CellsClicked(int32_t column, int32_t row, VClic& click) {
  if (click.IsReleased()) return;
  // Ending an edit, taking the focus and dragging can run code that does away with this list. self
  // is asked after them, before members are used again.
  const FrameRef self(this);
  EndEdit(true);
  if (self) RequestFocus();
  if (!self) return;
  --row;
  // A click below the last item selects nothing, and a double click there is told to OpenRow as
  // -1.
  if (!fItems.Has(row)) row = -1;
  SelectRow(row);
  if (click.IsSecondary()) {
    Point mouse;
    GetGlobalMouse(&mouse);
    return PopUpMenu(mouse);
  }
  if (row < 0) {
    if (click.IsDoubleClick()) OpenRow(-1);
    return;
  }
  const TreeItem& item = fItems.At(row);
  const int32_t inCell = click.GetX() - GetCellRect(column, row + 1).GetX();
  const int32_t opener = kMargin + item.depth * kIndent;
  // At depth 1 this is the strip from 18 to 31. It is tested before double clicks, so two quick
  // clicks on the triangle open and close the row and do not edit it. With the Option key all
  // outermost rows follow the state this one gets.
  if (column == kNameColumn && item.canOpen && inCell >= opener && inCell < opener + kOpener)
    return click.HasOptionKey() ? SetAllOpen(!item.isOpen) : SetOpen(row, !item.isOpen);
  const bool isOnIcon = column == kNameColumn && item.icon && inCell < TextLeft(item);
  if (isOnIcon && IconClicked(row)) return;
  if (!click.IsDoubleClick()) {
    // A press that became a drag does not count as choosing the row.
    if (!DragText(row, click) && self) RowSelected(row);
    return;
  }
  if (item.isTitle && item.canOpen) return SetOpen(row, !item.isOpen);
  const auto cell = static_cast<Column>(column);
  if (MayEdit(row, cell))
    EditCell(row, cell);
  else
    OpenRow(row);
}

// False: the mouse stayed where it was pressed.
bool ATreeListView::DragText(int32_t row, const VClic& click) {
  if (!HasMovedAway(GetCellArea(), click)) return false;
  // The cell is first moved into the window by the origin of the cell area, then onto the screen
  // by the corner of the window's content.
  const FramePlace place = GetCellArea().GetPlace();
  VRect outline = GetCellRect(kNameColumn, row + 1);
  outline.SetPosition(outline.GetX() + place.originH, outline.GetY() + place.originV);
  Rect global;
  outline.ToQDRect(global);
  const Rect content = GetWindowGlobalBounds(GetWindowRef());
  OffsetRect(&global, content.left, content.top);
  return MakeDrag(row)->Run(click, nullptr, {}, global);
}

std::unique_ptr<DataDrag> ATreeListView::MakeDrag(int32_t row) {
  return std::make_unique<DataDrag>(VText(PView(GetRowText(row))));
}

void ATreeListView::CopyRow(int32_t row) { PutClipboardText(VText(PView(GetRowText(row)))); }

void ATreeListView::ColumnHeaderClicked(int32_t, VClic& click) {
  if (click.IsReleased() || GetColumnCount() < 2) return;
  // The only edge that can be dragged is the one between the names and the values.
  if (GetColumnEdgeAt(click.GetX()) == kNameColumn) ColumnDragger(*this, click).Run();
}

// What is cut off.
bool ATreeListView::GetTip(VString& text) {
  int32_t h, v;
  GetCellArea().GetMouseLocal(h, v);
  const int32_t row = GetRowAt(v) - 1, column = GetColumnAt(h);
  if (!fItems.Has(row) || column < 1 || v < 0) return false;
  const TreeItem& item = fItems.At(row);
  const std::string& whole = column == kNameColumn ? item.name : item.value;
  VPainter* painter = GetPainter();
  if (!painter) return false;
  painter->SetFontByIndex(kSmallFont);
  // The same left edge and spare pixels as in DrawItem, so a tip comes up when the text is wider
  // than the room it has there.
  const int32_t needed = static_cast<int32_t>(painter->GetTextWidth(whole)) +
                         (column == kNameColumn ? TextLeft(item) : kMargin) + 2;
  ReleasePainter();
  if (needed <= GetColumnWidth(column)) return false;
  // A Pascal string holds 255 characters at most.
  text.FromPString(PView(whole).substr(0, 255));
  return true;
}

// --- Keys ---

KeyResult ATreeListView::HandleKey(VKeySwitch& key) {
  const int16_t code = key.GetKey();
  // Keys with Command are left to others, and while a cell is edited its keys must not move the
  // selection.
  if (key.HasCommandKey() || IsEditing()) return kKeyNotUsed;
  if (MoveByKey(code)) return kKeyUsed;
  switch (code) {
    case kReturnKey:
    case kEnterKey: {
      const int32_t row = fSelected;
      if (fItems.Has(row) && MayEdit(row, kValueColumn))
        EditCell(row, kValueColumn);
      else
        OpenRow(row);
      return kKeyUsed;
    }
    case kDeleteKey:
    case kForwardDeleteKey:
      if (fItems.Has(fSelected) && MayDelete(fSelected)) DeleteRow(fSelected);
      return kKeyUsed;
    default: return SelectByTyping(key) ? kKeyUsed : VCellView::HandleKey(key);
  }
}

bool ATreeListView::SelectByTyping(const VKeySwitch& key) {
  const bool isText = key.GetCharacter() > ' ' && key.GetKey() < kLeftKey;
  if (!isText) return false;
  const auto nameOf = [this](int32_t row, VString& text) {
    text.FromPString(PView(fItems.At(row - 1).name).substr(0, 255));
    return true;
  };
  const int32_t found = fTyped.FindRow(fItems.GetCount(), nameOf, key.GetCharCode());
  // The key counts as used even if no name fits, so it does not go on to the base class.
  if (found == 0) return true;
  SelectRow(found - 1);
  RowSelected(fSelected);
  return true;
}

bool ATreeListView::MoveByKey(int16_t code) {
  // One row less than is visible, so that a row of the old page stays in sight, but at least 1 so
  // the keys still move in a very low list.
  const int32_t last = fItems.GetCount() - 1, page = std::max(GetVisibleRowCount() - 1, 1);
  if (last < 0) return false;
  const auto go = [&](int32_t row) {
    // With nothing selected, both Up (-2) and Down (0) end at row 0. At either end of the list
    // RowSelected is called again for the same row.
    SelectRow(std::clamp(row, 0, last));
    RowSelected(fSelected);
    return true;
  };
  switch (code) {
    case kUpKey: return go(fSelected - 1);
    case kDownKey: return go(fSelected + 1);
    case kPageUpKey: return go(fSelected - page);
    case kPageDownKey: return go(fSelected + page);
    case kHomeKey: return go(0);
    case kEndKey: return go(last);
    case kRightKey:
      if (!fItems.Has(fSelected)) return false;
      // The first row inside directly follows its parent, so one step down enters the branch.
      if (fItems.At(fSelected).isOpen) return go(fSelected + 1);
      SetOpen(fSelected, true);
      return true;
    case kLeftKey:
      if (!fItems.Has(fSelected)) return false;
      // A closed or plain row leads to its parent first. An open one is closed, and at the
      // outermost level the key is used up without moving.
      if (!fItems.At(fSelected).isOpen && fItems.At(fSelected).depth > 0)
        return go(fItems.GetParent(fSelected));
      SetOpen(fSelected, false);
      return true;
    default: return false;
  }
}

void ATreeListView::TakeFocus() {
  VCellView::TakeFocus();
  // Gives the arrow keys a place to start from. RowSelected is not called, since the user has not
  // chosen the row.
  if (fSelected < 0 && fItems.GetCount() > 0) fSelected = 0;
  Refresh(Redraw::kLater);
}

void ATreeListView::LoseFocus(VFrame* next) {
  VCellView::LoseFocus(next);
  Refresh(Redraw::kLater);
}

void ATreeListView::ShowAsTarget(bool isTarget) {
  if (std::exchange(fIsTarget, isTarget) != isTarget) Refresh(Redraw::kLater);
}

// --- Editing ---

std::string ATreeListView::GetEditedText(int32_t row, Column column) {
  return column == kNameColumn ? fItems.At(row).name : fItems.At(row).value;
}

void ATreeListView::EditCell(int32_t row, Column column, const std::string& begun) {
  if (!fItems.Has(row) || !MayEdit(row, column)) return;
  // Comes before fTextBefore, fEditRow and fEditColumn are set, because EndEdit still needs those
  // of the earlier edit.
  EndEdit(true);
  SelectRow(row);
  // The text of the cell even when `begun` is given. If "10" is edited with "5" typed already,
  // Return at once still differs from it and assigns "5".
  fTextBefore = GetEditedText(row, column);
  fEditRow = row;
  fEditColumn = column;
  auto* editor = new VCellEditor(*this, [this](bool takes) { EndEdit(takes); });
  editor->SetNextKeyHandler(this);
  fEditor = editor;
  const VRect cell = GetCellRect(column, row + 1);
  editor->SetSize(cell.GetWidth(), cell.GetHeight(), Redraw::kNone);
  SetCell(column, row + 1, editor);
  editor->GetText().SetText(VText(PView(begun.empty() ? fTextBefore : begun)));
  editor->GetText().SetModified(false);
  editor->RequestFocus();
  if (!begun.empty()) editor->GetText().SetSelection(INT32_MAX, INT32_MAX);
}

// Nothing is assigned when nothing was typed: what shows may be less than the value.
bool ATreeListView::EndEdit(bool takes) {
  if (!fEditor) return true;
  // Cleared before anything else happens. Taking the editor out can end the edit once more through
  // its callback, and that second call then returns at the top.
  auto* editor = static_cast<VCellEditor*>(std::exchange(fEditor, FrameRef()).get());
  const bool hadFocus = editor->HasFocus();
  VText typed;
  // Text and focus are read while the editor is still in its cell; SetCell with null removes it
  // below.
  editor->GetText().GetText(typed);
  const ByteView bytes(typed);
  const std::string text{std::string_view(bytes)};
  const int32_t row = std::exchange(fEditRow, -1);
  const FrameRef self(this);
  SetCell(fEditColumn, row + 1, nullptr);
  if (self && hadFocus) RequestFocus();
  // The row may be gone by now, and then there is nothing to assign the text to.
  if (!self || !fItems.Has(row)) return true;
  // The order matters: TakeEdit is asked only when the edit was confirmed and the text has
  // changed. A cancelled edit skips it but still reaches EditEnded.
  const bool isRefused = takes && text != fTextBefore && !TakeEdit(row, fEditColumn, text);
  if (isRefused) SysBeep(1);
  if (!self) return !isRefused;
  EditEnded(row);
  GetCellArea().Refresh(Redraw::kLater);
  return !isRefused;
}

int32_t ATreeListView::GetEditState() {
  // Pasting needs no selected row, unlike the other commands.
  int32_t state = CanPaste() ? EditBit(kEditPaste) : 0;
  if (!fItems.Has(fSelected)) return state;
  state |= EditBit(kEditCopy);
  if (MayDelete(fSelected)) state |= EditBit(kEditCut) | EditBit(kEditClear);
  return state;
}

intptr_t ATreeListView::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  const bool isEdit = message >= kEditUndo && message <= kEditSelectAll;
  // A command that is not available is answered as handled, so it goes no further. This also keeps
  // Copy, Cut and Clear from running on a row that does not exist.
  if (isEdit && !(GetEditState() & EditBit(static_cast<EditCommand>(message)))) return 1;
  switch (message) {
    case kEditCopy: CopyRow(fSelected); return 1;
    case kEditCut:
      CopyRow(fSelected);
      DeleteRow(fSelected);
      return 1;
    case kEditClear: DeleteRow(fSelected); return 1;
    case kEditPaste: Paste(); return 1;
    default: return VCellView::HandleMessage(sender, message, parameter);
  }
}

}  // namespace zv
