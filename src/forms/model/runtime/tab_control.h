// The tabs of an array or a hierarchical list, of which one is chosen.
#pragma once

#include "forms/model/runtime/control.h"

namespace zv {

class VFormObject_TabControl final : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;

  bool IsTextEntryKind() override { return true; }
  // Keys lead here; a click leaves the focus to the page that it turns to.
  bool AcceptsFocus(FocusReason reason) override;
  void KeyDown(const EventRecord& event) override;

 protected:
  Focus TakesFocus() override { return Focus::kAlways; }
  bool HasStandardAction() const override { return true; }
  void PrepareChoices() override;
  void DrawValue(VPainter* painter, bool withValue) override;
  bool Track(VClic& click) override;

 private:
  TypedValue FindTabEnableArray();
  void DrawFocus(const VIObj& look);
  void LayoutTabs(VIObj& look);  // gives the look the tabs; that decides where they stand
};

}  // namespace zv
