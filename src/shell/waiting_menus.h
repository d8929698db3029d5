// The menus of a process that waits for one of its forms.
#pragma once

#include "shell/menu_bar.h"

namespace zv {

// Nothing can be chosen from them while this lives, but from the menus Edit and Window and from
// those that the form brings along.
class WaitingMenus {
 public:
  explicit WaitingMenus(bool areWaiting = true) {
    VZvMenuBar* bar = areWaiting ? GetCurrentMenuBar() : nullptr;
    if (!bar) return;
    fDimmed = bar->DisableWhileFormIsOpen();
    fPreferences = bar->EnablePreferences(false);
  }
  ~WaitingMenus() {
    if (!fDimmed.bar) return;
    fDimmed.bar->EnablePreferences(fPreferences);
    VZvMenuBar::RestoreAfterDialog(fDimmed);
  }
  WaitingMenus(const WaitingMenus&) = delete;
  WaitingMenus& operator=(const WaitingMenus&) = delete;

 private:
  VZvMenuBar::DimmedItems fDimmed;
  bool fPreferences = false;
};

}  // namespace zv
