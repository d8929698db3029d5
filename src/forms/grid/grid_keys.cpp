// Keys, in an open cell and between the rows.
#include <algorithm>

#include "forms/grid/form_grid_view.h"
#include "forms/model/runtime/entry_text.h"
#include "toolbox/core/keys.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {

// A report can run a method that closes the cell or removes the list box. That is why the guard,
// and where needed fEditCell, is asked again after each step that may report, before members are
// used.
void VFormGridView::KeyDown(const EventRecord& event) {
  EntryHost* host = fGrid.GetEntryHost();
  if (!host) return;
  auto key = static_cast<uint8_t>(event.message);
  const bool hasShift = event.modifiers & kShiftModifier;
  // The text itself doesn't come through here; the editor is just marked as modified.
  if (event.what == kTextInputEvent) {
    if (GetEditor()) GetEditor()->SetModified(true);
    return;
  }
  const ObjectGuard guard(&fGrid);
  // Who types at once means the cell that he has just clicked.
  if (fSlowClick && fEditCell.column == 0 && TypesOrDeletes(event)) {
    OpenClickedCell();
    if (!guard) return;
  }
  if (fEditCell.column == 0) return Navigate(key, hasShift);

  if (GetEditor()) {
    // The host holds the key during the event, so a method can put another in its place. Zero
    // drops the key.
    host->SetTypedKey(key);
    fGrid.Report(kEventBeforeKey, fEditCell.column);
    if (!guard || fEditCell.column == 0) return;
    key = host->GetTypedKey();
    if (key == 0) return;
  }
  const VFormGrid::Cell cell = fEditCell;
  switch (key) {
    case kTabCharacter: return MoveEdit(hasShift);
    case kReturnCharacter:
    case kEnterCharacter: LeaveCell(ClosedRow::kSelected); return;
    case kEscapeCharacter: return EndEditWithEvent(false, ClosedRow::kSelected);
    case kUpArrowCharacter:
    // In a text cell with a list both arrows choose a neighbouring entry; in a plain list the down
    // arrow opens it. Elsewhere they go on to the editor, or to the rows if there is none.
    case kDownArrowCharacter:
      if (KindOf(cell.column) == CellKind::kTextWithList)
        return ChooseNext(key == kUpArrowCharacter ? -1 : 1);
      if (KindOf(cell.column) == CellKind::kList && key == kDownArrowCharacter)
        return OpenList(cell.column, cell.row);
      break;
    case ' ':
      if (KindOf(cell.column) != CellKind::kCheckBox) break;
      ToggleBox(cell.column, cell.row);
      return;
    default: break;
  }
  if (GetEditor()) {
    TypeInCell(event, key);
  } else {
    // A cell without an editor has no use for other keys: it closes, and the key then works on the
    // rows.
    EndEditWithEvent(true, ClosedRow::kSelected);
    if (guard) Navigate(key, hasShift);
  }
}

// `key`: perhaps another one, which a method has given.
void VFormGridView::TypeInCell(const EventRecord& event, uint8_t key) {
  EventRecord changed = event;
  // Just the low byte is replaced: message 0x1C61 with key 0x62 becomes 0x1C62.
  changed.message = (event.message & ~0xFF) | key;
  VKeySwitch stroke(changed);
  // A printable key that a method has substituted needs its Unicode character as well, since the
  // event still describes the old one.
  if (changed.message != event.message && key >= ' ')
    stroke.SetCharacter(fGrid.RetainTextConverter()->CharToUnicode(key));
  GetEditor()->HandleKey(stroke);

  // Kept for the second report, because the first may close the cell.
  const int32_t column = fEditCell.column;
  const ObjectGuard guard(&fGrid);
  fGrid.GetEntryHost()->SetTypedKey(key);
  fGrid.Report(kEventAfterKey, column);
  if (guard && !IsNavigationKey(key)) fGrid.Report(kEventTextChange, column);
}

// --- Rows ---

void VFormGridView::Navigate(uint8_t key, bool extends) {
  // Home, End and the page keys scroll without touching the selection; the arrows move the cursor
  // row.
  const int32_t page = GetCellArea().GetHeight();
  switch (key) {
    case kHomeCharacter: return ScrollRowIntoView(1);
    case kEndCharacter: return ScrollRowIntoView(Rows().Count());
    case kPageUpCharacter: return ScrollPanes(0, -page);
    case kPageDownCharacter: return ScrollPanes(0, page);
    case kUpArrowCharacter: return MoveCursorRow(-1, extends);
    case kDownArrowCharacter: return MoveCursorRow(1, extends);
    default: return;
  }
}

// With Shift, fRangeStart is the fixed end of the range. From row 3, two steps down add rows 4 and
// 5; a step up then removes 5, and one more removes 4. The next step passes the fixed end and adds
// row 2.
void VFormGridView::MoveCursorRow(int32_t step, bool extends) {
  const int32_t count = Rows().Count();
  if (count == 0) return;
  // The rows may have become fewer since the cursor was set. Zero means no cursor row yet: down
  // starts at the first row, up at the last.
  const int32_t before = std::min(fCursorRow, count);
  const int32_t now = before == 0 ? (step < 0 ? count : 1) : std::clamp(before + step, 1, count);
  if (now == before) return;
  if (!extends) fRangeStart = 0;
  if (extends && fRangeStart == 0) fRangeStart = before == 0 ? now : before;

  bool hasChanged;
  if (fRangeStart == 0 || before == 0) {
    hasChanged = Rows().Select(now, 1, SelectMode::kOnly);
  } else if (step < 0 ? now < fRangeStart : now > fRangeStart) {
    hasChanged = Rows().Select(now, 1, SelectMode::kAdd);
  } else {
    hasChanged = Rows().Select(before, 1, SelectMode::kRemove);
  }
  // Cursor, current row and current cell are set before the report, so that a method sees the new
  // row.
  fCursorRow = now;
  ScrollRowIntoView(now);
  Rows().SetCurrentRow(now);
  fGrid.currentCell = {0, now};
  if (hasChanged) fGrid.Report(kEventSelectionChange);
}

void VFormGridView::SelectAllRows() {
  // Select doesn't check kOnly against the setting for several rows, so that is done here.
  if (fGrid.Settings().selectsSeveralRows && Rows().Select(0, 0, SelectMode::kOnly))
    fGrid.Report(kEventSelectionChange);
}

}  // namespace zv
