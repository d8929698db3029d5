/*
 * Moves a splitter and the objects around it, by a given distance or step by step under the mouse.
 * Both ways cut the distance down with AllowedDistance. MoveFormSplitter then works in three
 * passes: the side that it moves towards, the splitter with what lies inside it, and the side that
 * it leaves. Each pass builds its own SplitPage from the bounds in the records, while the
 * splitter's old place is handed to all of them, so that sides are judged alike.
 */
#include "forms/model/runtime/splitter_moves.h"

#include <algorithm>

#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/splitter_panes.h"
#include "platform/ui/ui_events.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

// The largest coordinate a Rect can hold, as the open end of a strip.
constexpr int32_t kPlane = 32767;

// One pass over the objects: those before the splitter, those behind it, or both.
class ObjectAdjuster {
 public:
  ObjectAdjuster(const SplitPage& page, const VFormObject& splitter, const SplitBox& place,
                 int32_t distance, bool before, bool behind)
      : fPage(page),
        fSplitter(splitter),
        fPlace(place),
        fDistance(distance),
        fPushes(PushesObjects(splitter)),
        fBefore(before),
        fBehind(behind) {}

  void Adjust(const SplitItem& item) const {
    // Other splitters of this direction stay put unless this one pushes. Even then those before it
    // stay, because their resize flags are cleared and AdjustBefore wants one.
    if (item.object == &fSplitter || (item.isSplitter && !fPushes)) return;
    const SplitBox& box = item.box;
    SplitBox moved = box;
    // The object must keep within the top and bottom of the splitter; one that juts out there, or
    // overlaps the splitter only partly, is left alone.
    if (RectLiesWithin({-kPlane, fPlace.top, fPlace.left, fPlace.bottom}, box)) {
      if (fBefore) AdjustBefore(item, moved);
    } else if (RectLiesWithin({fPlace.right, fPlace.top, kPlane, fPlace.bottom}, box)) {
      if (fBehind) AdjustBehind(item, moved);
    } else if (box.top >= fPlace.top && box.bottom <= fPlace.bottom && box.left < fPlace.left &&
               fPlace.right < box.right) {
      AdjustAcross(item, moved);
    }
    if (moved != box) item.object->SetRect(fPage.RectOf(moved), true);
  }

 private:
  bool IsParted(int32_t top, int32_t left, int32_t bottom, int32_t right, bool strict) const {
    return fPage.IsSplitterBetween({left, top, right, bottom}, strict, &fSplitter);
  }

  void AdjustBefore(const SplitItem& item, SplitBox& moved) const {
    const SplitBox& box = item.box;
    // A splitter between the object and this one means that the object belongs to another pane.
    // With the splitter going 10 to the right, a growing object at 20 to 80 becomes 20 to 90, a
    // moving one 30 to 90.
    if ((!item.moves && !item.grows) || IsParted(box.top, box.right, box.bottom, fPlace.left, true))
      return;
    if (item.grows) {
      moved.right += fDistance;
    } else if (!IsParted(box.top, box.left, box.bottom, fPlace.left, true)) {
      // The strip now starts at the object's left edge, so a splitter above or below it within its
      // own width also holds it back.
      moved.left += fDistance;
      moved.right += fDistance;
    }
  }

  void AdjustBehind(const SplitItem& item, SplitBox& moved) const {
    const SplitBox& box = item.box;
    // Such an object is tied to the far edge, so it keeps its place and the room before it
    // changes.
    if (item.moves && !fPushes) return;
    // A pushing splitter looks over its whole height, and without `strict` only a splitter that
    // juts out of that strip stops it. Otherwise the object's own height counts.
    const int32_t top = fPushes ? fPlace.top : box.top,
                  bottom = fPushes ? fPlace.bottom : box.bottom;
    if (IsParted(top, fPlace.right, bottom, box.left, !fPushes)) return;
    if (item.grows && !fPushes) {
      // For a move by 10, an object at 110 to 200 becomes 120 to 200 if it grows, but 120 to 210
      // if it is fixed or pushed.
      moved.left += fDistance;
    } else if (!IsParted(top, fPlace.right, bottom, box.right, !fPushes)) {
      moved.left += fDistance;
      moved.right += fDistance;
    }
  }

  void AdjustAcross(const SplitItem& item, SplitBox& moved) const {
    const SplitBox& box = item.box;
    // The left edge goes with the pass for objects before the splitter, the right edge with the
    // one for those behind it.
    if (fBefore && item.moves && !IsParted(box.top, box.left, box.bottom, fPlace.left, true))
      moved.left += fDistance;
    const bool isFixed = !item.moves && !item.grows;
    if (fBehind &&
        (fPushes || (isFixed && !IsParted(box.top, fPlace.right, box.bottom, box.right, true))))
      moved.right += fDistance;
  }

  const SplitPage& fPage;
  const VFormObject& fSplitter;
  const SplitBox fPlace;
  const int32_t fDistance;
  const bool fPushes, fBefore, fBehind;
};

// One that stands on every page concerns the objects of all.
void AdjustObjectsForSplitter(VFormObject& splitter, bool isVertical, const Rect& place,
                              int32_t distance, bool before, bool behind) {
  VFormContext& form = splitter.GetContext();
  const int32_t shown = form.GetCurrentPage();
  const int32_t count = splitter.GetPart() == 0 && form.GetForm() ? form.GetForm()->PageCount() : 0;
  // Objects of part 0 are adjusted with the page that shows and skipped on the others, or they
  // would be shifted once for each page.
  const auto adjustPage = [&](int32_t number, bool withSharedPart) {
    const SplitPage page(form, number, isVertical);
    const ObjectAdjuster adjuster(page, splitter, page.BoxOf(place), distance, before, behind);
    for (const SplitItem& item : page.Items())
      if (withSharedPart || item.object->GetPart() != 0) adjuster.Adjust(item);
  };
  adjustPage(shown, true);
  for (int32_t number = count; number > 0; --number)
    if (number != shown) adjustPage(number, false);
}

// Those in front of it make room first, those behind it follow.
void MoveFormSplitter(VFormObject& splitter, bool isVertical, int32_t distance) {
  if (distance == 0) return;
  VFormContext& form = splitter.GetContext();
  const Rect place = splitter.GetStoredRect();
  // Going right, `behind` is set here and `before` in the last pass; going left it is the other
  // way round.
  AdjustObjectsForSplitter(splitter, isVertical, place, distance, distance<0, distance> 0);
  {
    const SplitPage page(form, form.GetCurrentPage(), isVertical);
    const SplitBox own = page.BoxOf(place);
    for (const SplitItem& item : page.Items()) {
      // Whatever lies inside the splitter's old rectangle travels with it.
      if (item.object != &splitter && !RectLiesWithin(own, item.box)) continue;
      SplitBox moved = item.box;
      moved.left += distance;
      moved.right += distance;
      item.object->SetRect(page.RectOf(moved), true);
    }
  }
  AdjustObjectsForSplitter(splitter, isVertical, place, distance, distance > 0, distance < 0);
  form.UpdateScrollBars();
}

// How far it may go of what is asked; `shownEnd`: it stays within that.
int32_t AllowedDistance(VFormObject& splitter, bool isVertical, int32_t distance, int32_t inset,
                        int32_t shownEnd) {
  const SplitPage page(splitter.GetContext(), splitter.GetContext().GetCurrentPage(), isVertical);
  const SplitBox own = page.BoxOf(splitter.GetStoredRect());
  const SplitPage::Range limits = page.GetSplitterLimits(splitter);
  // Taking in the splitter's own edges keeps 0 within the range, so one that is already past a
  // limit isn't thrown back, and clamp gets its bounds in order. Limits of 50 and 300 with an
  // inset of 1 let a splitter at 100 to 104 go from -49 to 195.
  const int32_t low = std::min(limits.low + inset, own.left);
  const int32_t high = std::max(std::min(limits.high - inset, shownEnd), own.right);
  return std::clamp(distance, low - own.left, high - own.right);
}

}  // namespace

void MoveFormSplitterBy(VFormObject& splitter, int32_t distance) {
  bool isVertical = false;
  if (!splitter.IsSplitter(&isVertical)) return;
  const VFormContext& form = splitter.GetContext();
  const int32_t shownEnd = isVertical ? form.GetScrollH() + form.GetVisibleWidth()
                                      : form.GetScrollV() + form.GetVisibleHeight();
  MoveFormSplitter(splitter, isVertical,
                   AllowedDistance(splitter, isVertical, distance, 0, shownEnd));
}

void TrackSplit(VFormObject& splitter) {
  bool isVertical = false;
  VFormContext& form = splitter.GetContext();
  EntryHost* host = splitter.GetEntryHost();
  const WindowRef window = FindFormWindowRef(form);
  if (!splitter.IsSplitter(&isVertical) || splitter.IsDisabled() || !host || !window) return;
  // Events run by the loop may delete the splitter, so the guard is asked before it is used again.
  const ObjectGuard guard(&splitter);
  if (ListHost* list = form.AsFormListContext(); list && !list->EndRowEntry(true)) return;
  Point mouse;
  GetMouse(&mouse);
  int32_t last = isVertical ? mouse.h : mouse.v;
  while (guard && TrackMouseInWindowOld(window, mouse) && guard && !gProcesses.MustStop()) {
    const int32_t now = isVertical ? mouse.h : mouse.v;
    const int32_t distance = AllowedDistance(splitter, isVertical, now - last, 1, kPlane);
    if (distance == 0) continue;
    // Only the way really gone is added. If the mouse goes 30 and 10 are allowed, the other 20
    // stay owed, and the splitter turns back only when the pointer has come back over it.
    last += distance;
    MoveFormSplitter(splitter, isVertical, distance);
    TypedValue value{};
    value.type = kZvLongint;
    // The object's method finds the length of this step, not a position.
    value.longint = distance;
    splitter.SetValue(value, true);  // which doesn't ask for another move
    host->CommitObject(splitter, kEventClick);
    if (guard) DrawFormFrameNow(splitter.GetContext());
  }
}

}  // namespace zv
