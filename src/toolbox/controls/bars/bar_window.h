// The small windows of tool bars that float.
#pragma once

#include "toolbox/core/processes.h"
#include "toolbox/views/frames/window.h"

namespace zv {

class VToolBar;
class VBarDock;

// The controls in it work as if they stood in the dock.
class VToolBarWindow final : public VWindow {
 public:
  explicit VToolBarWindow(VToolBar& bar);
  ~VToolBarWindow() override;

  void TakeFocus() override;
  bool DispatchClick(VClic& click) override;
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;
  VShortcut* GetShortcut(int32_t command) override;
  bool IsWindowHilited() override;
  void PropagateState(bool busy) override;

 private:
  VBarDock* Dock() const;

  const FrameRef fBar;
  const ProcessNumber fProcess;
};

bool IsToolBarWindow(WindowRef window);
// Of the running process; every loop asks here first. False: it is for none of them.
bool TakeToolBarEvent(const EventRecord& event);

}  // namespace zv
