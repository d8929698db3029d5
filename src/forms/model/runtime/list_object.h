// Hierarchical lists in a form. The variable holds a list, which draws itself, follows the mouse
// and edits its items; the object gives it a place and tells the methods what happened.
#pragma once

#include "forms/model/runtime/control.h"
#include "toolbox/views/lists/hooks.h"
#include "toolbox/views/lists/list_model.h"

namespace zv {

class VFormObject_List final : public VFormObject_Control, private ListOwner {
 public:
  VFormObject_List(VFormContext& context, ControlRecord& record, int32_t part);
  ~VFormObject_List() override;

  // Opens the item of the row for editing; 0: the selected one, or the first.
  void GoToElement(int32_t row, const VFormObjectRef* part = nullptr) override;
  bool AcceptsFocus(FocusReason reason) override;

  bool FindRow(PView row, Rect& bounds) override;
  void Draw(VPainter* painter, bool withValue) override;
  bool RefreshValue(bool force) override;
  void Click(VClic& click) override;
  void KeyDown(const EventRecord& event) override;
  void MouseWheel(const EventRecord& event) override;
  void GainFocus(FocusReason reason) override;
  bool LoseFocus(bool validated) override;
  void Activate(bool active, bool takeFocus) override;
  void Idle() override;
  void AttachToWindow(int32_t reason) override;
  void DetachFromWindow(int32_t reason) override;
  void OnHiddenChanged(bool hidden) override;
  void OnMoved(const Rect& before, const Rect& now) override;
  void PrepareForRecord(bool isNew) override;
  std::bitset<256> GetKeySet() override;
  void SelectAll() override;
  VFrameTextEdit* GetEditFrame() override { return fListEditor; }

 private:
  int16_t GetScript() override { return RetainTextConverter()->GetScript(); }
  bool IsRightToLeft() override { return RetainTextConverter()->IsRightToLeft(); }
  bool DrawsInTheme() override { return true; }
  void SetActiveEditor(VFrameTextEdit* editor) override { fListEditor = editor; }
  void Invalidate() override { InvalidateVisible(false); }

  HList* FindList();  // null: the variable has none
  void ShowList(HList& list);
  void LeaveList();
  bool ReportChanges(HList& list, int32_t event);  // false: the object is gone

  HList* fShown = nullptr;  // may be gone; see HListIsValid
  VFrameTextEdit* fListEditor = nullptr;
};

}  // namespace zv
