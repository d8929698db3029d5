/*
 * Writes messages straight into the content of a window, without a form object. If the process has
 * opened windows, the text runs on from the position kept for the current one, wraps at the edge
 * and scrolls; otherwise it appears in a framed box in the current window. WindowText sets up the
 * port, clip and font for as long as it lives, and its drawing methods advance the position that
 * the caller hands in. Going to a position and emptying a window change that same stored position,
 * so both decide where the next message begins.
 */
#include "lang/commands/message_commands.h"

#include <algorithm>
#include <map>
#include <vector>

#include "forms/look/look_drawing.h"
#include "forms/runtime/entry/entry_window.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "net/link/link_host.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/draw/shown_pen.h"
#include "platform/files/script_manager.h"
#include "platform/ui/ui_windows.h"
#include "resources/lang/message_commands.h"
#include "shell/app_window.h"
#include "toolbox/core/settings.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/graphics/quickdraw/text_boxes.h"

namespace zv {
namespace {

constexpr int16_t kWhileDrawingError = 79;

// Where the next message begins, from the corner of each window's content.
PerProcess<std::map<WindowRef, Point>> gTextPositions;

// That a method of the process has opened; null: it has none.
WindowRef TextWindow() {
  const TaskUser* user = CurrentTaskUser();
  return user && !user->windows.empty() ? user->currentWindow : nullptr;
}

// The content of a window, to be drawn into in the program's font.
class WindowText {
 public:
  explicit WindowText(WindowRef window)
      : fPort(GetWindowPort(window)), fPen(GetWindowPort(window)) {
    GetWindowPortBounds(window, &fContent);
    fClip.ClipTo(fContent);
    TextFont(gSettings.applicationFont);
    TextSize(0);
    TextFace(0);
    // It measures the current font, so it has to follow the three calls above. Line height, column
    // width and baseline come from it.
    GetFontInfo(&fInfo);
  }
  WindowText(const WindowText&) = delete;
  WindowText& operator=(const WindowText&) = delete;

  int16_t Width() const { return static_cast<int16_t>(fContent.right - fContent.left); }
  int16_t Height() const { return static_cast<int16_t>(fContent.bottom - fContent.top); }
  int16_t LineHeight() const {
    return static_cast<int16_t>(fInfo.ascent + fInfo.descent + fInfo.leading);
  }
  // At least 1, since PlaceOf divides by it.
  int16_t ColumnWidth() const { return std::max<int16_t>(fInfo.widMax, 1); }

  void Write(std::string_view text, Point& position) {
    constexpr int16_t kNarrow = 10, kLow = 12;
    // In a window this small nothing is drawn, and the position stays as it is.
    if (Width() <= kNarrow || Height() <= kLow) return;
    // The rectangle from the position to the opposite corner is painted over first, so that no
    // older text shows through there.
    DrawLookObject(AreaFrom(position, Width() - position.h, Height() - position.v));
    while (!text.empty()) {
      const size_t end = std::min(text.find('\r'), text.size());
      WriteSegment(text.substr(0, end), position);
      // A text that ends with a return leaves the position at the start of a new line.
      if (end < text.size()) BeginLine(position);
      text.remove_prefix(std::min(end + 1, text.size()));
    }
  }

 private:
  // Positions count from the side where lines begin.
  Rect AreaFrom(Point position, int width, int height) const {
    const bool isMirrored = gSettings.formsRunRightToLeft && GetSysDirection() != 0;
    // In a mirrored window 300 wide, a text 50 wide at position 20 gets the left edge 300 - 20 -
    // 50 = 230, and so ends 20 from the right.
    const int left = isMirrored ? Width() - position.h - width : position.h;
    return {position.v, static_cast<int16_t>(left), static_cast<int16_t>(position.v + height),
            static_cast<int16_t>(left + width)};
  }

  void WriteSegment(std::string_view text, Point& position) {
    while (!text.empty()) {
      // In the middle of a line this may be 0. Then Draw does nothing, BeginLine follows, and the
      // next round starts on a whole line, where at least one character is taken.
      const size_t fits = CountThatFits(text, Width() - position.h, position.h == 0);
      Draw(text.substr(0, fits), position);
      text.remove_prefix(fits);
      if (!text.empty()) BeginLine(position);
    }
  }

  // At the start of a line one character always does, else nothing would ever be written.
  static size_t CountThatFits(std::string_view text, int32_t width, bool isWholeLine) {
    std::vector<int16_t> edges(text.size() + 1);
    MeasureText(static_cast<int16_t>(text.size()), text.data(), edges.data());
    // The edges start at 0 and grow with each character. With 0, 7, 14, 21 and a width of 15, the
    // first edge beyond it is number 3, so 2 characters fit. A negative width finds number 0,
    // which the next line keeps from becoming -1.
    const auto tooWide = std::ranges::upper_bound(edges, width);
    const auto fits = static_cast<size_t>(std::max<ptrdiff_t>(tooWide - edges.begin() - 1, 0));
    return std::clamp<size_t>(fits, isWholeLine ? 1 : 0, text.size());
  }

  void Draw(std::string_view text, Point& position) {
    if (text.empty()) return;
    ScrollToShow(position);
    const int width = TextWidth(text.data(), 0, static_cast<int>(text.size()));
    const Rect place = AreaFrom(position, width, LineHeight());
    DrawLookObject(place);
    MoveTo(place.left, static_cast<int16_t>(place.top + fInfo.ascent));
    DrawText(text.data(), 0, static_cast<int>(text.size()));
    position.h = static_cast<int16_t>(position.h + width);
  }

  void BeginLine(Point& position) {
    position.h = 0;
    position.v = static_cast<int16_t>(position.v + LineHeight());
    ScrollToShow(position);
  }

  void ScrollToShow(Point& position) {
    // With a height of 100 and lines of 16, position 96 would end at 112, so the content moves up
    // once and the position becomes 80. At 0 the loop stops even if the window is lower than a
    // line.
    while (position.v > 0 && position.v + LineHeight() > Height()) {
      ScrollRect(&fContent, 0, static_cast<int16_t>(-LineHeight()), MakeRegion().get());
      DrawLookObject(
          AreaFrom({static_cast<int16_t>(Height() - LineHeight()), 0}, Width(), LineHeight()));
      position.v = static_cast<int16_t>(std::max(position.v - LineHeight(), 0));
    }
  }

  // The order counts: members are built from top to bottom, so the window's port is set before the
  // clip and font savers start, and it is let go after them.
  StPort fPort;
  ShownPen fPen;
  ClipSaver fClip;
  FontSaver fFont;
  StNormalizeDrawingState fState;
  Rect fContent{};
  FontInfo fInfo{};
};

void ShowInBox(WindowRef window, std::string_view text) {
  gLinkHost.ShowProcessWindow(true);
  const WindowText content(window);
  Rect box{40, 60, 180, static_cast<int16_t>(content.Width() - 60)};
  // Taken before the box shrinks, so that the shadow drawn at its right and bottom edges lies
  // within the invalid area, too.
  InvalProcessWindowRect(window, box);
  InsetRect(&box, 1, 1);
  DrawLookObject(box);
  FrameRect(&box);
  MoveTo(static_cast<int16_t>(box.left + 1), box.bottom);
  LineTo(box.right, box.bottom);
  LineTo(box.right, static_cast<int16_t>(box.top + 1));
  InsetRect(&box, 5, 5);
  DrawTextInBox(text, box, 0);
}

void Message(CommandParams& params) {
  gDebugger.CloseTraceWindow();
  if (IsProcessDrawing(gProcesses.Current())) return RaiseError(params, kWhileDrawingError);
  const std::string_view text = ArgText(params, 1).substr(0, 255);
  if (const WindowRef window = TextWindow()) {
    // A window without an entry yet gets the position 0, 0 from the map. Write leaves the new
    // position there for the next message.
    WindowText(window).Write(text, (*gTextPositions)[window]);
    if (EntryOfWindow(window)) InvalWindowBounds(window);  // its form comes back
    return;
  }
  // The process has opened no window itself. If there is no current one either, the message is
  // dropped.
  const TaskUser* user = CurrentTaskUser();
  if (user && user->currentWindow) ShowInBox(user->currentWindow, text);
}

int16_t PlaceOf(int32_t index, int16_t step, int16_t size) {
  // Multiplied in 64 bits, as a large index would overflow 32. Negative ones count as 0.
  const int64_t place = int64_t{std::max(index, 0)} * step;
  // The last step that fits completely: for size 100 and step 16 it is 84 / 16 = 5 steps, thus 80.
  // Index 9 would end at 160 and gets 80 instead.
  const int32_t last = std::max((size - step) / step, 0) * step;
  return static_cast<int16_t>(place + step > size ? last : place);
}

void GoToPosition(CommandParams& params) {
  const WindowRef window = TextWindow();
  if (!window) return;
  // Needed for its measures alone. A Point holds v before h, so the second argument, the line,
  // comes first below.
  const WindowText text(window);
  (*gTextPositions)[window] = {PlaceOf(ArgLongint(params, 2), text.LineHeight(), text.Height()),
                               PlaceOf(ArgLongint(params, 1), text.ColumnWidth(), text.Width())};
}

}  // namespace

void EmptyTextWindow(WindowRef window) {
  // Erasing is enough, since the next lookup makes a new entry at 0, 0.
  gTextPositions->erase(window);
  const StPort port(GetWindowPort(window));
  const ShownPen pen(GetWindowPort(window));
  Rect content;
  DrawLookObject(*GetWindowPortBounds(window, &content));
}

void InstallMessageCommands() {
  RegisterCommand(kMessageCommand, Message);
  RegisterCommand(kGoToPositionCommand, GoToPosition);
}

}  // namespace zv
