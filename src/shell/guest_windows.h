// Windows that a process keeps beside its forms, and that get their events in each of its loops,
// whatever it is doing. Whoever has such windows fills this in.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/ui/ui_types.h"

namespace zv {

struct GuestWindows {
  // False: the event is for none of them, or for the menus, which show what the one in front can
  // do.
  bool (*TakeEvent)(const EventRecord& event) = [](const EventRecord&) { return false; };
  bool (*TakeMenuCommand)(int32_t command) = [](int32_t) { return false; };
  // What the menu Edit can do for the one in front. False: none is there.
  bool (*UpdateEditMenu)() = [] { return false; };
  void (*Idle)() = [] {};
  // Of all processes, in the order in which they were opened.
  std::vector<WindowRef> (*List)() = [] { return std::vector<WindowRef>(); };
};
inline constinit GuestWindows gGuestWindows;

}  // namespace zv
