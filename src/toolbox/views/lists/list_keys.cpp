/*
 * Turns key events into actions on a list. HListKey first makes a synthesised key plain and brings
 * the rows up to date, then hands the character to the open editor or, without one, to the list,
 * where it scrolls, moves the selection, opens branches, starts editing or adds to the typed text
 * that selects an item. The result tells whether the key was used, so an unused one can go
 * elsewhere. The typed text is shared by all lists and starts afresh when the list changes.
 */
#include <algorithm>
#include <string>
#include <utility>

#include "platform/ui/sound.h"
#include "toolbox/controls/text/filtered_text_edit.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/type_ahead.h"
#include "toolbox/views/frames/key_switch.h"
#include "toolbox/views/lists/list_parts.h"

namespace zv {
namespace {

constexpr int16_t kRefusalBeep = 8;

TypeAhead gTyped;
const HList* gTypedIn = nullptr;  // where that was; another list begins anew

// Among the neighbours of the selected item, or those below it when it is open: the nearest one
// that begins like the typed text, or comes behind it.
int32_t FindTyped(const HList& list) {
  // The search stays among rows with one parent row. For a closed or childless selection that is
  // its own parent; for an open one it is the selected row itself; with no selection it is 0, the
  // top level.
  const HListItem* selected = HListGetSelectedItem(list);
  int32_t parent = selected ? list.rows[list.selectedRow - 1].parent : 0;
  if (selected && HListGetChildren(*selected) && HListGetItemExpanded(selected, list)) {
    parent = list.selectedRow;
  }
  int32_t best = 0;
  for (int32_t row = parent + 1; row <= HListGetRowCount(list); ++row) {
    const HListRow& candidate = list.rows[row - 1];
    // Rows stand in tree order, so a smaller parent number means that the branch has ended. A
    // larger one belongs to a deeper row, which is passed over.
    if (candidate.parent < parent) break;
    if (candidate.parent != parent) continue;
    const std::string& text = candidate.item->text;
    if (CompareTextsWithFlag(text, gTyped.GetText(), false) == kFirstTextBefore) continue;
    // The rows need not be sorted, so the smallest text not before the typed one wins. For "M"
    // among "Apple", "Pear", "Melon", the first is skipped, "Pear" is kept, then "Melon" replaces
    // it. Among equal texts the upper row stays.
    if (!best ||
        CompareTextsWithFlag(text, list.rows[best - 1].item->text, false) == kFirstTextBefore) {
      best = row;
    }
  }
  return best;
}

void HListTypeSelect(HList& list) {
  const int32_t row = FindTyped(list);
  // Row 0 means that all candidates come before the typed text; the selection then stays.
  if (!row || row == list.selectedRow) return;
  HListDeselectOthers(list, false);
  HListMoveSelection(list, row);
  HListScrollToSelection(list, true);
}

bool MoveByArrow(HList& list, bool down) {
  // While several rows may be selected the arrow is swallowed: it counts as used but moves
  // nothing.
  if (list.isExtending) return true;
  const int32_t count = HListGetRowCount(list), old = list.selectedRow;
  // With nothing selected, down gives row 1 and up the last row. Beyond either end, or in an empty
  // list, the key is reported as unused.
  const int32_t row = down ? old + 1 : old ? old - 1 : count;
  if (row < 1 || row > count) return false;
  list.changes.byUser = true;
  HListMoveSelection(list, row);
  HListScrollToSelection(list, true);
  return true;
}

bool OpenByArrow(HList& list, bool opens) {
  list.changes.byUser = true;
  const HListItem* item = HListGetSelectedItem(list);
  // An arrow that would change nothing, such as right on an open item, is left unused, though
  // `byUser` is already set.
  if (!item || !HListGetChildren(*item) || HListGetItemExpanded(item, list) == opens) return false;
  HListToggleRow(list);
  return true;
}

bool EditByReturn(HList& list, const EventRecord& event) {
  list.changes.byUser = true;
  const HListItem* item = HListGetSelectedItem(list);
  const bool mayEdit = item && item->isEditable && list.options.isEditable;
  // HListEditSelectedItem stands last, so the editor opens only when Command is down and both the
  // item and the list allow it.
  return event.modifiers & kCommandModifier && mayEdit && HListEditSelectedItem(list);
}

bool KeyInList(HList& list, const EventRecord& event, uint8_t character) {
  // At least 1, so that the page keys still ask for a move when no whole row fits.
  const int32_t page = std::max(HListCountWholeRows(list), 1);
  switch (character) {
    case kHomeCharacter: HListScrollTo(list, 0, true); return true;
    case kEndCharacter: HListScrollTo(list, HListGetRowCount(list), true); return true;
    case kPageUpCharacter: HListScrollTo(list, list.view.top - page, true); return true;
    case kPageDownCharacter: HListScrollTo(list, list.view.top + page, true); return true;
    case kReturnCharacter: return EditByReturn(list, event);
    case kEscapeCharacter: list.changes.byUser = true; return false;
    case kLeftArrowCharacter:
    case kRightArrowCharacter: return OpenByArrow(list, character == kRightArrowCharacter);
    case kUpArrowCharacter: return MoveByArrow(list, false);
    case kDownArrowCharacter: return MoveByArrow(list, true);
    default: break;
  }
  if (character < ' ' || character == kForwardDeleteCharacter) return false;
  list.changes.byUser = true;
  // Must precede Type, or the character would be added to what was typed in another list.
  if (std::exchange(gTypedIn, &list) != &list) gTyped = {};
  gTyped.Type(static_cast<char>(character), event.when);
  HListTypeSelect(list);
  return true;
}

bool KeyInEditor(HList& list, const EventRecord& event, uint8_t character, bool& textChanged) {
  const bool deletes = character == kBackspaceCharacter || character == kForwardDeleteCharacter;
  switch (character) {
    // Unused here, so these keys neither scroll the list nor reach the editor.
    case kPageUpCharacter:
    case kPageDownCharacter: return false;
    case kReturnCharacter: HListEndEditing(list); return true;
    case kEscapeCharacter:
      list.changes.byUser = true;
      HListCancelEditing(list);
      return true;
    default: break;
  }
  HListScrollToSelection(list, true);
  const bool types = character >= ' ' && !deletes;
  // Relies on the four arrow codes being consecutive, with left first and down last.
  const bool moves = character >= kLeftArrowCharacter && character <= kDownArrowCharacter;
  // Deleting and moving pass whatever the filter holds. A refused character beeps and still counts
  // as used, so nobody else handles it.
  if (types && !moves && list.options.isFiltered && !list.options.filter[character]) {
    SysBeep(kRefusalBeep);
    return true;
  }
  const bool isForEditor =
      types || moves || deletes || character == kHomeCharacter || character == kEndCharacter;
  if (!isForEditor) return false;
  // Tells that the key is of a kind that changes text, not that the editor did change it.
  textChanged = (types && !moves) || deletes;
  VKeySwitch key(event);
  list.editing.editor->HandleKey(key);
  return true;
}

}  // namespace

EventRecord HListPlainKey(const EventRecord& event) {
  constexpr int32_t kSynthesised = -1;  // the character stands in the place of the mouse
  // Plain keys pass through as they are. A result has a message from 0 to 255, never -1, so
  // converting it again does nothing.
  if (static_cast<int32_t>(event.message) != kSynthesised) return event;
  EventRecord key = event;
  key.message = static_cast<uint8_t>(event.where.h);
  key.modifiers |= kCommandModifier;
  return key;
}

bool HListKey(HList& list, const EventRecord& key, bool* textChanged) {
  const EventRecord event = HListPlainKey(key);
  // `byUser` and `editedRow` are left alone here; they stay set until the owner clears them.
  list.changes.collapsed = list.changes.expanded = list.changes.selection = false;
  // A key press calls off the editing that an earlier click would have started in HListIdle.
  list.editing.isPending = false;
  HListRebuildIfNeeded(list);
  const auto character = static_cast<uint8_t>(event.message);
  bool changed = false;
  const bool isUsed = list.editing.editor ? KeyInEditor(list, event, character, changed)
                                          : KeyInList(list, event, character);
  if (textChanged) *textChanged = changed;
  return isUsed;
}

}  // namespace zv
