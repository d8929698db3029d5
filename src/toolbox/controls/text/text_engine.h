// One text of the platform with all that editors need around it: options, styles of the whole text
// or of the selection, scrolling, keys, clipboard and undo.
//
// Offsets count 16-bit characters; -1 as an end stands for the end of the text. Colours are packed
// as 0x00BBGGRR. The program may change a text that is read-only, the user may not.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/draw/draw_region.h"
#include "platform/ui/text_object.h"
#include "platform/ui/ui_types.h"
#include "toolbox/controls/text/styled_text_box.h"
#include "toolbox/core/object.h"
#include "toolbox/core/string.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {

class VKeySwitch;

enum TextEditFlag : uint32_t {
  kTextMultiLine = 0x1,            // decided when the text is made
  kTextVerticalScrollBar = 0x2,    // the same
  kTextVerticalAutoScroll = 0x4,   // while the mouse is dragged
  kTextHorizontalScrollBar = 0x8,  // decided when the text is made
  kTextHorizontalAutoScroll = 0x10,
  // What lies under the text shows through, unless it has the focus or a scroll bar.
  kTextTransparent = 0x40,
  kTextRightToLeft = 0x100,
  kTextPassword = 0x200,  // shows bullets, and lets nobody copy the text
  kTextReadOnly = 0x400,  // for the user
  kTextSelectionWhenInactive = 0x4000,
  // Changes kTextReadOnly too; off: the text can't even be selected. Always on without a window.
  kTextEnterable = 0x20000,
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
  void SetSuspended(bool suspended);  // its frame can't be seen

  void SetViewRect(const VRect& rect);
  // Relative to the view's top left corner.
  int32_t OffsetAtPoint(int32_t h, int32_t v) const;  // -1: none there
  VPoint PointAtOffset(int32_t offset) const;
  int32_t GetLineCount() const;
  VPoint GetTextSize() const;       // as it is laid out, beside its scroll bars
  void ScrollLines(int32_t count);  // down, below 0 up
  void ScrollToSelection(bool useEnd, bool horizontally, bool vertically);

  std::u16string GetData(int32_t start = 0, int32_t end = -1) const;
  void SetData(std::u16string_view text, TextPart part);
  int32_t GetLength() const;
  void GetSelection(int32_t& start, int32_t& end) const;
  void SetSelection(int32_t start, int32_t end);
  void SelectAll();

  // Getters answer false, and leave the variable alone, when the part has several.
  void SetFontName(const VString& name, TextPart part);
  bool GetFontName(VString& name, TextPart part) const;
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

  // The text as it looks without its object, in the style at its start.
  StyledTextBox GetTextBox() const;
  // Whether it is drawn so for now, instead of by the object.
  bool DrawsAsBox() const;
  void DrawInWindow();

  // --- Dragged texts ---

  bool IsOverSelection(const VPoint& place) const;  // in the view
  OwnedRegion SelectedArea() const;                 // as far as it shows, in the view
  void MoveSelection(int32_t offset);               // one step of undoing; it stays selected
  void ScrollForDrag(const VPoint& mouse);
  void ShowDropCaret(int32_t offset);  // -1: none

  // What the user does. Answers tell whether the text may have changed.
  void SetFocus(bool on);
  bool HasFocus() const { return fFocused; }
  void Click(const EventRecord& event);  // follows the mouse until its release
  void AdjustCursor();
  void Idle();
  bool HandleKey(const VKeySwitch& key);
  bool Cut();
  void Copy();
  bool Paste();
  std::u16string GetTextToPaste() const;
  // A text from outside as it goes in here: letters and their accents are one character.
  std::u16string AsPasted(std::u16string text) const;
  bool Clear(bool all);
  bool Undo();
  bool Redo();
  bool CanUndo() const;
  bool CanRedo() const;
  void ForgetChanges() { TXNForgetChanges(fText); }

 private:
  class Writable;
  struct Range {
    int32_t start, end;
  };

  Range RangeOf(TextPart part) const;
  TXNTypeAttributes GetAttributes(Range range, uint32_t& continuous) const;
  void SetAttributes(uint32_t which, const TXNTypeAttributes& attributes, Range range);
  void SetFlag(TextEditFlag flag, bool on) { fFlags = on ? fFlags | flag : fFlags & ~flag; }
  void SetControl(uint32_t control, int32_t value);
  void ApplyVisibility();
  void ApplyAlignment();
  bool IsReadOnly() const { return GetOption(kTextReadOnly); }
  void ReplaceSelection(std::u16string_view text);
  void ComposeFrom(int32_t start);
  int32_t GetLineHeight() const;

  TXNObject fText = nullptr;
  WindowRef fWindow;
  EventHandlerRef fKeyHandler = nullptr;
  uint32_t fFlags;
  TextAlignment fAlignment = TextAlignment::kDefault;
  int32_t fBackground = 0xFFFFFF;
  bool fFocused = false, fSuspended = false;
  int32_t fDropCaret = -1;
};

}  // namespace zv
