// Cells that are open: their editor, their values, and the way from one to the next.
#include <algorithm>
#include <utility>

#include "forms/grid/cell_drawing.h"
#include "forms/grid/form_grid_view.h"
#include "forms/model/runtime/drop_list.h"
#include "forms/model/runtime/entry_text.h"
#include "forms/model/runtime/form_window.h"
#include "forms/model/runtime/value_text.h"
#include "platform/ui/sound.h"
#include "resources/forms/entry.h"

namespace zv {
namespace {

// Typed texts and choices from the list are checked against the same limits, which come from here.
DisplayAttributes LimitsOf(const GridColumn& column) {
  DisplayAttributes limits;
  limits.choiceList = column.choiceList;
  limits.requiredList = column.requiredList;
  limits.excludedList = column.excludedList;
  limits.filter = column.filter;
  return limits;
}

// The choice that the cell has, or else one that differs from it in case and accents alone. -1:
// none.
int32_t FindChoice(const std::vector<PStr<255>>& choices, const VString& shown) {
  // The exact match has to be tried over all choices first. With "Côte" before "cote", the loose
  // comparison alone would take the first for a cell that holds "cote".
  for (const bool diacritical : {true, false}) {
    const auto found = std::ranges::find_if(choices, [&](const PStr<255>& choice) {
      return shown.CompareNoWildcard(VText(choice.View()), diacritical) == 0;
    });
    if (found != choices.end()) return static_cast<int32_t>(found - choices.begin());
  }
  return -1;
}

}  // namespace

// Null does not mean that no cell is open: a check box opens without an editor. The cast relies on
// fEditor holding nothing but what OpenEditor puts there.
VFilteredTextEdit* VFormGridView::GetEditor() const {
  auto* editor = static_cast<VGridInputTextBox*>(fEditor.get());
  return editor ? &editor->GetText() : nullptr;
}

bool VFormGridView::IsEditable(int32_t column) const {
  const GridColumn* settings = fGrid.Column(column);
  const CellKind kind = KindOf(column);
  return settings && settings->isVisible && settings->isEnterable && kind != CellKind::kNothing &&
         kind != CellKind::kPicture;
}

// --- Opening and closing ---

void VFormGridView::BeginEdit(int32_t column, int32_t row) {
  // Refuses without a message, also while another cell is open, so BeginEditWithEvent looks at
  // fEditCell to learn whether the cell has opened.
  if (fEditCell.column > 0 || !IsEditable(column) || row < 1 || row > Rows().Count()) return;
  // Has to be set before the calls below, as NoteOpenRow, StyleChanged and the drawing of the
  // lines read it.
  fEditCell = {column, row};
  fIsOpenRowSelected = false;
  NoteOpenRow();
  if (HasEditor(KindOf(column))) OpenEditor(column, row);
  GetCellArea().Refresh(Redraw::kLater);
  if (EntryHost* host = fGrid.GetEntryHost()) host->FocusChanged();
}

void VFormGridView::OpenEditor(int32_t column, int32_t row) {
  std::function<void()> openList;
  // Asks for the open cell at the moment of the click, not for the one given here, because
  // MoveOpenCell may take the editor to another row.
  if (HasList(KindOf(column))) openList = [this] { OpenList(fEditCell.column, fEditCell.row); };
  auto* box = new VGridInputTextBox(static_cast<VView&>(GetCellArea()), std::move(openList),
                                    [this](VPainter& painter, const VRect& cell) {
                                      DrawCellLines(painter, fGrid.Settings(), cell,
                                                    fEditCell.column == LastVisibleColumn());
                                    });
  // StyleChanged and ShowValue reach the box through GetEditor, so it must be known before they
  // run.
  fEditor = box;
  SetCell(column, row, box);
  StyleChanged();
  VFilteredTextEdit& text = box->GetText();
  text.SetDropOwner(*this);
  text.SetCharSet(fGrid.RetainTextConverter()->GetScript());
  text.SetFilterFormat(fGrid.Column(column)->filter);
  // Below 0 there is no limit.
  if (const int32_t capacity = Rows().GetCapacity(column); capacity >= 0)
    text.SetMaxLength(capacity);
  ShowValue(column, row, true);
  text.SetFocusState(IsFormWindowActive(fGrid.GetContext()));
  // Comes after the value was filled in, which is no typing. StoreTypedText passes over an editor
  // that is not modified.
  text.SetModified(false);
}

void VFormGridView::StyleChanged() {
  const GridColumn* column = fGrid.Column(fEditCell.column);
  if (!column || !GetEditor()) return;
  const TypedValue* array = Rows().Column(fEditCell.column);
  int16_t justification = 0;
  VText text;
  const Counted<VIntlMgr> converter = fGrid.RetainTextConverter();
  // The text is written just to learn the justification of the value and is then dropped.
  if (array)
    WriteCellText(*column, CellValue(*column, *array, fEditCell.row), *converter, text,
                  &justification);
  static_cast<VGridInputTextBox*>(fEditor.get())
      ->SetFont(column->font, AlignmentOf(column->font, justification, *converter));
}

// Not with the separators and signs of the format, but as it is typed.
void VFormGridView::ShowValue(int32_t column, int32_t row, bool selectAll) {
  const GridColumn& settings = *fGrid.Column(column);
  const TypedValue* array = Rows().Column(column);
  VFilteredTextEdit* editor = GetEditor();
  if (!array || !editor) return;
  const VNoDrawFrameTextEdit quiet(editor);
  VText text;
  const TypedValue value = CellValue(settings, *array, row);
  WriteValueAsEntryText(value, settings.filter, FormatOfCells(settings, value.type),
                        *fGrid.RetainTextConverter(), text);
  // Compared with the value shown last, not with the text in the editor. If 12 was shown and 125
  // is typed, a variable that still holds 12 leaves the typing alone; once a method sets it to 7,
  // the 7 replaces it.
  const bool isNew =
      std::u16string_view(UniView(text)) != std::u16string_view(UniView(fShownValue));
  if (!selectAll && !isNew) return;  // what was typed stays
  fShownValue = text;
  VText typed;
  int32_t start, end;
  editor->GetSelection(start, end);
  // A value that a method gives as the cell opens is typed over like the one before.
  selectAll |= end - start == editor->GetText(typed);
  if (std::u16string_view(UniView(text)) != std::u16string_view(UniView(typed)))
    ShowStoredValue(*editor, text, value.type);  // else the caret stays
  if (selectAll && !editor->GetMask().IsTemplate()) editor->SelectAll();
}

// Closes the cell without events and tells whether a new value was stored. A refused text is lost
// here; CommitEdit is the one that keeps the cell open for it.
bool VFormGridView::EndEdit(bool commit) {
  if (commit) CatchUp();
  const VFormGrid::Cell cell = fEditCell;
  if (cell.column == 0) return false;
  // Storing may show a message, during which other code can remove the grid. After that no member
  // may be touched.
  const ObjectGuard guard(&fGrid);
  const bool isStored = commit && StoreTypedText(cell.column, cell.row) == Typed::kStored;
  if (!guard) return false;
  fEditCell = {};
  fOpenRow = {};
  fTextDrop.reset();
  SetCell(cell.column, cell.row, nullptr);
  GetCellArea().Refresh(Redraw::kLater);
  if (EntryHost* host = fGrid.GetEntryHost()) host->FocusChanged();
  return isStored;
}

void VFormGridView::BeginEditWithEvent(int32_t column, int32_t row) {
  if (fEditCell.column > 0) return;
  BeginEdit(column, row);
  if (fEditCell.column > 0) fGrid.Report(kEventGainFocus, column);
}

void VFormGridView::EndEditWithEvent(bool commit, ClosedRow row) {
  CatchUp();
  // A copy, as EndEdit clears fEditCell. It is made after CatchUp, so it names the cell as it
  // stands after the refresh.
  const auto [column, closed] = fEditCell;
  if (column == 0) return;
  const ObjectGuard guard(&fGrid);
  const bool isStored = EndEdit(commit);
  if (guard && row == ClosedRow::kSelected) {
    Rows().Select(closed, 1, SelectMode::kOnly);
    fCursorRow = closed;
  }
  // Methods run after the cell has closed and the row is selected, the change before the loss of
  // focus. The first one may remove the grid, so the guard is asked again before the second.
  if (guard && isStored) fGrid.Report(kEventDataChange, column);
  if (guard) fGrid.Report(kEventLoseFocus, column);
}

// What is refused stays to be corrected, as in a field.
bool VFormGridView::CommitEdit(const std::function<void()>& beforeMethods) {
  CatchUp();
  const VFormGrid::Cell cell = fEditCell;
  if (cell.column == 0) return true;
  const ObjectGuard guard(&fGrid);
  const Typed typed = StoreTypedText(cell.column, cell.row);
  if (!guard) return true;
  if (typed == Typed::kStored) fIsOpenRowSelected = false;  // who types on means this row
  // Runs after the value is stored but before a method can move rows, which is the last moment to
  // mark one by its present number.
  if (beforeMethods) beforeMethods();
  if (typed == Typed::kStored) fGrid.Report(kEventDataChange, cell.column);
  if (typed != Typed::kRefused || !GetEditor()) return true;
  // StoreTypedText has cleared this. Left so, the next try would take the refused text for an
  // unchanged one and let the cell close.
  GetEditor()->SetModified(true);
  if (!GetEditor()->GetMask().IsTemplate()) GetEditor()->SelectAll();
  return false;
}

// Commits first, so that a refused text keeps the cell open, and closes it afterwards. After false
// the caller must stop, as the grid may be gone.
bool VFormGridView::LeaveCell(ClosedRow row, VFormGrid::Cell* next) {
  const ObjectGuard guard(&fGrid);
  RowMark rowOfNext;
  const auto markNext = [&] {
    if (next) rowOfNext = MarkCell(*next);
  };
  if (!CommitEdit(markNext)) return false;
  if (guard) EndEditWithEvent(true, row);
  if (!guard) return false;
  Rows().Update();
  // If the next cell was in row 3 and a method sorted that row to 8, the caller goes on with 8. A
  // row that is not found keeps its old number.
  if (next) next->row = rowOfNext.FindOr(next->row);
  return true;
}

// --- The row of the open cell ---

void VFormGridView::CatchUp() {
  if (fEditCell.column > 0) fGrid.RefreshValue(false);
}

void VFormGridView::NoteOpenRow() {
  // Without a mark taken in time, FollowOwnMethods would fall back on the old number and the cell
  // would stay while its row moved away.
  if (fEditCell.column > 0 && !fOpenRow.IsFresh(fEditCell.column, fEditCell.row) &&
      !fOpenRow.IsOnItsWay())
    fOpenRow = MarkCell(fEditCell);
}

// Where they have moved the row, the cell follows.
void VFormGridView::FollowOwnMethods() {
  if (fEditCell.column == 0) return;
  Rows().Update();
  MoveOpenCell(fOpenRow.FindOr(fEditCell.row));
}

void VFormGridView::MoveOpenCell(int32_t row) {
  if (row == fEditCell.row) return NoteOpenRow();
  fEditCell.row = row;
  fIsOpenRowSelected = false;
  // The view must have the new row before the editor can be put into it.
  if (row > GetRowCount()) SetRowCount(Rows().Count());
  if (fEditor.get()) SetCell(fEditCell.column, row, fEditor.get());
  fGrid.currentCell = fEditCell;
  Rows().SetCurrentRow(row);
  NoteOpenRow();
}

void VFormGridView::SelectOpenRow() {
  // The exchange sets the flag while testing it, so further calls leave the selection alone until
  // another cell opens, the row moves or a value is stored.
  if (fEditCell.row < 1 || std::exchange(fIsOpenRowSelected, true)) return;
  Rows().Select(fEditCell.row, 1, SelectMode::kOnly);
  fCursorRow = fEditCell.row;
}

// --- Values ---

VFormGridView::Typed VFormGridView::StoreTypedText(int32_t column, int32_t row) {
  VFilteredTextEdit* editor = GetEditor();
  const GridColumn* settings = fGrid.Column(column);
  const TypedValue* array = Rows().Column(column);
  // An open check box ends here too, since it has no editor; ToggleBox stores its value at once.
  if (!editor || !editor->IsModified() || !settings || !array) return Typed::kNothingNew;
  editor->SetModified(false);  // a message lets others ask meanwhile
  const TypedValue before = CellValue(*settings, *array, row);
  const std::string typed =
      ReadTypedCharacters(*editor, before.type, fGrid.RetainTextConverter().get());
  OwnedValue value;
  // Values other than texts go in with their type set, so that the typed characters are converted
  // to what the cell held before.
  if (!IsText(before)) {
    value.type = before.type;
    value.array = {};
    if (before.type == kZvDate) value.date = before.date;
  }
  const DisplayAttributes limits = LimitsOf(*settings);
  const ObjectGuard guard(&fGrid);
  if (!CheckRoom(column, typed) ||
      !ConvertEntryToValue(typed, value, &limits, EntryMessages::kShown))
    return Typed::kRefused;
  // A message may have let other code change the variable, so the array is asked for again before
  // it is read or written.
  array = guard ? Rows().Column(column) : nullptr;
  // Typing 007 over the number 7 changes nothing, so it is not stored and no event follows.
  if (!array || IsSame(CellValue(*settings, *array, row), value) ||
      !Rows().Store(column, row, value))
    return Typed::kNothingNew;
  Rows().SetCurrentRow(row);
  NoteOpenRow();
  return Typed::kStored;
}

// Choices may be longer than what can be typed.
bool VFormGridView::CheckRoom(int32_t column, std::string_view text) {
  const int32_t capacity = Rows().GetCapacity(column);
  // A text exactly as long as the capacity still fits; the length is counted in bytes.
  return capacity < 0 || std::ssize(text) <= capacity ||
         RefuseEntry(kTextTooLongText, std::to_string(capacity));
}

// For changes made without an editor. The event comes last, because its method may remove the grid
// and nothing of this object is used afterwards.
bool VFormGridView::ChangeCell(int32_t column, int32_t row, const TypedValue& value) {
  const GridColumn* settings = fGrid.Column(column);
  const TypedValue* array = Rows().Column(column);
  if (!settings || !array || IsSame(CellValue(*settings, *array, row), value) ||
      !Rows().Store(column, row, value))
    return false;
  Rows().SetCurrentRow(row);
  NoteOpenRow();
  fGrid.Report(kEventDataChange, column);
  return true;
}

// Numbers stand for three states.
bool VFormGridView::ToggleBox(int32_t column, int32_t row) {
  constexpr int32_t kStates = 3;
  const TypedValue* array = Rows().Column(column);
  if (!array || !fGrid.Column(column)->isEnterable) return false;
  const TypedValue before = CellValue(*fGrid.Column(column), *array, row);
  OwnedValue value;
  if (before.type == kZvBoolean) {
    value.type = kZvBoolean;
    value.boolean = !before.boolean;
  } else {
    value.type = kZvLongint;
    // Goes 0, 1, 2 and back to 0. Other numbers are first brought into this range: 5 counts as 2
    // and becomes 0, -4 counts as 0 and becomes 1.
    value.longint = (std::clamp(ValueToLongint(before), 0, kStates - 1) + 1) % kStates;
  }
  return ChangeCell(column, row, value);
}

// --- Dropped texts ---

// Places of a template take typed characters only.
bool VFormGridView::TakesDroppedText() {
  return GetEditor() && !GetEditor()->GetMask().IsTemplate();
}

void VFormGridView::TextDropped(const TextDrop& drop) { fTextDrop = drop; }

void VFormGridView::TakeDroppedText() {
  // TextDropped must have left a drop, as the optional is read without a test. It is emptied at
  // once, so the same drop is not taken twice.
  const TextDrop drop = *std::exchange(fTextDrop, std::nullopt);
  const ObjectGuard guard(&fGrid);
  EntryHost* host = fGrid.GetEntryHost();
  // Making the grid active can run other code, so the guard and the editor are tested after it, in
  // this order.
  if (!host || !host->ActivateObject(&fGrid, FocusReason::kClick) || !guard || !GetEditor()) return;
  {
    // The clip ends with this block, before the event lets a method run.
    const ObjectClip clip(fGrid);
    GetEditor()->TakeDrop(drop);
  }
  fGrid.Report(kEventTextChange, fEditCell.column);
}

// --- Choices ---

void VFormGridView::OpenList(int32_t column, int32_t row) {
  const GridColumn* settings = fGrid.Column(column);
  const TypedValue* array = Rows().Column(column);
  if (!settings || !array || !settings->isEnterable) return;
  // A copy, so that the choices stay as shown even if the array changes while the list is open.
  const std::vector<PStr<255>> choices = ChoicesOfCells(*settings, array);
  const Counted<VIntlMgr> converter = fGrid.RetainTextConverter();
  VText shown;
  // What has been typed so far decides which choice is marked, not the stored value.
  if (VFilteredTextEdit* editor = GetEditor()) {
    editor->GetText(shown);
  } else {
    WriteCellText(*settings, CellValue(*settings, *array, row), *converter, shown);
  }
  const TextLook look{.font = settings->font.font,
                      .size = settings->font.size,
                      .face = settings->font.face,
                      .foreColour = -1,
                      .backColour = -1};
  DropListRows rows{.count = static_cast<int32_t>(choices.size())};
  // The list counts from 1, so no match, -1, becomes 0.
  rows.chosen = FindChoice(choices, shown) + 1;
  rows.getText = [&](int32_t choice, VString& text) {
    if (choice < 1 || choice > rows.count) return false;
    text.SetChars(choices[choice - 1].View(), kMacCharSet, converter.get());
    return true;
  };

  int32_t h, v;
  GetCellArea().GetOrigin(h, v);
  VRect cell = GetCellRect(column, row);
  cell.SetPosition(cell.GetX() + h, cell.GetY() + v);
  Rect below;
  cell.ToQDRect(below);
  const ObjectGuard guard(&fGrid);
  // The rows may be sorted or removed while the list is open, so the row is marked now and looked
  // for afterwards.
  const RowMark pressed = MarkCell({column, row});
  const int32_t chosen = RunDropList(FindFormWindowRef(fGrid.GetContext()), below, rows, look);
  if (!guard || chosen == 0) return;
  fGrid.RefreshValue(false);
  row = pressed.Find();
  // The row is gone, and the choice must not go to the one that took its number.
  if (row == 0) return SysBeep(kLostBeep);

  // In an open editor the choice is treated as typed: marked as modified, it is checked and stored
  // when the cell is left. Without an editor it is converted and stored right away below.
  if (VFilteredTextEdit* editor =
          fEditCell.column == column && fEditCell.row == row ? GetEditor() : nullptr) {
    editor->SetText(VText(choices[chosen - 1].View()));
    editor->SelectAll();
    editor->SetModified(true);
    return;
  }
  // Asked for again, since the pointers from before the list may no longer hold.
  settings = fGrid.Column(column);
  array = Rows().Column(column);
  if (!settings || !array) return;
  const TypedValue before = CellValue(*settings, *array, row);
  OwnedValue value;
  if (before.type == kZvBoolean) {
    value.type = kZvBoolean;
    // The first choice stands for true, the other for false.
    value.boolean = chosen == 1;
  } else {
    if (!IsText(before)) value.type = before.type, value.array = {};
    const DisplayAttributes limits = LimitsOf(*settings);
    const std::string_view choice = choices[chosen - 1].View();
    if (!CheckRoom(column, choice) ||
        !ConvertEntryToValue(choice, value, &limits, EntryMessages::kShown))
      return;
  }
  // The check may have shown a message, so the grid is tested once more.
  if (guard) ChangeCell(column, row, value);
}

// The arrow keys go through the choices without opening the list.
void VFormGridView::ChooseNext(int32_t step) {
  VFilteredTextEdit* editor = GetEditor();
  // A cell must be open, as its column is used without a test.
  const std::vector<PStr<255>> choices =
      ChoicesOfCells(*fGrid.Column(fEditCell.column), Rows().Column(fEditCell.column));
  if (!editor || choices.empty()) return;
  const auto last = static_cast<int32_t>(choices.size()) - 1;
  VText shown;
  editor->GetText(shown);
  int32_t current = FindChoice(choices, shown);
  // From a text that is no choice, the first step down leads to the first choice (-1 + 1 = 0) and
  // the first step up to the last: with four choices, 4 - 1 = 3. At both ends it stops.
  if (current < 0 && step < 0) current = last + 1;
  const int32_t next = std::clamp(current + step, 0, last);
  editor->SetText(VText(choices[next].View()));
  editor->SelectAll();
  editor->SetModified(true);
}

// --- From cell to cell ---

void VFormGridView::GoToCell(int32_t column, int32_t row) {
  // Closes the open cell, storing its text, and opens this one without any events. If the cell is
  // open already it stays so, and BeginEdit does nothing.
  CatchUp();
  const ObjectGuard guard(&fGrid);
  const bool isThere = fEditCell.column == column && fEditCell.row == row;
  if (!isThere) EndEdit(true);
  if (!guard) return;
  // Without rows this gives 0, which BeginEdit refuses.
  row = std::min(row, Rows().Count());
  if (IsEditable(column)) {
    ScrollCellIntoView(column, row);
    BeginEdit(column, row);
    fGrid.currentCell = {column, row};
  } else {
    ScrollRowIntoView(row);
    Rows().Select(row, 1, SelectMode::kOnly);
    fCursorRow = row;
    // Column 0 means that the row is current but no cell in it.
    fGrid.currentCell = {0, row};
  }
  Rows().SetCurrentRow(row);
}

// Column by column, then row by row; behind the last cell comes the first one again. The same cell:
// there is no other.
VFormGrid::Cell VFormGridView::FindNextEditableCell(VFormGrid::Cell from, bool backwards) const {
  const int32_t columns = GetColumnCount(), rows = Rows().Count(), step = backwards ? -1 : 1;
  VFormGrid::Cell cell = from;
  // Whether a cell can be changed depends on its column alone, so one round is enough. If column 2
  // of 3 is the sole editable one, a search from row 1 tries 3, then 1 and 2 of row 2, and stops
  // there.
  for (int32_t tried = 0; tried <= columns; ++tried) {
    cell.column += step;
    if (cell.column < 1 || cell.column > columns) {
      cell.column = backwards ? columns : 1;
      cell.row += step;
      if (cell.row < 1) cell.row = rows;
      if (cell.row > rows) cell.row = 1;
    }
    if (IsEditable(cell.column)) return cell;
  }
  return from;
}

void VFormGridView::MoveEdit(bool backwards) {
  VFormGrid::Cell from = fEditCell;
  // The cell just left is given as the next one, so that the search starts from where its row has
  // gone: if a method sorts row 2 to 5, it goes on from 5. Methods may also have removed rows, so
  // the number is checked.
  if (!LeaveCell(ClosedRow::kAsItIs, &from) || from.row > Rows().Count()) return;
  const VFormGrid::Cell next = FindNextEditableCell(from, backwards);
  // There is no other cell to go to, and this one stays closed.
  if (next.column == from.column && next.row == from.row) return;
  ScrollCellIntoView(next.column, next.row);
  Rows().SetCurrentRow(next.row);
  fGrid.currentCell = next;
  // Comes last, since its event may run a method that removes the grid.
  BeginEditWithEvent(next.column, next.row);
}

}  // namespace zv
