// A page in a view: the user selects, moves and sizes what lies on it, with magnetic guides,
// rulers, a grid and zoom. See canvas_model.h for what shows in it.
//
//   auto* scroller = new VCanvasScroller(area, model);  // with rulers and scroll bars
//   VCanvas& canvas = scroller->GetCanvas();
//   canvas.SetZoom(2);
//   canvas.ModelChanged();  // after whatever has changed the page
//
// The classes behind this header land with the form editor, which is writing them now.
//
// Keys: arrows move the selection by 1, with Shift by the step of the grid, with Ctrl they size it.
// Escape ends a drag, and all is where it was.
#pragma once

#include <cstdint>
#include <optional>

#include "toolbox/views/canvas/canvas_model.h"
#include "toolbox/views/frames/scrolled_view.h"
#include "toolbox/views/frames/view_scroller.h"

namespace zv {

enum class RulerUnit : uint8_t { kPixels, kCentimetres, kInches };

struct CanvasSettings {
  bool snaps = true;      // to edges, centres and baselines; Control turns it round for one drag
  int32_t gridStep = 20;  // 0: none
  bool snapsToGrid = false;
  bool showsRulers = false;
  RulerUnit unit = RulerUnit::kPixels;
  int32_t pixelsPerInch = 72;
  int32_t margin = 0;  // of the desk around the page
};

class VCanvas : public VScrolledView {
 public:
  VCanvas(VView* parent, CanvasModel& model);

  // The page, its objects or the selection are others now. `area`: in the page; null: all of it.
  void ModelChanged(const VRect* area = nullptr);
  void SetSettings(const CanvasSettings& settings);
  const CanvasSettings& GetSettings() const { return fSettings; }

  // --- Zoom and place ---

  static constexpr double kZooms[] = {0.5, 1, 2, 4, 8};
  double GetZoom() const { return fZoom; }
  // What is under the anchor stays there, or comes to the middle. Without an anchor: the top left.
  void SetZoom(double zoom, const VPoint* anchor = nullptr, bool centres = false);
  void ZoomTo(const VRect& onPage);          // as large as it fits
  void StepZoom(bool in, const VPoint* at);  // to the next of kZooms

  VPoint ToPage(const VPoint& inView) const;
  VRect ToPage(const VRect& inView) const;
  VRect ToView(const VRect& onPage) const;
  void ScrollIntoView(const VRect& onPage);

  // --- For tools. Each follows the mouse until the button comes up; nothing: given up. ---

  std::optional<VRect> TrackRubberBand(VClic& click);                     // on the page
  std::optional<CanvasChange> TrackNewObject(VClic& click, bool isLine);  // key 0, snaps as others
  void TrackHand(VClic& click);  // moves the page under the window

  CanvasKey FindObject(const VPoint& onPage, bool prefersSelected = false);  // in front; 0: none

 private:
  CanvasModel& fModel;
  CanvasSettings fSettings;
  double fZoom = 1;
};

// --- What aligns and orders a selection ---

enum class CanvasEdge : uint8_t { kLeft, kCentre, kRight, kTop, kMiddle, kBottom };

// To the outermost edge, or to that of the object `to`. Objects that aren't movable stay.
CanvasChange AlignObjects(const std::vector<CanvasObject>& selected, CanvasEdge edge,
                          CanvasKey to = 0);
// With equal gaps between the outermost ones.
CanvasChange DistributeObjects(const std::vector<CanvasObject>& selected, bool horizontally);

}  // namespace zv
