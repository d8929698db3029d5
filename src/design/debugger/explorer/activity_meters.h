// How busy a process has been: a curve of the last minutes, and a meter of the last measurement.
#pragma once

#include "design/debugger/explorer/process_list.h"
#include "toolbox/views/frames/frame.h"

namespace zv {

class TROscilloscope final : public VFrame {
 public:
  TROscilloscope(VView* parent, const ProcessActivity& activity)
      : VFrame(parent), fActivity(activity) {}
  void SetProcess(ProcessNumber process);

  void Draw(VPainter& painter) override;
  bool GetTip(VString& text) override;  // what the process did then

 private:
  const ProcessActivity& fActivity;
  ProcessNumber fProcess = 0;
};

class TRLed final : public VFrame {
 public:
  TRLed(VView* parent, const ProcessActivity& activity) : VFrame(parent), fActivity(activity) {}
  void SetProcess(ProcessNumber process) { fProcess = process; }

  void Draw(VPainter& painter) override;
  bool GetTip(VString& text) override;

 private:
  const ProcessActivity& fActivity;
  ProcessNumber fProcess = 0;
};

}  // namespace zv
