/*
 * Shows the page of a model at any of several zooms and turns clicks and keys into selections and
 * changes of that model. ToPage and ToView lead between dots of the page and dots of the view;
 * drawing, hit tests and menus all rest on them. A new zoom, page size or setting must go through
 * ModelChanged, which renews the content size and the layout. While something is dragged, ShowDrag
 * holds its places in fDragged, so they are drawn without the model having changed. The scroller
 * at the end puts bars and two rulers around the canvas and keeps the rulers in step.
 */
#include "toolbox/views/canvas/canvas.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/keys.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/canvas/canvas_drags.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr int32_t kGuideColour = 0x2020E0, kWhite = 0xFFFFFF;

// Halves are rounded away from zero: 3 at a zoom of 1.5 is 5, and -3 is -5.
int32_t Scaled(int32_t length, double zoom) {
  return static_cast<int32_t>(std::lround(length * zoom));
}

// What stands beside the page grows with it.
int32_t MarginAt(double zoom, const CanvasSettings& settings) {
  // Below full size the margin doesn't shrink: 20 stays 20 at a zoom of 0.5 and becomes 40 at 2.
  return Scaled(settings.margin, std::max(zoom, 1.0));
}

// So many dots of the page fill whole ones of the view.
int32_t StepOfZoom(double zoom) {
  constexpr int32_t kMost = 100;  // of zooms in per cent
  // Looks for the smallest whole number of page dots that gives a whole number of view dots. At
  // 1.5 it is 2, which fill 3; at 0.75 it is 4, which also fill 3. The small tolerance is for
  // zooms that a double can't hold exactly.
  int32_t step = 1;
  while (step < kMost && std::abs(step * zoom - std::round(step * zoom)) > 1e-6) ++step;
  return step;
}

VRect Around(VRect a, const VRect& b) {
  a.Union(b);
  return a;
}

}  // namespace

// Null if the object isn't part of the change. The pointer leads into places, so it is good only
// until they change.
const VRect* CanvasChange::Find(CanvasKey key) const {
  const auto found = std::ranges::find(places, key, &std::pair<CanvasKey, VRect>::first);
  return found == places.end() ? nullptr : &found->second;
}

VCanvas::VCanvas(VCanvasScroller& scroller, CanvasModel& model)
    : VScrolledView(&scroller), fScroller(scroller), fModel(model) {
  SetActive(true);
}

void VCanvas::ModelChanged() {
  const VRect page = fModel.GetPage();
  const int32_t margin = MarginAt(fZoom, fSettings);
  // One margin stands before the page, and the larger of margin and room behind it. The room isn't
  // scaled: a page 400 wide at zoom 2, with margin 10 and room 50, needs 800 + 20 + 50 = 870.
  const int32_t around = margin + std::max(margin, fSettings.room);
  SetContentSize(Scaled(page.GetWidth(), fZoom) + around, Scaled(page.GetHeight(), fZoom) + around);
  fScroller.Layout(Redraw::kLater);
}

// The rulers aren't part of the scrolled content, so they must be told when it moves.
void VCanvas::ContentScrolled(int64_t, int64_t, Redraw redraw) { fScroller.RefreshRulers(redraw); }

void VCanvas::SetSettings(const CanvasSettings& settings) {
  fSettings = settings;
  ModelChanged();
}

// --- Zoom and place ---

VPoint VCanvas::ToPage(const VPoint& inView) const {
  // Rounds down, not towards zero. With a margin of 20 at zoom 2, place 19 gives -0.5 and so dot
  // -1; cut off it would be 0, and the first dot of the page would reach into the margin.
  const auto from = [this](int64_t place, int64_t scroll) {
    return static_cast<int32_t>(
        std::floor(static_cast<double>(place + scroll - MarginAt(fZoom, fSettings)) / fZoom));
  };
  return {from(inView.GetX(), GetScrollH()), from(inView.GetY(), GetScrollV())};
}

VPoint VCanvas::ToView(const VPoint& onPage) const {
  // The reverse of ToPage: with that margin and zoom, dot 5 is at 30, and 30 leads back to 5. At
  // zooms below 1 several dots of the page share one of the view, so the way back isn't exact.
  return {static_cast<int32_t>(Scaled(onPage.GetX(), fZoom) + MarginAt(fZoom, fSettings) -
                               GetScrollH()),
          static_cast<int32_t>(Scaled(onPage.GetY(), fZoom) + MarginAt(fZoom, fSettings) -
                               GetScrollV())};
}

VRect VCanvas::ToView(const VRect& onPage) const {
  // Both corners are converted, not the size, so that neighbours meet. At 1.5 the dot from 1 to 2
  // reaches from 2 to 3; a scaled width of 2 would run into the next one.
  const VPoint first = ToView(VPoint(onPage.GetX(), onPage.GetY()));
  const VPoint last = ToView(VPoint(onPage.GetRight(), onPage.GetBottom()));
  VRect rect;
  rect.SetPosition(first.GetX(), first.GetY());
  rect.SetSize(last.GetX() - first.GetX(), last.GetY() - first.GetY());
  return rect;
}

void VCanvas::SetZoom(double zoom, const VPoint& onPage, const VPoint& inView) {
  fZoom = zoom;
  // The content must have its new size before the scrolling, which depends on it. Then the page
  // moves until the given point is back in its place: if it is at 500 now and belongs at 200, by
  // 300.
  ModelChanged();
  const VPoint now = ToView(onPage);
  fScroller.ScrollBy(now.GetX() - inView.GetX(), now.GetY() - inView.GetY(), Redraw::kLater);
  Refresh(Redraw::kLater);
}

void VCanvas::ZoomTo(const VRect& onPage) {
  // A line may have no width or height, so at least 1 is divided by.
  const double fits = std::min(double(fWidth) / std::max(onPage.GetWidth(), 1),
                               double(fHeight) / std::max(onPage.GetHeight(), 1));
  // The last level that fits is kept, so the levels must ascend. With levels 1, 2 and 3 a fit of
  // 2.4 gives 2. If even the smallest is too large, it is used all the same.
  double zoom = kZooms[0];
  for (const double level : kZooms)
    if (level <= fits) zoom = level;
  SetZoom(zoom, {onPage.GetX() + onPage.GetWidth() / 2, onPage.GetY() + onPage.GetHeight() / 2},
          {fWidth / 2, fHeight / 2});
}

void VCanvas::StepZoom(bool in, const VPoint& onPage) {
  const auto level = std::ranges::find(kZooms, fZoom);
  const auto last = std::end(kZooms) - 1;
  // A zoom that isn't in the list goes to the second level, in either direction. At the ends the
  // zoom stays: the outward step raises the level to the second before it takes one off, so it
  // can't go before the array.
  const double* next = level == std::end(kZooms) ? std::begin(kZooms) + 1
                       : in                      ? std::min(level + 1, last)
                                                 : std::max(level, std::begin(kZooms) + 1) - 1;
  SetZoom(*next, onPage, {fWidth / 2, fHeight / 2});
}

void VCanvas::ShowSelection() {
  // Starts with no rectangle at all instead of an empty one, which would draw the corner of the
  // page into the union.
  std::optional<VRect> all;
  for (const CanvasObject& object : Selected()) {
    const VRect bounds(object.bounds.GetX(), object.bounds.GetY(), object.bounds.GetWidth(),
                       object.bounds.GetHeight());
    all = all ? Around(*all, bounds) : bounds;
  }
  if (!all) return;
  const VRect shown = ToView(*all);
  // Nothing moves as long as some part is in sight.
  if (shown.Overlaps(VRect(0, 0, fWidth, fHeight))) return;
  // Brings the middle of the selection to the middle of the view. If it is at 900 with a width of
  // 100 and the view is 400 wide, that is 900 - 150 = 750, which leaves it at 150.
  fScroller.ScrollBy(shown.GetX() + (shown.GetWidth() - fWidth) / 2,
                     shown.GetY() + (shown.GetHeight() - fHeight) / 2, Redraw::kLater);
}

// --- Drawing ---

void VCanvas::Draw(VPainter& painter) {
  VRegion clip;
  int32_t h = 0, v = 0;
  painter.GetClipRegion(clip);
  painter.GetPortOrigin(h, v);
  // The clip is in the port's coordinates; taking off the origin gives those of the view.
  VRect visible(clip.GetX() - h, clip.GetY() - v, clip.GetWidth(), clip.GetHeight());
  visible &= VRect(0, 0, fWidth, fHeight);
  if (visible.IsEmpty()) return;
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kFaceRole);
  // All that is visible is filled first, so the space beside the page is covered too.
  painter.FillRect(visible);

  // ToPage rounds down and ToView to the nearest, so a dot at the border could be missed without
  // this allowance.
  constexpr int32_t kRounding = 1;
  const VPoint first = ToPage(VPoint(visible.GetX(), visible.GetY())),
               last = ToPage(VPoint(visible.GetRight(), visible.GetBottom()));
  // It begins where a dot of the page and one of the view do: else pieces that are drawn one after
  // the other wouldn't fit together.
  const int32_t step = StepOfZoom(fZoom);
  // Down to a multiple of the step, below zero as well: with a step of 4, 5 gives 4 and -1 gives
  // -4. Plain division would turn -1 into 0 and leave out a strip.
  const auto down = [=](int32_t place) {
    return (place - (place < 0 ? step - 1 : 0)) / step * step;
  };
  const int32_t left = down(first.GetX() - kRounding), top = down(first.GetY() - kRounding);
  // The far side is rounded up by adding step - 1 before rounding down: with a step of 4, a last
  // dot of 10 gives 15 and then 12.
  const VRect area(left, top, down(last.GetX() + 2 * kRounding + step - 1) - left,
                   down(last.GetY() + 2 * kRounding + step - 1) - top);
  // Guides come over the page and handles over both.
  DrawPage(painter, area);
  DrawGuides(painter);
  DrawHandles(painter);
}

// In another size the page is recorded first: texts and controls stay sharp.
void VCanvas::DrawPage(VPainter& painter, const VRect& area) {
  const CanvasChange* dragged = fDragged ? &*fDragged : nullptr;
  // At full size the model draws straight into the view, with the origin at the corner of the
  // page; no picture is needed.
  if (fZoom == 1) {
    const VPoint corner = ToView(VPoint(0, 0));
    painter.PushOrigin(corner.GetX(), corner.GetY());
    fModel.DrawPage(painter, area, dragged);
    painter.PopOrigin();
    return;
  }
  // The world just lends its port for the recording. One dot is enough, as the picture keeps
  // drawing commands and not dots.
  const OwnedWorld world = MakeWorld({0, 0, 1, 1});
  Rect frame;
  area.ToQDRect(frame);
  if (!world) return;
  PicHandle picture = nullptr;
  {
    const StPort inWorld(world.get());
    picture = OpenPicture(&frame);
    if (!picture) return;
    // The clip is opened to the whole frame, since a world of one dot would otherwise limit what
    // is recorded.
    ClipRect(&frame);
    VPainter recorder(world.get());
    fModel.DrawPage(recorder, area, dragged);
    // The recorder must let go of the port before the picture ends, and the world must be current
    // again, because ClosePicture ends the picture of the current port.
    recorder.ReleasePort(true);
    SetPort(world.get());
    ClosePicture();
  }
  int32_t h = 0, v = 0;
  painter.PrepareText();  // makes the port the current one
  painter.GetPortOrigin(h, v);
  // DrawPicture doesn't know the painter's origin, so it is added by hand. The area begins and
  // ends at whole steps, so the box has whole dots and the pieces join.
  VRect place = ToView(area);
  place.SetPosition(place.GetX() + h, place.GetY() + v);
  Rect box;
  place.ToQDRect(box);
  DrawPicture(picture, &box);
  // The picture belongs to this method and must be freed here.
  KillPicture(picture);
}

void VCanvas::DrawGuides(VPainter& painter) {
  painter.SetLineWidth(1);
  painter.SetLinePattern(kPatternSolid);
  painter.SetLineColor(kGuideColour);
  for (const SnapGuide& guide : fGuides) {
    // For a vertical guide the place is the horizontal one and from and to are heights; for the
    // other kind it is the other way round.
    const VPoint from = ToView(guide.isVertical ? VPoint(guide.place, guide.from)
                                                : VPoint(guide.from, guide.place));
    const VPoint to =
        ToView(guide.isVertical ? VPoint(guide.place, guide.to) : VPoint(guide.to, guide.place));
    painter.DrawLine(from.GetX(), from.GetY(), to.GetX(), to.GetY());
  }
  painter.SetLineColor(fSettings.handleColour);
  painter.SetLinePattern(kPatternGrey);
  // The band is framed as it is: unlike the guides, it is in the coordinates of the view already.
  if (fBand) painter.FrameRect(*fBand);
  if (const VRect* drawn = fDragged ? fDragged->Find(0) : nullptr)
    painter.FrameRect(ToView(*drawn));  // an object that isn't there yet
}

void VCanvas::DrawHandles(VPainter& painter) {
  // While something is dragged the selected objects still have their old bounds in the model, so
  // handles would stand in the wrong place.
  if (fDragged) return;
  painter.SetLineWidth(1);
  painter.SetLinePattern(kPatternSolid);
  painter.SetFillPattern(kPatternSolid);
  painter.SetLineColor(fSettings.handleColour);
  painter.SetFillColor(kWhite);
  for (const CanvasObject& object : Selected()) {
    if (!object.isSizable) continue;
    // FindHandle asks for the handles in the same way. Both must stay alike, or a click would miss
    // what is drawn.
    for (const CanvasHandle& handle : HandlesOf(ToView(object.bounds), object.isLine))
      painter.DrawRectShape(handle.rect);
  }
}

// The painter makes a frame of what its clip shows, so that must be narrow before.
void VCanvas::RedrawNow(const VRect& inView) {
  VRegion area;
  GetVisibleRegion(area);
  // The visible region is in the window, so the origin of the view is added before the two are
  // cut.
  area.IntersectRect(VRect(fOriginH + inView.GetX(), fOriginV + inView.GetY(), inView.GetWidth(),
                           inView.GetHeight()));
  if (area.IsEmpty()) return;
  VPainter* painter = GetPainter();
  // Without a painter at hand the same part is left to a later redraw.
  if (!painter)
    return RefreshRect(inView.GetX(), inView.GetY(), inView.GetWidth(), inView.GetHeight(),
                       Redraw::kLater);
  // The clip is saved and restored around the drawing because the painter is shared, and each
  // GetPainter that gave one must be matched by ReleasePainter.
  painter->SaveClip();
  painter->ClipToRegionUnscaled(area, true);
  painter->BeginFrame(*this);
  DrawAll(*painter);
  painter->BeginDrawing(false);
  painter->RestoreClip();
  ReleasePainter();
}

// Only what has changed since the last step is drawn.
void VCanvas::ShowDrag(std::optional<CanvasChange> change, std::vector<SnapGuide> guides) {
  constexpr int32_t kAround = 24;  // borders, scroll bars and handles
  VRect area;
  // The first rectangle replaces the empty area; a union with it would reach to the corner of the
  // view.
  const auto add = [&](const VRect& rect) { area = area.IsEmpty() ? rect : Around(area, rect); };
  const auto addAll = [&] {
    if (fDragged)
      for (const auto& [key, place] : fDragged->places) add(ToView(place));
    for (const SnapGuide& guide : fGuides) {
      // One more than the difference, since both ends of the guide are drawn.
      const int32_t length = guide.to - guide.from + 1;
      add(ToView(guide.isVertical ? VRect(guide.place, guide.from, 1, length)
                                  : VRect(guide.from, guide.place, length, 1)));
    }
  };
  // True for the first step and for the last, when no change is given: the objects vanish from
  // their own places or come back to them.
  if (!fDragged || !change)  // where they stand when nobody drags them
    for (const CanvasObject& object : Selected()) add(ToView(object.bounds));
  // Called once before the change and once after it, so the area covers what must be wiped out and
  // what is new.
  addAll();
  fDragged = std::move(change);
  // The model may alter the places, so this must come before they are added to the area.
  if (fDragged) fModel.FitDrag(*fDragged);
  fGuides = std::move(guides);
  addAll();
  // A negative inset makes the area larger on every side.
  area.Inset(-kAround, -kAround);
  RedrawNow(area);
  fScroller.RefreshRulers(Redraw::kNow);
}

std::optional<VRect> VCanvas::GetDragged() const {
  // The smallest rectangle around all dragged places, on the page; nothing if no drag goes on.
  std::optional<VRect> all;
  for (const auto& [key, place] : fDragged ? fDragged->places : CanvasChange().places) {
    const VRect bounds(place.GetX(), place.GetY(), place.GetWidth(), place.GetHeight());
    all = all ? Around(*all, bounds) : bounds;
  }
  return all;
}

// --- Clicks ---

std::vector<CanvasObject> VCanvas::Selected() const {
  // The order of the model is kept, from the back to the front, so the last one is the one in
  // front. The list is a copy and doesn't follow later changes.
  std::vector<CanvasObject> objects = fModel.GetObjects();
  std::erase_if(objects, [](const CanvasObject& object) { return !object.isSelected; });
  return objects;
}

CanvasKey VCanvas::FindObject(const VPoint& onPage, bool prefersSelected) {
  const std::vector<CanvasObject> objects = fModel.GetObjects();
  CanvasKey found = 0;
  // Goes from the front to the back. Once an object is hit, the search goes on just through
  // members of groups that come next, so a selected member wins over its group. With
  // prefersSelected all objects are tried, and a selected one further back wins over the one in
  // front. 0 means nothing was hit.
  for (auto object = objects.rbegin(); object != objects.rend(); ++object) {
    if (found != 0 && !prefersSelected && !object->isInside) break;
    if (!object->isReachable || (object->isInside && !object->isSelected) ||
        !fModel.HitTest(object->key, onPage))
      continue;
    if (object->isSelected) return object->key;
    if (found == 0) found = object->key;
  }
  return found;
}

// The next one below the selected one, and after the last one that in front again.
CanvasKey VCanvas::FindBehindSelected(const VPoint& onPage) const {
  const std::vector<CanvasObject> objects = fModel.GetObjects();
  CanvasKey front = 0;
  bool isBehind = false;
  // With A over B over C under the mouse, a selected B gives C. If C is selected or none of them
  // is, the loop runs out and A is returned.
  for (auto object = objects.rbegin(); object != objects.rend(); ++object) {
    if (!object->isReachable || !fModel.HitTest(object->key, onPage)) continue;
    if (isBehind) return object->key;
    if (front == 0) front = object->key;
    isBehind = object->isSelected;
  }
  return front;
}

int VCanvas::FindHandle(const VPoint& inView, CanvasObject& object) const {
  // Returns the edges that the handle moves, or 0. The object is filled in only when a handle is
  // hit.
  for (const CanvasObject& candidate : Selected()) {
    if (!candidate.isSizable) continue;
    for (const CanvasHandle& handle : HandlesOf(ToView(candidate.bounds), candidate.isLine)) {
      VRect around = handle.rect;
      // Two dots more on each side make the small handles easier to hit.
      around.Inset(-2, -2);
      if (!around.Contains(inView)) continue;
      object = candidate;
      return handle.edges;
    }
  }
  return 0;
}

// Over the handles, over what can be moved, else that of the tool.
int32_t VCanvas::GetCursorID(const VPoint& point) const {
  constexpr int32_t kMove = 300, kSideways = 9003, kUpAndDown = 9004, kFalling = 9005,
                    kRising = 9006;
  const VPoint onPage = ToPage(point);
  // The tool of the model goes first, even where nothing can be edited.
  if (const auto ofTool = fModel.GetCursor(onPage)) return *ofTool;
  CanvasObject object;
  if (!fModel.IsEditable()) return 0;
  // Top left and bottom right share one diagonal cursor, and the default takes the other two
  // corners.
  switch (FindHandle(point, object)) {
    case 0: break;
    case kLeftEdge:
    case kRightEdge: return kSideways;
    case kTopEdge:
    case kBottomEdge: return kUpAndDown;
    case kLeftEdge | kTopEdge:
    case kRightEdge | kBottomEdge: return kFalling;
    default: return kRising;
  }
  const std::vector<CanvasObject> selected = Selected();
  // Just selected objects count: over others the cursor doesn't announce a move, though a press
  // there selects them.
  const bool isOver = std::ranges::any_of(selected, [&](const CanvasObject& each) {
    return each.isMovable && fModel.HitTest(each.key, onPage);
  });
  return isOver ? kMove : 0;
}

bool VCanvas::HandleClick(VClic& click) {
  RequestFocus();
  const VPoint onPage = ToPage(click);
  // The tool may take the press before handles and objects are looked at. A secondary click skips
  // both it and the handles, as it is meant for a menu.
  if (!click.IsSecondary() && fModel.Press(click, onPage)) return true;
  CanvasObject sized;
  const int edges = click.IsSecondary() ? 0 : FindHandle(click, sized);
  if (edges != 0 && sized.isSizable && fModel.IsEditable()) {
    CanvasResize(*this, click, sized, edges).Run();
    return true;
  }
  // Command reaches through to what lies behind the selected object. Option and secondary clicks
  // stay with a selected object even if another covers it.
  const CanvasKey under = click.HasCommandKey() && !click.IsSecondary()
                              ? FindBehindSelected(onPage)
                              : FindObject(onPage, click.IsSecondary() || click.HasOptionKey());
  if (under != 0) {
    ClickObject(under, click);
  } else if (click.IsSecondary()) {
    // Beside all objects the selection is dropped first, so the menu doesn't act on something
    // elsewhere.
    fModel.Select({});
    ShowMenuAt(click);
  } else {
    SelectInBand(click);
  }
  return true;
}

void VCanvas::ClickObject(CanvasKey key, VClic& click) {
  std::vector<CanvasKey> selection;
  bool wasSelected = false;
  for (const CanvasObject& object : Selected()) {
    wasSelected |= object.key == key;
    selection.push_back(object.key);
  }
  // Shift adds the object or takes it out. Taken out, it can't be dragged or opened, so the click
  // ends there. The second press of a double click must not undo what the first one did.
  if (click.HasShiftKey() && !click.IsDoubleClick()) {
    if (wasSelected) {
      std::erase(selection, key);
      return fModel.Select(std::move(selection));
    }
    selection.push_back(key);
    fModel.Select(std::move(selection));
  } else if (!wasSelected) {
    // An object that was selected before leaves the selection alone, so that several can be
    // dragged by one of them.
    fModel.Select({key});
  }
  if (click.IsSecondary()) return ShowMenuAt(click);
  if (click.IsDoubleClick()) return fModel.DoubleClick(key, click);
  if (!fModel.IsEditable()) return;
  CanvasMove move(*this, click);
  if (move.Run() && move.IsHandedOver()) fModel.DragOut(click, ToPage(click));
}

// With Shift it turns their selection round.
bool VCanvas::SelectInBand(VClic& click) {
  constexpr int32_t kTremor = 2;
  // Option turns the setting round. If frames take what they touch, Option asks for objects that
  // are wholly inside; if they don't, touching is enough with Option.
  const bool toggles = click.HasShiftKey(),
             wholly = click.HasOptionKey() == fSettings.framesTakeTouched;
  std::vector<CanvasKey> selection;
  if (toggles)
    for (const CanvasObject& object : Selected()) selection.push_back(object.key);
  const auto band = TrackRubberBand(click);
  if (!band) return true;
  // Up to two dots each way count as a click. Then no object is taken up: without Shift the
  // selection ends empty, with Shift it stays.
  const bool isClick = band->GetWidth() <= kTremor && band->GetHeight() <= kTremor;
  for (const CanvasObject& object : fModel.GetObjects()) {
    VRect bounds(object.bounds.GetX(), object.bounds.GetY(), object.bounds.GetWidth(),
                 object.bounds.GetHeight());
    VRect common = bounds;
    common &= *band;
    // An object lies wholly inside if its common part with the band is the object itself.
    const bool isInside = wholly ? common == bounds : bounds.Overlaps(*band);
    if (isClick || !object.isReachable || object.isInside || !isInside) continue;
    if (toggles && object.isSelected) {
      std::erase(selection, object.key);
    } else {
      selection.push_back(object.key);
    }
  }
  fModel.Select(std::move(selection));
  return !isClick;
}

std::optional<VRect> VCanvas::TrackRubberBand(VClic& click) {
  // The band is returned in dots of the page. Nothing comes back if the tracking didn't run
  // through, and SelectInBand then leaves the selection alone.
  CanvasBand band(*this, click);
  if (!band.Run()) return {};
  return band.OnPage();
}

std::optional<VRect> VCanvas::TrackNewObject(VClic& click, bool isLine) {
  const VPoint corner = ToPage(click);
  // Drawing is the resizing of an object that has no size yet: it starts at the press, and its
  // right and bottom edges follow the mouse. It isn't in the model, so DrawGuides frames it while
  // it is drawn.
  CanvasObject object{.bounds = VRect(corner.GetX(), corner.GetY(), 0, 0), .isLine = isLine};
  CanvasResize drawing(*this, click, object, kRightEdge | kBottomEdge);
  return drawing.Run() ? std::optional(drawing.Place()) : std::nullopt;
}

void VCanvas::TrackHand(VClic& click) { CanvasHand(*this, click).Run(); }

// --- Keys ---

KeyResult VCanvas::HandleKey(VKeySwitch& key) {
  // Shift makes the step that of the grid, and Command changes the size instead of the place. With
  // a grid of 8, Shift and Command with the right arrow widen by 8.
  const int32_t step = key.HasShiftKey() ? fSettings.gridStep : 1;
  const bool sizes = key.HasCommandKey();
  constexpr int16_t kF10Key = kF1Key + 9;
  switch (key.GetKey()) {
    case kLeftKey: Nudge(-step, 0, sizes); return kKeyUsed;
    case kRightKey: Nudge(step, 0, sizes); return kKeyUsed;
    case kUpKey: Nudge(0, -step, sizes); return kKeyUsed;
    case kDownKey: Nudge(0, step, sizes); return kKeyUsed;
    case kEscapeKey:
      // Without a selection the key is left to others, as it may mean something to them.
      if (Selected().empty()) return kKeyNotUsed;
      fModel.Select({});
      return kKeyUsed;
    case kTabKey:  // alone it leaves the canvas
      if (!key.HasCommandKey()) return kKeyNotUsed;
      SelectNext(key.HasShiftKey());
      return kKeyUsed;
    case kF10Key:
      if (!key.HasShiftKey()) return kKeyNotUsed;
      ShowMenuOfSelection();
      return kKeyUsed;
    case kReturnKey:
    case kEnterKey: {
      // The model is offered the middle of the visible part of the page. If it draws nothing
      // there, the key goes on to whoever wants it.
      const bool isDrawn = !key.HasCommandKey() && fModel.IsEditable() &&
                           fModel.DrawAround(ToPage({fWidth / 2, fHeight / 2}));
      return isDrawn ? kKeyUsed : kKeyNotUsed;
    }
    default: return HandleScrollKey(key) ? kKeyUsed : kKeyNotUsed;
  }
}

// From the back to the front, and then from the other end on. Members of a group are passed over,
// as by clicks.
void VCanvas::SelectNext(bool backward) {
  std::vector<CanvasObject> objects = fModel.GetObjects();
  // The same rule as in FindObject, so keys reach what clicks can reach. A selected member stays
  // in the list, or the search would lose its starting point.
  std::erase_if(objects, [](const CanvasObject& object) {
    return !object.isReachable || (object.isInside && !object.isSelected);
  });
  if (objects.empty()) return;
  if (backward) std::ranges::reverse(objects);
  // With A, B and C, a selected B gives C and a selected C gives A again. Backward the list is
  // turned round first, so B gives A.
  const auto last = std::find_if(objects.rbegin(), objects.rend(),
                                 [](const CanvasObject& object) { return object.isSelected; });
  const auto next = last.base();  // behind it; the first one, if none is selected
  fModel.Select({next == objects.end() ? objects.front().key : next->key});
  ShowSelection();
}

void VCanvas::ShowMenuAt(const VPoint& inView) {
  int32_t h = 0, v = 0;
  // The model gets the place twice: on the page, to know what is there, and on the screen, for the
  // menu. The screen point has its vertical part first and must fit in 16 bits, hence the
  // clamping.
  GetScreenOrigin(h, v);
  fModel.ShowContextMenu(ToPage(inView),
                         {ClampToPort(v + inView.GetY()), ClampToPort(h + inView.GetX())});
}

// Below the object in front, which stays to be seen.
void VCanvas::ShowMenuOfSelection() {
  // Must come first: the places below are taken from the view after it has scrolled.
  ShowSelection();
  const std::vector<CanvasObject> selected = Selected();
  VPoint place(fWidth / 2, fHeight / 2);
  if (!selected.empty()) {
    const VRect shown = ToView(selected.back().bounds);
    // A line can run to the left or upwards, so the smaller and larger of both edges are taken.
    // Clamping keeps the menu at the view even if the object reaches beyond it.
    place.Set(std::clamp(std::min(shown.GetX(), shown.GetRight()), 0, fWidth),
              std::clamp(std::max(shown.GetY(), shown.GetBottom()), 0, fHeight));
  }
  ShowMenuAt(place);
}

// Nothing gets wholly above or to the left of the page.
void VCanvas::Nudge(int32_t dh, int32_t dv, bool sizes) {
  if (!fModel.IsEditable()) return;
  // All objects go into one change, which is applied once at the end. Those that can't be moved or
  // sized are left out and the others still go.
  CanvasChange change{sizes ? CanvasAction::kNudgeSize : CanvasAction::kNudge, {}};
  for (const CanvasObject& object : Selected()) {
    if (!(sizes ? object.isSizable : object.isMovable)) continue;
    VRect place = object.bounds;
    if (sizes) {
      place.SetSize(place.GetWidth() + dh, place.GetHeight() + dv);
      // The model has the last word on a size, so it may differ from the step that was asked for.
      place = fModel.FitBounds(object.key, place);
    } else {
      place.SetPosition(place.GetX() + (object.staysInColumn ? 0 : dh), place.GetY() + dv);
    }
    // Its far edge must stay at 1 or more: an object 10 wide may go to -9 but not to -10. Only
    // that object is held back. The larger edge is taken as lines can run backwards.
    const bool isOutside = std::max(place.GetX(), place.GetRight()) < 1 ||
                           std::max(place.GetY(), place.GetBottom()) < 1;
    if (!isOutside) change.places.emplace_back(object.key, place);
  }
  if (!change.places.empty()) fModel.Apply(change);
}

// --- With scroll bars ---

VCanvasScroller::VCanvasScroller(VView* parent, CanvasModel& model)
    : VViewScroller(parent),
      fCanvas(new VCanvas(*this, model)),
      fAcross(new VCanvasRuler(this, *fCanvas, model, false)),
      fDown(new VCanvasRuler(this, *fCanvas, model, true)) {
  SetScrolledView(fCanvas);
  ShowScrollBars(true, true);
  // Comes last because it lays out the scroller, which needs the canvas and both rulers.
  fCanvas->ModelChanged();
}

void VCanvasScroller::ShowBars(bool shown) {
  // Both bars come and go together, so the vertical one tells about the two.
  if (shown == (GetVerticalBar() != nullptr)) return;
  ShowScrollBars(shown, shown);
  Layout(Redraw::kLater);
}

void VCanvasScroller::SetSize(int32_t width, int32_t height, Redraw redraw) {
  // No redraw is asked for here, since the layout that follows asks for it once, when the canvas
  // and rulers have their places.
  VViewScroller::SetSize(width, height, Redraw::kNone);
  Layout(redraw);
}

VViewScroller::Edges VCanvasScroller::GetEdges() const {
  // The space that the base class keeps free below and to the right of the canvas. Layout puts the
  // rulers there, so both must use the same measures.
  if (!fCanvas->GetSettings().showsRulers) return {};
  return {.bottom = VCanvasRuler::kHeight, .right = VCanvasRuler::kWidth};
}

void VCanvasScroller::Layout(Redraw redraw) {
  // The base class gives the canvas its size first; the rulers are then set along its lower and
  // right sides with that size.
  VViewScroller::Layout(redraw);
  const bool shows = fCanvas->GetSettings().showsRulers;
  const int32_t width = fCanvas->GetWidth(), height = fCanvas->GetHeight();
  fAcross->SetPosition(0, height, Redraw::kNone);
  fAcross->SetSize(width, VCanvasRuler::kHeight, Redraw::kNone);
  fDown->SetPosition(width, 0, Redraw::kNone);
  fDown->SetSize(VCanvasRuler::kWidth, height, Redraw::kNone);
  // Hidden rulers are placed as well, so they stand right as soon as the setting shows them.
  fAcross->SetVisible(shows);
  fDown->SetVisible(shows);
}

void VCanvasScroller::RefreshRulers(Redraw redraw) {
  // Called with every scroll and every step of a drag, so it ends at once when there are no rulers
  // to draw.
  if (!fCanvas->GetSettings().showsRulers) return;
  fAcross->Refresh(redraw);
  fDown->Refresh(redraw);
}

}  // namespace zv
