// What is in the trace window: buttons, values, calls, expressions, and the code.
#pragma once

#include "design/debugger/aview/control_views.h"
#include "design/debugger/call_chain.h"
#include "design/debugger/code_view.h"
#include "design/debugger/trace_window.h"
#include "design/debugger/watches/watch_view.h"

namespace zv {

class TracePanel final : public VPlugIn, private CodeHost {
 public:
  TracePanel(const AreaPlace& place, ADebugWindow& window);

  // The running method has come to the line.
  void Stop(MethodFrame& frame, int32_t line, PView reason);
  void ShowContext(MethodFrame& frame);  // one of those that called it, or itself
  const MethodFrame* GetShown() const { return fShown; }
  int32_t GetShownLine() const { return fCode->GetCode().GetCurrentLine(); }
  void Forget();  // the process goes on: nothing of the frames may be touched
  void EvaluateAll();
  void WatchSelection();
  void FollowChanges();  // of break points

  TraceLayout GetLayout() const;
  void SetLayout(const TraceLayout& layout);
  std::vector<ListedWatch> GetExpressions() { return fExpressions->GetWatches(); }
  void SetExpressions(const std::vector<ListedWatch>& list) { fExpressions->SetWatches(list); }

  bool TakeTypedValue();  // before the method goes on; false: it is refused

  void Layout() override;
  void Draw(VPainter& painter) override;
  KeyResult HandleKey(VKeySwitch& key) override;
  VShortcut* GetShortcut(int32_t command) override;
  bool FindPart(PView name, PView row, Rect& inWindow) override;
  void Idle(bool busy) override;

 protected:
  bool HandleCommand(VObject* sender, int32_t command, intptr_t parameter) override;

 private:
  std::string DescribeValue(const std::string& expression) override;
  void WatchExpression(const std::string& text) override;
  void MoveArrow(int32_t line) override;
  void MarkClicked(int32_t line, const VClic& click) override;

  std::array<ATreeListView*, 3> Lists() const { return {fGroups, fCalls, fExpressions}; }
  void MoveFocus(bool backward);
  void AddButtons();
  int32_t LayOutButtons();  // answers where they end
  AWatchView::Host HostOfWatches();
  void RefreshValues(bool runsAll = false);

  ADebugWindow& fWindow;
  std::vector<VPushButton*> fButtons;
  AStaticTextView *fMethod = nullptr, *fReason = nullptr;
  AWatchView *fGroups = nullptr, *fExpressions = nullptr;
  AStackView* fCalls = nullptr;
  CodePane* fCode = nullptr;
  ASliderView *fMainSlider = nullptr, *fLeftSlider = nullptr, *fRightSlider = nullptr;
  TraceLayout fLayout;
  MethodFrame *fRunning = nullptr, *fShown = nullptr;
  uint32_t fSeenBreaks = 0;
  bool fHasNames = false;
  std::unique_ptr<VShortcut> fShortcut;  // that was asked for last
};

}  // namespace zv
