/*
 * Shows the break points and the catches kept by BreakManager() in two lists, and hands what the
 * user does there back to it. A row holds copies of texts plus the entry's id; each action looks
 * the entry up again by that id, as it may be gone by then. Rebuild refills a list from the
 * manager and notes its change count in fSeen. Idle compares the two counts, so changes made
 * elsewhere show up as well. Actions in the list itself either rebuild at once or leave that to
 * the next Idle.
 */
#include "design/debugger/break_list.h"

#include "design/common/design_process.h"
#include "design/debugger/aview/property_menu.h"
#include "design/debugger/breaks/break_dialog.h"
#include "design/debugger/breaks/break_manager.h"
#include "lang/interp/run/frame_evaluation.h"
#include "net/protocol/resource_types.h"
#include "resources/design/debugger/debugger.h"
#include "resources/design/debugger/menus.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr int16_t kStoredIcon = 851, kDisabledIcon = 878;

// With the error beside a condition that could not be worked out.
TreeItem ItemOf(ATraceDesc& entry) {
  TreeItem item{.name = entry.GetTitle(), .value = entry.GetConditionText()};
  item.icon = entry.isDisabled ? kDisabledIcon : kStoredIcon;
  item.id = entry.id;
  // The error text goes only into the shown value. Editing starts from the text in GetEditedText,
  // which takes the condition without it.
  if (entry.ConditionError() != 0) {
    item.value += "  (" + EvaluationErrorText(entry.ConditionError()) + ")";
    item.isDimmed = true;
  }
  return item;
}

}  // namespace

// --- Break points ---

ABreakListView::ABreakListView(VView* parent)
    : ATreeListView(parent, TextOf(kBreakPointColumnText), TextOf(kConditionColumnText)) {
  Rebuild();
}

void ABreakListView::Rebuild() {
  fSeen = BreakManager().Changes();
  Items().Clear();
  // Those tied to one loaded code are left out, so a row number is no index into BreakPoints();
  // only the id leads back.
  for (const auto& point : BreakManager().BreakPoints())
    if (!point->onlyIn) Items().InsertItem(-1, ItemOf(*point));
  ItemsChanged();
}

void ABreakListView::Idle(bool busy) {
  ATreeListView::Idle(busy);
  // Rebuild clears the rows, which would pull the cell away from under an edit. The counts stay
  // different, so the first idle call after the edit catches up.
  if (!busy && fSeen != BreakManager().Changes() && !IsEditing()) Rebuild();
}

bool ABreakListView::MayEdit(int32_t, Column column) { return column == kValueColumn; }

std::string ABreakListView::GetEditedText(int32_t row, Column) {
  // The point may have been removed since the rows were made; then the text is empty.
  const ABreakDesc* point = BreakManager().FindBreakPoint(Items().At(row).id);
  return point ? point->GetConditionText() : std::string();
}

bool ABreakListView::TakeEdit(int32_t row, Column, const std::string& text) {
  ABreakDesc* point = BreakManager().FindBreakPoint(Items().At(row).id);
  if (!point) return false;
  point->SetConditionFromText(text);
  // The condition is set on the entry directly, so the manager must be told. Its count then
  // differs from fSeen, and Idle shows the new text and any error.
  BreakManager().NoteChange();
  return true;
}

void ABreakListView::OpenRow(int32_t row) {
  const ABreakDesc* point =
      Items().Has(row) ? BreakManager().FindBreakPoint(Items().At(row).id) : nullptr;
  if (point) OpenObject(kCodeType, point->CodeId(), {.line = point->line});
}

// What is being typed there must not go to the row that takes its place.
void ABreakListView::DeleteRow(int32_t row) {
  // Read before the edit ends, because afterwards the row number need not stand for the same
  // entry.
  const int32_t id = Items().At(row).id;
  EndEdit(false);
  BreakManager().RemoveBreakPoint(id);
  Rebuild();
}

bool ABreakListView::IconClicked(int32_t row) {
  BreakManager().ToggleBreakPoint(Items().At(row).id);
  Rebuild();
  return true;
}

void ABreakListView::ToggleSelected() {
  if (Items().Has(GetSelectedRow())) IconClicked(GetSelectedRow());
}

void ABreakListView::DeleteSelected() {
  if (Items().Has(GetSelectedRow())) DeleteRow(GetSelectedRow());
}

void ABreakListView::PopUpMenu(Point) {
  const int32_t row = GetSelectedRow();
  // A row always stands for an existing point, so `add` has nothing to make and answers 0. With
  // false the point may be turned into a passing one; it then leaves this list at the next
  // Rebuild.
  if (Items().Has(row)) PopUpBreakMenu(Items().At(row).id, false, [] { return 0; });
}

// --- What is caught ---

ACatchListView::ACatchListView(VView* parent)
    : ATreeListView(parent, TextOf(kCatchColumnText), TextOf(kConditionColumnText)) {
  Rebuild();
}

void ACatchListView::Rebuild() {
  fSeen = BreakManager().Changes();
  Items().Clear();
  for (const auto& caught : BreakManager().Catches()) Items().InsertItem(-1, ItemOf(*caught));
  ItemsChanged();
}

void ACatchListView::Idle(bool busy) {
  ATreeListView::Idle(busy);
  // While a new entry is typed, its row exists in this list alone, and a rebuild would drop it.
  if (!busy && fSeen != BreakManager().Changes() && !IsEditing()) Rebuild();
}

void ACatchListView::NewEntry() {
  // Whatever is being typed is kept first. This may rebuild the rows, so it has to come before the
  // new one is inserted.
  EndEdit(true);
  // The manager knows nothing of this row yet. Its id is 0, by which TakeEdit tells that a catch
  // must be added, not replaced.
  const int32_t row = Items().InsertItem(-1, {.icon = kStoredIcon});
  ItemsChanged();
  EditCell(row, kNameColumn);
}

std::string ACatchListView::GetEditedText(int32_t row, Column column) {
  ACatchDesc* caught = BreakManager().FindCatch(Items().At(row).id);
  if (!caught) return {};
  return column == kNameColumn ? caught->GetTitle() : caught->GetConditionText();
}

bool ACatchListView::TakeEdit(int32_t row, Column column, const std::string& text) {
  ABreakManager& breaks = BreakManager();
  const int32_t id = Items().At(row).id;
  if (column == kNameColumn) {
    // A new name may mean another kind of catch, so a new object is made from the text instead of
    // changing the old one. Null means the text names nothing that can be caught, and the edit is
    // refused.
    std::unique_ptr<ACatchDesc> made = MakeCatchFromText(text);
    if (!made) return false;
    // AddCatch answers an id and ReplaceCatch nothing; the cast to void gives both branches the
    // same type.
    id == 0 ? void(breaks.AddCatch(std::move(made))) : breaks.ReplaceCatch(id, std::move(made));
    return true;
  }
  // For a row not yet named this finds nothing, so a condition is taken only once the name has
  // been.
  ACatchDesc* caught = breaks.FindCatch(id);
  if (!caught) return false;
  caught->SetConditionFromText(text);
  breaks.NoteChange();
  return true;
}

// This also removes the row of a new entry that was given up, since the manager has no catch for
// it.
void ACatchListView::EditEnded(int32_t) { Rebuild(); }

void ACatchListView::OpenRow(int32_t row) {
  if (row < 0) NewEntry();
}

void ACatchListView::DeleteRow(int32_t row) {
  const int32_t id = Items().At(row).id;
  EndEdit(false);
  // For a row with id 0 nothing is found here, and Rebuild alone makes it vanish.
  BreakManager().RemoveCatch(id);
  Rebuild();
}

bool ACatchListView::IconClicked(int32_t row) {
  BreakManager().ToggleCatch(Items().At(row).id);
  Rebuild();
  return true;
}

void ACatchListView::ToggleSelected() {
  if (Items().Has(GetSelectedRow())) IconClicked(GetSelectedRow());
}

void ACatchListView::DeleteSelected() {
  if (Items().Has(GetSelectedRow())) DeleteRow(GetSelectedRow());
}

// --- The menu under the mouse ---

void ACatchListView::PopUpMenu(Point global) {
  constexpr int16_t kMenu = 858;
  if (const OwnedMenu menu =
          LoadPropertyMenu(kMenu, {{kNewCatchOfCommandCommand, PropertyKind::kLanguageCommand}}))
    PopUpCommandMenu(menu.get(), global, *this);
}

std::optional<CommandState> ACatchListView::GetCommandState(int32_t command) {
  const ACatchDesc* caught = Items().Has(GetSelectedRow())
                                 ? BreakManager().FindCatch(Items().At(GetSelectedRow()).id)
                                 : nullptr;
  switch (command) {
    case kDisableCatchCommand:
      if (!caught) return {};
      return CommandState{.mark =
                              caught->isDisabled ? CommandState::kMarked : CommandState::kUnmarked};
    case kRemoveCatchCommand: return caught ? std::optional(CommandState{}) : std::nullopt;
    case kRemoveAllCatchesCommand: return CommandState{!BreakManager().Catches().empty()};
    // This covers kNewCatchCommand and the commands of the property menu, which need no selected
    // row.
    default: return CommandState{};
  }
}

bool ACatchListView::DoCommand(int32_t command) {
  // What is chosen from the property menu arrives as a command number of its own, so it is tested
  // before the fixed ones. Its text takes the same way as a typed name.
  if (KindOfProperty(command) != PropertyKind::kNone) {
    BreakManager().AddCatch(MakeCatchFromText(TextOfProperty(command)));
    Rebuild();
    // AddCatch appends, so after Rebuild the new catch is in the last row.
    SelectRow(Items().GetCount() - 1);
    return true;
  }
  switch (command) {
    case kNewCatchCommand: NewEntry(); return true;
    case kDisableCatchCommand: ToggleSelected(); return true;
    case kRemoveCatchCommand: DeleteSelected(); return true;
    // There is no Rebuild here; the manager counts the change, and Idle empties the list.
    case kRemoveAllCatchesCommand: BreakManager().RemoveAllCatches(); return true;
    default: return false;
  }
}

}  // namespace zv
