// Scrollable areas: the elements of an array, one below the other. Areas of a group show arrays of
// one table; they scroll together and have the same element selected.
#pragma once

#include <functional>
#include <memory>

#include "forms/model/runtime/control.h"
#include "forms/model/runtime/row_scroll_bar.h"
#include "toolbox/core/type_ahead.h"

namespace zv {

class VFormObject_Array final : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;

  int16_t GetRowHeight() const;
  int16_t GetMinimumWidth() override;

  // It has only a vertical one.
  void SetScrollBars(bool horizontal, bool vertical, const VFormObjectRef* part = nullptr) override;
  // Below 0: the selected one.
  void ScrollToElement(int32_t element, bool onTop, const VFormObjectRef* part = nullptr) override;

  bool FindRow(PView row, Rect& bounds) override;
  int32_t GetElementAt(Point point) override;
  void Draw(VPainter* painter, bool withValue) override;
  bool RefreshValue(bool force) override;

  bool AcceptsFocus(FocusReason reason) override;
  void Click(VClic& click) override;
  void KeyDown(const EventRecord& event) override;
  void MouseWheel(const EventRecord& event) override;

  void AttachToWindow(int32_t reason) override;
  void DetachFromWindow(int32_t reason) override;
  void OnHiddenChanged(bool hidden) override;
  void OnMoved(const Rect& before, const Rect& now) override;

 protected:
  // In the program's dialogs keys reach the head of each group.
  Focus TakesFocus() override;
  bool HasStandardAction() const override { return true; }
  bool HasAlignment() const override { return true; }
  void ResetValue(bool forRecord) override;
  void PrepareChoices() override;

 private:
  TypedValue Array();  // as GetValue answers it; undefined: the variable holds none
  int32_t WholeRows() const;
  Rect TextArea() const;  // without the scroll bar

  VFormObject_Array& FindGroupHead();  // which has the scroll bar
  void ForGroup(const std::function<void(VFormObject_Array&)>& visit);
  void LeadGroup();

  void CreateScrollBar();
  enum class Selection : bool { kAnywhere, kInView };
  void SyncScrollBar(Selection selection);
  void ScrollGroupTo(int32_t firstShown);

  void DrawRows(const Rect& area);
  void DrawElementRow(const TypedValue& array, int32_t element, const Rect& row);
  void HighlightRow(const Rect& row);

  std::unique_ptr<RowScrollBar> fScrollBar;
  TypeAhead fTypeAhead;
};

}  // namespace zv
