// A page of a designed form, as the canvas shows and changes it.
#pragma once

#include <functional>
#include <optional>
#include <utility>

#include "design/formeditor/edit/marker_lines.h"
#include "design/formeditor/layout_editor.h"
#include "forms/model/layout/layout_drawing.h"
#include "toolbox/views/canvas/canvas_model.h"

namespace zv {

// What shows besides the objects of the page.
struct EditorDisplay {
  bool backgroundPage = true, inheritedForm = true;
  bool pageBreaks = false;
  bool entryOrder = false;  // a number on each object that users reach
  FormEditorViewMode texts = FormEditorViewMode::kAsStored;
};

class FormCanvasModel : public CanvasModel {
 public:
  explicit FormCanvasModel(LayoutEditor& editor) : fEditor(editor) {}

  VRect GetPage() override;
  std::vector<CanvasObject> GetObjects() override;
  bool HitTest(CanvasKey key, const VPoint& point) override;
  void DrawPage(VPainter& painter, const VRect& area, const CanvasChange* dragged) override;

  void Select(std::vector<CanvasKey> keys) override;
  VRect FitBounds(CanvasKey key, const VRect& wanted) override;
  void Apply(const CanvasChange& change) override;
  bool IsEditable() override { return fEditor.IsEditable(); }

  EditorDisplay display;

 protected:
  LayoutEditor& GetEditor() const { return fEditor; }
  virtual void BeforeDrawing() {}
  virtual ObjectKey GetTypedObject() const { return 0; }  // its text is shown by an editor
  std::optional<std::pair<VPoint, VPoint>> dragLine;      // what a drag of a tool shows

 private:
  // The lines of a list lie on its pages like objects, in front of all others.
  std::vector<MarkerLine> GetMarkers() const;
  void DrawMarkers(const Point& origin, const CanvasChange* dragged);
  void DrawEntryOrder(const Point& origin);
  void DrawSelectedColumn(const Point& origin);
  void DrawPageBreaks(const Point& origin);
  void DrawDragLine(const Point& origin);
  bool ShowsBackgroundPage() const {
    return display.backgroundPage && fEditor.GetPageNumber() != 0;
  }

  LayoutEditor& fEditor;
  CanvasKey fSelectedMarker = 0;
};

}  // namespace zv
