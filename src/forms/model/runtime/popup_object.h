// Objects that show one element of an array, or one item of a hierarchical list, and open a menu or
// a list of all of them.
#pragma once

#include "forms/model/runtime/control.h"
#include "toolbox/core/type_ahead.h"

namespace zv {

// A box with a shadow.
class VFormObject_PopupMenu final : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;

 protected:
  void PrepareChoices() override;
  void DrawValue(VPainter* painter, bool withValue) override;
  bool Track(VClic& click) override;
};

// As the look has them: a menu, or a list that drops down and takes keys.
class VFormObject_DropDownList final : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;

  bool IsTextEntryKind() override { return true; }
  void KeyDown(const EventRecord& event) override;
  void MouseWheel(const EventRecord& event) override;

 protected:
  Focus TakesFocus() override;
  bool HasStandardAction() const override { return true; }
  bool HasAlignment() const override { return FollowsLook(); }
  void PrepareChoices() override;
  void DrawValue(VPainter* painter, bool withValue) override;
  void DescribeLook(VIObj& context) override;
  bool Track(VClic& click) override;

 private:
  bool FollowsLook() const { return Active()->displayType == kDropDownListDisplay; }

  TypeAhead fTypeAhead;  // while the list is closed
};

class VFormObject_HierarchicalPopup final : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;

 protected:
  void PrepareChoices() override;
  void DrawValue(VPainter* painter, bool withValue) override;
  bool Track(VClic& click) override;
};

}  // namespace zv
