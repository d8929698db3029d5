// A subform: an object of a form that shows the rows of another one. What happens to the object is
// passed on to that list; as long as there is none, nothing happens.
#pragma once

#include <memory>

#include "forms/runtime/list/subform_context.h"

namespace zv {

class VFormObject_Subform final : public VFormObject, public SubformHost {
 public:
  VFormObject_Subform(VFormContext& context, SubformRecord& record, int32_t part);
  ~VFormObject_Subform() override;

  sousrec* GetList() const { return fList.get(); }  // null: nothing is shown
  EntryList* GetEntryList() override { return GetList(); }

  int16_t GetMinimumWidth() override { return 30; }
  int16_t GetMinimumHeight() override { return 30; }
  int16_t GetVerticalScrollBarWidth() override;
  int16_t GetHorizontalScrollBarHeight() override;
  bool IsEnterable(const VFormObjectRef* part = nullptr) override;
  void SetEnterable(bool enterable, const VFormObjectRef* part = nullptr) override;
  void SetScrollBars(bool horizontal, bool vertical, const VFormObjectRef* part = nullptr) override;
  void GoToElement(int32_t number, const VFormObjectRef* part = nullptr) override;
  void ScrollToElement(int32_t number, bool onTop, const VFormObjectRef* part = nullptr) override;
  DataDesignation GetDesignation() override;

  bool IsEnterableKind() override { return true; }
  bool AcceptsFocus(FocusReason reason) override;

  Rect GetDrawRect(bool focusRing = false) override;
  bool HitTest(Point point) override;
  void Draw(VPainter* painter, bool withValue) override;
  bool RefreshValue(bool force) override;

  void AttachToWindow(int32_t reason) override;
  void DetachFromWindow(int32_t reason) override;
  void OnHiddenChanged(bool hidden) override;
  void OnMoved(const Rect& before, const Rect& now) override;
  void PrepareForRecord(bool isNew) override;

  void MouseDown(VClic& click) override;
  void MouseWheel(const EventRecord& event) override;
  void KeyDown(const EventRecord& event) override;
  void Activate(bool active, bool takeFocus) override;
  void GainFocus(FocusReason reason) override;
  bool LoseFocus(bool validated) override;
  bool Validate(bool commit) override;
  void Idle() override;

  EditStatus GetEditStatus() override;
  void Clear() override;
  void SelectAll() override;

 private:
  bool HasOption(SubformRecord::Option option) const { return fRecord.options & option; }
  bool MakeList();
  void HideLabel();
  void MakeScroller();
  void FitList();
  void FocusFirstObject(FocusReason reason);
  bool MayDelete() const;

  SubformRecord& fRecord;
  std::unique_ptr<sousrec> fList;
};

void InstallSubforms();

}  // namespace zv
