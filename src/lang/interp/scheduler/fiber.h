// The stack of a process.
#pragma once

#include <cstdint>

#include "platform/base/fiber.h"
#include "toolbox/core/object.h"

namespace zv {

// Stands for a stack of its own, which begins to run `entry` at the first switch. The entry never
// returns.
class VMacFiber_longjmp final : public VObject {
 public:
  VMacFiber_longjmp(int32_t stackBytes, void (*entry)());
  ~VMacFiber_longjmp() override;  // while another one runs
  VMacFiber_longjmp(const VMacFiber_longjmp&) = delete;
  VMacFiber_longjmp& operator=(const VMacFiber_longjmp&) = delete;

  bool HasStack() const { return fFiber; }  // false: there was no room
  void NameProcess(int process) { FiberSetProcess(fFiber, process); }

  // Returns when this one switches back to the main program.
  void Run() { FiberSwitch(fFiber); }
  static void SwitchToMain() { FiberSwitch(FiberMain()); }

 private:
  Fiber* fFiber;
};

// That the running process has left. The debugger shows the least that it ever was.
int32_t GetFreeStackBytes();

}  // namespace zv
