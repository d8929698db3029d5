// An editor of texts with styles: comments, for one. It looks after Undo, the Edit menu, and a menu
// of styles under the mouse.
#pragma once

#include <functional>
#include <map>
#include <memory>

#include "platform/base/undo_steps.h"
#include "toolbox/controls/text/styled_text.h"
#include "toolbox/views/frames/command.h"
#include "toolbox/views/frames/view_scroller.h"

namespace zv {

class VTeTextEditor final : public VViewScroller {
 public:
  explicit VTeTextEditor(VView* parent);
  ~VTeTextEditor() override;

  // Another text, with which the steps of Undo begin.
  void SetText(const StyledMacText& text);
  StyledMacText GetText() const;
  void SetReadOnly(bool on) { fIsReadOnly = on; }

  void GetSelection(int32_t& start, int32_t& end) const;
  void SetSelection(int32_t start, int32_t end);
  // From an offset on, whatever the case; -1: it isn't there.
  int32_t Find(std::string_view text, int32_t from, bool selects);

  // Each is one step of Undo. False: the text would get too long, and nothing changes.
  bool ReplaceSelection(const StyledMacText& text);
  // A start of -1 is the selection; a length of -1 that of the new text.
  bool ReplaceRange(int32_t start, int32_t length, std::string_view text);
  // Of the selection, or of what is typed next. `mode`: TEStyleMode.
  void SetStyle(int16_t mode, const TextStyle& style);
  void SetAlignment(int16_t alignment);  // of the whole text

  void SetSize(int32_t width, int32_t height, Redraw redraw) override;

 private:
  class Zone;
  class Step;
  class InWindow;
  struct RecordDeleter {
    void operator()(TEHandle record) const { TEDispose(record); }
  };
  struct State {
    StyledMacText text;
    int16_t start, end, alignment;
  };

  TERec& Fields() const { return **fRecord; }
  Rect PlaceText(Rect view) const;
  State GetState() const;
  void SetState(const State& state);
  void Edit(UndoSeries series, const std::function<void()>& change);
  void TextChanged();
  void ShowSelection();
  bool HasRoomFor(size_t count) const;  // in place of the selection

  void TypeCharacter(char character);
  void MoveCaret(int16_t key, bool extends);
  bool Paste();
  void DoCommand(int32_t command);
  int32_t GetEditBits() const;
  VCommand* FindCommand(int32_t number);  // of the menu, with its state; null: none of its
  void PublishStyle();
  void SetStyleByCommand(int32_t command);

  std::unique_ptr<TERec*, RecordDeleter> fRecord;
  UndoSteps fSteps;
  bool fIsReadOnly = false;
  int32_t fAnchor = 0;  // from where the selection grows
  std::map<int32_t, std::unique_ptr<VCommand>> fCommands;
  Zone* const fZone;
};

}  // namespace zv
