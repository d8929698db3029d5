// What the two text editors share: styles over a text, the selection and how keys and clicks move
// it, the caret. Internal to the text services.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "platform/draw/draw_core.h"
#include "platform/draw/text_layout.h"

namespace zv {

// The styles of a text, each from its start to the start of the next one. An empty text has one
// too.
template <class Style>
class StyleRuns {
 public:
  struct Run {
    int32_t start;
    Style style;
  };

  explicit StyleRuns(const Style& style = {}, int32_t length = 0)
      : fRuns{{0, style}}, fLength(length) {}

  const std::vector<Run>& All() const { return fRuns; }
  int32_t Length() const { return fLength; }

  // At the end of the text, the style of its last character.
  const Style& At(int32_t offset, int32_t* runEnd = nullptr) const {
    auto next = std::upper_bound(fRuns.begin() + 1, fRuns.end(), std::min(offset, fLength - 1),
                                 [](int32_t wanted, const Run& run) { return wanted < run.start; });
    if (runEnd) *runEnd = next == fRuns.end() ? fLength : next->start;
    return (next - 1)->style;
  }

  StyleRuns Copy(int32_t start, int32_t end) const {
    StyleRuns piece(At(start), end - start);
    for (const Run& run : fRuns)
      if (run.start > start && run.start < end)
        piece.fRuns.push_back({run.start - start, run.style});
    return piece;
  }

  void Replace(int32_t start, int32_t end, const StyleRuns& with) {
    StyleRuns whole(with.At(0));
    whole.Append(Copy(0, start));
    whole.Append(with);
    whole.Append(Copy(end, fLength));
    *this = std::move(whole);
  }

  template <class Function>
  void Change(int32_t start, int32_t end, Function change) {
    StyleRuns piece = Copy(start, end);
    for (Run& run : piece.fRuns) change(run.style);
    Replace(start, end, piece);
  }

 private:
  void Append(const StyleRuns& more) {
    if (more.fLength == 0) return;
    if (fLength == 0) fRuns = {more.fRuns[0]};
    for (const Run& run : more.fRuns)
      if (!(run.style == fRuns.back().style)) fRuns.push_back({run.start + fLength, run.style});
    fLength += more.fLength;
  }

  std::vector<Run> fRuns;
  int32_t fLength;
};

enum class CaretMove : uint8_t {
  kLeft,
  kRight,
  kUp,
  kDown,
  kWordLeft,
  kWordRight,
  kLineStart,
  kLineEnd,
  kTextStart,
  kTextEnd,
};

// What a text editor gives to the following of the mouse.
class EditView {
 public:
  virtual ~EditView() = default;
  virtual const TextLayout& Layout() const = 0;
  virtual LayoutPoint Origin() const = 0;  // of the layout, in the port; moves when it scrolls
  virtual void SelectionChanged(int32_t startBefore, int32_t endBefore) = 0;
  virtual bool ContinueAt(Point mouse) = 0;  // scrolls when the mouse left the view
};

// While it lives, drawing goes to an editor's port, inside a part of it.
class EditPort {
 public:
  EditPort(CGrafPtr port, const Rect& area, int16_t textMode);  // null: `area` can't be drawn
  ~EditPort();
  EditPort(const EditPort&) = delete;
  EditPort& operator=(const EditPort&) = delete;

  explicit operator bool() const { return fPort; }

 private:
  CGrafPtr fPort, fBefore = nullptr;
  OwnedRegion fClip = MakeRegion();
  int16_t fModeBefore = 0;
};

class EditCore {
 public:
  int32_t Start() const { return std::min(fAnchor, fCaret); }
  int32_t End() const { return std::max(fAnchor, fCaret); }
  int32_t Anchor() const { return fAnchor; }
  int32_t Caret() const { return fCaret; }  // the end that moves when the selection is extended
  bool HasRange() const { return fAnchor != fCaret; }
  void Select(int32_t anchor, int32_t caret);

  void Move(const TextLayout& layout, CaretMove move, bool extend);

  // Selects at a click in the current port, by words from a double click on, until the button is
  // released.
  void FollowMouse(EditView& view, Point where, bool extend);

  // The caret's box in the port, kept inside the view where its line is.
  static Rect CaretBox(const TextLayout& layout, int32_t offset, LayoutPoint origin,
                       const Rect& view);

  bool CaretIsOn() const { return fCaretOn; }
  void RestartBlink(bool on);
  uint32_t TicksToBlink() const;
  bool BlinkIsDue();  // then the caret has changed its state

 private:
  int32_t Target(const TextLayout& layout, CaretMove move, bool extend);

  int32_t fAnchor = 0, fCaret = 0;
  int32_t fWantedH = -1;  // where steps from line to line started; -1: at the caret
  uint32_t fClickTime = 0;
  Point fClickPlace{};
  bool fCaretOn = false;
  uint32_t fBlinkTime = 0;
};

// Draws the selection, then the text over it, in the current port.
void DrawEditedText(const TextLayout& layout, LayoutPoint origin, const Rect& view,
                    int32_t selStart, int32_t selEnd);

}  // namespace zv
