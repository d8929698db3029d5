#include "server/health.h"

#include <signal.h>
#include <sqlite3.h>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <memory>

namespace zv::server {
namespace {

constexpr uintmax_t kLargeFile = 256 << 20;
constexpr auto kInterval = std::chrono::hours(24);

struct Close {
  void operator()(sqlite3* database) const { sqlite3_close(database); }
  void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
};
using Database = std::unique_ptr<sqlite3, Close>;

Database Open(const std::string& name, int flags) {
  sqlite3* database = nullptr;
  const int result = sqlite3_open_v2(name.c_str(), &database, flags, nullptr);
  Database owner(database);
  return result == SQLITE_OK ? std::move(owner) : nullptr;
}

// The file as it lies there: the server has it locked and writes beside it meanwhile.
Database OpenAsItIs(const std::string& path) {
  std::string name = "file:";
  for (const char c : std::filesystem::absolute(path).string()) {
    char escaped[4];
    std::snprintf(escaped, sizeof escaped, "%%%02X", static_cast<unsigned char>(c));
    name += c == '/' || isalnum(static_cast<unsigned char>(c)) ? std::string(1, c) : escaped;
  }
  return Open(name + "?immutable=1", SQLITE_OPEN_READONLY | SQLITE_OPEN_URI);
}

// Empty when there is none.
std::string ProblemOf(sqlite3* database) {
  sqlite3_stmt* statement = nullptr;
  sqlite3_prepare_v2(database, "PRAGMA quick_check(1)", -1, &statement, nullptr);
  const std::unique_ptr<sqlite3_stmt, Close> owner(statement);
  if (!statement || sqlite3_step(statement) != SQLITE_ROW) return sqlite3_errmsg(database);
  const std::string answer(reinterpret_cast<const char*>(sqlite3_column_text(statement, 0)));
  return answer == "ok" ? std::string() : answer;
}

bool IsCopyDue(const std::string& copy) {
  std::error_code error;
  const auto written = std::filesystem::last_write_time(copy, error);
  const auto age = std::filesystem::file_time_type::clock::now() - written;
  return error || age > kInterval || age < age.zero();  // a clock that was wrong once
}

// The copy before stays until the new one is whole, and one day longer.
void Copy(sqlite3* database, const std::string& copy) {
  const std::string unfinished = copy + ".new";
  unlink(unfinished.c_str());
  Database output = Open(unfinished, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE);
  sqlite3_backup* backup =
      output ? sqlite3_backup_init(output.get(), "main", database, "main") : nullptr;
  const bool isWhole = backup && sqlite3_backup_step(backup, -1) == SQLITE_DONE;
  const bool isFinished = backup && sqlite3_backup_finish(backup) == SQLITE_OK;
  output.reset();
  if (!isWhole || !isFinished || !Store::MarkAsCopy(unfinished)) {
    std::fprintf(stderr, "%s can't be written\n", copy.c_str());
    unlink(unfinished.c_str());
    return;
  }
  chmod(unfinished.c_str(), 0600);
  std::rename(copy.c_str(), (copy + "2").c_str());
  std::rename(unfinished.c_str(), copy.c_str());
}

}  // namespace

HealthCheck::HealthCheck(Store& store, Loop& loop, std::string path, bool keepsCopies)
    : fStore(store),
      fLoop(loop),
      fPath(std::move(path)),
      fKeepsCopies(keepsCopies),
      fDone(eventfd(0, EFD_CLOEXEC)) {
  Start();
  std::error_code error;
  if (fThread.joinable() && std::filesystem::file_size(fPath, error) <= kLargeFile) Finish();
}

HealthCheck::~HealthCheck() {
  if (fThread.joinable()) fThread.join();
  close(fDone);
}

void HealthCheck::Start() {
  if (!fStore.HoldFile()) {
    std::fprintf(stderr,
                 "%s is not checked nor copied today: its disk is full or can't be written\n",
                 fPath.c_str());
    return StartTomorrow();
  }
  sigset_t all, before;
  sigfillset(&all);
  pthread_sigmask(SIG_BLOCK, &all, &before);  // signals are the server's
  fThread = std::thread([this] { Look(); });
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
  fLoop.Watch(fDone, EPOLLIN, [this](uint32_t) { Finish(); });
}

void HealthCheck::Look() {
  const Database database = OpenAsItIs(fPath);
  fProblem = database ? ProblemOf(database.get()) : "it can't be opened";
  const std::string copy = fPath + ".copy";
  if (fProblem.empty() && fKeepsCopies && IsCopyDue(copy)) Copy(database.get(), copy);
  eventfd_write(fDone, 1);
}

void HealthCheck::Finish() {
  fThread.join();
  fLoop.Forget(fDone);
  eventfd_t count;
  eventfd_read(fDone, &count);
  fStore.LetFileChange();
  if (!fProblem.empty()) {
    fIsDamaged = true;
    std::fprintf(stderr,
                 "%s is damaged (%s). What can be read is served; nothing is written any more. "
                 "Copies that were good: %s.copy, %s.copy2\n",
                 fPath.c_str(), fProblem.c_str(), fPath.c_str(), fPath.c_str());
    return;
  }
  StartTomorrow();
}

void HealthCheck::StartTomorrow() {
  if (fKeepsCopies) fLoop.After(kInterval, [this] { Start(); });
}

}  // namespace zv::server
