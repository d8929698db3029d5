/*
 * Finds the front-most visible window that satisfies a condition. The queries differ only in the
 * predicate they hand to FindFront, which looks at a window's kind, its owner process, its
 * collapsed state or its reference constant. Nothing is remembered between calls, so an answer
 * holds only until windows move, close or change.
 */
#include "lang/interp/scheduler/front_windows.h"

#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/window_table.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

template <class Matches>
WindowRef FindFront(const Matches& matches) {
  // The list runs from front to back, so the first match is the front-most one. Past the last
  // window the pointer is null, which is also the answer for no match.
  WindowRef window = GetWindowList();
  while (window && !(IsWindowVisible(window) && matches(window))) window = GetNextWindow(window);
  return window;
}

bool IsDocumentOrDialog(WindowRef window) {
  const int32_t kind = ClassifyWindow(window);
  return kind == kDocumentKind || kind == kModalKind;
}

bool IsOfRunningProcess(WindowRef window) {
  return GetProcessOfWindow(window) == gProcesses.Current();
}

}  // namespace

WindowRef GetFrontDocumentWindow() {
  return FindFront(
      [](WindowRef window) { return IsDocumentOrDialog(window) && !IsWindowCollapsed(window); });
}

WindowRef GetFrontVisibleWindow() {
  return FindFront([](WindowRef window) { return GetWindowEntryKind(window) != kToolBarKind; });
}

WindowRef GetFrontUserWindow() {
  return FindFront([](WindowRef window) {
    return IsDocumentOrDialog(window) || GetWRefCon(window) == kUserWindowMark;
  });
}

WindowRef GetFrontWindowOfProcess() {
  return FindFront(
      [](WindowRef window) { return IsOfRunningProcess(window) || IsDocumentOrDialog(window); });
}

WindowRef GetFrontProcessDocumentWindow() {
  return FindFront(
      [](WindowRef window) { return IsOfRunningProcess(window) && IsDocumentOrDialog(window); });
}

bool IsProcessInDialog() {
  const WindowRef front = GetFrontProcessDocumentWindow();
  return front && ClassifyWindow(front) == kModalKind;
}

}  // namespace zv
