/*
 * Holds the database file unchanged while a thread looks for damage in it, then lets it change
 * again. After a sound result, or when the file couldn't be held, a timer brings the next round if
 * the check is daily.
 */
#include "server/health.h"

#include <cstdio>
#include <filesystem>
#include <utility>

namespace zv::server {

static constexpr auto kDay = std::chrono::hours(24);

HealthCheck::HealthCheck(Store& store, Loop& loop, std::string path, bool isDaily)
    : fStore(store), fLoop(loop), fPath(std::move(path)), fIsDaily(isDaily), fThread(loop) {
  Start();
  std::error_code error;
  // When the size can't be read, file_size returns the highest uintmax_t. Such a file counts as
  // large, and the constructor doesn't wait for the thread.
  if (std::filesystem::file_size(fPath, error) <= kLargeFile) fThread.Finish();
}

void HealthCheck::Start() {
  if (fStore.IsHeld()) return StartLater(std::chrono::minutes(1));  // it is being backed up
  if (!fStore.HoldFile()) {
    std::fprintf(stderr, "%s is not checked today: its disk is full or can't be written\n",
                 fPath.c_str());
    return StartLater(kDay);
  }
  fThread.Start([this] { fProblem = HeldFile(fPath).FindProblem(); },
                [this] {
                  Finish();
                  // Once damage is found, no further round is planned.
                  if (!fIsDamaged) StartLater(kDay);
                });
}

void HealthCheck::Finish() {
  fStore.LetFileChange();
  if (fProblem.empty()) return;
  fIsDamaged = true;
  std::fprintf(stderr,
               "%s is damaged (%s). What can be read is served; nothing is written any more. Put "
               "its last backup in its place\n",
               fPath.c_str(), fProblem.c_str());
}

void HealthCheck::StartLater(std::chrono::milliseconds wait) {
  if (fIsDaily) fLoop.After(wait, [this] { Start(); });
}

}  // namespace zv::server
