/*
 * Draws and runs buttons and menus whose states are cells of one picture. A button keeps a value
 * that counts from 0 while cells count from 1, so value 2 shows cell 3; a menu's value is the cell
 * number itself. Track and Press both lead to Step, which shows cells directly and stores the
 * value only at the end. Idle handles what happens without a press: the cell for the mouse over
 * the button and steps after a delay.
 */
#include "forms/model/runtime/picture_button.h"

#include <algorithm>

#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/picture_menu.h"
#include "platform/base/clock.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/processes.h"

namespace zv {

using Option = VPictureButtonInfoBlock::Option;

bool VFormObject_PictureButton::IsMomentary() const { return Info().Has(Option::kSwitchesBack); }

// --- Drawing ---

void VFormObject_PictureButton::DrawValue(VPainter*, bool) {
  const VPictureButtonInfoBlock info = Info();
  const bool hasDisabledCell = info.Has(Option::kHasDisabledCell), isDisabled = IsDisabled();
  // The disabled cell is the last one and the roll-over cell comes just before it. With five cells
  // and both options, value 2 gives cell 3, the mouse over it cell 4 and disabling cell 5. A value
  // that is too high stops at cell 4 here.
  int32_t cell = std::min(GetLongValue() + 1, std::max(info.CellCount() - hasDisabledCell, 1));
  if (isDisabled && hasDisabledCell) cell = info.CellCount();
  if (!isDisabled && fIsMouseOver && info.Has(Option::kRollsOver))
    cell = info.CellCount() - hasDisabledCell;
  SetDrawingColours(true);
  DrawPictureCell(info, FindNamedPicture(info.picture), GetWindowRect(), cell,
                  isDisabled && !hasDisabledCell);
}

// What lies under it may show through.
void VFormObject_PictureButton::DrawCell(const VPictureButtonInfoBlock& info, int32_t cell) {
  const Rect area = GetWindowRect();
  cell = std::min(cell, std::max(info.CellCount() - info.Has(Option::kHasDisabledCell), 1));
  // This draws outside the normal repainting, so what lies behind must be drawn again first, or
  // the previous cell would show through.
  if (info.Has(Option::kTransparent)) GetContext().DrawBehind(*this, area);
  DrawPictureCell(info, FindNamedPicture(info.picture), area, cell, false);
}

// --- Presses ---

int32_t VFormObject_PictureButton::NextCell(const VPictureButtonInfoBlock& info, int32_t shown,
                                            int32_t first, int32_t step) {
  const int32_t count = info.StepCount();
  // Unless it steps while held, the count starts from the value at the press, so holding the mouse
  // moves it by one step only.
  const int32_t from = info.Has(Option::kStepsWhileHeld) ? shown : first;
  // Adding count keeps the sum from going below zero: with four steps, going back from 0 gives (0
  // - 1 + 4) % 4 = 3.
  if (info.Has(Option::kWraps)) return (from + step + count) % count;
  // Two states simply change over, whatever the direction. More states stop at the first or last
  // one.
  if (count == 2) return first == 0;
  return std::clamp(from + step, 0, count - 1);
}

bool VFormObject_PictureButton::Step(const VClic* click) {
  constexpr uint32_t kStepTicks = 8;
  constexpr int32_t kFlashTicks = 3;
  const VPictureButtonInfoBlock info = Info();
  if (IsDisabled() || !FindNamedPicture(info.picture)) return false;
  if (info.delay != 0) return true;  // it goes on by itself
  const int32_t first = GetLongValue(), step = click && click->HasShiftKey() ? -1 : 1;
  const Rect area = GetWindowRect();
  const WindowRef window = FindFormWindowRef(GetContext());
  const ObjectGuard guard(this);
  int32_t shown = first;
  if (!click) {
    shown = NextCell(info, first, first, step);
    DrawCell(info, shown + 1);
    if (window) QDFlushPortBuffer(GetWindowPort(window), nullptr);
    // A press without a click has no mouse to follow, so the new cell is shown for about 3 ticks
    // before the value is stored.
    WaitYielding([] { return false; }, kFlashTicks);
  } else {
    Point mouse = PointOf(*click);
    // Set back by a whole interval so that the first pass steps at once.
    uint32_t last = TickCount() - kStepTicks;
    do {
      const bool isInside = PtInRect(mouse, &area);
      // In this kind of loop continue still runs the condition at the end, so the mouse goes on
      // being tracked while the 8 ticks pass.
      if (isInside && TickCount() - last < kStepTicks) continue;
      // Outside the button the starting cell is shown again, so a release there changes nothing.
      const int32_t next = isInside ? NextCell(info, shown, first, step) : first;
      if (isInside) last = TickCount();
      if (std::exchange(shown, next) != next) DrawCell(info, next + 1);
    } while (TrackMouseInWindow(window, mouse) && guard && !gProcesses.MustStop());
  }
  // The guard comes first, because the members below can't be used once the object is gone. Ending
  // on the starting value counts as no press.
  if (!guard || shown == first) return false;
  SetLongValue(info.Has(Option::kSwitchesBack) ? 0 : shown);
  InvalidateVisible(false);
  return true;
}

bool VFormObject_PictureButton::Track(VClic& click) { return Step(&click); }

bool VFormObject_PictureButton::Press() { return Step(nullptr); }

// --- By itself ---

void VFormObject_PictureButton::Idle() {
  const VPictureButtonInfoBlock info = Info();
  const bool rollsOver = info.Has(Option::kRollsOver);
  if ((info.delay == 0 && !rollsOver) || IsDisabled()) return;
  Point mouse;
  GetMouse(&mouse);
  const Rect area = GetWindowRect();
  const bool isOver = rollsOver && IsMouseOverFormWindow(GetContext()) && PtInRect(mouse, &area);
  if (std::exchange(fIsMouseOver, isOver) != isOver) InvalidateVisible(false);
  // Stepping rests while the mouse is over the button, since the roll-over cell is shown then.
  if (isOver || info.delay == 0) return;
  const uint32_t now = TickCount();
  if (now - fLastStep <= static_cast<uint32_t>(info.delay)) return;
  fLastStep = now;
  const int32_t count =
      std::max(info.CellCount() - info.Has(Option::kHasDisabledCell) - rollsOver, 1);
  // The disabled and roll-over cells are left out of the round. Five cells with both options leave
  // 3, so the value runs 0, 1, 2, 0.
  SetLongValue((GetLongValue() + 1) % count);
  InvalidateVisible(false);
}

// --- Menus ---

void VFormObject_PictureMenu::DrawValue(VPainter*, bool) {
  const VPictureButtonInfoBlock info(Settings().format, true);
  SetDrawingColours(true);
  DrawPictureCell(info, FindNamedPicture(info.picture), GetWindowRect(), GetLongValue(),
                  IsDisabled());
}

bool VFormObject_PictureMenu::Track(VClic& click) {
  const VPictureButtonInfoBlock info(Settings().format, true);
  if (IsDisabled()) return false;
  const ObjectGuard guard(this);
  const int32_t before = GetLongValue();
  const int32_t cell =
      RunPictureMenu(info, before, FindFormWindowRef(GetContext()), PointOf(click));
  if (!guard || cell == 0) return false;
  // Choosing the current cell again still returns true, but the value isn't written and so gets no
  // new stamp.
  if (cell != before) SetLongValue(cell);
  InvalidateVisible(false);
  return true;
}

}  // namespace zv
