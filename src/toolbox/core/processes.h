// Cooperative processes, as the rooms below the scheduler see them.
//
// A process can end at any yield, and its frames are then never unwound. So nothing that others can
// see lives in a frame, and no plain global stays raised across a yield:
//   state of the running process     PerProcess<T>
//   a claim on something shared      ProcessLock, SharedCounter, or a class on ProcessClaim
//   anything else to undo at its end AtProcessEnd
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

namespace zv {

// Number 0 is the main program, on whose stack the scheduler runs.
using ProcessNumber = int;

inline constexpr int32_t kNoLimit = -1;

struct ProcessRequest {
  void (*main)() = nullptr;
  int32_t sliceTicks = 1;
  int32_t stackBytes = 0;
  ProcessNumber number = 0;        // a free one; 0: any
  bool keepsResourceFile = false;  // the caller's, instead of the structure's
};

// Filled by the scheduler. Until then there is one process, and yields return at once.
struct Processes {
  ProcessNumber (*Current)() = [] { return 0; };
  void (*Yield)() = [] {};
  void (*YieldIfSliceElapsed)() = [] {};
  void (*Delay)(ProcessNumber, int32_t ticks) = [](ProcessNumber, int32_t) {};
  bool (*MustStop)() = [] { return false; };  // the running process has been asked to end

  // Answers the new process, 0 when there is no room for it. Its first slice runs at once.
  ProcessNumber (*Start)(const ProcessRequest&) = [](const ProcessRequest&) { return 0; };
  bool (*IsFree)(ProcessNumber) = [](ProcessNumber number) { return number != 0; };
  void (*Pause)(ProcessNumber) = [](ProcessNumber) {};
  void (*Resume)(ProcessNumber) = [](ProcessNumber) {};
  void (*RequestStop)(ProcessNumber) = [](ProcessNumber) {};
  void (*SetExclusive)(bool) = [](bool) {};   // no other process runs while the caller holds this
  bool (*MaySwitch)() = [] { return true; };  // false: yields would come straight back

  // The running process gets no turn while the word is above 0; null ends that. The word must not
  // move. Does nothing for the main program.
  void (*SetIOWaitWord)(const int32_t* word) = [](const int32_t*) {};
};
inline constinit Processes gProcesses;

// Yields until the condition holds. False: the time is over, or the process has been asked to stop.
using Condition = std::function<bool()>;
bool WaitYielding(const Condition& condition, int32_t ticks = kNoLimit);

// Called by the scheduler when a process ends, ordered or forced, in this order. Each does nothing
// the second time.
void ReleaseProcessClaims(ProcessNumber process);          // newest first
void RunProcessEndSteps(int step, ProcessNumber process);  // those entered under the number
void DestroyProcessValues(ProcessNumber process);          // newest first
void AtProcessEnd(int step, void (*release)(ProcessNumber process));
// Between them the process's windows close and its records are unloaded.
enum ProcessEndStep {
  kEndPrintJobStep,
  kCloseDocumentsStep,
  kCloseDialogsStep,
  kReleaseListsStep,  // after the records
  kReleaseWebStep,
  kProcessEndSteps
};

// Something that a process holds and that must come back when it ends.
class ProcessClaim {
 public:
  ProcessClaim() = default;
  ProcessClaim(const ProcessClaim&) = delete;
  ProcessClaim& operator=(const ProcessClaim&) = delete;

  // Gives back all that the process holds here.
  virtual void ReleaseAllOf(ProcessNumber process) = 0;

 protected:
  virtual ~ProcessClaim();
  void NoteHeldBy(ProcessNumber process);
  void NoteFreedBy(ProcessNumber process);
};

// One process at a time, which may take it several times.
class ProcessLock final : public ProcessClaim {
 public:
  static constexpr ProcessNumber kFree = -1;

  // Waits until the lock is free. False: the time is over, or the process has been asked to stop.
  bool Take(int32_t ticks = kNoLimit);
  void Give();
  ProcessNumber Owner() const { return fOwner; }
  bool IsMine() const { return fOwner == gProcesses.Current(); }

  void ReleaseAllOf(ProcessNumber process) override;

 private:
  ProcessNumber fOwner = kFree;
  int fDepth = 0;
};

// A count that several processes raise together, each lowering only its own share.
class SharedCounter final : public ProcessClaim {
 public:
  void Raise();
  void Lower();
  int Value() const { return fTotal; }

  void ReleaseAllOf(ProcessNumber process) override;

 private:
  std::vector<int> fShares;  // by process number
  int fTotal = 0;
};

class ProcessValueKeeper {
 public:
  ProcessValueKeeper() = default;
  ProcessValueKeeper(const ProcessValueKeeper&) = delete;
  ProcessValueKeeper& operator=(const ProcessValueKeeper&) = delete;
  virtual void Destroy(ProcessNumber process) = 0;

 protected:
  virtual ~ProcessValueKeeper();
  void NoteMadeFor(ProcessNumber process);
  void NoteGoneFor(ProcessNumber process);
};

// A value of its own for each process, made at first use and destroyed when the process ends.
template <class T>
class PerProcess final : public ProcessValueKeeper {
 public:
  T& operator*() { return Mine(); }
  T* operator->() { return &Mine(); }

  // Another process's value; null when it has none yet.
  T* Of(ProcessNumber process) {
    return static_cast<size_t>(process) < fValues.size() ? fValues[process].get() : nullptr;
  }

  void Destroy(ProcessNumber process) override {
    if (!Of(process)) return;
    const std::unique_ptr<T> last = std::move(fValues[process]);
    NoteGoneFor(process);  // before its destructor, which may ask for the value again
  }

 private:
  T& Mine() {
    ProcessNumber process = gProcesses.Current();
    if (T* value = Of(process)) return *value;
    auto made = std::make_unique<T>();
    if (fValues.size() <= static_cast<size_t>(process)) fValues.resize(process + 1);
    fValues[process] = std::move(made);
    NoteMadeFor(process);
    return *fValues[process];
  }

  std::vector<std::unique_ptr<T>> fValues;  // by process number
};

}  // namespace zv
