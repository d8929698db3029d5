// The buttons that turn the pages of a form, and between them which one shows.
#pragma once

#include "design/formeditor/layout_editor.h"
#include "shell/dialogs.h"

namespace zv {

class PageButtons {
 public:
  PageButtons(DialogContext& dialog, LayoutEditor& editor) : fDialog(dialog), fEditor(editor) {}

  void Show();
  void TakeHit(PView object);  // other objects do nothing here

 private:
  bool MayAddPage() const { return fEditor.IsEditable() && !fEditor.IsForUsers(); }
  void GotoNext();

  DialogContext& fDialog;
  LayoutEditor& fEditor;
};

}  // namespace zv
