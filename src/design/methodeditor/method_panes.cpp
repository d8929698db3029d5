/*
 * Fills a splitter with panes that each hold an editor view of the same document. The panes share
 * one widest width, which an editor raises through MakeRoomFor and all editors then follow.
 */
#include "design/methodeditor/method_panes.h"

namespace zv {
namespace {

class MethodPane final : public VSplittedPane {
 public:
  MethodPane(MethodPanes& panes, ME_Document& document, EditorHost* host) : VSplittedPane(panes) {
    SetScrolledView(new ME_EditorView(document, *this, panes, host));
  }

  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override {
    if (message != kLayOutScrollBars)
      return VSplittedPane::HandleMessage(sender, message, parameter);
    Layout(static_cast<Redraw>(parameter));
    return 1;
  }
};

}  // namespace

MethodPanes::MethodPanes(ME_Document& document, VView* parent, EditorHost* host)
    : VPaneSplitter(parent), fDocument(document), fHost(host) {
  // Not possible any earlier: NewPane reads fDocument and fHost, and a base constructor wouldn't
  // reach this override.
  AddFirstPane();
  ShowScrollBars(true, true);
  ShowSplitBoxes(true);
}

void MethodPanes::MakeRoomFor(int32_t width) {
  if (width <= fWidest) return;
  fWidest = width;
  ForEachEditor([](ME_EditorView& editor) { editor.UpdateContentSize(); });
}

void MethodPanes::SettingsChanged() {
  // Widths only grow otherwise: after 400, a line of 300 would change nothing, even in a smaller
  // font.
  fWidest = 0;
  ForEachEditor([](ME_EditorView& editor) { editor.SettingsChanged(); });
}

VSplittedPane* MethodPanes::NewPane() { return new MethodPane(*this, fDocument, fHost); }

int32_t MethodPanes::GetLeastSize(Split split, int32_t) const {
  constexpr int32_t kLeastHeight = 50, kNeverDivided = INT16_MAX;
  return split == Split::kRows ? kLeastHeight : kNeverDivided;
}

}  // namespace zv
