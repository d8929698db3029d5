// A page as the canvas shows it: in pixels from its top left corner.
#pragma once

#include "chart/document/chart_document.h"
#include "chart/document/objects/object_drawing.h"
#include "toolbox/views/canvas/canvas_model.h"

namespace zv {

class PageModel : public CanvasModel {
 public:
  explicit PageModel(ChartDocument& document) : fPage(document) {}

  DocPoint ToDocument(const VPoint& onPage) const;
  VRect ToPage(const DocRect& rect) const;

  VRect GetPage() override;
  std::vector<CanvasObject> GetObjects() override;
  bool HitTest(CanvasKey key, const VPoint& point) override;
  void DrawPage(VPainter& painter, const VRect& area, const CanvasChange* dragged) override;
  void Select(std::vector<CanvasKey> keys) override;
  void FitDrag(CanvasChange& change) override;
  void Apply(const CanvasChange& change) override;
  bool IsEditable() override { return fPage.IsEditable(); }

 protected:
  // In front of all others, while a tool draws it; null: none does. One with the id of an object
  // stands for that.
  ChartObjectRef fDrawn;
  bool fShowsSheets = false;         // where one ends on paper, and the next one begins
  virtual void RefuseOffPage() = 0;  // what was done would take an object off the page
  virtual void DrawTool(const ObjectDrawing& drawing, const DocRect& area);

 private:
  void DrawSheets(VPainter& painter, const VRect& page) const;
  CanvasObject AsCanvasObject(const ChartObject& object) const;
  ChartObjectRef Placed(const ChartObject& object, const VRect& place) const;
  // How far a move goes: by steps of the grid, if the page has one, and not off the page.
  DocPoint WayOf(const CanvasChange& move) const;
  // The objects as they are then.
  ChartObjectList PlaceObjects(const CanvasChange& change) const;

  ChartDocument& fPage;
};

}  // namespace zv
