// A view divided into panes that show parts of one content. Those of a column scroll sideways
// together, those of a row up and down. At first there is one.
//
// The user draws lines between panes out of the boxes at the ends of the scroll bars, and drags
// them. A double click takes a line away, and so does leaving a pane no room. Columns and rows of
// panes count from 1; a line has the number of the column or row before it.
#pragma once

#include <cstdint>
#include <vector>

#include "toolbox/views/frames/view_scroller.h"

namespace zv {

class VPaneSplitter;
class VSplitArea;
class VSplitBar;

enum class Split : bool { kColumns, kRows };

class VSplittedPane : public VViewScroller {
 public:
  explicit VSplittedPane(VPaneSplitter& splitter);

  int32_t GetNumber(Split split) const { return split == Split::kRows ? fRow : fColumn; }

  bool ScrollBy(int64_t dh, int64_t dv, Redraw redraw) override;  // with its column and row
  void Layout(Redraw redraw) override;
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;

 private:
  friend class VPaneSplitter;

  int32_t& Number(Split split) { return split == Split::kRows ? fRow : fColumn; }
  void ShowBox(VSplitArea*& box, VScrollBar* bar, Split split);

  VPaneSplitter& fSplitter;
  int32_t fColumn = 1, fRow = 1;
  VSplitArea *fColumnBox = nullptr, *fRowBox = nullptr;
};

class VPaneSplitter : public VView {
 public:
  explicit VPaneSplitter(VView* parent, const VRect* bounds = nullptr) : VView(parent, bounds) {}

  int32_t CountPanes(Split split) const { return static_cast<int32_t>(Lines(split).size()) + 1; }
  VSplittedPane* GetPane(int32_t column, int32_t row) const;     // null: there is none
  VSplittedPane& GetActivePane() const { return *fActivePane; }  // the last one that was pressed
  void SetActivePane(VSplittedPane& pane) { fActivePane = &pane; }
  VScrolledView* GetScrolledView() const { return fActivePane->GetScrolledView(); }

  void ShowScrollBars(bool vertical, bool horizontal);
  void ShowSplitBoxes(bool show);  // where there are scroll bars

  // A new column or row of panes goes on where this one ends, which is at the place. False: there
  // isn't room for both.
  bool SplitPanes(Split split, int32_t number, int32_t place);
  // As far as there is room. False: the place is beyond that.
  bool MoveLine(Split split, int32_t line, int32_t place);
  void RemoveLine(Split split, int32_t line);  // with the panes behind it
  void FixLine(Split split, int32_t line);     // the user can neither move nor remove it

  virtual void Layout(Redraw redraw);  // places all that is inside

  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;

 protected:
  void AddFirstPane();  // when the derived class can make panes
  virtual VSplittedPane* NewPane() = 0;
  virtual int32_t GetLeastSize(Split split, int32_t number) const;
  void BringToFront(VFrame& child);

 private:
  friend class VSplittedPane;
  friend class VSplitBar;
  struct Span {
    int32_t start, end;
  };

  std::vector<VSplitBar*>& Lines(Split split) { return fLines[split == Split::kRows]; }
  const std::vector<VSplitBar*>& Lines(Split split) const { return fLines[split == Split::kRows]; }
  int32_t Length(Split split) const { return split == Split::kRows ? fHeight : fWidth; }
  Span SpanOf(Split split, int32_t number) const;
  void StretchPanes(Split split, int32_t before);
  bool ScrollWith(const VSplittedPane& pane, int64_t dh, int64_t dv, Redraw redraw);

  std::vector<VSplittedPane*> fPanes;
  VSplittedPane* fActivePane = nullptr;
  std::vector<VSplitBar*> fLines[2];
  bool fHasVerticalBars = false, fHasHorizontalBars = false, fHasSplitBoxes = false;
};

}  // namespace zv
