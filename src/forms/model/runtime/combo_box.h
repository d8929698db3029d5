// A text to enter with a list to choose it from. Element 0 of its array holds what was entered.
#pragma once

#include "forms/model/runtime/control.h"

namespace zv {

class VFormObject_ComboBox final : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;

  void Draw(VPainter* painter, bool withValue) override;
  void Click(VClic& click) override;
  void KeyDown(const EventRecord& event) override;

 protected:
  bool UsesTextFrame() override { return true; }
  Rect TextFrameRect() override;  // beside the arrow
  int16_t GetFrameText(bool forEntry, VString& text) override;
  bool StoreTypedText(EntryHost& host) override;

 private:
  bool IsInDropDownButton(Point point);
  void CopyElementToEntry();
};

}  // namespace zv
