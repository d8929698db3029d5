/*
 * Handles selection, caret and drawing for text views, whatever holds their text. EditCore keeps
 * an anchor and a caret in either order; Move changes them by key, FollowMouse by mouse, and the
 * latter tells its EditView of each change so that the view can redraw. EditPort sets up a port
 * for the time of a drawing. Offsets are meaningful just for the layout passed along, which must
 * match the text.
 */
#include "platform/ui/text_editing.h"

#include <cstdlib>
#include <utility>

#include "platform/base/clock.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_host.h"

namespace zv {
namespace {

constexpr int kClickSlack = 4;           // pixels between the clicks of a double click
constexpr int32_t kScrollInterval = 50;  // milliseconds

}  // namespace

// A null port changes nothing here or in the destructor. The area is intersected with the port's
// own clip, so drawing stays within what was visible before.
EditPort::EditPort(CGrafPtr port, const Rect& area, int16_t textMode) : fPort(port) {
  if (!fPort) return;
  GetPort(&fBefore);
  SetPort(fPort);
  GetClip(fClip.get());
  const OwnedRegion inside = MakeRegion(area);
  SectRgn(fClip.get(), inside.get(), inside.get());
  SetClip(inside.get());
  fModeBefore = std::exchange(fPort->text.mode, textMode);
}

// The clip goes back while fPort is still current, since SetClip acts on the current port.
EditPort::~EditPort() {
  if (!fPort) return;
  fPort->text.mode = fModeBefore;
  SetClip(fClip.get());
  SetPort(fBefore);
}

void EditCore::Select(int32_t anchor, int32_t caret) {
  fAnchor = anchor;
  fCaret = caret;
  fWantedH = -1;
}

void EditCore::Move(const TextLayout& layout, CaretMove move, bool extend) {
  const int32_t target = Target(layout, move, extend);
  // Select forgets the wanted column, so it is saved around the call. Repeated up or down then
  // returns to the old column after passing a short line.
  const int32_t wantedH = fWantedH;
  Select(extend ? fAnchor : target, target);
  if (move == CaretMove::kUp || move == CaretMove::kDown) fWantedH = wantedH;
}

int32_t EditCore::Target(const TextLayout& layout, CaretMove move, bool extend) {
  const bool collapses = HasRange() && !extend;
  const bool back =
      move == CaretMove::kLeft || move == CaretMove::kUp || move == CaretMove::kWordLeft;
  // Without extending, a range collapses: from 3 to 7, left gives 3 and right gives 7 with no
  // further step. Moves not listed in `back`, line start among them, set out from the end.
  const int32_t from = !collapses ? fCaret : back ? Start() : End();
  const int32_t line = layout.LineOfOffset(from);
  const auto& lines = layout.Lines();
  const TextLine& here = lines[static_cast<size_t>(line)];
  switch (move) {
    case CaretMove::kLeft: return collapses ? from : layout.PreviousCharacter(from);
    case CaretMove::kRight: return collapses ? from : layout.NextCharacter(from);
    case CaretMove::kWordLeft: return layout.PreviousWordStart(from);
    case CaretMove::kWordRight: return layout.NextWordEnd(from);
    case CaretMove::kLineStart: return here.start;
    case CaretMove::kLineEnd: return layout.OffsetInLine(line, INT32_MAX / 2);
    case CaretMove::kTextStart: return 0;
    case CaretMove::kTextEnd: return lines.back().end;
    case CaretMove::kUp:
    case CaretMove::kDown: {
      if (fWantedH < 0 || collapses) fWantedH = layout.PointOfOffset(from).h;
      const int32_t next = back ? line - 1 : line + 1;
      if (next < 0) return 0;
      if (static_cast<size_t>(next) == lines.size()) return lines.back().end;
      return layout.OffsetInLine(next, fWantedH);
    }
  }
  return from;
}

void EditCore::FollowMouse(EditView& view, Point where, bool extend) {
  const uint32_t now = TickCount();
  // The unsigned difference stays right when the tick count wraps.
  const bool byWords = now - fClickTime <= GetDblTime() &&
                       std::abs(where.h - fClickPlace.h) <= kClickSlack &&
                       std::abs(where.v - fClickPlace.v) <= kClickSlack;
  fClickTime = now;
  fClickPlace = where;

  auto unitAt = [&](Point mouse, int32_t& start, int32_t& end) {
    const TextLayout& layout = view.Layout();
    const LayoutPoint point{mouse.h - view.Origin().h, mouse.v - view.Origin().v};
    start = end = layout.OffsetAtPoint(point);
    if (!byWords) return;
    const int32_t line = layout.LineAtHeight(point.v);
    // The offset found can be the boundary right of the mouse. Stepping back one character picks
    // the word under the mouse instead of what follows it; at a line start this would lead into
    // the line before.
    if (start > layout.Lines()[static_cast<size_t>(line)].start &&
        layout.PointOfOffset(start).h > point.h)
      start = layout.PreviousCharacter(start);
    layout.WordAt(start, start, end);
  };
  auto select = [&](int32_t anchor, int32_t caret) {
    if (anchor == fAnchor && caret == fCaret) return;
    const int32_t startBefore = Start(), endBefore = End();
    Select(anchor, caret);
    view.SelectionChanged(startBefore, endBefore);
  };

  int32_t firstStart, firstEnd, start, end;
  unitAt(where, firstStart, firstEnd);
  if (extend) {
    // Keeps the end away from the click. With 5 to 9 selected, a click at 2 keeps 9 and one at 12
    // keeps 5; the drag then turns about that point.
    const int32_t kept = firstStart < Start() ? End() : Start();
    select(kept, kept <= firstStart ? firstEnd : firstStart);
    firstStart = firstEnd = kept;
  } else {
    select(firstStart, firstEnd);
  }
  while (StillDown()) {
    Point mouse;
    GetMouse(&mouse);
    if (!view.ContinueAt(mouse)) return;
    unitAt(mouse, start, end);
    // The first word stays selected in both directions. If it is 4 to 7, dragging into 0 to 3
    // selects from 7 back to 0, and into 8 to 11 from 4 to 11.
    if (start < firstStart) {
      select(firstEnd, start);
    } else {
      select(firstStart, std::max(end, firstEnd));
    }
    HostTrackStep(kScrollInterval, false);
  }
}

Rect EditCore::CaretBox(const TextLayout& layout, int32_t offset, LayoutPoint origin,
                        const Rect& view) {
  const TextLine& line = layout.Lines()[static_cast<size_t>(layout.LineOfOffset(offset))];
  int64_t h = int64_t{origin.h} + layout.PointOfOffset(offset).h - 1;
  // The caret stands one pixel left of its character; at the view's left edge it would be hidden,
  // so it moves in by one.
  if (h == view.left - 1) h = view.left;
  return {ClampToShort(int64_t{origin.v} + line.top), ClampToShort(h),
          ClampToShort(int64_t{origin.v} + line.Bottom()), ClampToShort(h + 1)};
}

void EditCore::RestartBlink(bool on) {
  fCaretOn = on;
  fBlinkTime = TickCount();
}

uint32_t EditCore::TicksToBlink() const {
  const uint32_t passed = TickCount() - fBlinkTime;
  // The minimum keeps the unsigned result from wrapping: of 30 ticks, 12 passed leave 18, and 40
  // passed leave 0.
  return GetCaretTime() - std::min(passed, GetCaretTime());
}

// True means that the phase has already flipped, so the caller has to invert the caret on screen
// to match.
bool EditCore::BlinkIsDue() {
  if (TicksToBlink() > 0) return false;
  RestartBlink(!fCaretOn);
  return true;
}

void DrawEditedText(const TextLayout& layout, LayoutPoint origin, const Rect& view,
                    int32_t selStart, int32_t selEnd) {
  CGrafPtr port;
  GetPort(&port);
  if (!port) return;
  // Highlighting changes pen and color, so the state is restored before the text is drawn over the
  // boxes.
  const DrawState before = DrawSaveState(port);
  PenNormal();
  RGBForeColor(&port->highlight);
  for (const Rect& box : layout.SelectionBoxes(selStart, selEnd, origin, view.right))
    PaintRect(&box);
  DrawRestoreState(port, before);
  layout.Draw(port, origin, view.top, view.bottom);
}

}  // namespace zv
