#pragma once

// The database file as it lies on the disk, for work on threads: the server holds it meanwhile
// (Store::HoldFile) and writes beside it.

#include <atomic>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <thread>

#include "server/loop.h"

struct sqlite3;

namespace zv::server {

class HeldFile {
 public:
  explicit HeldFile(const std::string& path);

  std::string FindProblem() const;  // empty: it is sound

  enum class Copied { kWhole, kFull, kFailed, kStopped };
  // Into a new file, marked as a copy; only its owner may read it.
  Copied CopyTo(const std::string& path, const std::atomic<bool>& stops) const;

 private:
  struct Close {
    void operator()(sqlite3* database) const;
  };
  std::unique_ptr<sqlite3, Close> fDatabase;
};

// A file, or a folder with all that lies in it but for links to folders. `leavesOut` tells what
// isn't wanted. False: something is missing in the copy.
[[nodiscard]] bool CopyTree(const std::filesystem::path& source,
                            const std::filesystem::path& target,
                            bool (*leavesOut)(const std::filesystem::path& item),
                            const std::atomic<bool>& stops);

// Work beside the loop, which hears of its end.
class BesideLoop {
 public:
  explicit BesideLoop(Loop& loop);
  ~BesideLoop();  // waits for it
  BesideLoop(const BesideLoop&) = delete;
  BesideLoop& operator=(const BesideLoop&) = delete;

  void Start(std::function<void()> work, std::function<void()> finish);
  void Finish();  // now; waits for it
  bool IsRunning() const { return fThread.joinable(); }

 private:
  Loop& fLoop;
  const int fDone;  // becomes readable when the thread has ended
  std::thread fThread;
  std::function<void()> fFinish;
};

}  // namespace zv::server
