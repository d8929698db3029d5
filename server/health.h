#pragma once

// Whether the database file is sound: looked at when it is opened, and once a day. On a full disk
// that isn't possible, and the server goes on without.

#include <cstdint>
#include <string>

#include "server/file_copy.h"
#include "server/loop.h"
#include "server/store.h"

namespace zv::server {

class HealthCheck {
 public:
  static constexpr uintmax_t kLargeFile = 256 << 20;  // work on it goes on beside the server's own

  HealthCheck(Store& store, Loop& loop, std::string path, bool isDaily);

  bool IsDamaged() const { return fIsDamaged; }

 private:
  void Start();
  void Finish();
  void StartLater(std::chrono::milliseconds wait);

  Store& fStore;
  Loop& fLoop;
  const std::string fPath;
  const bool fIsDaily;
  std::string fProblem;  // the thread's until it has ended
  bool fIsDamaged = false;
  BesideLoop fThread;
};

}  // namespace zv::server
