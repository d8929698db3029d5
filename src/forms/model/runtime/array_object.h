// Scrollable areas: the elements of an array, one below the other. Areas of a group show arrays of
// one table; they scroll together and have the same element selected.
#pragma once

#include <functional>

#include "forms/model/runtime/control.h"

namespace zv {

class VFormObject_Array final : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;
  ~VFormObject_Array() override;

  int16_t GetRowHeight() const;

  void SetScrollBars(bool horizontal, bool vertical) override;  // it has only a vertical one
  void ScrollToElement(int32_t element, bool onTop, const VFormObjectRef* part = nullptr) override;
  void GoToElement(int32_t element, const VFormObjectRef* part = nullptr) override;

  bool FindRow(PView row, Rect& bounds) override;
  void Draw(VPainter* painter, bool withValue) override;
  bool RefreshValue(bool force) override;
  void Click(VClic& click) override;
  void MouseWheel(const EventRecord& event) override;
  void AttachToWindow(int32_t reason) override;
  void DetachFromWindow(int32_t reason) override;
  void OnHiddenChanged(bool hidden) override;
  void OnMoved(const Rect& before, const Rect& now) override;
  void PrepareForRecord(bool isNew) override;

 private:
  VFormObject_Array& GroupHead();  // which has the scroll bar
  void ForGroup(const std::function<void(VFormObject_Array&)>& visit);
  int32_t WholeRows() const;
  Rect TextArea() const;  // without the scroll bar
  Rect ScrollBarRect() const;
  void MakeScrollBar();
  void DisposeScrollBar();
  enum class Selection : bool { kAnywhere, kInView };
  void SyncScrollBar(Selection selection);
  void ScrollGroupTo(int32_t firstShown);
  void DrawRow(const TypedValue& array, int32_t element, const Rect& row);
  static void TrackScrollBarPart(ControlRef bar, int16_t part);

  ControlRef fScrollBar = nullptr;
};

}  // namespace zv
