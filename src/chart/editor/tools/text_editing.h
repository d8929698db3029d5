// A text that is written on the page. What is typed shows at once; the page changes when the
// writing ends, in one step. Until then the text has steps of its own.
#pragma once

#include <memory>

#include "chart/document/objects/common_looks.h"
#include "chart/document/text/page_text.h"
#include "chart/document/text/reference_list.h"
#include "platform/base/undo_steps.h"
#include "toolbox/views/frames/frame.h"

namespace zv {

class ChartArea;

class TextEditing {
 public:
  // The object is on the page already, or has no id yet.
  TextEditing(ChartArea& area, const ChartObject& object);
  ~TextEditing();
  TextEditing(const TextEditing&) = delete;
  TextEditing& operator=(const TextEditing&) = delete;

  // Into the page. An empty text goes.
  void Finish();

  bool Contains(DocPoint point) const;
  // Follows the mouse until its release. The area may be gone afterwards.
  void Click(VClic& click, DocPoint point);
  KeyResult HandleKey(VKeySwitch& key);
  void Idle();
  void SetFocused(bool focused);
  // With caret and selection, in the current port.
  void Draw(const PagePlace& place);

  int32_t GetEditState() const;
  void DoEditCommand(EditCommand command);
  UndoSteps& GetSteps() { return fSteps; }

  // Of the selected part; without one, of what is typed next.
  void SetLook(Look look, const LookValue& value);
  CommonLook GetLook(Look look) const;

  PageTextRange GetSelection() const;
  void Select(PageTextRange range);
  const ChartObject& GetObject() const { return fObject; }
  // In place of the selection.
  void Insert(std::string_view text, const ChartReference* reference = nullptr);
  void Insert(const ChartObject::Text& text);  // with its styles and references

 private:
  struct State {
    ChartObject::Text text;
    PageTextRange selection;
  };
  class Step;

  ChartObject::Text& Text() { return *fObject.As<ChartObject::Text>(); }
  const ChartObject::Text& Text() const { return *fObject.As<ChartObject::Text>(); }
  State GetState();
  void SetState(State state);
  void MakeRecord(PageTextRange selection);
  // One change of the text, which goes into the object and is shown.
  template <class Change>
  void Edit(const char* name, UndoSeries series, const Change& change);
  void Replace(PageTextRange range, const std::function<void()>& insert, int32_t count);
  void TextChanged();
  void MoveCaret(bool selects, const std::function<void()>& move);
  void Show();
  void Copy() const;

  ChartArea& fArea;
  const ChartObject fBefore;
  ChartObject fObject;
  OwnedTextRecord fRecord;
  UndoSteps fSteps;
  bool fIsFocused = false, fIsOver = false;
  int32_t fFixedEnd = -1;  // of what keys select; -1: none has
};

}  // namespace zv
