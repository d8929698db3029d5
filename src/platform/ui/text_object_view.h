// A text object from inside: its content laid out in a rectangle of a window, the selection, and
// what edits and scrolls it. Internal to the text services.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "platform/base/undo_steps.h"
#include "platform/ui/text_content.h"
#include "platform/ui/text_editing.h"
#include "platform/ui/text_object.h"
#include "platform/ui/text_scroll_bar.h"

namespace zv {

class TextObject final : public TextSource, public EditView {
 public:
  // What may be changed directly; Refresh then shows it.
  struct Settings {
    Rect view{};
    TXNLongRect destination{};
    std::optional<RGBColor> background;  // none: the port's
    bool noWrap = false;
    bool rightToLeft = false;
    bool readOnly = false;
    bool selectable = true;
    bool marksWhenInactive = false;
    bool noKeyboardSync = false;
    int32_t justification = kTXNJustifyDefault;
    char16_t echo = 0;
  };

  TextObject(WindowRef window, const Rect& frame, uint32_t options);
  ~TextObject() override;
  TextObject(const TextObject&) = delete;
  TextObject& operator=(const TextObject&) = delete;

  int32_t Length() const override { return fContent.Length(); }
  void GetCharacters(int32_t start, int32_t end, char16_t* out) const override;
  TextStyle StyleAt(int32_t offset, int32_t& runEnd) const override;
  TextStyle TypingStyle() const override;
  bool IsEightBit() const override { return false; }

  const TextLayout& Layout() const override;
  LayoutPoint Origin() const override;
  void SelectionChanged(int32_t startBefore, int32_t endBefore) override;
  bool ContinueAt(Point mouse) override;

  Settings settings;
  void Refresh(bool draw = true);

  bool IsSingleLine() const { return fOptions & kTXNSingleLine; }
  const StyledText& Content() const { return fContent; }
  UndoSteps& Changes() { return fChanges; }
  // Of what is typed at the selection.
  const ContentStyle& StyleOfInsertion() const;
  template <class Function>
  void ChangeStyles(int32_t start, int32_t end, Function change);

  // The caret then stands after the new text.
  void Replace(int32_t start, int32_t end, std::u16string_view text, bool typed);
  void ReplaceAll(std::u16string_view text);  // can't be undone
  void Undo();
  void Redo();

  const EditCore& Selection() const { return fCore; }
  void Select(int32_t start, int32_t end);
  void Move(CaretMove move, bool extend);
  void MoveByPage(bool down, bool extend);
  void FollowMouse(Point local, bool extend);  // in the text or a scroll bar

  bool IsVisible() const { return fVisible; }
  void SetVisible(bool visible);
  void Draw(CGrafPtr port);
  CGrafPtr WindowPort() const;  // null: no window, or it is gone

  Rect TextArea() const;       // the view without scroll bars
  TXNLongRect Extent() const;  // of the text, in the window, as it is scrolled
  void ScrollBy(int32_t dh, int32_t dv);
  void ShowOffset(int32_t offset);

  bool HasFocus() const { return fFocused; }
  void Focus(bool on);
  void Blink();

  // The object that has the focus in the window; null: none.
  static TextObject* FocusedIn(WindowRef window);

 private:
  class Edit;
  bool EndsWord(int32_t start, std::u16string_view text) const;
  void Apply(int32_t start, int32_t end, const StyledText& with);
  void ShowEdit();
  void PlaceScrollBars();
  void KeepScrollInside();
  static void FollowScrollBar(ControlRef control, int16_t part);
  void Erase(const Rect& area) const;
  bool ShowsCaret() const { return fFocused && settings.selectable && !fCore.HasRange(); }
  void InvertCaret() const;

  const WindowRef fWindow;
  const uint32_t fOptions;

  StyledText fContent;
  UndoSteps fChanges;
  std::optional<ContentStyle> fTyping;  // chosen for what is typed next at the caret

  mutable TextLayout fLayout;
  mutable bool fLaidOut = false;
  int32_t fScrollH = 0, fScrollV = 0;
  std::optional<TextScrollBar> fHorizontalBar, fVerticalBar;

  EditCore fCore;
  bool fVisible = true;
  bool fFocused = false;
  int32_t fBlinkTimer = 0;
};

template <class Function>
void TextObject::ChangeStyles(int32_t start, int32_t end, Function change) {
  if (fOptions & kTXNMonostyled) start = 0, end = Length();
  if (start == end) {
    ContentStyle next = StyleOfInsertion();
    change(next);
    if (Length() == 0) fContent.styles = StyleRuns<ContentStyle>(next);
    fTyping = next;
  } else {
    fContent.styles.Change(start, end, change);
    fTyping.reset();
  }
  Refresh();
}

}  // namespace zv
