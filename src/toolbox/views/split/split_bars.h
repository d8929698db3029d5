// Lines between panes, and the boxes out of which they are drawn.
#pragma once

#include "toolbox/views/drag/dragger.h"
#include "toolbox/views/split/pane_splitter.h"

namespace zv {

constexpr int32_t kSplitThickness = 5;

class VSplitBar final : public VFrame {
 public:
  VSplitBar(VPaneSplitter& splitter, Split split);

  int32_t GetStart() const { return fSplit == Split::kRows ? fPositionV : fPositionH; }
  void MoveTo(int32_t start);  // it goes across the whole splitter
  void Fix();

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;

 private:
  VPaneSplitter& fSplitter;
  const Split fSplit;
  bool fIsFixed = false;
};

// At the end of a scroll bar: a line drawn out of it goes across the bar.
class VSplitArea final : public VFrame {
 public:
  VSplitArea(VSplittedPane& pane, VPaneSplitter& splitter, Split split);

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;

 private:
  const VSplittedPane& fPane;
  VPaneSplitter& fSplitter;
  const Split fSplit;
};

// Moves a line, and the panes beside it, with the mouse.
class VSplitDragger final : public VDragger {
 public:
  // The click is in the splitter's coordinates. A new line comes as soon as both its sides have
  // room; the number is that of the panes that it will divide.
  VSplitDragger(VPaneSplitter& splitter, const VClic& click, Split split, int32_t line, bool isNew)
      : VDragger(splitter, click),
        fSplitter(splitter),
        fSplit(split),
        fLine(line),
        fIsComing(isNew) {}

 protected:
  void TrackMove(int32_t dh, int32_t dv) override;
  void EndTracking() override;

 private:
  VPaneSplitter& fSplitter;
  const Split fSplit;
  const int32_t fLine;
  bool fIsComing;
  bool fHasRoom = true;
};

}  // namespace zv
