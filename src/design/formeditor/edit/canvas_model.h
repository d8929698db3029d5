// A page of a designed form, as the canvas shows and changes it.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <tuple>
#include <utility>

#include "design/formeditor/edit/marker_lines.h"
#include "design/formeditor/editor_options.h"
#include "design/formeditor/form_paper.h"
#include "design/formeditor/layout_editor.h"
#include "forms/model/layout/layout_drawing.h"
#include "toolbox/views/canvas/canvas_model.h"

namespace zv {

// The lines of lists lie on their pages like objects: their keys are this and their number.
constexpr CanvasKey kMarkerKeys = 0xFFFFFF00;
constexpr CanvasKey kLabelWidthKey = kMarkerKeys;      // an upright one: how wide labels are
constexpr UndoSeries kMarkerSeries = kFirstOwnSeries;  // a new line, and where it is dragged to

Point AsPoint(const VPoint& onPage);
// What lies left of the page or above it would be cut off when the form runs.
Rect OnPage(const VRect& drawn);

// What would lie on the page if something that is dragged were dropped now.
struct DropPreview {
  std::vector<ObjectRef> objects;
  ObjectKey target = 0;      // that is framed, since it would change; 0: none
  Handle picture = nullptr;  // 'PICT' data in place of objects that come from elsewhere; or null
  Rect pictureBounds{};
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

  LayoutEditor& GetEditor() const { return fEditor; }
  CanvasKey FindMarker(const VPoint& onPage);            // by its label; 0: none
  ObjectKey FindBehindPage(const VPoint& onPage) const;  // in front; 0: none, or none shows

  EditorDisplay display;

 protected:
  virtual void BeforeDrawing() {}
  virtual ObjectKey GetTypedObject() const { return 0; }  // its text is shown by an editor
  std::optional<std::pair<VPoint, VPoint>> dragLine;      // what a drag of a tool shows
  DropPreview dropPreview;

 private:
  std::optional<int32_t> BaselineOf(const LayoutObject& object);
  std::vector<MarkerLine> GetMarkers() const;
  void DrawMarkers(const Point& origin, const CanvasChange* dragged);
  int64_t CountOrderBehind() const;
  void DrawMarks(const Point& origin, const CanvasChange* dragged);
  void DrawEntryOrder(const Point& origin);
  void DrawSelectedColumns(const Point& origin);
  void DrawPageBreaks(const Point& origin);
  void DrawDragLine(const Point& origin);
  void DrawDropPreview(LayoutDrawing& drawing, const Point& origin);
  bool ShowsBackgroundPage() const {
    return display.backgroundPage && fEditor.GetPageNumber() != 0;
  }

  LayoutEditor& fEditor;
  CanvasKey fSelectedMarker = 0;
  std::map<std::tuple<int16_t, int16_t, uint8_t>, int16_t> fAscents;  // by font, size and face
  std::optional<std::pair<std::string, SheetSize>> fSheet;            // for the page setup
};

}  // namespace zv
