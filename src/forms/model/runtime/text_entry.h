// Controls with an editor for their text, the text frame, which exists while the object is in a
// window. In the rows of a list only the entered row has editors; the others are drawn from their
// values.
#pragma once

#include <optional>
#include <string>

#include "forms/model/runtime/control.h"
#include "toolbox/controls/text/filtered_text_edit.h"

namespace zv {

// The text of an object, or the value of one that shows no text now, as a picture.
struct EnteredValue {
  std::u16string text;
  DateRecord date = {};  // whose century the text may hide
  OwnedValue whole;
};

class VFormObject_TextEntry : public VFormObject_Control, private TextDropOwner {
 public:
  using VFormObject_Control::VFormObject_Control;
  ~VFormObject_TextEntry() override { DisposeTextFrame(); }

  bool IsEnterable(const VFormObjectRef* part = nullptr) override;
  void SetFormatText(PView format, const VFormObjectRef* part = nullptr) override;

  void AttachToWindow(int32_t reason) override;
  void DetachFromWindow(int32_t reason) override;
  void OnHiddenChanged(bool hidden) override;
  void OnMoved(const Rect& before, const Rect& now) override;
  bool RefreshValue(bool force) override;
  void AdjustCursor(Point point) override;

  void GainFocus(FocusReason reason) override;
  bool LoseFocus(bool validated) override;
  bool Validate(bool commit) override;
  void Idle() override;
  std::bitset<256> GetKeySet() override;
  bool IsModified() const override;
  void SetModified(bool modified) override;
  VFrameTextEdit* GetEditFrame() override { return TextFrame(); }
  virtual bool MayChangeValue() { return IsEnterable() && !IsDisabled(); }  // the user, now
  // The object has the focus. As if the user had entered that value, and `other` the one from
  // before.
  virtual void ExchangeEntered(EnteredValue& other);
  // The user does something else, though the object keeps the focus. What he has typed is taken
  // back as a whole, when that has been.
  void EndTyping();

 protected:
  VFilteredTextEdit* TextFrame() const { return static_cast<VFilteredTextEdit*>(fTextFrame.get()); }

  // --- What each kind answers for itself ---

  virtual bool UsesTextFrame() = 0;
  virtual Rect TextFrameRect() = 0;  // with its scroll bars
  // The value as it is entered, or as it is shown. Answers its alignment.
  virtual int16_t GetFrameText(bool forEntry, VString& text) = 0;
  virtual bool StoreTypedText(EntryHost& host) = 0;  // false: it is no valid value
  virtual uint32_t TextFrameOptions();
  virtual void ShowChoiceListOnEntry() {}
  void TellOfEntry(EnteredValue before);
  void TellOfTyping();

  // --- Entry (text_entry.cpp) ---

  void TextKeyDown(const EventRecord& event);

  // --- The text frame (text_frame.cpp) ---

  void LoadFrameText(bool forEntry);
  void DrawTextFrame(VPainter* painter);  // null: in the current port
  bool HasAlignment() const override { return true; }
  void StyleChanged() override;

  // --- Numbers that are too wide (cut_number.h) ---

  void HideCutNumber(VString& text, const Rect& area);  // behind marks; others stay
  int32_t WidthInOneLine(const VString& text, const Rect& area);

 private:
  // --- Dropped texts (text_entry.cpp) ---

  bool TakesDroppedText() override;
  void TextDropped(const TextDrop& drop) override;
  void TakeDrop(const TextDrop& drop);
  std::optional<TextDrop> fDrop;  // taken when the process of the form has its turn

  void InstallTextFrame();  // unless it has one, or none is wanted now
  VFilteredTextEdit& CreateTextFrame(VView& window);
  void DisposeTextFrame() { DestroyFrame(fTextFrame.get()); }
  void ApplyTextStyle();
  void AlignTextFrame(int16_t alignment);
  void UpdateTextFrameEnterable();
  void RefreshTextFrame();

  void LoadEditText(bool selectAll);
  std::u16string GetEditedText();
  DateRecord GetDate();  // unset: the value is none
  KeyResult ApplyKey(const EventRecord& event, uint8_t key);
  bool StoreCriterion(EntryHost& host);
  bool StoreAndAnnounce(EntryHost& host);

  FrameRef fTextFrame;
  std::u16string fFoundText;    // when the focus came
  DateRecord fFoundDate = {};   // behind it
  bool fHasEntered = false;     // since then
  bool fFormatChanged = false;  // since the text frame was loaded
};

}  // namespace zv
