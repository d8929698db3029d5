#pragma once

// Whether the database file is sound. A sound one is copied once a day, so that a good copy is
// there when a disk fails. On a full disk neither is possible, and the server goes on without.

#include <cstdint>
#include <string>
#include <thread>

#include "server/loop.h"
#include "server/store.h"

namespace zv::server {

class HealthCheck {
 public:
  // Looks at once; at a large file beside the server's work.
  HealthCheck(Store& store, Loop& loop, std::string path, bool keepsCopies);
  ~HealthCheck();
  HealthCheck(const HealthCheck&) = delete;
  HealthCheck& operator=(const HealthCheck&) = delete;

  bool IsDamaged() const { return fIsDamaged; }

 private:
  void Start();
  void Look();  // on a thread of its own
  void Finish();
  void StartTomorrow();

  Store& fStore;
  Loop& fLoop;
  const std::string fPath;
  const bool fKeepsCopies;
  int fDone;  // becomes readable when the thread has ended
  std::thread fThread;
  std::string fProblem;  // the thread's until then
  bool fIsDamaged = false;
};

}  // namespace zv::server
