// The part of an editor window in which the form lies.
#pragma once

#include "design/formeditor/edit/canvas_model.h"
#include "design/formeditor/edit/new_objects.h"
#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/views/areas/area_view.h"
#include "toolbox/views/canvas/canvas.h"
#include "toolbox/views/canvas/canvas_arrange.h"

namespace zv {

class EditorArea final : public VPlugIn, private FormCanvasModel, private EditorWatcher {
 public:
  EditorArea(const AreaPlace& place, LayoutEditor& editor, CommandTarget& target);
  ~EditorArea() override;

  VCanvas& GetCanvas() const;
  // A tool that draws an object hands over to the one that selects.
  void SetTool(int16_t tool) { fTool = tool; }
  int16_t GetTool() const { return fTool; }
  void Align(CanvasLine line) { Apply(AlignObjects(GetSelected(), line)); }
  void Distribute(bool horizontally) { Apply(DistributeObjects(GetSelected(), horizontally)); }
  EditorDisplay GetDisplay() const { return display; }
  void SetDisplay(const EditorDisplay& shown);
  bool FindPart(PView object, PView, Rect& inWindow) override;

 private:
  void Select(std::vector<CanvasKey> keys) override;
  bool Press(VClic& click, const VPoint& onPage) override;
  std::vector<CanvasObject> GetSelected();
  bool ZoomWith(VClic& click, const VPoint& onPage);
  void ShowContextMenu(VClic& click) override;
  bool OpenMethodAt(const VPoint& onPage);
  bool DrawObject(VClic& click);
  void FormChanged() override;
  void SelectionChanged() override;

  CommandTarget& fTarget;
  int16_t fTool = kSelectTool;
};

}  // namespace zv
