// The Edit menu, and commands on texts, in the open cell of a list box.
#include "forms/grid/form_grid.h"
#include "forms/grid/form_grid_view.h"
#include "forms/model/runtime/edit_commands.h"

namespace zv {

VFrameTextEdit* VFormGrid::GetEditFrame() { return GridView().GetEditor(); }

EditStatus VFormGrid::GetEditStatus() { return EditStatusOf(GetEditFrame()); }

void VFormGrid::EditText(void (*edit)(VFrameTextEdit&)) {
  VFrameTextEdit* editor = GetEditFrame();
  if (!editor || editor->GetOption(kTextReadOnly)) return;
  edit(*editor);
  Report(kEventTextChange, GridView().GetEditCell().column);
}

void VFormGrid::Undo() {
  if (GetEditStatus().undo) EditText([](VFrameTextEdit& editor) { editor.Undo(); });
}

void VFormGrid::Redo() {
  if (GetEditStatus().redo) EditText([](VFrameTextEdit& editor) { editor.Redo(); });
}

void VFormGrid::Cut() {
  EditText([](VFrameTextEdit& editor) { editor.Cut(); });
}

void VFormGrid::Copy() {
  if (VFrameTextEdit* editor = GetEditFrame()) editor->Copy();
}

void VFormGrid::Paste() {
  EditText([](VFrameTextEdit& editor) { editor.Paste(); });
}

void VFormGrid::Clear() {
  EditText([](VFrameTextEdit& editor) { editor.Clear(false); });
}

void VFormGrid::SelectAll() {
  if (VFrameTextEdit* editor = GetEditFrame()) return editor->SelectAll();
  GridView().SelectAllRows();
}

void VFormGrid::SetSelection(int32_t start, int32_t end) {
  SelectInEditor(GetEditFrame(), start, end);
}
bool VFormGrid::GetEditText(VString& text) { return TextOfEditor(GetEditFrame(), text); }
void VFormGrid::SetEditText(const VString& text) { SetTextOfEditor(GetEditFrame(), text); }

}  // namespace zv
