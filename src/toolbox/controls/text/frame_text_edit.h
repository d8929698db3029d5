// The editor of texts, with one style or several.
#pragma once

#include <cstdint>
#include <memory>

#include "toolbox/controls/text/text_drag.h"
#include "toolbox/controls/text/text_engine.h"
#include "toolbox/core/string_converter.h"
#include "toolbox/views/frames/frame.h"

namespace zv {

class VFrameTextEdit : public VFrame {
 public:
  // `flags`: TextEditFlags.
  VFrameTextEdit(VView* parent, uint32_t flags, const VRect* bounds = nullptr);
  ~VFrameTextEdit() override;

  void SetOption(TextEditFlag flag, bool on);
  bool GetOption(TextEditFlag flag) const { return fEngine->GetOption(flag); }
  void SetOptions(uint32_t flags);
  uint32_t GetOptions() const { return fEngine->GetFlags(); }

  // Replaces the whole text or the selection.
  virtual void SetText(const VString& text, TextPart part = TextPart::kWhole);
  void SetTextFromBytes(std::string_view macText, TextPart part = TextPart::kWhole);
  // Answers the number of characters; `end` -1: to the end.
  virtual int32_t GetText(VString& text, int32_t start = 0, int32_t end = -1) const;
  int32_t GetLength() const { return fEngine->GetLength(); }
  void SetCharSet(int16_t script);  // of 8-bit texts that come and go

  // Whether the text was changed since the owner last cleared this.
  bool IsModified() const { return fModified; }
  void SetModified(bool modified) { fModified = modified; }

  void GetSelection(int32_t& start, int32_t& end) const { fEngine->GetSelection(start, end); }
  void SetSelection(int32_t start, int32_t end) { fEngine->SetSelection(start, end); }
  void SelectAll() { fEngine->SelectAll(); }
  void ScrollLines(int32_t count) { fEngine->ScrollLines(count); }  // down, below 0 up
  void ScrollToSelection(bool useEnd, bool horizontally, bool vertically) {
    fEngine->ScrollToSelection(useEnd, horizontally, vertically);
  }

  // Getters of styles answer false, and leave the variable alone, when the part has several.
  void SetFont(int16_t number, TextPart part = TextPart::kWhole);    // kPasswordFont hides the text
  void SetFontSize(int32_t size, TextPart part = TextPart::kWhole);  // 0: 12
  void SetBold(bool on, TextPart part = TextPart::kWhole) { fEngine->SetFace(kFaceBold, on, part); }
  void SetItalic(bool on, TextPart part = TextPart::kWhole) {
    fEngine->SetFace(kFaceItalic, on, part);
  }
  void SetUnderline(bool on, TextPart part = TextPart::kWhole) {
    fEngine->SetFace(kFaceUnderline, on, part);
  }
  void SetOutline(bool on, TextPart part = TextPart::kWhole) {
    fEngine->SetFace(kFaceOutline, on, part);
  }
  void SetShadow(bool on, TextPart part = TextPart::kWhole) {
    fEngine->SetFace(kFaceShadow, on, part);
  }
  void SetTextColorRGB(int32_t color, TextPart part = TextPart::kWhole) {  // 0x00BBGGRR
    fEngine->SetColor(color, part);
  }
  void SetTextColor(const RGBColor& color, TextPart part = TextPart::kWhole);
  void SetBackgroundColor(int32_t color) { fEngine->SetBackgroundColor(color); }
  void SetBackgroundRGB(const RGBColor& color);
  bool GetFontName(VString& name, TextPart part = TextPart::kWhole) const {
    return fEngine->GetFontName(name, part);
  }
  bool GetFontNumber(int16_t& number, TextPart part = TextPart::kWhole) const;
  bool GetFontSize(int32_t& size, TextPart part = TextPart::kWhole) const {
    return fEngine->GetFontSize(size, part);
  }
  bool GetBold(bool& on, TextPart part = TextPart::kWhole) const {
    return fEngine->GetFace(kFaceBold, on, part);
  }
  bool GetItalic(bool& on, TextPart part = TextPart::kWhole) const {
    return fEngine->GetFace(kFaceItalic, on, part);
  }
  bool GetUnderline(bool& on, TextPart part = TextPart::kWhole) const {
    return fEngine->GetFace(kFaceUnderline, on, part);
  }
  void SetAlignment(TextAlignment alignment) { fEngine->SetAlignment(alignment); }
  TextAlignment GetAlignment() const { return fEngine->GetAlignment(); }

  // Relative to the frame's top left corner.
  int32_t OffsetAtPoint(int32_t h, int32_t v) const { return fEngine->OffsetAtPoint(h, v); }
  VPoint PointAtOffset(int32_t offset) const { return fEngine->PointAtOffset(offset); }
  int32_t GetFirstVisibleOffset() const { return fEngine->OffsetAtPoint(0, 0); }

  // Of the editor's text, or of another one in its style.
  void MeasureText(int32_t& width, int32_t& height, const VString* text = nullptr) const;
  void DrawTextInRect(VPainter* painter, const VRect& rect, const VString* text = nullptr) const;

  // Follows the mouse until its release. A press on the selection drags the text, if that may be
  // dragged.
  virtual void Click(const VClic& click);

  // --- Dropped texts ---

  void SetDropOwner(TextDropOwner& owner);
  DropTarget* GetDropTarget(const DataDrag& drag) override;
  // As the user would do it: pasted there and selected, or the selection moved.
  virtual void TakeDrop(const TextDrop& drop);
  // While a text is dragged over the editor.
  void ScrollForDrag(const VPoint& mouse) { fEngine->ScrollForDrag(mouse); }  // near its edges
  void ShowDropCaret(int32_t offset) { fEngine->ShowDropCaret(offset); }      // -1: none
  CGImage* MakeDragImage() const;  // of the selected text, as large as the frame; the caller's

  virtual void SetFocusState(bool on) { fEngine->SetFocus(on); }
  void ReplaceText(const VString& text, int32_t start, int32_t end);  // as the user would
  virtual void Cut();
  virtual void Copy() { fEngine->Copy(); }
  virtual void Paste();
  virtual void Clear(bool all);
  virtual void Undo();
  virtual void Redo();
  virtual bool CanUndo() const { return fEngine->CanUndo(); }
  virtual bool CanRedo() const { return fEngine->CanRedo(); }
  void ForgetChanges() { fEngine->ForgetChanges(); }  // they stay, and can't be taken back

  void SetPosition(int32_t h, int32_t v, Redraw redraw) override;
  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
  void UpdateOrigin(bool parentScrolls) override;
  void SetVisible(bool visible) override;
  void SetSuspended(bool suspended) override;
  void Draw(VPainter& painter) override;
  KeyResult HandleKey(VKeySwitch& key) override;
  void HandleEventCode(int32_t) override { fModified = true; }
  void TakeFocus() override;
  void LoseFocus(VFrame* next) override;
  void FocusIdle() override { fEngine->Idle(); }
  void AdjustCursor(VClic&) override { fEngine->AdjustCursor(); }

 protected:
  virtual void InsertAsPaste(const VString& text);  // in the place of the selection
  const VTextEngine& GetContentObject() const { return *fEngine; }
  bool HasCode(UniChar character) const;  // in 8-bit texts, see SetCharSet

 private:
  VRect PlaceInWindow() const;
  void RebuildEngine(bool multiLine);

  std::unique_ptr<VTextEngine> fEngine;
  WindowRef fWindow;
  Counted<StringConverter> fConverter;
  bool fModified = false;
  std::unique_ptr<TextDropTarget> fDropTarget;
};

// Many changes in a row, drawn once at the end.
class VNoDrawFrameTextEdit {
 public:
  explicit VNoDrawFrameTextEdit(VFrameTextEdit* editor);  // null: does nothing
  ~VNoDrawFrameTextEdit();
  VNoDrawFrameTextEdit(const VNoDrawFrameTextEdit&) = delete;
  VNoDrawFrameTextEdit& operator=(const VNoDrawFrameTextEdit&) = delete;

 private:
  VFrameTextEdit* fEditor;
  bool fBefore;
};

}  // namespace zv
