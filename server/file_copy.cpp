#include "server/file_copy.h"

#include <fcntl.h>
#include <signal.h>
#include <sqlite3.h>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <utility>

#include "server/store.h"

namespace zv::server {
namespace {

struct Finalize {
  void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
};

sqlite3* Open(const std::string& name, int flags) {
  sqlite3* database = nullptr;
  if (sqlite3_open_v2(name.c_str(), &database, flags, nullptr) == SQLITE_OK) return database;
  sqlite3_close(database);
  return nullptr;
}

}  // namespace

void HeldFile::Close::operator()(sqlite3* database) const { sqlite3_close(database); }

HeldFile::HeldFile(const std::string& path)
    : fDatabase(Open(AsItIs(path), SQLITE_OPEN_READONLY | SQLITE_OPEN_URI)) {}

std::string HeldFile::FindProblem() const {
  if (!fDatabase) return "it can't be opened";
  sqlite3_stmt* statement = nullptr;
  sqlite3_prepare_v2(fDatabase.get(), "PRAGMA quick_check(1)", -1, &statement, nullptr);
  const std::unique_ptr<sqlite3_stmt, Finalize> owner(statement);
  if (!statement || sqlite3_step(statement) != SQLITE_ROW) return sqlite3_errmsg(fDatabase.get());
  const std::string answer(reinterpret_cast<const char*>(sqlite3_column_text(statement, 0)));
  return answer == "ok" ? std::string() : answer;
}

HeldFile::Copied HeldFile::CopyTo(const std::string& path, const std::atomic<bool>& stops) const {
  constexpr int kPagesAtOnce = 1024;
  const std::string unfinished = path + ".new";
  unlink(unfinished.c_str());
  const std::unique_ptr<sqlite3, Close> output(
      Open(unfinished, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE));
  const auto giveUp = [&](Copied reason) {
    unlink(unfinished.c_str());
    return reason;
  };
  if (!fDatabase || !output) return giveUp(Copied::kFailed);
  chmod(unfinished.c_str(), 0600);
  sqlite3_exec(output.get(), "PRAGMA synchronous = OFF", nullptr, nullptr, nullptr);
  sqlite3_backup* backup = sqlite3_backup_init(output.get(), "main", fDatabase.get(), "main");
  int result = backup ? SQLITE_OK : SQLITE_ERROR;
  while (result == SQLITE_OK && !stops) result = sqlite3_backup_step(backup, kPagesAtOnce);
  if (backup) sqlite3_backup_finish(backup);
  if (result == SQLITE_OK) return giveUp(Copied::kStopped);
  if (result == SQLITE_FULL) return giveUp(Copied::kFull);
  if (result != SQLITE_DONE || !Store::MarkAsCopy(unfinished)) return giveUp(Copied::kFailed);
  const int file = open(unfinished.c_str(), O_RDONLY | O_CLOEXEC);
  const bool isOnDisk = file >= 0 && fsync(file) == 0;
  if (file >= 0) close(file);
  if (!isOnDisk || std::rename(unfinished.c_str(), path.c_str()) != 0)
    return giveUp(Copied::kFailed);
  return Copied::kWhole;
}

BesideLoop::BesideLoop(Loop& loop) : fLoop(loop), fDone(eventfd(0, EFD_CLOEXEC)) {}

BesideLoop::~BesideLoop() {
  if (fThread.joinable()) fThread.join();
  close(fDone);
}

void BesideLoop::Start(std::function<void()> work, std::function<void()> finish) {
  fFinish = std::move(finish);
  sigset_t all, before;
  sigfillset(&all);
  pthread_sigmask(SIG_BLOCK, &all, &before);  // signals are the server's
  fThread = std::thread([this, work = std::move(work)] {
    work();
    eventfd_write(fDone, 1);
  });
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
  fLoop.Watch(fDone, EPOLLIN, [this](uint32_t) { Finish(); });
}

void BesideLoop::Finish() {
  if (!fThread.joinable()) return;
  fThread.join();
  fLoop.Forget(fDone);
  eventfd_t count;
  eventfd_read(fDone, &count);
  std::exchange(fFinish, nullptr)();
}

}  // namespace zv::server
