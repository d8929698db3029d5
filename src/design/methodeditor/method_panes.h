// The text of a method in panes, one below the other. All of them show one document, each at a
// place of its own; the one that was last worked in follows the caret.
#pragma once

#include "design/methodeditor/editor_view.h"
#include "toolbox/views/split/pane_splitter.h"

namespace zv {

class MethodPanes final : public VPaneSplitter {
 public:
  MethodPanes(ME_Document& document, VView* parent, EditorHost* host = nullptr);

  ME_EditorView& GetEditor() const { return EditorIn(GetActivePane()); }
  template <class Function>
  void ForEachEditor(const Function& visit) const {
    for (int32_t row = 1; row <= CountPanes(Split::kRows); ++row) visit(EditorIn(*GetPane(1, row)));
  }

  // They scroll sideways together, so each has room for the widest line that one of them has drawn.
  int32_t GetWidest() const { return fWidest; }
  void MakeRoomFor(int32_t width);
  void SettingsChanged();  // font, colours, line numbers

 private:
  VSplittedPane* NewPane() override;
  int32_t GetLeastSize(Split split, int32_t number) const override;
  static ME_EditorView& EditorIn(const VSplittedPane& pane) {
    return *static_cast<ME_EditorView*>(pane.GetScrolledView());
  }

  ME_Document& fDocument;
  EditorHost* const fHost;
  int32_t fWidest = 0;
};

}  // namespace zv
