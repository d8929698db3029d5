// How long that holds which methods can set. Whoever keeps some of it says so where he declares it:
//
//   PerProcess<T>      until the process ends (processes.h)
//   PerRequest<T>      also not beyond the visitor whom the process serves
//   PerRun<T>          also not beyond a run in the user's own process
//   SharedSetting<T>   one for all processes; but what a visitor changes is his own, and ends with
//                      him
//
// A run is a method that the user starts in his own process, or what the methods of a form do there
// while it is open. When it ends, all is as before. What the start-up method sets belongs to no
// run, and stays.
#pragma once

#include <functional>
#include <type_traits>
#include <utility>

#include "toolbox/core/processes.h"

namespace zv {

// --- Visitors of the web server ---

// The running process works for one, not for the user at the screen. Filled by the scheduler.
inline bool (*gServesVisitor)() = [] { return false; };

// Before the process serves the next one: nothing of the last one is left.
void DestroyRequestValues(ProcessNumber process);

class RequestValueKeeper {
 public:
  RequestValueKeeper();
  RequestValueKeeper(const RequestValueKeeper&) = delete;
  RequestValueKeeper& operator=(const RequestValueKeeper&) = delete;
  virtual void EndRequest(ProcessNumber process) = 0;

 protected:
  virtual ~RequestValueKeeper();
};

template <class T>
class PerRequest final : public RequestValueKeeper {
 public:
  T& operator*() { return *fValue; }
  T* operator->() { return &*fValue; }
  T* Of(ProcessNumber process) { return fValue.Of(process); }
  void EndRequest(ProcessNumber process) override { fValue.Destroy(process); }

 private:
  PerProcess<T> fValue;
};

// --- Runs ---

// In the running process. One may begin within another.
void BeginRun();
void EndRun();
void KeepRun();  // the same, but what it has set stays, as if the run around it had set it

// For what isn't a PerRun value, as the user can change it, too: a command tells how it is put back
// before it changes it. Only the first change in a run counts, and outside of runs none. `what` is
// an address that stands for the setting; null: each change counts.
void PutBackAfterRun(const void* what, std::function<void()> putBack);
bool IsFirstChangeInRun(const void* what);

// The same for a variable that lives as long as its process:  ForThisRun(user.errorMethod) = name;
template <class T>
T& ForThisRun(T& setting) {
  if (IsFirstChangeInRun(&setting))
    PutBackAfterRun(&setting, [&setting, before = setting] { setting = before; });
  return setting;
}

// For methods alone: whoever looks at it may change it. What can't be copied is dropped after the
// run.
template <class T>
class PerRun {
 public:
  T& operator*() {
    if (IsFirstChangeInRun(this)) PutBackAfterRun(this, HowToPutBack());
    return *fValue;
  }
  T* operator->() { return &**this; }

 private:
  std::function<void()> HowToPutBack() {
    if constexpr (std::is_copy_assignable_v<T>)
      return [this, before = *fValue] { *fValue = before; };
    else
      return [this] { fValue.EndRequest(gProcesses.Current()); };
  }

  PerRequest<T> fValue;
};

// --- Of all processes ---

template <class T>
class SharedSetting {
 public:
  const T& operator*() const {
    const T* own = fOfVisitors.Of(gProcesses.Current());
    return own ? *own : fShared;
  }
  const T* operator->() const { return &**this; }

  T& Change() {
    if (!gServesVisitor()) return fShared;
    if (!fOfVisitors.Of(gProcesses.Current())) *fOfVisitors = fShared;
    return *fOfVisitors;
  }

 private:
  T fShared{};
  mutable PerRequest<T> fOfVisitors;
};

}  // namespace zv
