/*
 * Turns clicks and keys into actions on a list's rows: highlighting, typing in place, opening,
 * adding and deleting records. HandleClick() finds what was hit and passes the click to the
 * object, to the row or to the space below the rows. A click in a cell of the only highlighted row
 * is held back as fPendingClick while it may still become a double click; CheckPendingClick() then
 * plays it again, and typing plays it at once. Events run methods that may move rows or records,
 * so hits and positions are looked up again after them.
 */
#include <tuple>

#include "forms/model/runtime/entry_text.h"
#include "forms/model/runtime/value_object.h"
#include "forms/runtime/list/list_context.h"
#include "platform/ui/ui_events.h"
#include "toolbox/core/keys.h"

namespace zv {
namespace {

Point PlaceOf(const VClic& click) {
  return {static_cast<int16_t>(click.GetY()), static_cast<int16_t>(click.GetX())};
}

// It types, deletes, or moves in a line of text.
bool IsForText(const EventRecord& event) {
  const auto key = static_cast<uint8_t>(event.message);
  return TypesOrDeletes(event) || key == kHomeCharacter || key == kEndCharacter ||
         key == kLeftArrowCharacter || key == kRightArrowCharacter;
}

// Forms take the event whether they have a method or not. Of dialogs nobody knows beforehand.
bool HearsDoubleClicks(VFormContext& form) {
  if (!FormHasEventEnabled(form.GetForm(), kEventDoubleClick)) return false;
  FormRecord entry;
  // Without form properties there is nothing to look up, so the answer is yes; otherwise a method
  // of the form or of its table is enough.
  return !form.GetFormProperties(entry) || entry.methodId != 0 || form.GetTable()->methodId != 0;
}

}  // namespace

void VFormListContext::HandleClick(VClic& click, bool fromPending) {
  if (Refresh()) return;  // other rows stand there now
  const WholePortClip clip(*this);
  const Hit hit = HitTest(PlaceOf(click), true);
  if (hit.area == Area::kBelowRows) return HandleClickBelowRows(click);
  // What moves columns belongs to no row.
  const bool movesColumn = hit.object && hit.object->IsSplitter() && !click.IsDoubleClick();
  if (hit.area == Area::kOutside || movesColumn || (hit.object && hit.row == fEnteredRow)) {
    if (hit.object) hit.object->MouseDown(click);
    return;
  }
  DropPendingClick();
  // Taken before the focus leaves its object, as the record may stand in another row afterwards.
  const RecordIdentity record = GetTableContext()->IdentityAt(hit.row);
  if (!LeaveFocusedObject(true)) return;
  if (click.IsDoubleClick() && !click.HasCommandKey()) {
    HandleDoubleClick(record);
  } else {
    HandleRowClick(click, fromPending);
  }
}

// Methods may give the record another row meanwhile.
void VFormListContext::HandleDoubleClick(const RecordIdentity& record) {
  VDBTableContext& records = *GetTableContext();
  const int32_t clicked = records.FindPosition(record);
  if (clicked < 0 || !DoubleClickPassesOn(clicked)) return;
  // Sought a second time, because the event may have moved the record or removed it; OpenRecord()
  // refuses the negative row of one that is gone.
  const int32_t row = records.FindPosition(record);
  constexpr int32_t kFirstPage = 1;
  switch (doubleClickAction) {
    case kOpenRecordAction: OpenRecord(row, true, kFirstPage); break;
    case kShowRecordAction: OpenRecord(row, false, kFirstPage); break;
    case kEnterRowAction: EnterRowWithFocus(row); break;
  }
}

// A method may act in place of the list.
bool VFormListContext::DoubleClickPassesOn(int32_t row) {
  EntryHost* host = GetInputContext();
  if (!HearsDoubleClicks(*this) && !(host && HearsDoubleClicks(host->Context()))) return true;
  if (row != kNoRow) LoadRowForMethods(row);
  // Set afresh before the event, so that only a method run by it can hold the double click back.
  FormEventPassesOn() = true;
  ExecuteEvent(kEventDoubleClick);
  return FormEventPassesOn();
}

bool VFormListContext::HidesObjectAt(const VClic& click, int32_t row) {
  const PlacedIn placed(*this, row);
  return ForEachObject([&](VFormObject& object) {
    return object.IsOnCurrentPage() && object.IsInRowBand(false) && object.IsHidden() &&
           object.HitTest(PlaceOf(click));
  });
}

void VFormListContext::HandleRowClick(VClic& click, bool fromPending) {
  if (!EndRowEntry(true)) return;
  Hit hit = HitTest(PlaceOf(click), true);  // objects may have moved
  if (hit.row == kNoRow) return;
  const bool extends = click.HasShiftKey() && highlightMode == HighlightMode::kSeveral;
  const RowClick how = extends                 ? RowClick::kExtend
                       : click.HasCommandKey() ? RowClick::kToggle
                                               : RowClick::kPlain;
  if (how == RowClick::kPlain && enterRowsInPlace && !hit.object && HidesObjectAt(click, hit.row)) {
    DrawRowLast(hit.row);  // maybe it is hidden in another row alone
    hit = HitTest(PlaceOf(click), true);
    if (hit.row == kNoRow) return;
  }
  if (how != RowClick::kPlain || !enterRowsInPlace || !hit.object)
    return HighlightRow(hit.row, how, true);

  const bool hasHighlight = highlightMode != HighlightMode::kNone;
  // An object that takes no focus on a click works at once. A cell's first click highlights its
  // row alone, the next waits as a pending click, and when that is replayed, fromPending lets it
  // enter the row. Without highlights a cell is entered at its first click.
  if (!hit.object->CanTakeFocus(FocusReason::kClick, hit.row)) {
    EnterClickedRow(click, hit.row);
  } else if (hasHighlight && !(CountHighlighted() == 1 && IsRowHighlighted(hit.row))) {
    HighlightRow(hit.row, how, true);
  } else if (hasHighlight && !fromPending) {
    fPendingClick = std::make_unique<VClic>(click);
  } else {
    EnterClickedRow(click, hit.row);
  }
}

// The click goes on to the object that it hit.
void VFormListContext::EnterClickedRow(VClic& click, int32_t row) {
  if (!EnterRow(row)) return;
  // Entering the row may have moved it, so the object is looked up again, and another row that now
  // lies under the mouse gets nothing.
  const Hit hit = HitTest(PlaceOf(click), true);
  if (hit.object && hit.row == row) hit.object->MouseDown(click);
  EntryHost* host = GetInputContext();
  // If the focus did not end up in this list, the row must not stay entered.
  if (host && host->GetHighlightList() != this) std::ignore = EndRowEntry(true);
}

void VFormListContext::HandleClickBelowRows(VClic& click) {
  if (!LeaveFocusedObject(true) || !EndRowEntry(true)) return;
  if (!IsHighlightEmpty()) {
    ClearHighlight(true);
    ExecuteEvent(kEventSelectionChange);
  }
  if (!click.IsDoubleClick()) return ExecuteEvent(kEventClick);
  // There is no row here, so the event runs without loading a record.
  if (!DoubleClickPassesOn(kNoRow)) return;
  constexpr int32_t kFirstPage = 1;
  switch (doubleClickBelowAction) {
    case kOpenNewRecordAction:
    case kOpenNewRecordAction2: OpenNewRecord(kFirstPage); break;
    case kAddRowAction: AddRowInPlace(); break;
  }
}

void VFormListContext::CheckPendingClick() {
  if (!fPendingClick) return;
  const WholePortClip clip(*this);
  Point mouse;
  GetMouse(&mouse);
  // The click waits while the mouse is still and the time lasts: with a limit of 30 ticks it is
  // held at 30 and replayed at 31.
  const bool mayBecomeDouble = TickCount() - fPendingClick->GetTicks() <= GetDblTime();
  if (mayBecomeDouble && mouse == PlaceOf(*fPendingClick)) return;
  // Moved out first: HandleClick() drops the pending click, which would destroy the one it is
  // working on.
  const std::unique_ptr<VClic> click = std::move(fPendingClick);
  HandleClick(*click, true);
}

// Who types at once means the cell that he has just clicked, not its row. Null: it can't be typed
// into, or has choices, and the user has just been asked.
VFormObject* VFormListContext::OpenClickedCell() {
  const WholePortClip clip(*this);
  const std::unique_ptr<VClic> click = std::move(fPendingClick);
  HandleClick(*click, true);
  EntryHost* host = GetInputContext();
  auto* cell = host ? dynamic_cast<VFormObject_Value*>(host->GetCurrentObject()) : nullptr;
  return cell && &cell->GetContext() == this && !cell->HasChoiceList() ? cell : nullptr;
}

void VFormListContext::HandleKey(const EventRecord& event) {
  if (fPendingClick && IsForText(event)) {
    if (VFormObject* cell = OpenClickedCell()) cell->HandleKeyDown(event);
    return;
  }
  DropPendingClick();
  if (Refresh()) return;
  const int16_t key = VirtualKeyToChar(static_cast<uint8_t>(event.message >> 8));
  const bool movesHighlight = highlightMode != HighlightMode::kNone;
  const bool extends = event.modifiers & kShiftModifier;
  if ((key == kUpKey || key == kDownKey) && movesHighlight) {
    MoveHighlight(key == kUpKey ? -1 : 1, extends ? RowClick::kExtend : RowClick::kPlain);
  } else if (key >= kHomeKey && key <= kDownKey) {
    // The up and down keys get here too when rows can't be highlighted; then they scroll.
    if (GetScroller()) GetScroller()->ScrollByCommand(key);
  } else if ((key == kDeleteKey || key == kForwardDeleteKey) && deleteKeyAllowed) {
    DeleteHighlighted(true);
  }
}

bool VFormListContext::OpenHighlightedRow() {
  if (highlightMode == HighlightMode::kNone || CountHighlighted() != 1) return false;
  const int32_t row = FirstHighlightedRow();
  if (row == kNoRow) return false;
  DropPendingClick();
  // Nobody opens what he can't see. It shows then, and the next key opens it.
  const Rect area = GetRowsAreaRect();
  // A row that shows in part counts as seen: in an area that ends at 360, a row at 350 opens, and
  // one at 360 is scrolled into view first.
  if (TopOfRow(row) >= area.bottom || TopOfRow(row) + GetRowHeight() <= area.top) {
    ScrollRowIntoView(row);
    return true;
  }
  HandleDoubleClick(GetTableContext()->IdentityAt(row));
  return true;
}

void VFormListContext::MoveHighlight(int32_t step, RowClick how) {
  if (CountRecords() == 0 || !EndRowEntry(true)) return;
  const int32_t edge = step < 0 ? FirstHighlightedRow() : LastHighlightedRow();
  const int32_t beginning = step < 0 ? CountRecords() - 1 : 0;
  // With rows 3 and 5 highlighted, down leads to 6 and up to 2. With none, down begins at the
  // first row and up at the last.
  int32_t row = edge == kNoRow ? beginning : edge + step;
  if (row < 0 || row >= CountRecords()) {
    // At the end of the list a plain step shrinks several highlighted rows to the outermost one;
    // with a single row, or when extending, nothing happens.
    if (how != RowClick::kPlain || CountHighlighted() == 1) return;
    row = edge;  // which then is highlighted alone
  }
  HighlightRow(row, how, true);
  ScrollRowIntoView(row);
}

}  // namespace zv
