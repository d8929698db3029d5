// A text that is typed over a cell of a table.
#pragma once

#include <functional>

#include "toolbox/controls/text/edit_frame.h"
#include "toolbox/views/frames/view.h"

namespace zv {

class VCellEditor final : public VView {
 public:
  // Return, Tab and the loss of the focus take what was typed, Escape gives it up: `end` hears of
  // that, and may delete the editor.
  VCellEditor(VView& table, std::function<void(bool takes)> end);
  VNatifEditFrame& GetText() const { return *fText; }

  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
  void Draw(VPainter& painter) override;
  KeyResult HandleKey(VKeySwitch& key) override;
  void TakeFocus() override;
  void LoseFocus(VFrame* next) override;
  void FocusIdle() override { fText->FocusIdle(); }
  int32_t GetEditState() override { return fText->GetEditState(); }
  bool IsEditTarget() const override { return true; }
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;

 private:
  void End(bool takes);

  VNatifEditFrame* fText;
  const std::function<void(bool)> fEnd;
};

}  // namespace zv
