/*
 * Lets the user retype the selected item's text in an editor laid over its row.
 * HListEditSelectedItem opens it at once, HListIdle after the pause that a click began.
 * HListEndEditing takes the text and closes, HListCancelEditing closes without taking it, and
 * HListCommitEditing takes it but leaves the editor open. They share `list.editing`, where a set
 * `editor` pointer means that editing is under way.
 */
#include <string>
#include <string_view>
#include <utility>

#include "platform/draw/draw_port.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/controls/text/filtered_text_edit.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/system/host/system_services.h"
#include "toolbox/views/frames/window.h"
#include "toolbox/views/lists/list_parts.h"
#include "toolbox/views/lists/list_services.h"

namespace zv {
namespace {

// Over the item's text, as high as one line.
VRect PlaceOfEditor(const HList& list, const HListItem& item) {
  const FontSaver font;
  TextFont(list.options.font);
  TextSize(list.options.size);
  TextFace(item.style);
  FontInfo info;
  GetFontInfo(&info);
  const int32_t height = info.ascent + info.descent + info.leading;
  const Rect text = HListGetRowTextRect(list, list.selectedRow).area;
  // Centres the line in the row: an area from 10 to 30 and a height of 16 give 10 + (20 - 16) / 2
  // = 12.
  const int32_t top = text.top + (text.bottom - text.top - height) / 2;
  return VRect(text.left + 2, top, text.right - text.left - 4, height);
}

// A method may have given the item another text meanwhile, which stays unless the user has typed.
void TakeText(HList& list) {
  VStr<255> text;
  list.editing.editor->GetText(text);
  const std::string typed{std::string_view(ByteView(text))};
  if (std::exchange(list.editing.taken, typed) != typed)
    HListSetItemText(list, *list.editing.item, typed);
  // Set even when the text is the same, and looked up by item, since the selection may have moved.
  list.changes.editedRow = HListGetItemRow(list.editing.item.get(), &list);
}

// The fields are emptied before the owner is told, so HListIsEditing already answers false by
// then. The window, in which the editor lives, goes last, when the local pointer leaves its scope.
void CloseEditor(HList& list) {
  list.editing.editor = nullptr;
  list.editing.item = {};
  const std::unique_ptr<VWindow> window = std::move(list.editing.window);
  if (!list.owner) return;
  list.owner->SetActiveEditor(nullptr);
  list.owner->Invalidate();
}

}  // namespace

bool HListIsEditing(const HList& list) { return list.editing.editor != nullptr; }

bool HListEditSelectedItem(HList& list) {
  HListRebuildIfNeeded(list);
  const Counted<HListItem> item = Counted<HListItem>::Share(HListGetSelectedItem(list));
  if (!item || list.editing.editor || !list.owner || !list.view.window) return false;
  HListDeselectOthers(list, false);
  HListScrollToSelection(list, true);

  const VRect place = PlaceOfEditor(list, *item);
  list.editing.window = std::make_unique<VWindow>(nullptr, list.view.window);
  constexpr uint32_t kFlags = kTextVisible | kTextEnterable | kTextHorizontalAutoScroll;
  auto* editor = new VFilteredTextEdit(list.editing.window.get(), kFlags, &place);
  list.editing.editor = editor;
  list.editing.item = item;
  // The starting text counts as taken, or the first TakeText would write it back over one that a
  // method set meanwhile.
  list.editing.taken = item->text;
  editor->SetCharSet(list.owner->GetScript());
  editor->SetActive(true);
  editor->SetAlignment(HListIsRightToLeft(list) ? TextAlignment::kRight : TextAlignment::kLeft);
  editor->SetFont(list.options.font);
  editor->SetFontSize(list.options.size);
  editor->SetBold(item->style & kFaceBold);
  editor->SetItalic(item->style & kFaceItalic);
  editor->SetUnderline(item->style & kFaceUnderline);
  editor->SetTextFromBytes(item->text);
  editor->TakeFocus();
  VSystem::SetCurrentScript(list.owner->GetScript());
  editor->SelectAll();
  HListDraw(list);
  list.owner->SetActiveEditor(editor);
  return true;
}

void HListCommitEditing(HList& list) {
  if (list.editing.editor) TakeText(list);
}

void HListEndEditing(HList& list) {
  if (!list.editing.editor) return;
  // Must come before CloseEditor, which lets go of both the editor and the item.
  TakeText(list);
  list.changes.byUser = true;
  CloseEditor(list);
}

void HListCancelEditing(HList& list) {
  list.editing.isPending = false;
  if (list.editing.editor) CloseEditor(list);
}

bool HListIdle(HList& list) {
  if (list.editing.editor) list.editing.editor->FocusIdle();
  // The unsigned difference stays right when the tick count wraps. With a double-click time of 30
  // and a click at 100, tick 130 still waits and 131 opens the editor.
  if (!list.editing.isPending || TickCount() - list.editing.pendingSince <= GetDblTime()) {
    return false;
  }
  list.editing.isPending = false;
  return HListEditSelectedItem(list);
}

}  // namespace zv
