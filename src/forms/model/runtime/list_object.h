// Hierarchical lists in a form. The variable holds a list, which draws itself, follows the mouse
// and edits its items; the object gives it a place and tells the methods what happened.
#pragma once

#include "forms/model/runtime/control.h"
#include "forms/model/runtime/list_objects.h"
#include "toolbox/views/lists/list_model.h"
#include "toolbox/views/lists/list_services.h"

namespace zv {

class VFormObject_List final : public VFormObject_Control, private ListOwner {
 public:
  VFormObject_List(VFormContext& context, ControlRecord& record, int32_t part);
  ~VFormObject_List() override;

  // Opens the item of the row for editing; 0: the selected one, or the first.
  void GoToElement(int32_t row, const VFormObjectRef* part = nullptr) override;
  bool AcceptsFocus(FocusReason reason) override;

  void AttachToWindow(int32_t reason) override;
  void DetachFromWindow(int32_t reason) override;
  void OnHiddenChanged(bool hidden) override;
  void OnMoved(const Rect& before, const Rect& now) override;

  bool FindRow(PView row, Rect& bounds) override;
  int32_t GetElementAt(Point point) override;  // its rows
  CGImage* MakeDragImage(int32_t element, Point& corner) override;
  void Draw(VPainter* painter, bool withValue) override;
  bool RefreshValue(bool force) override;
  void ShowHelpTip(Point point) override;  // without one of its own: a text that is cut off

  void Click(VClic& click) override;
  void KeyDown(const EventRecord& event) override;
  void MouseWheel(const EventRecord& event) override;
  bool Validate(bool leaves) override;  // takes the text of the row that is being edited
  bool LoseFocus(bool validated) override;
  void Idle() override;
  std::bitset<256> GetKeySet() override;
  bool TakesKeyFirst(uint8_t key) override;
  void SelectAll() override;
  VFrameTextEdit* GetEditFrame() override { return ShownList() ? fListEditor : nullptr; }

 protected:
  Focus TakesFocus() override { return Focus::kAlways; }
  void PrepareChoices() override { AttachChoiceListAsHierList(*this); }

 private:
  int16_t GetScript() override { return RetainTextConverter()->GetScript(); }
  bool IsRightToLeft() override { return RetainTextConverter()->IsRightToLeft(); }
  bool DrawsInTheme() override { return true; }
  bool HasRoomyRows() override;
  void SetActiveEditor(VFrameTextEdit* editor) override { fListEditor = editor; }
  void Invalidate() override { InvalidateVisible(false); }

  HList* ShownList();  // null: none, or the variable has another one by now
  HList* ShowList();   // that of the variable; null: it has none, or another object shows it
  void LeaveList();
  void DrawListFrame() { DrawBorder(Settings().takesFocus && !GetEditFrame()); }

  // Both answer whether the object still shows the list.
  bool EndEditingAt(HList& list, const EventRecord& event);
  bool ReportChanges(HList& list, const HListChanges& changes);

  HList* fShown = nullptr;  // may be gone; see HListIsValid
  int16_t fMinimumRow = 0;  // height for which it was given its place
  VFrameTextEdit* fListEditor = nullptr;
};

}  // namespace zv
