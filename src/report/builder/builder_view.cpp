/*
 * Draws the report as a grid below a ruler and turns clicks, keys, typing and drags into changes
 * of the area. Rebuild lays out the grid from the report, and drawing, hit tests and scrolling
 * then read this layout, shifted by GridOrigin. Columns and rows are those of the grid, with names
 * at 0, so the report's column is one less. One cell at a time can have an edit frame; clicks and
 * changes of the selection store its text first, since it belongs to the cell it was opened for.
 */
#include "report/builder/builder_view.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory>
#include <utility>

#include "report/builder/builder_commands.h"
#include "report/builder/format_menu.h"
#include "report/builder/ruler.h"
#include "report/outputs/page_output.h"
#include "report/outputs/report_text.h"
#include "report/run/report_values.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/core/keys.h"
#include "toolbox/graphics/geometry/color_icon.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/views/cells/cell_view.h"
#include "toolbox/views/drag/dragger.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr int32_t kDesk = 0xEFEFEF, kNameGround = 0xF7F7F7, kNameInk = 0x505050, kLines = 0xD4D4D4,
                  kSelectedGround = 0xFFEBD6, kSelectedFrame = 0xD77800, kHiddenInk = 0xB4B4B4,
                  kPageEdge = 0x3C3CE0;
// The margin beside the text of a cell, and the empty desk that can be scrolled into view behind
// the last column and row.
constexpr int32_t kInside = 5, kBeyondLast = 40;

const VIcon* StatisticIcon(int index) {
  constexpr int16_t kFirstIcon = 14933;
  // Made when first drawn and kept from then on. The index is the bit of the statistic, the same
  // that StatisticOf sets for the commands.
  static std::array<std::unique_ptr<VIcon>, kQRStatistics> icons;
  std::unique_ptr<VIcon>& icon = icons[static_cast<size_t>(index)];
  if (!icon)
    icon = std::make_unique<VIcon>(VEngine::GetHostResFile(),
                                   static_cast<int16_t>(kFirstIcon + index));
  return icon.get();
}

CQR_FontInfo NameFont() { return {.color = kNameInk}; }

void PaintBox(VPainter& painter, const VRect& box, int32_t color, int32_t pattern = kPatternSolid) {
  painter.SetFillPattern(pattern);
  painter.SetFillColor(color);
  painter.PaintRectCoords(box.GetX(), box.GetY(), box.GetWidth(), box.GetHeight());
}

}  // namespace

// --- The report ---

CQR_BuilderView::CQR_BuilderView(VView* parent, QRArea& area) : VScrolledView(parent), fArea(area) {
  VFrame::SetActive(true);
}

void CQR_BuilderView::Rebuild() {
  // The grid comes first, because the content size, the scroll bars and the place of an open
  // editor follow from its measures.
  fGrid.Build(fArea, fSamples);
  // 0 for outputs without pages, which keeps Draw from showing a page edge.
  fPageWidth = HasPages(fArea.report.output.kind) ? GetReportPageWidth(fArea.report) : 0;
  SetContentSize(fGrid.Width() + kBeyondLast, ReportRulerHeight() + fGrid.Height() + kBeyondLast);
  HandleMessage(this, kLayOutScrollBars, static_cast<intptr_t>(Redraw::kLater));
  PlaceEditor();
  Refresh(Redraw::kLater);
}

void CQR_BuilderView::SelectionChanged() {
  StoreEditedCell();
  const QRSelection& selection = fArea.selection;
  const bool isOneColumn = selection.firstColumn == selection.lastColumn;
  // Several columns at once don't scroll: after a click on the name of a line the view would
  // otherwise jump back to the left.
  if (!selection.IsEmpty() && isOneColumn) ScrollToCell(selection.firstColumn, selection.firstRow);
  Refresh(Redraw::kLater);
}

// --- Places ---

VPoint CQR_BuilderView::GridOrigin() const {
  // Where the corner of the grid lies in the view. With a ruler of 20, scrolled 30 to the right
  // and 50 down, that is -30, -30.
  return {static_cast<int32_t>(-GetScrollH()),
          static_cast<int32_t>(ReportRulerHeight() - GetScrollV())};
}

VRect CQR_BuilderView::CellInView(int32_t column, int32_t row) const {
  const VRect cell = fGrid.CellRect(column, row);
  const VPoint origin = GridOrigin();
  return {cell.GetX() + origin.GetX(), cell.GetY() + origin.GetY(), cell.GetWidth(),
          cell.GetHeight()};
}

QRGrid::Hit CQR_BuilderView::CellAtPoint(const VPoint& place) const {
  // The ruler covers what was scrolled beneath it, so cells there can't be hit.
  if (place.GetY() < ReportRulerHeight()) return {};
  const VPoint origin = GridOrigin();
  return fGrid.HitTest(place.GetX() - origin.GetX(), place.GetY() - origin.GetY());
}

bool CQR_BuilderView::IsSelected(int32_t column, int32_t row) const {
  return fArea.selection.Contains(column, row);
}

bool CQR_BuilderView::IsOnlySelected(int32_t column, int32_t row) const {
  return fArea.selection == QRSelection{column, row, column, row};
}

int32_t CQR_BuilderView::GetCursorID(const VPoint& point) const {
  // The edge in a hit is the number of the column whose width it changes; HandleClick gives it to
  // the dragger.
  return CellAtPoint(point).edge > 0 ? kColumnWidthCursor : 0;
}

// --- Drawing ---

void CQR_BuilderView::Draw(VPainter& painter) {
  PaintBox(painter, {0, 0, fWidth, fHeight}, kDesk);
  const VPoint origin = GridOrigin();
  for (int32_t column = 0; column < fGrid.CountColumns(); ++column) {
    for (int32_t row = 0; row < fGrid.CountRows(); ++row) {
      const VRect box = CellInView(column, row);
      // Columns scrolled out at the sides and cells without height aren't drawn.
      const bool shows = box.GetRight() > 0 && box.GetX() < fWidth && box.GetHeight() > 0;
      if (shows && box.GetWidth() > 0) DrawCell(painter, column, row, box);
    }
  }
  if (fPageWidth > 0 && fGrid.CountColumns() > 0) {
    // The page is measured from behind the names of the lines, which are part of the designer and
    // not of the page.
    const int32_t x = origin.GetX() + fGrid.CellRect(0, 0).GetWidth() + fPageWidth;
    painter.SetLinePattern(kPatternGrey);
    painter.SetLineColor(kPageEdge);
    painter.DrawLine(x, 0, x, fHeight);
    painter.SetLinePattern(kPatternSolid);
  }
  if (fDropColumn >= 0) {
    // A drop behind the last column has no column to stand before, so its right edge is used. With
    // 4 grid columns and a drop at 4 the mark is at the right of column 3.
    const VRect before = CellInView(std::min(fDropColumn, fGrid.CountColumns() - 1), 0);
    const int32_t x = fDropColumn < fGrid.CountColumns() ? before.GetX() : before.GetRight();
    PaintBox(painter, {x - 1, origin.GetY(), 3, fGrid.Height()}, kSelectedFrame);
  }
  // Last, so that it covers the cells that were scrolled up under it.
  DrawRuler(painter);
}

void CQR_BuilderView::DrawRuler(VPainter& painter) const {
  // The ruler starts to count where the first column of the report begins, after the names.
  const int32_t names = fGrid.CountColumns() > 0 ? fGrid.CellRect(0, 0).GetWidth() : 0;
  DrawReportRuler(painter, {0, 0, fWidth, ReportRulerHeight()}, GridOrigin().GetX() + names,
                  fArea.report.rulerUnit);
}

void CQR_BuilderView::DrawCell(VPainter& painter, int32_t column, int32_t row,
                               const VRect& box) const {
  const QRGridCell& cell = fGrid.CellAt(column, row);
  const bool isSelected = IsSelected(column, row);
  // Cells without a look are the names, which have a font and ground of the designer's own.
  CQR_FontInfo font = cell.look ? cell.look->font : NameFont();
  if (!cell.look)
    PaintBox(painter, box, isSelected ? kSelectedGround : kNameGround);
  else if (isSelected)
    PaintBox(painter, box, kSelectedGround);
  else
    PaintBox(painter, box, font.background);
  // The lower half shows the second ground, but not in a selected cell, whose colour would be
  // broken by it. Of 21 pixels the upper half has 10 and the lower 11, so no line is left between
  // them.
  const bool isSecond = cell.look && !isSelected && font.secondBackground != kQRNoColor;
  if (isSecond)
    PaintBox(painter,
             {box.GetX(), box.GetY() + box.GetHeight() / 2, box.GetWidth(),
              box.GetHeight() - box.GetHeight() / 2},
             font.secondBackground);
  // After the grounds and before the text, so that the pattern lies under the pale text.
  if (cell.isHidden) {
    PaintBox(painter, box, kLines, kPatternFalling);
    font.color = kHiddenInk;
  }
  const int32_t above = cell.look ? 2 : 3;
  // In a box 80 wide the text of the report has 70, with 5 free on both sides; a name has 72, with
  // 6 free at the left and 2 at the right.
  const VRect inside(box.GetX() + (cell.look ? kInside : 6), box.GetY() + above,
                     box.GetWidth() - (cell.look ? 2 * kInside : 8), box.GetHeight() - above);
  QRDrawTextInBox(painter, font, cell.text, cell.placement, inside);
  if (cell.statistics != 0) DrawStatistics(painter, cell, inside);

  painter.SetLinePattern(kPatternSolid);
  painter.SetLineWidth(1);
  painter.SetLineColor(kLines);
  // Drawn at the right and at the bottom alone, as the neighbours supply the other two sides. Two
  // lines side by side would look twice as thick.
  painter.DrawLine(box.GetRight() - 1, box.GetY(), box.GetRight() - 1, box.GetBottom() - 1);
  painter.DrawLine(box.GetX(), box.GetBottom() - 1, box.GetRight() - 1, box.GetBottom() - 1);
  if (cell.look)
    QRDrawBorders(painter, cell.look->borders,
                  {box.GetX(), box.GetY(), box.GetWidth() - 1, box.GetHeight() - 1});
  // The frame marks a single selected cell. Several are shown by their ground.
  if (IsOnlySelected(column, row)) {
    painter.SetLineColor(kSelectedFrame);
    painter.FrameRectCoords(box.GetX(), box.GetY(), box.GetWidth(), box.GetHeight());
  }
}

void CQR_BuilderView::DrawStatistics(VPainter& painter, const QRGridCell& cell, VRect box) const {
  constexpr int32_t kIconSize = 16;
  // Needs the look of the cell, so statistics may be set just for cells that have one.
  const QRFont& font = QRFont::Of(cell.look->font);
  int32_t top = box.GetY();
  if (!cell.text.empty()) top += font.LineHeight();
  // Lines are as high as the larger of text and icon, so the icons of a small font don't overlap.
  const int32_t step = std::max<int32_t>(font.LineHeight(), kIconSize);
  for (int bit = 0; bit < kQRStatistics; ++bit) {
    if (!(cell.statistics >> bit & 1)) continue;
    const std::string name = ReportStatisticName(bit);
    const int32_t width = kIconSize + 2 + font.WidthOf(name),
                  room = std::max(box.GetWidth() - width, 0);
    // A name 50 wide takes 68 with its icon. In a box of 100 that leaves 32, so it starts at 32
    // when placed right and at 16 when centred. A name too long starts at the left edge, since the
    // room is never below 0.
    const int32_t left = box.GetX() + (cell.placement == kQRPlaceRight    ? room
                                       : cell.placement == kQRPlaceCenter ? room / 2
                                                                          : 0);
    painter.PushOrigin(left, top + (step - kIconSize) / 2);
    painter.DrawPixels(*StatisticIcon(bit));
    // Taken back before the text is drawn, whose box is in the coordinates of the view.
    painter.PopOrigin();
    QRDrawTextInBox(painter, cell.look->font, name, kQRPlaceLeft,
                    {left + kIconSize + 2, top + (step - font.LineHeight()) / 2,
                     box.GetRight() - left - kIconSize - 2, step});
    top += step;
  }
}

// --- The selection ---

void CQR_BuilderView::Select(int32_t column, int32_t row, bool extends) {
  QRSelection selection{column, row, column, row};
  const QRSelection& before = fArea.selection;
  // A name stands for its whole line or column, and the corner, where both are 0, for the entire
  // grid.
  if (column == 0) selection.lastColumn = fGrid.CountColumns() - 1;
  if (row == 0) selection.lastRow = fGrid.CountRows() - 1;
  // Extending joins the old rectangle with the new cell and so never makes it smaller: columns 2
  // to 3 and a click in 5 give 2 to 5.
  if (extends && !before.IsEmpty())
    selection = {std::min(before.firstColumn, column), std::min(before.firstRow, row),
                 std::max(before.lastColumn, selection.lastColumn),
                 std::max(before.lastRow, selection.lastRow)};
  QRAreaSetSelection(fArea, selection);
}

void CQR_BuilderView::MoveSelection(int32_t columns, int32_t rows, bool extends) {
  const QRSelection& now = fArea.selection;
  // 1 for cross tables and 0 for lists, so the arrow keys reach the names in lists and stop before
  // them in cross tables.
  const int32_t least = fArea.report.kind == CQR_Document::kCrossTable;
  // Without a selection the move starts from 1. The upper limit is kept from falling below the
  // lower one, as clamp isn't defined for that and an empty grid would lead to it.
  const int32_t column =
      std::clamp((now.IsEmpty() ? 1 : std::max(now.firstColumn, least)) + columns, least,
                 std::max(fGrid.CountColumns() - 1, least));
  const int32_t row = std::clamp((now.IsEmpty() ? 1 : std::max(now.firstRow, least)) + rows, least,
                                 std::max(fGrid.CountRows() - 1, least));
  Select(column, row, extends);
  if (extends) ScrollToCell(column, row);
}

void CQR_BuilderView::ScrollToCell(int32_t column, int32_t row) {
  const VRect cell = CellInView(column, row);
  const int32_t top = ReportRulerHeight();
  // How far to scroll so that start to end lies within first to last; negative is back. A cell
  // from 90 to 130 in a view of 100 moves by 30. One from 40 to 200 doesn't fit and moves by 40,
  // so that its beginning stays in view.
  const auto way = [](int32_t start, int32_t end, int32_t first, int32_t last) {
    return start < first ? start - first : std::clamp(end - last, 0, std::max(start - first, 0));
  };
  const int32_t left = column <= 1 ? GridOrigin().GetX() : cell.GetX();  // with the names of lines
  const int32_t h = way(left, cell.GetRight(), 0, fWidth),
                v = way(cell.GetY(), cell.GetBottom(), top, fHeight);
  if (h != 0) HandleMessage(this, kScrollH, h);
  if (v != 0) HandleMessage(this, kScrollV, v);
}

// In one step, however many cells there are.
void CQR_BuilderView::ClearSelection() {
  // Whole columns are deleted, other cells emptied. GetReportCommand is asked because this comes
  // from the user, from whom deleting may have been taken away; then the columns are emptied too.
  const bool mayDelete = GetReportCommand(fArea, kQRDeleteColumns).isEnabled;
  if (mayDelete && DoReportCommand(fArea, kQRDeleteColumns)) return;
  CQR_Document& report = fArea.report;
  const bool isList = report.kind == CQR_Document::kList;
  const QRSelection selection = fArea.selection;
  for (int32_t column = std::max(selection.firstColumn, 1); column <= selection.lastColumn;
       ++column) {
    for (int32_t row = std::max(selection.firstRow, 1); row <= selection.lastRow; ++row) {
      std::string text;
      const bool hasText = QRGetCellText(fArea, column, row, text);
      // The row of cells in the report, negative for lines of a list that have none. In cross
      // tables it follows from the grid's row directly.
      const int line = isList ? QRLineOfRow(report, row) : 0,
                place = isList ? report.RowOfLine(line) : row - 1;
      if (place >= 0 && (isList || hasText)) {
        QRCell& cell = *report.CellAt(column - 1, place);
        cell.text.clear();
        // Cross tables keep their statistics; there just the text is cleared.
        if (isList) cell.statistics = 0;
      } else if (hasText) {
        // Lines without cells, which occur in lists alone, show something that belongs to the
        // column: its title or its format.
        QRColumn& one = *report.ColumnAt(column - 1);
        (line == kQRTitles ? one.title : one.format).clear();
      }
    }
  }
  fArea.Changed();
}

// --- Typing in a cell ---

void CQR_BuilderView::EditCell(int32_t column, int32_t row, const std::u16string* typed) {
  std::string text;
  // Must come before the text is read and before the edited place is set, since it stores what was
  // typed into the cell edited until now.
  EndEditing(true);
  if (!QRGetCellText(fArea, column, row, text)) return;
  fEditedColumn = column;
  fEditedRow = row;
  ScrollToCell(column, row);
  // Return ends the typing, unless the text has several lines.
  auto* editor = new VNatifEditFrame(this, nullptr, text.find_first_of("\r\n") != text.npos);
  fEditor = editor;
  // Keys that the frame leaves alone come to HandleKey, which ends the typing or goes to the next
  // cell.
  editor->SetNextKeyHandler(this);
  if (const QRLook* look = fGrid.CellAt(column, row).look) {
    editor->SetFontSize(look->font.size);
    editor->SetBold(look->font.style & kFaceBold);
    editor->SetItalic(look->font.style & kFaceItalic);
  }
  if (typed)
    editor->SetValue(VText(*typed));
  else
    editor->SetTextFromBytes(text);
  PlaceEditor();
  // Set after the text, so that this decides. A cell opened by typing has already changed and is
  // stored at the end; one opened with its old text is stored once something was altered.
  editor->SetModified(typed != nullptr);
  editor->RequestFocus();
  // Moving the focus can end the editing again, and then the frame is gone.
  if (!fEditor) return;
  // After a first typed character the typing goes on behind it. Otherwise the old text is
  // selected, and the next key replaces it.
  if (typed)
    editor->SetSelection(editor->GetLength(), editor->GetLength());
  else
    editor->SelectAll();
  editor->Refresh(Redraw::kLater);
}

void CQR_BuilderView::PlaceEditor() {
  if (!fEditor) return;
  constexpr int32_t kLeastWidth = 60, kLeastHeight = 20;
  const VRect cell = CellInView(fEditedColumn, fEditedRow);
  constexpr int32_t kEdge = 3;
  fEditor->SetPosition(cell.GetX() + kEdge, cell.GetY() + 1, Redraw::kLater);
  // In a narrow cell the frame is wider than its cell: 30 pixels become 60, less the margins 56.
  fEditor->SetSize(std::max(cell.GetWidth(), kLeastWidth) - kEdge - 1,
                   std::max(cell.GetHeight(), kLeastHeight) - 2, Redraw::kLater);
}

void CQR_BuilderView::EndEditing(bool stores) {
  auto* editor = static_cast<VNatifEditFrame*>(fEditor.get());
  if (!editor) return;
  // Forgotten before anything else happens, so that a call that comes in while the frame loses the
  // focus or is destroyed finds no editor and returns.
  fEditor = {};
  VText typed;
  editor->GetText(typed);
  const bool isChanged = stores && editor->IsModified();
  const bool hadFocus = editor->HasFocus();
  const ByteView bytes(typed);
  const std::string text{std::string_view(bytes)};
  DestroyFrame(editor);
  if (hadFocus) RequestFocus();
  // Stored after the frame is gone, from a copy of the text, because the change can lead to a new
  // layout of the grid.
  if (isChanged) QRSetCellText(fArea, fEditedColumn, fEditedRow, text);
  Refresh(Redraw::kLater);
}

void CQR_BuilderView::StoreEditedCell() { EndEditing(true); }

void CQR_BuilderView::EditNextCell(int32_t step) {
  // Taken before the typing ends. Tab stays in its row, and beyond the first or last column it
  // just stores the text.
  const int32_t column = fEditedColumn + step, row = fEditedRow;
  EndEditing(true);
  if (column < 1 || column >= fGrid.CountColumns()) return;
  Select(column, row, false);
  EditCell(column, row);
}

void CQR_BuilderView::ContentScrolled(int64_t, int64_t, Redraw) {
  // The edit frame doesn't scroll with the drawn cells and has to be moved after them.
  PlaceEditor();
  Refresh(Redraw::kLater);  // the ruler stays
}

// --- Mouse ---

class CQR_BuilderView::WidthDragger final : public VDragger {
 public:
  // Two widths are kept: the stored one, which can be 0 for automatic, to go back to, and the
  // visible one in pixels, from which the drag is measured.
  WidthDragger(CQR_BuilderView& view, const VClic& click, int32_t column)
      : VDragger(view, click),
        fView(view),
        fColumn(column),
        fStored(view.fArea.report.ColumnAt(column - 1)->width),
        fStart(view.fGrid.CellRect(column, 0).GetWidth()) {}

  void Finish() {
    QRColumn* column = fView.fArea.report.ColumnAt(fColumn - 1);
    if (!column) return;
    const int16_t width = column->width;
    // Giving up brings back the stored value, so an automatic width becomes automatic again. The
    // announcement comes once at the end and not for the steps of the drag.
    if (IsGivenUp()) Show(fStored);
    if (!IsGivenUp() && width != fStored) fView.fArea.Changed(ReportCommandName(kQRFixedWidth));
  }

 private:
  void TrackMove(int32_t, int32_t) override {
    constexpr int32_t kNarrowest = 10, kWidest = 2000;
    // Measured from the start of the drag and not from the last step: 80 wide, dragged from 200 to
    // 230, gives 110. After a limit was passed the edge therefore meets the pointer again.
    const int32_t width = fStart + CurrentPoint().GetX() - StartPoint().GetX();
    Show(static_cast<int16_t>(std::clamp(width, kNarrowest, kWidest)));
  }
  void Show(int16_t width) {
    QRColumn* column = fView.fArea.report.ColumnAt(fColumn - 1);
    if (!column || column->width == width) return;
    column->width = width;
    // Laid out and drawn at once, so the column follows the pointer while the button is down.
    fView.Rebuild();
    fView.Refresh(Redraw::kNow);
  }

  CQR_BuilderView& fView;
  const int32_t fColumn;
  const int16_t fStored;
  const int32_t fStart;
};

bool CQR_BuilderView::HandleClick(VClic& click) {
  // Storing a cell, moving the focus and dragging can run code that closes the view. The reference
  // tells whether it is still there before it is used again.
  const FrameRef self(this);
  const QRGrid::Hit hit = CellAtPoint(click);
  // Asked before anything changes, as the click itself may select the cell. A click on a cell that
  // was already the only selected one opens it for typing.
  const bool wasSelected = IsOnlySelected(hit.column, hit.row);
  StoreEditedCell();
  if (self && !HasFocus()) RequestFocus();
  if (!self) return true;
  // Before the cells, because an edge lies within one of them.
  if (hit.edge > 0) {
    WidthDragger dragger(*this, click, hit.edge);
    dragger.Run();
    if (self) dragger.Finish();
  } else if (hit.column < 0 || hit.row < 0) {
    QRAreaSetSelection(fArea, {});
  } else if (click.IsDoubleClick() && hit.row == 0 && hit.column > 0) {
    // A double click on the name of a column opens its formula, if users may edit it.
    if (GetReportCommand(fArea, kQREditFormula).isEnabled) DoReportCommand(fArea, kQREditFormula);
  } else if ((wasSelected || click.IsDoubleClick()) && !click.HasShiftKey()) {
    EditCell(hit.column, hit.row);
  } else {
    Select(hit.column, hit.row, click.HasShiftKey());
  }
  return true;
}

bool CQR_BuilderView::HandleContextClick(VClic& click) {
  StoreEditedCell();
  if (!HasFocus()) RequestFocus();
  const QRGrid::Hit hit = CellAtPoint(click);
  // A click inside the selection keeps it, so that the menu works on the whole of it; outside, the
  // cell under the pointer is selected first.
  if (hit.column >= 0 && hit.row >= 0 && !IsSelected(hit.column, hit.row))
    Select(hit.column, hit.row, false);
  if (!fArea.hasContextMenu) return true;
  VPoint place(click);
  ConvertPoint(*this, nullptr, place);
  PopUpReportMenu(*this, fArea,
                  {static_cast<int16_t>(place.GetY()), static_cast<int16_t>(place.GetX())});
  return true;
}

// Each of the three sources of a cross table has a cell of its own. 0: it is another one.
int32_t CQR_BuilderView::SourceAt(const VPoint& place) const {
  const QRGrid::Hit hit = CellAtPoint(place);
  // In coordinates of the grid, and one more than the sources that SelectedSources gives: 1 the
  // columns, 2 the rows, 3 the data.
  if (hit.column == 2 && hit.row == 1) return 1;
  if (hit.column == 1 && hit.row == 2) return 2;
  return hit.column == 2 && hit.row == 2 ? 3 : 0;
}

int32_t CQR_BuilderView::ShowDropPlace(const VPoint& place) {
  int32_t column = -1;
  const int32_t x = place.GetX() - GridOrigin().GetX();
  if (fArea.report.kind == CQR_Document::kList) {
    column = 1;
    while (column < fGrid.CountColumns()) {
      const VRect cell = fGrid.CellRect(column, 0);
      // The middle of a column decides. If column 1 reaches from 40 to 120, a place at 70 drops
      // before it and one at 90 before column 2; behind the last middle it is the end.
      if (x < cell.GetX() + cell.GetWidth() / 2) break;
      ++column;
    }
    // Drawn again only when the mark moves, as this is called over and over during a drag.
    if (std::exchange(fDropColumn, column) != column) Refresh(Redraw::kNow);
    return column;
  }
  const int32_t source = SourceAt(place);
  return source != 0 ? source : -1;
}

int32_t CQR_BuilderView::DropTargetAt(const VPoint& place) const {
  constexpr int32_t kEdge = 10;
  // Positive numbers mean inserting before a column, negative ones the column or source itself,
  // and 0 none. A cross table has a fixed set of sources, so nothing can be inserted there.
  if (fArea.report.kind != CQR_Document::kList) return -SourceAt(place);
  const int32_t x = place.GetX() - GridOrigin().GetX();
  for (int32_t column = 1; column < fGrid.CountColumns(); ++column) {
    const VRect cell = fGrid.CellRect(column, 0);
    // With column 1 from 40 to 120, a place at 45 gives 1 and one at 80 gives -1. At 115 it is
    // past the inner part and falls to the next column as 2.
    if (x < cell.GetX() + kEdge) return column;
    if (x < cell.GetRight() - kEdge) return -column;
  }
  return fGrid.CountColumns();
}

void CQR_BuilderView::HideDropPlace() {
  if (std::exchange(fDropColumn, -1) >= 0) Refresh(Redraw::kLater);
}

// Whatever was dragged here has left again.
void CQR_BuilderView::MouseMoved(VClic& click, bool entered) {
  HideDropPlace();
  VScrolledView::MouseMoved(click, entered);
}

// --- Keys ---

KeyResult CQR_BuilderView::HandleKey(VKeySwitch& key) {
  // While a cell is edited, arrows and Delete belong to its text, so they are left unused here and
  // don't move the selection.
  if (fEditor) {
    switch (key.GetKey()) {
      case kEscapeKey: EndEditing(false); return kKeyUsed;
      case kReturnKey:
      case kEnterKey: EndEditing(true); return kKeyUsed;
      case kTabKey: EditNextCell(key.HasShiftKey() ? -1 : 1); return kKeyUsed;
      default: return kKeyNotUsed;
    }
  }
  const bool extends = key.HasShiftKey();
  const QRSelection& selection = fArea.selection;
  switch (key.GetKey()) {
    case kLeftKey: MoveSelection(-1, 0, extends); return kKeyUsed;
    case kRightKey: MoveSelection(1, 0, extends); return kKeyUsed;
    case kUpKey: MoveSelection(0, -1, extends); return kKeyUsed;
    case kDownKey: MoveSelection(0, 1, extends); return kKeyUsed;
    case kDeleteKey:
    case kForwardDeleteKey: ClearSelection(); return kKeyUsed;
    case kReturnKey:
    case kEnterKey:
      if (selection.IsEmpty()) return kKeyNotUsed;
      EditCell(selection.firstColumn, selection.firstRow);
      return kKeyUsed;
    default: break;
  }
  // Space, control characters and command keys don't start typing but are offered for scrolling.
  const bool isTyped = key.GetCharacter() > kSpaceKey && !key.HasCommandKey();
  if (!isTyped || selection.IsEmpty()) return HandleScrollKey(key) ? kKeyUsed : kKeyNotUsed;
  // The typed text replaces what the cell had, unlike Return, which opens the old text.
  EditCell(selection.firstColumn, selection.firstRow, &key.GetTypedText());
  return kKeyUsed;
}

int32_t CQR_BuilderView::GetEditState() {
  return fArea.selection.IsEmpty() ? 0 : EditBit(kEditClear);
}

intptr_t CQR_BuilderView::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  if (message == kEditClear) {
    ClearSelection();
    return 1;
  }
  return VScrolledView::HandleMessage(sender, message, parameter);
}

// --- The scroller ---

QRGridScroller::QRGridScroller(VView* parent, QRArea& area)
    : VViewScroller(parent), fGrid(new CQR_BuilderView(this, area)) {
  SetScrolledView(fGrid);
  ShowScrollBars(true, true);
  Layout(Redraw::kLater);
}

void QRGridScroller::SetSize(int32_t width, int32_t height, Redraw redraw) {
  VViewScroller::SetSize(width, height, redraw);
  // After the new size is set, so that the grid and the scroll bars are fitted to it.
  Layout(redraw);
}

}  // namespace zv
