/*
 * Checks and copies the database file and copies folders, in a way that suits a thread: the
 * copying functions look at `stops` again and again. HeldFile works through its own read-only
 * SQLite connection. BesideLoop runs work on a thread that signals its end through an eventfd; the
 * loop then calls Finish, which joins the thread and runs the callback on the caller's side.
 */
#include "server/file_copy.h"

#include <fcntl.h>
#include <signal.h>
#include <sqlite3.h>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <fstream>
#include <utility>
#include <vector>

#include "server/file_head.h"
#include "server/store.h"

namespace zv::server {
namespace {

namespace fs = std::filesystem;

struct Finalize {
  void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
};

sqlite3* Open(const std::string& name, int flags) {
  sqlite3* database = nullptr;
  if (sqlite3_open_v2(name.c_str(), &database, flags, nullptr) == SQLITE_OK) return database;
  // SQLite can hand out a connection even when opening fails, and it has to be closed; for null
  // this does nothing.
  sqlite3_close(database);
  return nullptr;
}

bool CopyFile(const fs::path& source, const fs::path& target, const std::atomic<bool>& stops) {
  std::ifstream in(source, std::ios::binary);
  std::ofstream out(target, std::ios::binary);
  std::vector<char> piece(256 << 10);
  // The last read comes up short and sets eof and fail, but gcount still tells what it got: 600 KB
  // go as 256, 256 and 88.
  while (in && out && !stops) {
    in.read(piece.data(), std::ssize(piece));
    out.write(piece.data(), in.gcount());
  }
  // Closed before the test, so that an error in writing the last buffered bytes counts.
  out.close();
  return in.eof() && out && !stops;
}

}  // namespace

void HeldFile::Close::operator()(sqlite3* database) const { sqlite3_close(database); }

HeldFile::HeldFile(const std::string& path)
    : fDatabase(Open(AsItIs(path), SQLITE_OPEN_READONLY | SQLITE_OPEN_URI)) {}

std::string HeldFile::FindProblem() const {
  if (!fDatabase) return "it can't be opened";
  sqlite3_stmt* statement = nullptr;
  // The 1 ends the check at the first problem; a sound file answers with the single row "ok".
  sqlite3_prepare_v2(fDatabase.get(), "PRAGMA quick_check(1)", -1, &statement, nullptr);
  const std::unique_ptr<sqlite3_stmt, Finalize> owner(statement);
  if (!statement || sqlite3_step(statement) != SQLITE_ROW) return sqlite3_errmsg(fDatabase.get());
  const std::string answer(reinterpret_cast<const char*>(sqlite3_column_text(statement, 0)));
  return answer == "ok" ? std::string() : answer;
}

HeldFile::Copied HeldFile::CopyTo(const std::string& path, const std::atomic<bool>& stops) const {
  constexpr int kPagesAtOnce = 1024;
  std::unique_ptr<sqlite3, Close> output(Open(path, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE));
  if (!fDatabase || !output) return Copied::kFailed;
  // Ahead of the backup, so that the rights are narrowed before data comes in.
  chmod(path.c_str(), 0600);
  sqlite3_exec(output.get(), "PRAGMA synchronous = OFF", nullptr, nullptr, nullptr);
  sqlite3_backup* backup = sqlite3_backup_init(output.get(), "main", fDatabase.get(), "main");
  // The loop copies 1024 pages at a time to look at `stops` in between. A step answers SQLITE_OK
  // while pages are left and SQLITE_DONE after the last, so SQLITE_OK behind the loop means that
  // it was stopped.
  int result = backup ? SQLITE_OK : SQLITE_ERROR;
  while (result == SQLITE_OK && !stops) result = sqlite3_backup_step(backup, kPagesAtOnce);
  if (backup) sqlite3_backup_finish(backup);
  // The connection is closed before MarkAsCopy works on the file by its path.
  output.reset();
  if (result == SQLITE_OK) return Copied::kStopped;
  if (result == SQLITE_FULL) return Copied::kFull;
  const bool isWhole = result == SQLITE_DONE && MarkAsCopy(path);  // which is on the disk then
  return isWhole ? Copied::kWhole : Copied::kFailed;
}

bool CopyTree(const fs::path& source, const fs::path& target, bool (*leavesOut)(const fs::path&),
              const std::atomic<bool>& stops) {
  std::error_code error;
  const fs::file_status status = fs::status(source, error);
  if (stops) return false;
  if (fs::is_regular_file(status))
    return CopyFile(source, target, stops) &&
           (fs::permissions(target, status.permissions() & fs::perms::all, error), !error);
  if (!fs::is_directory(status)) return false;
  fs::create_directory(target, error);
  // Kept now, because the iterator's constructor overwrites `error`.
  bool isWhole = !error;
  fs::directory_iterator entry(source, error);
  for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
    const fs::path& item = entry->path();
    if (leavesOut(item)) continue;
    std::error_code unknown;
    const bool mayLeadBack = fs::is_symlink(item, unknown) && fs::is_directory(item, unknown);
    // After a failed item the loop goes on, so the copy gets as much as possible. A link to a
    // folder isn't followed, since it could lead in a circle, and makes the copy incomplete.
    isWhole &= !mayLeadBack && CopyTree(item, target / item.filename(), leavesOut, stops);
  }
  return isWhole && !error;
}

BesideLoop::BesideLoop(Loop& loop) : fLoop(loop), fDone(eventfd(0, EFD_CLOEXEC)) {}

BesideLoop::~BesideLoop() {
  if (fThread.joinable()) fThread.join();
  close(fDone);
}

// Must not be called while IsRunning: assigning to a std::thread that is still joinable ends the
// program.
void BesideLoop::Start(std::function<void()> work, std::function<void()> finish) {
  fFinish = std::move(finish);
  sigset_t all, before;
  sigfillset(&all);
  // A new thread inherits the mask, so signals are blocked before it starts and the caller's mask
  // comes back afterwards.
  pthread_sigmask(SIG_BLOCK, &all, &before);  // signals are the server's
  fThread = std::thread([this, work = std::move(work)] {
    work();
    eventfd_write(fDone, 1);
  });
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
  fLoop.Watch(fDone, EPOLLIN, [this](uint32_t) { Finish(); });
}

void BesideLoop::Finish() {
  // Makes a second call harmless, whether it comes from the loop or from the owner.
  if (!fThread.joinable()) return;
  fThread.join();
  fLoop.Forget(fDone);
  eventfd_t count;
  // After the join the count has been written, so this doesn't block. It sets the eventfd back to
  // 0, or the next Start would seem finished at once.
  eventfd_read(fDone, &count);
  // fFinish is emptied before the call, so the callback may itself call Start and set a new one.
  std::exchange(fFinish, nullptr)();
}

}  // namespace zv::server
