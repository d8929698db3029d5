// A page in a view: the user selects, moves and sizes what lies on it, with magnetic guides and
// zoom. See canvas_model.h for what shows in it.
//
//   auto* scroller = new VCanvasScroller(area, model);  // with its scroll bars
//   VCanvas& canvas = scroller->GetCanvas();
//   canvas.SetZoom(2);
//   canvas.ModelChanged();  // after whatever has changed the page
//
// Shift keeps drags straight, and what is sized square. Control turns the guides off or on. A click
// with Command takes what lies behind the selected object.
// Keys: arrows move the selection by 1, with Shift by the step of the grid, with Ctrl they size it.
// Ctrl+Tab goes from object to object, Shift+F10 opens the menu of the selected ones, and Return
// draws with the tool in hand. Escape ends a drag, and all is where it was.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "toolbox/views/canvas/canvas_model.h"
#include "toolbox/views/canvas/canvas_ruler.h"
#include "toolbox/views/canvas/canvas_snap.h"
#include "toolbox/views/frames/scrolled_view.h"
#include "toolbox/views/frames/view_scroller.h"

namespace zv {

class VCanvasScroller;

struct CanvasSettings {
  bool snaps = true;      // Control turns it round for one drag
  int32_t gridStep = 20;  // of the arrow keys with Shift
  int32_t margin = 20;    // of the desk around the page
  int32_t room = 0;       // to draw on to the right of the page and below it
  // The other selected objects make room for one that is sized, or grow with it.
  bool pushesOthers = false;
  // A frame drawn with the mouse selects all that it touches, else what lies in it wholly. Option
  // turns it round.
  bool framesTakeTouched = true;
  bool showsRulers = false;
  CanvasUnit unit = CanvasUnit::kPoints;
  int32_t handleColour = 0xC06000;  // 0x00BBGGRR
};

class VCanvas final : public VScrolledView {
 public:
  VCanvas(VCanvasScroller& scroller, CanvasModel& model);

  void ModelChanged();  // the page, its objects or the selection are others now
  void SetSettings(const CanvasSettings& settings);
  const CanvasSettings& GetSettings() const { return fSettings; }

  // --- Zoom and place ---

  static constexpr double kZooms[] = {0.5, 1, 2, 4, 8};
  double GetZoom() const { return fZoom; }
  void SetZoom(double zoom) { SetZoom(zoom, ToPage({0, 0}), {0, 0}); }
  // That point of the page comes to this one of the view.
  void SetZoom(double zoom, const VPoint& onPage, const VPoint& inView);
  void ZoomTo(const VRect& onPage);              // as large as it fits
  void StepZoom(bool in, const VPoint& onPage);  // to the next of kZooms, with this in the middle
  void ShowSelection();                          // scrolls there when none of it can be seen

  VPoint ToPage(const VPoint& inView) const;
  VPoint ToView(const VPoint& onPage) const;
  VRect ToView(const VRect& onPage) const;

  // --- For tools. Each follows the mouse until the button comes up; nothing: given up. ---

  std::optional<VRect> TrackRubberBand(VClic& click);  // on the page
  std::optional<VRect> TrackNewObject(VClic& click, bool isLine);
  void TrackHand(VClic& click);  // moves the page under the window
  // What a drag of a tool would change; nothing: it is over.
  void ShowDrag(std::optional<CanvasChange> change, std::vector<SnapGuide> guides = {});
  std::optional<VRect> GetDragged() const;  // around all that is being dragged, on the page

  // What the frame surrounds. False: the mouse stayed in its place, and nothing is selected.
  bool SelectInBand(VClic& click);

  CanvasKey FindObject(const VPoint& onPage, bool prefersSelected = false);  // in front; 0: none
  int FindHandle(const VPoint& inView, CanvasObject& object) const;          // its edges; 0: none

  // --- A view ---

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;
  bool HandleContextClick(VClic& click) override { return HandleClick(click); }
  KeyResult HandleKey(VKeySwitch& key) override;
  int32_t GetCursorID(const VPoint& point) const override;

 private:
  friend class CanvasMove;
  friend class CanvasResize;
  friend class CanvasBand;
  friend class CanvasHand;

  void ContentScrolled(int64_t dh, int64_t dv, Redraw redraw) override;
  std::vector<CanvasObject> Selected() const;
  void DrawPage(VPainter& painter, const VRect& area);
  void DrawHandles(VPainter& painter);
  void DrawGuides(VPainter& painter);
  CanvasKey FindBehindSelected(const VPoint& onPage) const;
  void ClickObject(CanvasKey key, VClic& click);
  void Nudge(int32_t dh, int32_t dv, bool sizes);
  void SelectNext(bool backward);
  void ShowMenuAt(const VPoint& inView);
  void ShowMenuOfSelection();
  void RedrawNow(const VRect& inView);

  VCanvasScroller& fScroller;
  CanvasModel& fModel;
  CanvasSettings fSettings;
  double fZoom = 1;
  std::optional<CanvasChange> fDragged;
  std::vector<SnapGuide> fGuides;
  std::optional<VRect> fBand;  // in the view
};

class VCanvasScroller final : public VViewScroller {
 public:
  VCanvasScroller(VView* parent, CanvasModel& model);

  VCanvas& GetCanvas() const { return *fCanvas; }
  void ShowBars(bool shown);
  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
  void Layout(Redraw redraw) override;
  void RefreshRulers(Redraw redraw);

 private:
  Edges GetEdges() const override;

  VCanvas* const fCanvas;
  VCanvasRuler *const fAcross, *const fDown;
};

}  // namespace zv
