// Buttons that do something once: push buttons, invisible areas, areas that light up, and grids.
#pragma once

#include "forms/model/runtime/control.h"

namespace zv {

// Also of itself: a push button.
class VFormObject_Button : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;

  bool IsMomentary() const override { return true; }
  bool IsTextEntryKind() override { return true; }
  bool CanSplit() const override { return true; }
  void KeyDown(const EventRecord& event) override;

 protected:
  // The setting takesFocus decides, though in the program's dialogs the keyboard reaches it
  // without that.
  Focus TakesFocus() override { return Focus::kIfAsked; }
  bool HasStandardAction() const override { return true; }
  void ResetValue(bool forRecord) override { ResetNumber(forRecord, true); }
  void DrawValue(VPainter* painter, bool withValue) override;
  void DescribeLook(VIObj& context) override;
  bool HasBorder() const override;
  bool Track(VClic& click) override;
  bool Press() override;
};

// A push button without a look: nothing is drawn, keys do nothing, and a press counts at once,
// without following the mouse to its release.
class VFormObject_InvisibleButton : public VFormObject_Button {
 public:
  using VFormObject_Button::VFormObject_Button;

  void KeyDown(const EventRecord&) override {}

 protected:
  // Whatever takesFocus says, and in dialogs too.
  Focus TakesFocus() override { return Focus::kNever; }
  void DrawValue(VPainter*, bool) override {}
  // Also for the default display type, which a push button leaves without a frame.
  bool HasBorder() const override { return true; }
  bool Track(VClic& click) override;
  bool Press() override;
};

// Inverts its area while pressed. Track and Press differ only in whether the mouse is followed or
// the inversion is shown for a moment.
class VFormObject_HighlightButton final : public VFormObject_InvisibleButton {
 public:
  using VFormObject_InvisibleButton::VFormObject_InvisibleButton;

 protected:
  void DrawValue(VPainter* painter, bool withValue) override;
  bool Track(VClic& click) override;
  bool Press() override;
};

// Its value is the number of the cell that was pressed.
class VFormObject_ButtonGrid final : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;

  void Click(VClic& click) override;

 protected:
  bool HasStandardAction() const override { return true; }
  // The last argument is false, as a boolean couldn't tell cell 3 from cell 1.
  void ResetValue(bool forRecord) override { ResetNumber(forRecord, false); }
  void DrawValue(VPainter*, bool) override { DrawByLook(); }
};

}  // namespace zv
