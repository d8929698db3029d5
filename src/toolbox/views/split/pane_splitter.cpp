/*
 * Keeps a grid of scrolling panes and the bars between them. A pane knows only its column and row
 * number; where it lies follows from the starts of the bars through SpanOf, so a change of bars or
 * numbers has to be followed by Layout. To scroll, a pane hands the distance to ScrollWith, which
 * moves the panes of its column and row. AddFirstPane has to come first, as fActivePane is null
 * until then.
 */
#include "toolbox/views/split/pane_splitter.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "toolbox/views/split/split_bars.h"

namespace zv {

// --- A pane ---

VSplittedPane::VSplittedPane(VPaneSplitter& splitter)
    : VViewScroller(&splitter), fSplitter(splitter) {}

// Only the last panes have bars, which serve their column or row.
void VSplittedPane::Layout(Redraw redraw) {
  ShowScrollBars(fSplitter.fHasVerticalBars && fColumn == fSplitter.CountPanes(Split::kColumns),
                 fSplitter.fHasHorizontalBars && fRow == fSplitter.CountPanes(Split::kRows));
  // ShowBox cuts its thickness off the bars as it finds them, so the base class has to place them
  // first.
  VViewScroller::Layout(redraw);
  ShowBox(fRowBox, GetVerticalBar(), Split::kRows);
  ShowBox(fColumnBox, GetHorizontalBar(), Split::kColumns);
}

// Only where there could be two panes.
void VSplittedPane::ShowBox(VSplitArea*& box, VScrollBar* bar, Split split) {
  const int32_t needed = 2 * fSplitter.GetLeastSize(split, 1) + kSplitThickness;
  if (!fSplitter.fHasSplitBoxes || !bar || fSplitter.Length(split) < needed)
    return DestroyFrame(std::exchange(box, nullptr));
  if (!box) box = new VSplitArea(*this, fSplitter, split);
  int32_t h, v;
  bar->GetPosition(h, v);
  const int32_t width = bar->GetWidth(), height = bar->GetHeight();
  box->SetPosition(h, v, Redraw::kNone);
  if (split == Split::kRows) {
    box->SetSize(width, kSplitThickness, Redraw::kNone);
    bar->SetPosition(h, v + kSplitThickness, Redraw::kNone);
    bar->SetSize(width, height - kSplitThickness, Redraw::kNone);
  } else {
    box->SetSize(kSplitThickness, height, Redraw::kNone);
    bar->SetPosition(h + kSplitThickness, v, Redraw::kNone);
    bar->SetSize(width - kSplitThickness, height, Redraw::kNone);
  }
}

// ScrollWith calls VViewScroller::ScrollBy by its full name for each pane; through this override
// it would come back here without end.
bool VSplittedPane::ScrollBy(int64_t dh, int64_t dv, Redraw redraw) {
  return fSplitter.ScrollWith(*this, dh, dv, redraw);
}

// The splitter hears which pane is to scroll, not what in it asks.
intptr_t VSplittedPane::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  const bool scrolls = message == kScrollH || message == kScrollV;
  return VView::HandleMessage(scrolls ? this : sender, message, parameter);
}

// --- All panes ---

void VPaneSplitter::AddFirstPane() {
  // NewPane is pure virtual in the base, so the base constructor can't do this.
  fActivePane = NewPane();
  fPanes.push_back(fActivePane);
}

VSplittedPane* VPaneSplitter::GetPane(int32_t column, int32_t row) const {
  const auto found = std::ranges::find_if(fPanes, [&](const VSplittedPane* pane) {
    return pane->fColumn == column && pane->fRow == row;
  });
  return found == fPanes.end() ? nullptr : *found;
}

void VPaneSplitter::ShowScrollBars(bool vertical, bool horizontal) {
  fHasVerticalBars = vertical;
  fHasHorizontalBars = horizontal;
  Layout(Redraw::kLater);
}

void VPaneSplitter::ShowSplitBoxes(bool show) {
  fHasSplitBoxes = show;
  Layout(Redraw::kLater);
}

void VPaneSplitter::BringToFront(VFrame& child) {
  RemoveChild(&child);
  AddChild(&child);
}

// --- Lines ---

VPaneSplitter::Span VPaneSplitter::SpanOf(Split split, int32_t number) const {
  // Pane n lies between lines n - 1 and n, at the indices n - 2 and n - 1. With a length of 300
  // and lines at 100 and 200, pane 2 goes from 105 to 200 and pane 3 from 205 to 300.
  const std::vector<VSplitBar*>& lines = Lines(split);
  return {.start = number == 1 ? 0 : lines[number - 2]->GetStart() + kSplitThickness,
          .end = number == CountPanes(split) ? Length(split) : lines[number - 1]->GetStart()};
}

int32_t VPaneSplitter::GetLeastSize(Split, int32_t) const {
  constexpr int32_t kLeastSize = 16;
  return kLeastSize;
}

bool VPaneSplitter::SplitPanes(Split split, int32_t number, int32_t place) {
  const Span span = SpanOf(split, number);
  // Nothing has changed yet when this fails, so a drag may try again at each move. In a span from
  // 0 to 100, places from 16 to 79 pass, as 100 - 79 - 5 = 16.
  if (place - span.start < GetLeastSize(split, number) ||
      span.end - place - kSplitThickness < GetLeastSize(split, number + 1))
    return false;
  std::vector<VSplittedPane*> divided;
  // Panes behind the divided ones move up by one, which frees number + 1 for the new ones.
  for (VSplittedPane* pane : fPanes) {
    if (pane->Number(split) == number) divided.push_back(pane);
    if (pane->Number(split) > number) ++pane->Number(split);
  }
  std::vector<VSplittedPane*> added;
  for (const VSplittedPane* pane : divided) {
    VSplittedPane* next = added.emplace_back(NewPane());
    next->fColumn = pane->fColumn;
    next->fRow = pane->fRow;
    ++next->Number(split);
  }
  fPanes.insert(fPanes.end(), added.begin(), added.end());
  auto* line = new VSplitBar(*this, split);
  line->MoveTo(place);
  // Line n stands behind pane n, at index n - 1; this keeps the starts in ascending order, on
  // which SpanOf relies.
  Lines(split).insert(Lines(split).begin() + number - 1, line);
  // The new panes were added after the older bars, so the bars are added once more behind them.
  for (const std::vector<VSplitBar*>& lines : fLines) {
    for (VSplitBar* each : lines) BringToFront(*each);
  }
  Layout(Redraw::kLater);

  // Layout has made the old panes smaller by now, so scroll plus size is where their content
  // breaks off: 40 scrolled and 100 wide gives 140. The call by full name moves the new pane
  // alone.
  for (size_t i = 0; i < added.size(); ++i) {
    const VScrolledView& before = *divided[i]->GetScrolledView();
    const bool isBelow = split == Split::kRows;
    added[i]->VViewScroller::ScrollBy(before.GetScrollH() + (isBelow ? 0 : before.GetWidth()),
                                      before.GetScrollV() + (isBelow ? before.GetHeight() : 0),
                                      Redraw::kLater);
  }
  return true;
}

// The line stays between the least sizes of its two neighbours: a single line in a length of 300
// goes from 16 to 279. If both don't fit, last is below first; std::max then keeps the bounds of
// std::clamp in order, and the result is false for any place.
bool VPaneSplitter::MoveLine(Split split, int32_t line, int32_t place) {
  const int32_t first = SpanOf(split, line).start + GetLeastSize(split, line);
  const int32_t last =
      SpanOf(split, line + 1).end - GetLeastSize(split, line + 1) - kSplitThickness;
  Lines(split)[line - 1]->MoveTo(std::clamp(place, first, std::max(first, last)));
  Layout(Redraw::kNow);
  return place >= first && place <= last;
}

void VPaneSplitter::FixLine(Split split, int32_t line) {
  std::vector<VSplitBar*>& lines = Lines(split);
  if (line >= 1 && line <= std::ssize(lines)) lines[static_cast<size_t>(line) - 1]->Fix();
}

void VPaneSplitter::RemoveLine(Split split, int32_t line) {
  std::vector<VSplittedPane*> gone;
  for (VSplittedPane* pane : fPanes) {
    if (pane->Number(split) == line + 1) gone.push_back(pane);
    if (pane->Number(split) > line + 1) --pane->Number(split);
  }
  for (VSplittedPane* pane : gone) {
    std::erase(fPanes, pane);
    // The pane from AddFirstPane stays at the front, in column 1 and row 1, so there is one left
    // to become active.
    if (pane == fActivePane) fActivePane = fPanes.front();
    DestroyFrame(pane);
  }
  const auto bar = Lines(split).begin() + line - 1;
  DestroyFrame(*bar);
  Lines(split).erase(bar);
  Layout(Redraw::kLater);
}

// --- Places ---

void VPaneSplitter::Layout(Redraw redraw) {
  // A bar takes its length from the splitter's size, so moving it to where it is fits it to a new
  // size.
  for (const std::vector<VSplitBar*>& lines : fLines) {
    for (VSplitBar* line : lines) line->MoveTo(line->GetStart());
  }
  for (VSplittedPane* pane : fPanes) {
    const Span columns = SpanOf(Split::kColumns, pane->fColumn);
    const Span rows = SpanOf(Split::kRows, pane->fRow);
    pane->SetPosition(columns.start, rows.start, Redraw::kNone);
    pane->SetSize(std::max(columns.end - columns.start, 0), std::max(rows.end - rows.start, 0),
                  Redraw::kNone);
    pane->Layout(Redraw::kNone);
  }
  Refresh(redraw);
}

void VPaneSplitter::SetSize(int32_t width, int32_t height, Redraw redraw) {
  // The base class overwrites both, and StretchPanes needs the old size to work out the shares.
  const int32_t widthBefore = fWidth, heightBefore = fHeight;
  VView::SetSize(width, height, Redraw::kNone);
  StretchPanes(Split::kColumns, widthBefore);
  StretchPanes(Split::kRows, heightBefore);
  Layout(redraw);
}

// Each keeps its share; the first one takes what is left over.
void VPaneSplitter::StretchPanes(Split split, int32_t before) {
  const std::vector<VSplitBar*>& lines = Lines(split);
  const int32_t thickness = kSplitThickness * static_cast<int32_t>(lines.size());
  const int64_t room = Length(split) - thickness;
  // A former size without room for panes has no shares to keep, and the division below would be by
  // zero or less.
  if (lines.empty() || before <= thickness || room <= 0) return;
  std::vector<int32_t> sizes;
  for (int32_t number = 1, start = 0; number <= CountPanes(split); ++number) {
    const int32_t end = number < CountPanes(split) ? lines[number - 1]->GetStart() : before;
    sizes.push_back(static_cast<int32_t>((end - start) * room / (before - thickness)));
    start = end + kSplitThickness;
  }
  // A line at 50 in 105, stretched to 106: both panes get 50 * 101 / 100 = 50, 1 is left over, and
  // the line goes to 51.
  int32_t place =
      static_cast<int32_t>(room) - std::accumulate(sizes.begin(), sizes.end(), int32_t{0});
  for (size_t i = 0; i < lines.size(); ++i) {
    place += sizes[i];
    lines[i]->MoveTo(place);
    place += kSplitThickness;
  }
}

// --- Scrolling ---

bool VPaneSplitter::ScrollWith(const VSplittedPane& pane, int64_t dh, int64_t dv, Redraw redraw) {
  // The splitter may go away while a pane scrolls, so self is tested before each use of fPanes.
  // Column and row are copied so that the loop doesn't need the pane again.
  const FrameRef self(this);
  const int32_t column = pane.fColumn, row = pane.fRow;
  bool hasScrolled = false;
  for (size_t i = 0; self && i < fPanes.size(); ++i) {
    VSplittedPane& each = *fPanes[i];
    hasScrolled |= each.VViewScroller::ScrollBy(each.fColumn == column ? dh : 0,
                                                each.fRow == row ? dv : 0, redraw);
  }
  return hasScrolled;
}

intptr_t VPaneSplitter::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  switch (message) {
    case kScrollH:
    case kScrollV: {
      auto* pane = dynamic_cast<VSplittedPane*>(sender);
      const bool isSideways = message == kScrollH;
      (pane ? pane : fActivePane)
          ->ScrollBy(isSideways ? parameter : 0, isSideways ? 0 : parameter, Redraw::kNow);
      return 1;
    }
    case kScrollsBegin:
    case kScrollsEnd: return 1;
    default: return VView::HandleMessage(sender, message, parameter);
  }
}

}  // namespace zv
