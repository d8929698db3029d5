/*
 * Lets the user move a picture inside its object, or pick its transfer mode in a small window
 * after a double click. TrackPictureDrag copies the value, and both ways write their result into
 * the six bytes behind that copy; the object gets it back only when something changed. Both ways
 * run a loop of their own, in which the object may go away, so a guard is tested before the object
 * is used again.
 */
#include "forms/model/runtime/picture_drag.h"

#include <cstdlib>
#include <optional>

#include "forms/model/runtime/control.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/picture_value.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_windows.h"
#include "resources/forms/entry.h"
#include "shell/app_window.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/processes.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr int kColumns = 4, kModes = 8, kCellWidth = 75, kCellHeight = 60;

// Mode 5 is in column 5 % 4 = 1 and row 5 / 4 = 1, so its cell starts at 75, 60.
// ChooseTransferMode does the reverse for a click, so the two must agree.
Rect CellOf(int mode) {
  Rect cell;
  const int left = mode % kColumns * kCellWidth, top = mode / kColumns * kCellHeight;
  SetRect(&cell, left, top, left + kCellWidth, top + kCellHeight);
  return cell;
}

// A dark square with two discs over it, in each mode.
void DrawModes(int16_t current) {
  constexpr RGBColor kBlue{0, 0, 0xFFFF}, kDark{0x5555, 0x5555, 0x5555},
      kLight{0xC000, 0xC000, 0xC000};
  constexpr int kDisc = 25, kBetween = 30;
  for (int mode = 0; mode < kModes; ++mode) {
    const Rect cell = CellOf(mode);
    Rect square, disc;
    SetRect(&square, cell.left + 10, cell.top + 5, cell.left + 60, cell.top + 50);
    // The second disc, 30 further right, spans 45 to 70 while the square ends at 60: it shows the
    // mode over dark and over white.
    SetRect(&disc, cell.left + 15, cell.top + 20, cell.left + 15 + kDisc, cell.top + 20 + kDisc);
    {
      const StPortColors ground(kDark, kWhiteRGB);
      EraseRect(&cell);
      PaintRect(&square);
    }
    for (const RGBColor& colour : {kBlackRGB, kLight}) {
      const StPortColors colours(colour, kWhiteRGB);
      // Pen modes 8 to 15 are the pattern forms of source modes 0 to 7, so the oval mixes as a
      // picture would in that mode.
      PenMode(static_cast<int16_t>(8 + mode));
      PaintOval(&disc);
      PenNormal();
      OffsetRect(&disc, kBetween, 0);
    }
    const bool isCurrent = mode == current;
    const StPortColors frame(isCurrent ? kBlue : kBlackRGB, kWhiteRGB);
    PenSize(isCurrent ? 2 : 1, isCurrent ? 2 : 1);
    FrameRect(&cell);
    PenNormal();
  }
}

// None: the same one, or the window was closed.
std::optional<int16_t> ChooseTransferMode(int16_t current) {
  constexpr int32_t kPause = 10;
  // Top, left, bottom, right: 100, 60, 220, 360, which holds exactly two rows of four cells.
  const Rect place{100, 60, 100 + 2 * kCellHeight, 60 + kColumns * kCellWidth};
  constexpr int16_t kMovableDialogType = 5;
  const PStr<255> title = GetIndexedString(kPictureMixtureText);
  const WindowRef window = CreateAppWindow({.content = place,
                                            .title = title,
                                            .type = kMovableDialogType,
                                            .closeBox = true,
                                            .show = true});
  if (!window) return std::nullopt;
  std::optional<int16_t> chosen;
  for (bool isOpen = true; isOpen && !gProcesses.MustStop();) {
    EventRecord event;
    ProcGetNextEvent(kEveryEvent, event, kPause);
    WindowRef hit = nullptr;
    if (event.what == kUpdateEvent && reinterpret_cast<WindowRef>(event.message) == window) {
      const StPort port(GetWindowPort(window));
      BeginWindowUpdate(window);
      DrawModes(current);
      EndWindowUpdate(window);
    } else if (IsProcessMessage(event, kQuitMessage)) {
      PostProcessMessage(gProcesses.Current(), kQuitMessage);  // for the form
      isOpen = false;
    } else if (event.what == kKeyDown) {
      isOpen = static_cast<char>(event.message) != kEscapeCharacter;
    } else if (event.what == kMouseDown) {
      const int16_t part = FindWindow(event.where, &hit);
      if (hit != window) continue;
      if (part == kInDrag) DragWindow(window, event.where, nullptr);
      if (part == kInGoAway) isOpen = !TrackGoAway(window, event.where);
      // After the close box, this goes to the loop's condition, which ends the loop with nothing
      // chosen.
      if (part != kInContent) continue;
      const StPort port(GetWindowPort(window));
      Point local = event.where;
      GlobalToLocal(&local);
      // A click at 160, 70 gives column 160 / 75 = 2 and row 70 / 60 = 1, so mode 2 + 1 * 4 = 6.
      chosen = static_cast<int16_t>(local.h / kCellWidth + local.v / kCellHeight * kColumns);
      isOpen = false;
    }
  }
  CloseProcessWindow(window);
  return chosen == current ? std::nullopt : chosen;
}

// Tells a drag from a click. The distance is taken from the press, not from the last position, so
// slow moves count too. Three pixels in one direction are enough; two across and two down are not.
bool WaitForDrag(WindowRef window, Point press) {
  constexpr int kLeastMove = 3;
  for (Point mouse; TrackMouseInWindowOld(window, mouse) && !gProcesses.MustStop();) {
    if (std::abs(mouse.h - press.h) >= kLeastMove || std::abs(mouse.v - press.v) >= kLeastMove)
      return true;
  }
  return false;
}

// Shows the picture where the mouse takes it.
bool FollowMouse(VFormObject_Control& object, TypedValue& picture, Point press) {
  const WindowRef window = FindFormWindowRef(object.GetContext());
  if (!window || !WaitForDrag(window, press)) return false;
  const ObjectGuard guard(&object);
  const Rect area = object.GetWindowRect();
  PicturePlacement placement = GetPicturePlacement(picture);
  const Point start = placement.offset;
  Point mouse = press;
  while (TrackMouseInWindowOld(window, mouse) && guard && !gProcesses.MustStop()) {
    // Counted from the press, so errors can't add up: start 10, press 100 and mouse 130 give 40.
    placement.offset = {ClampToWord(start.v + mouse.v - press.v),
                        ClampToWord(start.h + mouse.h - press.h)};
    SetPicturePlacement(picture, placement);
    // DrawPictureValue erases nothing in this format, so without a fresh background the picture
    // would leave a trail.
    object.GetContext().DrawBehind(object, area);
    DrawPictureValue(picture, area, object.GetFormatText(), false);
  }
  // A picture brought back to where it started counts as unchanged.
  return guard && (placement.offset.h != start.h || placement.offset.v != start.v);
}

}  // namespace

bool TrackPictureDrag(VFormObject_Control& object, const VClic& click) {
  TypedValue value;
  if (!object.GetValue(value) || value.type != kZvPicture || !value.bytes.data ||
      !StandsOnBackground(object.GetFormatText()))
    return false;
  OwnedValue picture = OwnedValue::CopyOf(value);
  const ObjectGuard guard(&object);
  bool hasChanged = false;
  if (click.IsDoubleClick()) {
    PicturePlacement placement = GetPicturePlacement(picture);
    const std::optional<int16_t> mode = ChooseTransferMode(placement.mode);
    hasChanged = mode.has_value();
    placement.mode = mode.value_or(placement.mode);
    SetPicturePlacement(picture, placement);
  } else {
    hasChanged = FollowMouse(object, picture, PointOf(click));
  }
  if (!guard) return false;
  // Also when nothing changed, as the drag has drawn straight into the window.
  object.InvalidateVisible(false);
  if (!hasChanged) return false;
  object.SetValue(picture, false);
  object.SetModified(true);
  return true;
}

}  // namespace zv
