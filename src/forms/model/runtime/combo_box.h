// A text to enter with a list to choose it from. Element 0 of its array holds what was entered.
#pragma once

#include "forms/model/runtime/text_entry.h"
#include "toolbox/core/type_ahead.h"

namespace zv {

class VFormObject_ComboBox final : public VFormObject_TextEntry {
 public:
  using VFormObject_TextEntry::VFormObject_TextEntry;

  bool IsTextEntryKind() override { return true; }
  bool AcceptsFocus(FocusReason reason) override;

  void Draw(VPainter* painter, bool withValue) override;
  void Click(VClic& click) override;
  void KeyDown(const EventRecord& event) override;
  void EnterElement(int32_t element);  // as if it were typed, but whole

 protected:
  Focus TakesFocus() override { return Focus::kAlways; }
  bool HasStandardAction() const override { return true; }
  void PrepareChoices() override;
  bool UsesTextFrame() override { return true; }
  Rect TextFrameRect() override;  // beside the arrow
  int16_t GetFrameText(bool forEntry, VString& text) override;
  bool StoreTypedText(EntryHost& host) override;

 private:
  bool HidesNumber(const TypedValue& array, VText& number);  // that is too wide: behind marks
  bool IsInDropDownButton(Point point);
  void CopyElementToEntry();

  TypeAhead fTypeAhead;  // while its list is closed
};

}  // namespace zv
