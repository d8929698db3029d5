// A window with one view that fills it, which a tool serves by itself while its process does
// nothing else.
#pragma once

#include <functional>

#include "toolbox/controls/bars/dock_view.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {

struct AWindowOptions {
  Rect content{};  // global; it is moved onto the screen
  PView title;
  Point leastSize{300, 400};
};

class AWindowDesc {
 public:
  // The window stays hidden. Null below: it could not be made.
  AWindowDesc(const AWindowOptions& options, const std::function<VPlugIn*(const AreaPlace&)>& make);
  virtual ~AWindowDesc();
  AWindowDesc(const AWindowDesc&) = delete;
  AWindowDesc& operator=(const AWindowDesc&) = delete;

  WindowRef GetWindow() const { return fWindow; }
  VPlugIn* GetView() const { return static_cast<VPlugIn*>(fView.get()); }

  void Show();
  void Hide();

 protected:
  // Takes the process's events until EndModal. `isOver` is asked each time.
  void RunModal(const std::function<bool()>& isOver);
  void EndModal() { fHasEnded = true; }
  bool HasEnded() const { return fHasEnded; }

  virtual void RequestClose() = 0;                // the close box
  virtual void OtherEvent(const EventRecord&) {}  // of other windows and of the program
  virtual void BeIdle() {}

 private:
  void Handle(const EventRecord& event);
  void Send(const ZvEvent& event);
  void Send(uint16_t what, intptr_t message = 0) {
    Send(ZvEvent{.what = what, .message = message});
  }
  void SetActive(bool active);
  void Click(const EventRecord& event, int16_t part);
  void PressMenuBar(const EventRecord& event);
  void Edit(int32_t menuCommand);
  void FollowMouse();
  AreaPlace Place() const;
  static void Update(WindowRef window, void* self);

  WindowRef fWindow = nullptr;
  FrameRef fView;
  const Point fLeastSize;
  bool fHasEnded = false;
};

}  // namespace zv
