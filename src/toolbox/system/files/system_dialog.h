// Dialogs of the platform inside a process of ours.
#pragma once

#include "toolbox/core/startup.h"

namespace zv {

// While one of these lives, the application doesn't switch processes to redraw windows.
class SystemDialogScope {
 public:
  SystemDialogScope();
  ~SystemDialogScope();
  SystemDialogScope(const SystemDialogScope&) = delete;
  SystemDialogScope& operator=(const SystemDialogScope&) = delete;

  // False: the process's stack has no room for a dialog; the user has been told.
  bool HasRoom() const { return fHasRoom; }

 private:
  bool fHasRoom;
};

}  // namespace zv
