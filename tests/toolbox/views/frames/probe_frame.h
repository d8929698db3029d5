/*
 * Provides a view for tests that writes the calls it gets into a string held by the test and
 * answers clicks, keys and focus questions from public fields the test sets. Several probes can
 * share one log, so the string also shows the order of calls across frames. The log is kept by
 * reference and must outlive the probes. Draw, FollowsMouse and CanResignFocus leave no entry.
 */
#pragma once

#include <functional>
#include <string>

#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/frames/key_switch.h"
#include "toolbox/views/frames/view.h"

namespace zv {

// Writes what happens to it into a log, after its letter.
class ProbeFrame : public VView {
 public:
  ProbeFrame(VView* parent, char letter, std::string& log, const VRect* bounds = nullptr)
      : VView(parent, bounds), fLetter(letter), fLog(log) {}
  ProbeFrame(VView* parent, char letter, std::string& log, const VRect& bounds)
      : ProbeFrame(parent, letter, log, &bounds) {}

  bool takesClicks = true, resigns = true, follows = false;
  KeyResult keyResult = kKeyNotUsed;
  int32_t color = 0;
  std::function<void()> onClick;

  void Draw(VPainter& painter) override {
    painter.SetFillColor(color);
    painter.PaintRectCoords(0, 0, fWidth, fHeight);
  }
  bool HandleClick(VClic& click) override { return Note("click", click); }
  bool HandleContextClick(VClic& click) override { return Note("context", click); }
  bool HandleMouseUp(VClic& click) override { return Note("up", click); }
  bool HandleContextMouseUp(VClic& click) override { return Note("contextup", click); }
  // Uses the same Note as clicks, so onClick runs for moves too; the answer is dropped.
  void MouseMoved(VClic& click, bool entered) override { Note(entered ? "enter" : "move", click); }
  void MouseLeave() override { Note("leave"); }
  bool FollowsMouse() const override { return follows; }
  void TrackMouse(VClic& click) override { Note("track", click); }
  KeyResult HandleKey(VKeySwitch&) override {
    Note("key");
    return keyResult;
  }
  bool CanResignFocus() override { return resigns; }
  void TakeFocus() override {
    // Logged before the base call, so entries that the base class sets off come after this one.
    Note("take");
    VView::TakeFocus();
  }
  void LoseFocus(VFrame* next) override {
    Note("lose");
    VView::LoseFocus(next);
  }
  void WindowActivated(bool active) override { Note(active ? "active" : "inactive"); }

 private:
  void Note(const char* what) { fLog += std::string(1, fLetter) + ":" + what + " "; }
  bool Note(const char* what, const VClic& click) {
    fLog += std::string(1, fLetter) + ":" + what + "(" + std::to_string(click.GetX()) + "," +
            std::to_string(click.GetY()) + ") ";
    // Read before onClick runs: a callback that changes takesClicks affects the next call, not
    // this answer.
    const bool takes = takesClicks;
    if (onClick) onClick();
    return takes;
  }

  char fLetter;
  std::string& fLog;
};

// What happened since the last call.
inline std::string Take(std::string& log) { return std::exchange(log, {}); }

}  // namespace zv
