// A TextEdit record from inside. Internal to the text services.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/ui/text_edit.h"
#include "platform/ui/text_editing.h"

namespace zv {

constexpr int32_t kMaxTextEditLength = 32767;
constexpr int16_t kTextEditInset = 1;  // room for the caret before the first character

using TextEditStyles = StyleRuns<TextStyle>;

struct TextEditState : TextSource, EditView {
  explicit TextEditState(TERec& owner) : te(owner) {}

  int32_t Length() const override { return te.teLength; }
  void GetCharacters(int32_t start, int32_t end, char16_t* out) const override;
  TextStyle StyleAt(int32_t offset, int32_t& runEnd) const override;
  TextStyle TypingStyle() const override;
  bool IsEightBit() const override { return true; }

  const TextLayout& Layout() const override { return layout; }
  LayoutPoint Origin() const override {
    return {te.destRect.left + kTextEditInset, te.destRect.top};
  }
  void SelectionChanged(int32_t startBefore, int32_t endBefore) override;
  bool ContinueAt(Point mouse) override;

  // Fields of the record that the program may have changed.
  void TakeSelection();
  void GiveSelection();
  void TakeText();

  TextStyle PlainStyle() const;
  TextStyle StyleOfInsertion() const;
  void LayOut();
  void Replace(int32_t start, int32_t end, const void* text, int32_t length,
               const TextEditStyles& with);
  void Insert(const void* text, int32_t length);
  void Select(int32_t start, int32_t end);
  void ChangeStyles(int32_t start, int32_t end, int16_t mode, const TextStyle& style, bool redraw);

  void Redraw(const Rect& area);
  void RedrawText(int32_t start, int32_t end);
  void InvertCaret();
  void ShowSelection();
  void Scroll(int32_t dh, int32_t dv);

  TERec& te;
  TextLayout layout;
  EditCore core;
  std::optional<TextEditStyles> styles;  // of a styled record
  std::optional<TextStyle> typing;       // chosen for what is typed next at the caret
  TEStyleRec described;
  bool active = false;
  uint32_t features = 0;
};

// With the text and selection that the record has now.
TextEditState& StateOf(TEHandle te);

}  // namespace zv
