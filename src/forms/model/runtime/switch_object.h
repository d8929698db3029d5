// What stays on or off: check boxes, and the radio buttons and pictures of which one is on.
#pragma once

#include "forms/model/runtime/control.h"

namespace zv {

class VFormObject_CheckBox : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;

  void KeyDown(const EventRecord& event) override;

 protected:
  Focus TakesFocus() override { return Focus::kIfAsked; }
  void ResetValue(bool forRecord) override { ResetNumber(forRecord, true); }
  void DrawValue(VPainter* painter, bool withValue) override;
  void DescribeLook(VIObj& context) override;
  bool Track(VClic& click) override;
  bool Press() override;
};

class VFormObject_RadioButton final : public VFormObject_CheckBox {
 public:
  using VFormObject_CheckBox::VFormObject_CheckBox;

  void KeyDown(const EventRecord& event) override;  // the arrows go through the group
  bool IsInSameGroup(VFormObject& other) override;

 protected:
  bool Track(VClic& click) override;
  bool Press() override;
};

class VFormObject_RadioPicture final : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;

  bool IsInSameGroup(VFormObject& other) override;

 protected:
  void ResetValue(bool forRecord) override { ResetNumber(forRecord, true); }
  void DrawValue(VPainter* painter, bool withValue) override;
  bool Track(VClic& click) override;
  bool Press() override;
};

}  // namespace zv
