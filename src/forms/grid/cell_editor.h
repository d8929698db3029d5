// The editor over an open cell: a text, and beside it an arrow when the column has choices.
#pragma once

#include <functional>

#include "forms/model/records/list_box_settings.h"
#include "toolbox/controls/text/filtered_text_edit.h"
#include "toolbox/views/frames/view.h"

namespace zv {

constexpr int32_t kCellMargin = 2;      // above and below
constexpr int32_t kCellSideMargin = 4;  // the line between columns lies in it
constexpr int32_t kCellArrowWidth = 14;

// Texts stand at the bottom of their cells.
VRect PlaceOfCellText(const VRect& cell, int32_t textHeight);
void DrawCellArrow(VPainter& painter, const VRect& cell, bool isEnabled);
bool HitsCellArrow(const VRect& cell, const VPoint& point);

class VGridInputTextBox final : public VView {
 public:
  // `openList` is called when the arrow is clicked; null: there is none.
  VGridInputTextBox(VView& cells, std::function<void()> openList,
                    std::function<void(VPainter&, const VRect& cell)> drawLines);

  VFilteredTextEdit& GetText() const { return *fText; }
  void SetFont(const GridFont& font, TextAlignment alignment);

  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;
  bool DispatchClick(VClic& click) override { return HandleClick(click); }

 private:
  VFilteredTextEdit* fText;
  std::function<void()> fOpenList;
  std::function<void(VPainter&, const VRect&)> fDrawLines;
};

}  // namespace zv
