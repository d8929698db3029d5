// The part of an editor window in which the form lies.
#pragma once

#include "design/formeditor/edit/canvas_model.h"
#include "design/formeditor/edit/new_objects.h"
#include "design/formeditor/text_typing.h"
#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/views/areas/area_view.h"
#include "toolbox/views/canvas/canvas.h"
#include "toolbox/views/canvas/canvas_arrange.h"

namespace zv {

class ObjectsDrag;

class EditorArea final : public VPlugIn, private FormCanvasModel, private EditorWatcher {
 public:
  // `toolChanged`: also called when a tool has done its work, and another one is in hand.
  EditorArea(const AreaPlace& place, LayoutEditor& editor, CommandTarget& target,
             std::function<void()> toolChanged);
  ~EditorArea() override;
  static void UseOptionsEverywhere();

  using FormCanvasModel::GetEditor;

  std::function<bool()> mayPress, mayDrop;  // null: always

  VCanvas& GetCanvas() const { return fCanvas; }
  void SetZoom(double zoom);
  // A tool that draws an object hands over to the one that selects, unless it is chosen twice.
  void SetTool(int16_t tool);
  int16_t GetTool() const { return fTool; }
  void Align(CanvasLine line) { Apply(AlignObjects(GetSelected(), line)); }
  void Distribute(bool horizontally) { Apply(DistributeObjects(GetSelected(), horizontally)); }
  // False: all objects are there already.
  bool Arrange(const CanvasOrder& across, const CanvasOrder& down, const VRect* reference);
  const EditorDisplay& GetDisplay() const { return display; }
  void SetDisplay(const EditorDisplay& shown);
  void UseOptions();  // of the preferences, when they have changed
  bool FindPart(PView object, PView, Rect& inWindow) override;
  bool DispatchClick(VClic& click) override;

  // --- Typing in the form ---

  void EndTyping() { fTyping.End(); }
  void TypeOn(ObjectKey text) { fTyping.Begin(text, false); }
  ObjectKey GetTypedObject() const override { return fTyping.GetObject(); }  // 0: none
  VNatifEditFrame* GetTypedText() const { return fTyping.GetFrame(); }  // null: nothing is typed

 private:
  class Drops;
  class OrderDrag;
  class ColumnDrag;

  VCanvas& MakeCanvas();

  void Select(std::vector<CanvasKey> keys) override;
  bool Press(VClic& click, const VPoint& onPage) override;
  void PressSign(CanvasKey key, VClic& click) override;
  std::optional<int32_t> GetCursor(const VPoint& onPage) override;
  void DoubleClick(CanvasKey key, VClic& click) override;
  std::vector<CanvasObject> GetSelected();
  bool ZoomWith(VClic& click, const VPoint& onPage);
  void ShowContextMenu(const VPoint& onPage, Point onScreen) override;
  bool DrawAround(const VPoint& onPage) override;
  bool CanDo(int32_t command);
  bool FitToContents(const VClic& click);
  bool PressWithOption(VClic& click, const VPoint& onPage);
  bool DrawObject(VClic& click);
  void InsertObject(std::unique_ptr<LayoutObject> object, const Rect& bounds);
  ObjectRef FindTypedText(const VPoint& onPage) const;  // null: none is there
  bool TypeAt(VClic& click, const VPoint& onPage);
  void ChangeOrderAt(VClic& click, const VPoint& onPage);
  bool PressColumn(VClic& click, const VPoint& onPage);
  void ToggleColumn(int32_t column);
  void ShowDragLine(const std::optional<std::pair<VPoint, VPoint>>& line);
  ObjectKey FindOrderedObject(const VPoint& onPage) const;  // 0: none

  bool MayLeave() override { return !GetEditor().IsForUsers(); }
  void DragOut(VClic& click, const VPoint& pressedOnPage) override;
  void TakeObjects(const ObjectsDrag& drag, Point onPage);
  DropPreview PreviewDrop(const DataDrag& drag, Point onPage) const;
  DropPreview PreviewObjects(const ObjectsDrag& drag, Point onPage) const;
  void ShowDropPreview(DropPreview preview);
  DropTarget* GetDropTarget(const DataDrag& drag) override;
  KeyResult HandleKey(VKeySwitch& key) override;
  // Only users have an Edit menu that asks the area; designers have that of their own menus.
  bool IsEditTarget() const override { return GetEditor().IsForUsers(); }
  int32_t GetEditState() override;
  bool HandleCommand(VObject* sender, int32_t command, intptr_t parameter) override;
  bool TypeSelected();
  void DeactivateArea() override;
  void BeforeDrawing() override { fTyping.Place(); }
  void FormChanged() override;
  void SelectionChanged() override;

  VCanvas& fCanvas;
  static inline std::vector<EditorArea*> gOpen;

  CommandTarget& fTarget;
  const std::function<void()> fToolChanged;
  int16_t fTool = kSelectTool;
  bool fToolStays = false;
  TextTyping fTyping;
  std::unique_ptr<DropTarget> fDrops;
};

}  // namespace zv
