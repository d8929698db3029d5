// Fields that show and take the text of their command.
#pragma once

#include "toolbox/controls/basic/control.h"
#include "toolbox/controls/text/edit_frame.h"

namespace zv {

// One line. While it has the focus an editor stands in it. What was typed goes into the command
// when the focus leaves, with Return and with Enter, and its number is sent; the receiver may
// refuse (0): then the old value is in force, and the text stays, selected, with the focus. Escape
// brings the old text back.
class VEditBox : public VControl {
 public:
  VEditBox(VView* parent, int32_t command, const VRect* bounds = nullptr);

  void SetNumberKind(NumberKind kind);
  bool CommitText();  // false: refused

  VValue* GetValue() override { return GetValueOfKind(kStringValue); }
  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
  void SetVisible(bool visible) override;
  void ValueChanged(Redraw redraw) override;
  void Draw(VPainter& painter) override;
  bool DispatchClick(VClic& click) override { return VFrame::DispatchClick(click); }
  bool HandleClick(VClic& click) override;
  bool HandleContextClick(VClic& click) override;
  KeyResult HandleKey(VKeySwitch& key) override;
  bool CanResignFocus() override { return CommitText(); }
  void TakeFocus() override;
  void LoseFocus(VFrame* next) override;
  void FocusIdle() override;
  void HandleEventCode(int32_t code) override;

  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;
  bool AcceptsScrapType(OSType type) const override;
  int32_t GetEditState() override;
  bool IsEditTarget() const override;

 protected:
  // Where the text stands.
  virtual VRect TextRect() const;
  VNatifEditFrame* GetEditor() const { return static_cast<VNatifEditFrame*>(fEditor.get()); }
  void DrawField(VPainter& painter);
  // A text in the place of what was typed, which counts as typed, too.
  void ShowText(const VString& text);
  void RestoreText();     // what the command has
  bool HasTyped() const;  // something else than that

 private:
  bool ShowsValue() const;
  void MakeEditor();

  FrameRef fEditor;  // a child; null: nothing is typed
  NumberKind fNumbers = NumberKind::kNone;
  bool fIsCommitting = false;
};

// A text that can't be changed, as in status bars. What tabs divide stands in columns.
class VTextBox : public VControl {
 public:
  VTextBox(VView* parent, int32_t command, int32_t columnWidth, const VRect* bounds = nullptr)
      : VControl(parent, command, bounds), fColumnWidth(columnWidth) {}

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic&) override;

 private:
  int32_t fColumnWidth;
};

}  // namespace zv
