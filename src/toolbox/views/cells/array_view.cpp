/*
 * Shows arrays as columns of a list and turns clicks and keys into changes of their current
 * element. The selection isn't stored in the view: SelectRow sets it in all the arrays, and
 * GetSelectedRow reads it from the first. A click goes through ClickCell, which may change a
 * value, then SelectRow, which scrolls and redraws, and last SendSelection, so that whoever gets
 * the command finds the new state. Widths are shared out again whenever the columns or the size
 * change. The check list adds a column of booleans that a click or the space bar turns.
 */
#include "toolbox/views/cells/array_view.h"

#include <algorithm>

#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/keys.h"
#include "toolbox/graphics/painter/painter_kinds.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

// Measured with a painter of its own, since the height is needed before anything is drawn.
int32_t HeightOfRows() {
  constexpr int32_t kLeading = 4;
  VComputingPainter painter;
  painter.SetFontByIndex(kButtonFont);
  return painter.GetLineHeight() + kLeading;
}

}  // namespace

VArrayView::VArrayView(VViewScroller* scroller, int32_t selectCommand, int32_t openCommand)
    : VScrolledView(scroller),
      fSelectCommand(selectCommand),
      fOpenCommand(openCommand),
      fRowHeight(HeightOfRows()) {
  VFrame::SetActive(true);
}

void VArrayView::SetColumns(std::vector<Column> columns) {
  fColumns = std::move(columns);
  // Also sets the height of the content, which the scroll bars are then laid out for.
  ShareWidth();
  HandleMessage(this, kLayOutScrollBars, static_cast<intptr_t>(Redraw::kLater));
}

int32_t VArrayView::GetRowCount() const {
  // The longest column decides; shorter ones leave their cells empty below their end.
  int32_t rows = 0;
  for (const Column& column : fColumns) rows = std::max(rows, column.values->GetCount());
  return rows;
}

int32_t VArrayView::GetSelectedRow() const {
  return fColumns.empty() ? 0 : fColumns.front().values->GetCurrent();
}

// In proportion to the widths that they have; the last one takes what remains.
void VArrayView::ShareWidth() {
  int32_t total = 0, flexible = 0;
  for (const Column& column : fColumns) {
    total += column.width;
    if (column.isFlexible) flexible += column.width;
  }
  // Below 0 when the view has become narrower; the flexible columns shrink then. With a width of
  // 300, a fixed column of 60 and flexible ones of 80 and 40, the rest is 120: the first gets 80
  // and becomes 160, the last gets 40 and becomes 80.
  int32_t rest = fWidth - total;
  for (Column& column : fColumns) {
    if (!column.isFlexible) continue;
    const bool isLast = flexible == column.width;
    const int32_t share =
        isLast ? rest : static_cast<int32_t>(int64_t{rest} * column.width / std::max(flexible, 1));
    flexible -= column.width;
    // At least 1, because a column of width 0 would have no proportion by which to grow again.
    column.width = std::max(column.width + share, 1);
    rest -= share;
  }
  SetContentSize(0, int64_t{GetRowCount()} * fRowHeight);
}

void VArrayView::SetSize(int32_t width, int32_t height, Redraw redraw) {
  // First, as ShareWidth reads the new fWidth.
  VScrolledView::SetSize(width, height, redraw);
  ShareWidth();
}

VRect VArrayView::GetRowRect(int32_t row) const {
  // Rows count from 1 and the result from the top of the view: row 3 of height 20, scrolled by 30,
  // lies at 2 * 20 - 30 = 10.
  const int64_t top = int64_t{row - 1} * fRowHeight - GetScrollV();
  return {0, static_cast<int32_t>(top), fWidth, fRowHeight};
}

void VArrayView::SelectRow(int32_t row) {
  for (const Column& column : fColumns) column.values->SetCurrent(row);
  const VRect place = GetRowRect(GetSelectedRow());
  const int32_t below = std::max(place.GetBottom() - fHeight, 0);
  // Negative scrolls up, positive down, and just as far as needed: in a view of height 100, a row
  // from 90 to 110 gives 10. The row is read back from the first array, and 0, no row, doesn't
  // scroll.
  const int32_t way = place.GetY() < 0 ? place.GetY() : below;
  if (GetSelectedRow() != 0 && way != 0) HandleMessage(this, kScrollV, way);
  Refresh(Redraw::kNow);
}

// --- Drawing ---

void VArrayView::Draw(VPainter& painter) {
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kFieldRole);
  painter.PaintRectCoords(0, 0, fWidth, fHeight);
  const int32_t last = GetRowCount();
  // The first row may be cut off at the top: scrolled by 50 with rows of 20, drawing begins with
  // row 3 at -10.
  for (auto row = static_cast<int32_t>(GetScrollV() / fRowHeight) + 1; row <= last; ++row) {
    const VRect place = GetRowRect(row);
    if (place.GetY() >= fHeight) break;
    int32_t left = 0;
    for (const Column& column : fColumns) {
      if (row <= column.values->GetCount())
        DrawCell(painter, column, row, VRect(left, place.GetY(), column.width, fRowHeight));
      left += column.width;
    }
  }
}

void VArrayView::DrawCell(VPainter& painter, const Column& column, int32_t row,
                          const VRect& place) {
  const bool isCheck = column.values->GetElementKind() == kBooleanValue;
  // Check boxes don't show the selection, since their state has to tell whether they are checked.
  const bool isSelected = !isCheck && row == column.values->GetCurrent();
  VText text;
  if (!isCheck) column.values->CopyTo(text, row);
  const int32_t state = isSelected                                  ? int32_t{kElementPushed}
                        : isCheck && column.values->GetBoolean(row) ? int32_t{kElementChecked}
                                                                    : int32_t{kElementNormal};
  painter.DrawLabelBox(isCheck ? kCheckBoxElement : kFlatCaptionElement, state, place.GetX(),
                       place.GetY(), place.GetWidth(), place.GetHeight(), isCheck ? nullptr : &text,
                       nullptr);
}

// --- Input ---

void VArrayView::SendSelection() {
  if (fSelectCommand) HandleMessage(this, fSelectCommand, GetSelectedRow());
}

// Right of the last column this gives the number of columns, which is no valid index; ClickCell
// has to bear that.
size_t VArrayView::ColumnAt(int32_t h) const {
  size_t column = 0;
  for (int32_t right = 0; column < fColumns.size(); ++column)
    if (h < (right += fColumns[column].width)) break;
  return column;
}

bool VArrayView::HandleClick(VClic& click) {
  const FrameRef self(this);
  if (!HasFocus()) RequestFocus();
  const auto row = static_cast<int32_t>((click.GetY() + GetScrollV()) / fRowHeight) + 1;
  if (!self || row > GetRowCount()) return true;
  // With an open command a double click neither selects nor calls ClickCell; without one it counts
  // as another plain click.
  if (click.IsDoubleClick() && fOpenCommand) {
    HandleMessage(this, fOpenCommand, row);
    return true;
  }
  // Has to be asked before SelectRow makes both rows the same. A click that changes neither row
  // nor value sends no command.
  const bool isOther = row != GetSelectedRow();
  const bool isChanged = ClickCell(ColumnAt(click.GetX()), row);
  SelectRow(row);
  if (isOther || isChanged) SendSelection();
  return true;
}

KeyResult VArrayView::HandleKey(VKeySwitch& key) {
  const int32_t now = GetSelectedRow();
  // Past either end nothing happens, but the key counts as used. With no row selected, now is 0,
  // so Down goes to the first row.
  const auto goTo = [&](int32_t row) {
    if (row >= 1 && row <= GetRowCount()) {
      SelectRow(row);
      SendSelection();
    }
    return kKeyUsed;
  };
  switch (key.GetKey()) {
    case kReturnKey:
    case kEnterKey:
      if (!fOpenCommand) return kKeyNotUsed;
      HandleMessage(this, fOpenCommand, now);
      return kKeyUsed;
    case kUpKey: return goTo(now - 1);
    case kDownKey: return goTo(now + 1);
    default: return kKeyNotUsed;
  }
}

// --- Check list ---

void VCheckList::SetArrays(VArrayBoolean& checks, VArrayString& texts) {
  constexpr int32_t kCheckWidth = 22;
  // The check boxes must come first, as ClickCell takes column 0 for them. The texts get a width
  // above 0 even in a view without size, so that ShareWidth can widen them later.
  SetColumns({{&checks, kCheckWidth, false},
              {&texts, std::max(GetWidth() - kCheckWidth, kCheckWidth), true}});
}

bool VCheckList::ClickCell(size_t column, int32_t row) {
  if (column != 0) return false;
  VArrayValue& checks = *GetColumns().front().values;
  checks.FromBoolean(!checks.GetBoolean(row), row);
  return true;
}

KeyResult VCheckList::HandleKey(VKeySwitch& key) {
  if (key.GetKey() != kSpaceKey || key.HasCommandKey()) return VArrayView::HandleKey(key);
  const int32_t row = GetSelectedRow();
  if (row != 0 && ClickCell(0, row)) {
    // SelectRow isn't called on this way, so the turned box has to be redrawn here. The space bar
    // counts as used even if no row is selected.
    Refresh(Redraw::kNow);
    SendSelection();
  }
  return kKeyUsed;
}

VCheckListScroller::VCheckListScroller(VView* parent, int32_t selectCommand, int32_t openCommand)
    : VViewScroller(parent) {
  // GetList casts the scrolled view without a check, so it has to stay a VCheckList.
  SetScrolledView(new VCheckList(this, selectCommand, openCommand));
  ShowScrollBars(true, false);
  Layout(Redraw::kLater);
}

void VCheckListScroller::SetSize(int32_t width, int32_t height, Redraw redraw) {
  VViewScroller::SetSize(width, height, redraw);
  Layout(redraw);
}

}  // namespace zv
