#pragma once

#include "net/link/link_state.h"

namespace zv {

// Tells the user that a busy server keeps a process waiting.
class BusyServerDialog {
 public:
  explicit BusyServerDialog(const LinkState& process);
  ~BusyServerDialog();
  BusyServerDialog(const BusyServerDialog&) = delete;
  BusyServerDialog& operator=(const BusyServerDialog&) = delete;

  // Two seconds. False: the user or the end of the process cut them short.
  [[nodiscard]] bool Wait();
};

}  // namespace zv
