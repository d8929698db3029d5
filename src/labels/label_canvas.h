// The area in which a label is designed.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "forms/model/layout/form_layout.h"
#include "labels/label_area.h"
#include "labels/label_design.h"
#include "toolbox/views/canvas/canvas.h"
#include "toolbox/views/drag/data_drag.h"

namespace zv {

// Elements have their place in the label as key, from 1.
class LabelCanvasModel : public CanvasModel {
 public:
  explicit LabelCanvasModel(LabelDesign& design) : fDesign(design) {}

  VRect GetPage() override;
  std::vector<CanvasObject> GetObjects() override;
  bool HitTest(CanvasKey key, const VPoint& point) override;
  void DrawPage(VPainter& painter, const VRect& area, const CanvasChange* dragged) override;
  void Select(std::vector<CanvasKey> keys) override;
  VRect FitBounds(CanvasKey key, const VRect& wanted) override;
  void Apply(const CanvasChange& change) override;
  bool IsEditable() override { return !fDesign.label.PrintsForm(); }

 protected:
  LabelElement* FindElement(CanvasKey key);  // null: there is none
  void LoadForm();                           // after another one was chosen

  LabelDesign& fDesign;

 private:
  void DrawForm(const Rect& page) const;

  std::unique_ptr<FormLayout> fForm;  // that is printed in place of the elements
  int16_t fShownForm = 0;
};

class LabelCanvas final : public LabelArea, private LabelCanvasModel {
 public:
  // A field that is dragged here from an object of the dialog. Null: it holds none.
  using DraggedField = std::function<std::optional<LabelFieldRef>(PView object)>;

  LabelCanvas(const AreaPlace& place, LabelDesign& design, DraggedField draggedField);
  ~LabelCanvas() override;

  void LabelChanged();
  // `startsLine`: only counts for one that goes to others.
  void AddField(LabelFieldRef field, std::optional<VPoint> onLabel = {});
  bool FindPart(PView element, PView, Rect& inWindow) override;  // by its text or its number

  int32_t GetEditState() override;

 protected:
  bool HandleCommand(VObject* sender, int32_t command, intptr_t parameter) override;
  bool TakeObject(const ZvDragged& object, const VPoint& place, bool isDropped) override;
  KeyResult HandleKey(VKeySwitch& key) override;
  DropTarget* GetDropTarget(const DataDrag& drag) override;
  void Idle(bool busy) override;

 private:
  class TextDrops;
  struct Dropped {
    std::string text;
    Point mouse;  // global
  };

  bool Press(VClic& click, const VPoint& onPage) override;
  bool DrawAround(const VPoint& onPage) override;
  void AddShape(const VRect& drawn);
  bool FitByCorner(const VPoint& inCanvas);

  VCanvas& GetCanvas() const;
  VPoint ToLabel(const VPoint& inArea) const;

  const DraggedField fDraggedField;
  VRect fShownPage;  // another size is shown as large as it fits
  std::unique_ptr<TextDrops> fDrops;
  std::optional<Dropped> fDropped;
};

}  // namespace zv
