// The base of all controls. Each shows a command of the area, dialog or window that it stands in,
// and changes it; the value lies in the command alone (command.h), so all controls and menus of one
// command show the same.
//
// A press, a key or a choice ends with the command's number as a message up the views. Whoever gets
// it may delete the control: after Send only a FrameRef tells whether it is still there.
//
// A kind of control says what it draws, and what a press means.
#pragma once

#include <cstdint>

#include "toolbox/views/frames/command.h"
#include "toolbox/views/frames/view.h"

namespace zv {

class VControl : public VView, public CommandControl {
 public:
  explicit VControl(VView* parent, int32_t command = 0, const VRect* bounds = nullptr);
  ~VControl() override;

  // 0, or a number that nobody knows: none; the control then does nothing.
  void SetCommand(int32_t number);
  using VView::GetCommand;
  VCommand* GetCommand() const { return fCommand; }
  int32_t GetCommandID() const { return fCommand ? fCommand->GetID() : 0; }

  // The command's value, in the kind that the control shows. Null: there is no command.
  virtual VValue* GetValue();
  bool IsUsable() const { return fCommand && fIsEnabled && IsEnabled(); }
  void SetHelpTipEnabled(bool enabled) { fHasTip = enabled; }

  using VView::SetEnabled;
  void ValueChanged(Redraw redraw) override;
  void SetEnabled(bool enabled, Redraw redraw) override;
  void ForgetCommand() override;

  bool IsControl() const override { return true; }
  bool IsActive() const override { return VView::IsActive() && IsUsable(); }
  void SetVisible(bool visible) override;
  bool GetTip(VString& text) override;  // the command's name, and its key
  bool HandleClick(VClic& click) override;
  KeyResult HandleKey(VKeySwitch& key) override;  // the space bar presses
  void MouseMoved(VClic& click, bool entered) override;
  void MouseLeave() override;
  void TakeFocus() override;
  void LoseFocus(VFrame* next) override;

 protected:
  // The button was released over the control, or a key pressed it.
  virtual void Perform() { Send(); }
  // While the button is held over the control: again and again.
  virtual void Hold() {}
  // Answers what the receiver does: 0 when it refuses, or nobody knows the command.
  intptr_t Send(intptr_t parameter = 0);

  // Follows the mouse until the release. False: outside, given up with Escape, or the control is
  // gone.
  bool TrackPress();
  void DrawNow();
  int32_t GetLookState() const;  // a ElementState
  virtual int32_t GetShownValue() const { return fCommand ? fCommand->GetLong() : 0; }
  bool IsPressed() const { return fIsPressed; }
  void SetPressed(bool pressed);  // as it looks, at once
  bool IsMouseOver() const { return fIsMouseOver; }
  void DrawFocus(VPainter& painter);  // a ring, when the keys come here
  // Makes the value one of this kind (ValueKind), out of what there was.
  VValue* GetValueOfKind(int32_t kind);

 private:
  VCommand* fCommand = nullptr;
  bool fIsEnabled = true, fHasTip = true;
  bool fIsPressed = false, fIsMouseOver = false;
};

}  // namespace zv
