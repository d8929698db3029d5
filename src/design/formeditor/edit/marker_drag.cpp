/*
 * Handles a press on a marker line or on the sign of the label width. PressMarker removes or
 * duplicates a line at once when Command or Option is down; otherwise, and for the fresh
 * duplicate, it runs a dragger until the mouse is released. While dragging, the draggers collect a
 * CanvasChange that the canvas only shows. The form is changed at the end, when the model applies
 * the last change.
 */
#include "design/formeditor/edit/marker_drag.h"

#include <algorithm>
#include <cstdlib>

#include "data/structure/label_width.h"
#include "forms/model/layout/object_places.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_events.h"
#include "toolbox/views/drag/dragger.h"

namespace zv {
namespace {

// Canvas keys of lines are kMarkerKeys plus the line's number; PressMarker adds it back for a
// duplicate.
int NumberOf(CanvasKey marker) { return static_cast<int>(marker - kMarkerKeys); }

int32_t PlaceOf(const FormRecord& entry, int number) {
  for (const MarkerLine& line : ListMarkerLines(entry))
    if (line.number == number) return line.place;
  return 0;
}

// Each move is reckoned from the start in `fFrom` and from the entry as it still is, not from the
// move before, so nothing adds up and going back restores the old state.
class MarkerDrag final : public VDragger {
 public:
  MarkerDrag(FormCanvasModel& model, VCanvas& canvas, CanvasKey marker, const VClic& click)
      : VDragger(canvas, click),
        fModel(model),
        fCanvas(canvas),
        fMarker(marker),
        fFrom(PlaceOf(model.GetEditor().GetEntry(), NumberOf(marker))) {
    // The canvas must sit directly in a VCanvasScroller, since the cast doesn't check it.
    SetListener(static_cast<VCanvasScroller&>(*canvas.GetParent()), false, true);
  }

 private:
  // Off the ruler sideways, and back to it from the page, it is where it was.
  bool IsAstray() const {
    const auto isInRuler = [this](const VPoint& at) { return at.GetX() >= fCanvas.GetWidth(); };
    return isInRuler(StartPoint()) != isInRuler(CurrentPoint());
  }

  void TrackMove(int32_t, int32_t) override {
    const int32_t way = fCanvas.ToPage(CurrentPoint()).GetY() - fCanvas.ToPage(StartPoint()).GetY();
    const int32_t wanted = IsAstray() ? fFrom : fFrom + way;
    FormRecord entry = fModel.GetEditor().GetEntry();
    // Tried on a copy of the entry to learn how far the line can really go. With the line at 100,
    // the next one at 120 and the mouse at 150, `by` is 20 without Shift. The objects follow by
    // that, while the change itself carries the wanted 150.
    MoveMarker(entry, NumberOf(fMarker), wanted, GetCurrentKeyModifiers() & kShiftModifier);
    const int32_t by = PlaceOf(entry, NumberOf(fMarker)) - fFrom;
    fChange.places = {{fMarker, VRect(0, wanted, fModel.GetPage().GetWidth(), 0)}};
    if (by != 0) AddFollowers(by);
    fCanvas.ShowDrag(fChange);
  }

  void AddFollowers(int32_t by) {
    for (const ObjectRef& object : fModel.GetEditor().GetSelectedObjects()) {
      const Rect bounds = NormalisedBounds(*object);
      // Objects that end above the line stay. Those that start at it or below move, and the others
      // stretch at their lower edge. With the line going from 100 to 120, one from 80 to 110 then
      // ends at 130, and one at 105 starts at 125. When the line goes up, at least a height of 1
      // remains.
      if (bounds.bottom < fFrom) continue;
      const bool isBelow = bounds.top >= fFrom;
      const VRect place(bounds.left, bounds.top + (isBelow ? by : 0), bounds.right - bounds.left,
                        std::max(bounds.bottom - bounds.top + (isBelow ? 0 : by), 1));
      fChange.places.emplace_back(object->key, fModel.FitBounds(object->key, place));
    }
  }

  void EndTracking() override {
    fCanvas.ShowDrag({});
    if (IsGivenUp()) return;
    // No move has come, so this was a plain click. It selects the line only if nothing is
    // selected; otherwise the objects meant to go along with the next drag would be lost.
    if (fChange.places.empty()) {
      if (fModel.GetEditor().GetSelection().empty()) fModel.Select({fMarker});
    } else {
      fModel.Apply(fChange);
    }
  }

  FormCanvasModel& fModel;
  VCanvas& fCanvas;
  const CanvasKey fMarker;
  const int32_t fFrom;
  CanvasChange fChange;
};

// By its sign in the ruler below the page. Off that sideways, it is where it was.
class LabelWidthDrag final : public VDragger {
 public:
  LabelWidthDrag(FormCanvasModel& model, VCanvas& canvas, const VClic& click)
      : VDragger(canvas, click), fModel(model), fCanvas(canvas) {
    SetListener(static_cast<VCanvasScroller&>(*canvas.GetParent()), true, false);
  }

 private:
  void TrackMove(int32_t, int32_t) override {
    const bool isAstray = CurrentPoint().GetY() < fCanvas.GetHeight();
    const int32_t way = fCanvas.ToPage(CurrentPoint()).GetX() - fCanvas.ToPage(StartPoint()).GetX();
    // The width travels as the left edge of the rectangle.
    const int32_t width = GetLabelWidth(fModel.GetEditor().GetEntry()) + (isAstray ? 0 : way);
    fChange.places = {{kLabelWidthKey, VRect(width, 0, 1, fModel.GetPage().GetHeight())}};
    fCanvas.ShowDrag(fChange);
  }
  void EndTracking() override {
    fCanvas.ShowDrag({});
    if (!IsGivenUp() && !fChange.places.empty()) fModel.Apply(fChange);
  }

  FormCanvasModel& fModel;
  VCanvas& fCanvas;
  CanvasChange fChange;
};

}  // namespace

void PressMarker(FormCanvasModel& model, VCanvas& canvas, CanvasKey marker, VClic& click) {
  LayoutEditor& editor = model.GetEditor();
  if (!editor.IsEditable()) return SysBeep(1);
  // Comes before the other cases because this key doesn't stand for a line, and NumberOf would
  // make no sense of it.
  if (marker == kLabelWidthKey) {
    LabelWidthDrag(model, canvas, click).Run();
    return editor.GetSteps().EndSeries();
  }
  if (click.HasCommandKey()) {
    FormEdit edit(editor, UndoKind::kMoveMarker);
    if (!RemoveMarker(edit.Entry(), NumberOf(marker))) SysBeep(1);
    return;
  }
  // The edit ends with this block, before the dragger starts. From here on `marker` is the
  // duplicate, so the original stays where it was. Command is tested first and wins if both keys
  // are down.
  if (click.HasOptionKey()) {
    FormEdit edit(editor, UndoKind::kMoveMarker, kMarkerSeries);
    const int copy = DuplicateMarker(edit.Entry(), NumberOf(marker));
    if (copy == 0) return SysBeep(1);
    marker = kMarkerKeys + static_cast<CanvasKey>(copy);
  }
  MarkerDrag(model, canvas, marker, click).Run();
  editor.GetSteps().EndSeries();
}

}  // namespace zv
