// One text of the platform with all that editors need around it: options, styles of the whole text
// or of the selection, scrolling, keys, clipboard and undo.
//
// Offsets count 16-bit characters; -1 as an end stands for the end of the text. Colours are packed
// as 0x00BBGGRR. The program may change a text that is read-only, the user may not.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/text_object.h"
#include "platform/ui_types.h"
#include "toolbox/controls/text/styled_text_box.h"
#include "toolbox/core/object.h"
#include "toolbox/core/string.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {

class VKeySwitch;

// As the flags of VFrameTextEdit.
enum TextEditFlag : uint32_t {
  kTextMultiLine = 0x1,
  kTextVerticalScrollBar = 0x2,  // decided when the text is made
  kTextVerticalAutoScroll = 0x4,
  kTextHorizontalScrollBar = 0x8,  // decided when the text is made
  kTextHorizontalAutoScroll = 0x10,
  kTextTransparent = 0x40,
  kTextRightToLeft = 0x100,
  kTextPassword = 0x200,
  kTextReadOnly = 0x400,
  kTextSelectionWhenInactive = 0x4000,
  kTextEnterable = 0x20000,  // off: neither changed nor selected
  kTextVisible = 0x40000,
  kTextWordWrap = 0x80000,
  kTextStyled = 0x200000,  // several styles; decided when the text is made
  kTextDragAndDrop = 0x400000,
  kTextNoDrawing = 0x800000,
};

enum class TextPart : int32_t { kWhole = 0, kSelection = 1 };

class VTextEngine : public VObject {
 public:
  // In coordinates of the window; without one the text is only measured and drawn.
  VTextEngine(const VRect& frame, WindowRef window, uint32_t flags);
  ~VTextEngine() override;
  VTextEngine(const VTextEngine&) = delete;
  VTextEngine& operator=(const VTextEngine&) = delete;

  void SetOption(TextEditFlag flag, bool on);  // those decided when the text is made stay
  bool GetOption(TextEditFlag flag) const { return (fFlags & flag) != 0; }
  uint32_t GetFlags() const { return fFlags; }

  void SetViewRect(const VRect& rect);
  VRect GetViewRect() const;
  // Relative to the view's top left corner.
  int32_t OffsetAtPoint(int32_t h, int32_t v) const;  // -1: none there
  VPoint PointAtOffset(int32_t offset) const;
  int32_t GetFirstVisibleOffset() const { return OffsetAtPoint(0, 0); }
  int32_t GetLineCount() const;
  void ScrollToSelection(bool useEnd, bool horizontally, bool vertically);

  std::u16string GetData(int32_t start = 0, int32_t end = -1) const;
  void SetData(std::u16string_view text, TextPart part);
  int32_t GetLength() const;
  void GetSelection(int32_t& start, int32_t& end) const;
  void SetSelection(int32_t start, int32_t end);
  void SelectAll();

  void SetFontName(const VString& name, TextPart part);
  bool GetFontName(VString& name, TextPart part) const;  // false: several
  void SetFontSize(int32_t size, TextPart part);
  bool GetFontSize(int32_t& size, TextPart part) const;
  void SetFace(FontFace face, bool on, TextPart part);
  bool GetFace(FontFace face, bool& on, TextPart part) const;
  void SetColor(int32_t color, TextPart part);
  int32_t GetColor() const;  // at the start of the text
  void SetBackgroundColor(int32_t color);
  int32_t GetBackgroundColor() const { return fBackground; }
  void SetAlignment(TextAlignment alignment);
  TextAlignment GetAlignment() const { return fAlignment; }

  // The text as it is drawn without its object, in the style at its start.
  StyledTextBox GetTextBox() const;
  void Draw(CGrafPtr port);
  void Measure(int32_t& width, int32_t& height) const;

  // What the user does. Answers tell whether the text may have changed.
  void SetFocus(bool on);
  bool HasFocus() const { return fFocused; }
  void Click(const EventRecord& event);
  void AdjustCursor();
  bool HandleKey(const VKeySwitch& key);
  bool Cut();
  void Copy();
  bool Paste();
  bool Clear(bool all);
  bool Undo();
  bool Redo();
  bool CanUndo() const;
  bool CanRedo() const;

 private:
  class Writable;
  TXNTypeAttributes GetAttributes(TextPart part, uint32_t& continuous) const;
  void SetAttributes(uint32_t which, const TXNTypeAttributes& attributes, TextPart part);
  void ApplyVisibility();
  void Compose();
  bool IsUserReadOnly() const { return GetOption(kTextReadOnly) || !GetOption(kTextEnterable); }
  bool DrawsWithoutObject() const;
  void SetControl(uint32_t control, int32_t value);
  bool DeleteAtEdge(const EventRecord& event);
  bool PasteFirstLine();

  TXNObject fText = nullptr;
  WindowRef fWindow;
  uint32_t fFlags;
  TextAlignment fAlignment = TextAlignment::kDefault;
  int32_t fBackground = 0xFFFFFF;
  bool fFocused = false;
};

}  // namespace zv
