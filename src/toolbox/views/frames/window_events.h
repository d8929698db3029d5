// From the events of a loop to the frames of its windows.
#pragma once

#include <vector>

#include "toolbox/views/frames/window.h"

namespace zv {

// Lets tasks serve windows.
void InstallWindows();

// One for each loop that takes events. Whatever an event is for may be deleted meanwhile, the other
// windows too.
class WindowEvents {
 public:
  // `sender`: of requests to close a window.
  explicit WindowEvents(VObject* sender) : fSender(sender) {}

  // Updates draw a window; presses activate, move, size, zoom or close it, or reach its frames;
  // keys go to the focus. Null events follow the mouse and give idle time.
  void Handle(const std::vector<VWindow*>& windows, const EventRecord& event);

 private:
  using Windows = std::vector<FrameRef>;

  void FollowMouse(const Windows& windows, const EventRecord& event);
  void ShowTip(bool hasMoved);
  void EndTips();  // until the mouse reaches another frame
  void PressMouse(const Windows& windows, const EventRecord& event);
  void ReleaseMouse(const Windows& windows, const EventRecord& event);

  VObject* fSender;
  Point fMouse{-32000, -32000};
  FrameRef fUnderMouse, fHover;  // the window, and the frame in it
  uint32_t fMouseCame = 0;       // ticks, at where it rests
  bool fTipIsDone = true;
  bool fWasPressed = false;  // since the last null event
};

}  // namespace zv
