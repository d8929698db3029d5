// All processes: what they do, how busy they are, and what may be done with them.
#pragma once

#include <deque>
#include <map>

#include "design/debugger/aview/tree_list_view.h"
#include "lang/interp/scheduler/process_table.h"

namespace zv {

enum class ProcessAction : uint8_t {
  kPause,
  kResume,
  kTrace,
  kHide,
  kShow,
  kBringToFront,
  kAbort,
};
bool CanDoProcessAction(ProcessNumber process, ProcessAction action);
void DoProcessAction(ProcessNumber process, ProcessAction action);  // nothing when it can't

// One measurement: the share of the time that the process has used since the last one, and what it
// did then.
struct ActivitySample {
  int32_t percent = 0;
  ProcessState state = kProcessRuns;
};
using ActivitySamples = std::deque<ActivitySample>;  // the newest one last

// Of each process, as long as somebody looks. One that has ended keeps its samples until another
// has its number.
class ProcessActivity {
 public:
  static constexpr size_t kMostSamples = 1024;

  bool Measure(uint32_t periodTicks);  // false: it isn't time yet
  const ActivitySamples& Of(ProcessNumber process) const;

 private:
  struct History {
    uint32_t serial = 0, lastTicks = 0;
    ActivitySamples samples;
  };
  std::map<ProcessNumber, History> fHistories;
  uint32_t fLast = 0;
};

std::string ProcessStateText(ProcessNumber process);

// A row opens into the curve of its process, and its meter.
class ProcessList final : public ATreeListView {
 public:
  ProcessList(VView* parent, ProcessActivity& activity);

  ProcessNumber GetSelectedProcess() const;  // 0: none
  void Rebuild();

  bool GetTip(VString& text) override;

 protected:
  std::vector<TreeItem> GetChildren(int32_t row) override;
  void OpenRow(int32_t row) override;
  void DrawOnTop(VPainter& painter) override;

 private:
  // Of a process, as it was last seen.
  struct Known {
    std::string name;
    uint32_t seconds = 0;
  };
  struct MeterPlaces {
    VRect curve, meter;
  };
  ProcessNumber ProcessOfRow(int32_t row) const;
  MeterPlaces PlacesBelow(int32_t row) const;

  ProcessActivity& fActivity;
  std::map<ProcessNumber, Known> fKnown;
};

}  // namespace zv
