// What tasks need of the windows, which the views make.
#pragma once

#include <memory>

#include "platform/ui/ui_types.h"

namespace zv {

class VTask;
class VWindow;

// Does what the events of a task's windows ask for, for as long as the task takes them.
class TaskEvents {
 public:
  virtual ~TaskEvents() = default;
  // Of any kind. It may end or delete the task.
  virtual void Handle(const EventRecord& event) = 0;
};

// Filled by the views. Default: there are no windows, and events are dropped.
struct TaskWindows {
  std::unique_ptr<TaskEvents> (*EventsOf)(VTask&) = [](VTask&) {
    return std::unique_ptr<TaskEvents>();
  };
  WindowRef (*ReferenceOf)(const VWindow&) = [](const VWindow&) -> WindowRef { return nullptr; };
  bool (*IsVisible)(const VWindow&) = [](const VWindow&) { return false; };
  void (*Idle)(VWindow&) = [](VWindow&) {};
};
inline constinit TaskWindows gTaskWindows;

}  // namespace zv
