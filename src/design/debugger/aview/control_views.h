// Small parts of the debugger's windows.
#pragma once

#include <functional>

#include "toolbox/controls/basic/push_button.h"

namespace zv {

// A bar between two panes, which the user moves.
class ASliderView final : public VFrame {
 public:
  static constexpr int32_t kThickness = 6;

  // Gets how far the bar is from the mouse. Whoever owns it moves it there.
  using Move = std::function<void(int32_t distance)>;
  ASliderView(VView* parent, bool isHorizontal, Move moves);

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;
  int32_t GetCursorID(const VPoint& point) const override;

 private:
  class Dragger;

  const bool fIsHorizontal;
  const Move fMoves;
};

// One line, which ends with "…" where there is no room.
class AStaticTextView final : public VFrame {
 public:
  AStaticTextView(VView* parent, bool isBold);
  void SetText(std::string text);
  const std::string& GetText() const { return fText; }

  void Draw(VPainter& painter) override;
  bool GetTip(VString& text) override;  // all of it

 private:
  std::string fText;
  const bool fIsBold;
};

// At the upper edge of the pane that has the keys, or gets what is dragged.
constexpr int32_t kFocusLine = 2;
void DrawFocusLine(VPainter& painter, VFrame& pane, const VRect& line);

// Draws one of the program's 'cicn', centred.
void PlotDebuggerIcon(VPainter& painter, const VRect& place, int16_t icon);
std::shared_ptr<const VIcon> GetDebuggerIcon(int16_t icon);  // null: there is none

}  // namespace zv
