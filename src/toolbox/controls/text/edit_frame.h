// The editor that opens where a value is typed: one line in the font of fields, or several. It
// leaves to the control around it what moves on or ends the typing.
#pragma once

#include "toolbox/controls/text/frame_text_edit.h"
#include "toolbox/controls/text/number_test.h"

namespace zv {

class VNatifEditFrame : public VFrameTextEdit, private TextDropOwner {
 public:
  explicit VNatifEditFrame(VView* parent, const VRect* bounds = nullptr, bool multiLine = false);

  // Keys, pasted and dropped texts that would leave no number are refused with a beep.
  void SetNumberKind(NumberKind kind) { fNumbers = kind; }
  void SetValue(const VValue& value);  // as text; nothing counts as typed any more
  void GetValue(VValue& value) const;

  // Tab, Enter, Escape, keys with the command key and, in a single line, Return and the vertical
  // arrows are not used.
  KeyResult HandleKey(VKeySwitch& key) override;
  bool HandleClick(VClic& click) override;
  bool HandleContextClick(VClic& click) override;  // the Edit menu, under the mouse
  VCommand* GetCommand(int32_t number) override;   // of that menu
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;
  bool AcceptsScrapType(OSType type) const override { return type == "TEXT"_4; }
  int32_t GetEditState() override;
  bool IsEditTarget() const override { return true; }
  void Paste() override;
  void Idle(bool busy) override;

 protected:
  void InsertAsPaste(const VString& text) override;

 private:
  bool MayInsert(std::u16string_view text) const;  // in place of the selection
  bool TakesDroppedText() override { return !GetOption(kTextReadOnly); }
  void TextDropped(const TextDrop& drop) override { fDrop = drop; }

  NumberKind fNumbers = NumberKind::kNone;
  std::optional<TextDrop> fDrop;  // taken when this process has its turn
};

}  // namespace zv
