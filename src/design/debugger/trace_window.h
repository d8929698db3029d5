// The window in which the user follows the methods of a process. Each process has one of its own,
// and stands still in it.
#pragma once

#include <array>

#include "design/debugger/aview/window_desc.h"
#include "design/debugger/breaks/stepping.h"
#include "lang/interp/run/method_frame.h"

namespace zv {

class TracePanel;

// Numbers above those of the Edit menu.
enum TraceCommand : int32_t {
  kTraceAbort = 101,
  kTraceStepInto = 102,
  kTraceStepIntoProcesses = 103,
  kTraceStepOut = 104,
  kTraceStepOver = 105,
  kTraceEdit = 106,
  kTraceAbortAndEdit = 107,
  kTraceContinue = 108,
  kTraceWatchSelection = 126,
  kTraceEvaluateAll = 127,
  kTraceSaveSettings = 134,
};

class ADebugWindow final : public AWindowDesc {
 public:
  ADebugWindow();
  ~ADebugWindow() override;

  // Before the line of the running method. Answers the line to go on with.
  int32_t Run(MethodFrame& frame, int32_t line, PView reason);
  bool DoTraceCommand(int32_t command);
  void MoveArrow(int32_t line) { fLine = line; }

 protected:
  void RequestClose() override { DoTraceCommand(kTraceContinue); }
  void OtherEvent(const EventRecord& event) override;
  void BeIdle() override;

 private:
  TracePanel* Panel() const;
  void Resume(StepWay way);
  void EditMethod();

  MethodFrame* fFrame = nullptr;  // that runs
  int32_t fLine = 0;
};

// The places of the window and of its panes, as each user keeps them: 'dbpr'.
struct TraceLayout {
  Rect window{};                                            // global; empty: the usual place
  int16_t mainSplit = 50, leftSplit = 50, rightSplit = 45;  // in percent
  uint32_t expressionOptions = 0, groupOptions = 0;
  // Of the names in the lists of values, calls and expressions, in percent; 0: as usual.
  std::array<int16_t, 3> nameShares{};
};
TraceLayout ReadTraceLayout(std::string_view stored);
std::string WriteTraceLayout(const TraceLayout& layout);

void InstallDebugger();

}  // namespace zv
