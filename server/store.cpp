/*
 * Keeps the whole database in one SQLite file, with a lock file beside it that shuts out a second
 * server. Opening goes in a fixed order: find the real place, check what lies there, take the
 * lock, open, check the format, and only then switch on the write-ahead log. Statements are
 * prepared once and reused; Rows steps through their results and hands them back, and Change wraps
 * several writes into one transaction. Between queries a read may be left open to spare SQLite the
 * start of another; each change has to end it first. Failures of SQLite surface as StorageError.
 */
#include "server/store.h"

#include <fcntl.h>
#include <sqlite3.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <iterator>

#include "server/file_head.h"

namespace zv::server {
namespace {

// Written out once more in kTables; the two must stay equal, or CheckFormat refuses each newly
// made database.
constexpr int kApplicationID = 0x5A764442;  // "ZvDB"

// While a backup reads the file, all that is written piles up beside it; that shrinks afterwards.
constexpr char kOpening[] =
    "PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA journal_size_limit = 4194304;";

// rec.id = table << 32 | record. res.ord keeps the order of adding, which clients count in. ikey.k
// sorts byte by byte as the values do.
constexpr char kTables[] = R"(
PRAGMA application_id = 0x5A764442;
PRAGMA user_version = 1;
CREATE TABLE meta(k TEXT PRIMARY KEY, v) WITHOUT ROWID;
CREATE TABLE res(file INT, type INT, id INT, ord INTEGER PRIMARY KEY, name BLOB, date INT,
                 data BLOB, UNIQUE(file, type, id));
CREATE TABLE tab(t INTEGER PRIMARY KEY, slots INT, seq INT);
CREATE TABLE rec(id INTEGER PRIMARY KEY, data BLOB);
CREATE TABLE idx(ref INTEGER PRIMARY KEY, t INT, path BLOB, type INT, uniq INT);
CREATE TABLE ikey(ref INT, k BLOB, r INT, PRIMARY KEY(ref, k, r)) WITHOUT ROWID;
CREATE TABLE usr(side INT, n INT, data BLOB, PRIMARY KEY(side, n)) WITHOUT ROWID;
CREATE TABLE grp(side INT, n INT, data BLOB, PRIMARY KEY(side, n)) WITHOUT ROWID;
CREATE TABLE file(kind INT, name BLOB, ask BLOB, type INT, creator INT, date INT, data BLOB,
                  rsrc BLOB, UNIQUE(kind, name));
CREATE TABLE part(name BLOB, a INT, b INT, data BLOB, PRIMARY KEY(name, a, b));
)";

// The files hold what only clients with a password may see.
constexpr mode_t kOwnerOnly = 0600;

// The folder is named because SQLite makes its log and other files beside the database.
std::string NotWritable(const std::string& path) {
  return path +
         " can't be written. Whoever runs the server must be allowed to write the file, the "
         "\".lock\" beside it, and the folder";
}

// Must list the tables that kTables makes. One that is missing here is passed over by
// ForEachStoredRow and refused by AddStoredRow.
constexpr const char* kTableNames[] = {"meta", "res", "tab", "rec",  "idx",
                                       "ikey", "usr", "grp", "file", "part"};

// The log and the lock lie beside the file itself, also when a link leads there.
std::string PlaceOf(const std::string& path) {
  // This fails for a file that is yet to be made; the path then stays as given.
  std::error_code error;
  const std::filesystem::path place = std::filesystem::canonical(path, error);
  return error ? path : place.string();
}

// Whatever else lies there stays as it is, and alone.
const std::string& CheckKind(const std::string& path) {
  // The 16 takes in the zero byte behind the 15 characters, which belongs to SQLite's header.
  constexpr std::string_view kBeginning("SQLite format 3", 16);
  char bytes[kBeginning.size()];
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0 && errno == ENOENT) throw StorageError(path + ": there is no such file");
  // An empty file or one that can't be read passes here and is left to the later steps. One with
  // fewer than 16 bytes is refused.
  const ssize_t length = file >= 0 ? pread(file, bytes, sizeof bytes, 0) : 0;
  if (file >= 0) close(file);
  if (length > 0 && std::string_view(bytes, size_t(length)) != kBeginning)
    throw StorageError(path + ": no database of this server");
  return path;
}

// Call it right after the failure, since SQLite remembers only the latest one of a connection. The
// low byte is the kind without its details: 1032, a special case of read-only, becomes 8,
// SQLITE_READONLY.
[[noreturn]] void Fail(sqlite3* database) {
  const char* name = sqlite3_db_filename(database, "main");
  const std::string path = name ? name : "";
  const int kind = sqlite3_errcode(database) & 0xFF;
  if (kind == SQLITE_READONLY) throw StorageError(NotWritable(path));
  throw StorageError(path + ": " + sqlite3_errmsg(database) +
                     (kind == SQLITE_CORRUPT ? ". Put its last backup in its place" : ""));
}

}  // namespace

// With immutable=1 SQLite takes no locks, ignores any log and makes no files. The path becomes a
// URI, where a "?" would begin the parameters, so all but slashes, letters and digits are escaped:
// a space turns into %20.
std::string AsItIs(const std::string& path) {
  std::string name = "file:";
  for (const char c : std::filesystem::absolute(path).string()) {
    char escaped[4];
    std::snprintf(escaped, sizeof escaped, "%%%02X", static_cast<unsigned char>(c));
    name += c == '/' || isalnum(static_cast<unsigned char>(c)) ? std::string(1, c) : escaped;
  }
  return name + "?immutable=1";
}

// The statement is kept for the next use, not finalized. The reset ends its read, and clearing the
// bindings drops pointers to bytes that belong to the caller.
Rows::~Rows() {
  if (!fStatement) return;
  sqlite3_reset(fStatement);
  sqlite3_clear_bindings(fStatement);
}

// False at the end. Don't call it again after that: SQLite would start the statement over.
bool Rows::Next() {
  const int result = sqlite3_step(fStatement);
  if (result != SQLITE_ROW && result != SQLITE_DONE) Fail(sqlite3_db_handle(fStatement));
  return result == SQLITE_ROW;
}

int64_t Rows::Int(int column) const { return sqlite3_column_int64(fStatement, column); }

// Good until the next step or the end of this object. NULL and an empty value both give an empty
// view; IsNull tells them apart.
std::string_view Rows::Bytes(int column) const {
  const auto* bytes = static_cast<const char*>(sqlite3_column_blob(fStatement, column));
  return {bytes, size_t(sqlite3_column_bytes(fStatement, column))};
}

bool Rows::IsNull(int column) const {
  return sqlite3_column_type(fStatement, column) == SQLITE_NULL;
}

// Takes over the file. It must be closed here on failure, as no destructor runs for an object
// whose constructor throws. A negative file passes without a lock, and the callers decide what
// that means. The lock belongs to this one opening, so a second Store in the same process is
// refused as well.
DatabaseLock::DatabaseLock(const std::string& path, int file) : fFile(file) {
  if (fFile < 0 || flock(fFile, LOCK_EX | LOCK_NB) == 0) return;
  close(fFile);
  throw StorageError(path + ": another server has this database open");
}

DatabaseLock::DatabaseLock(const std::string& path)
    : DatabaseLock(path, open((path + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, kOwnerOnly)) {
  if (fFile < 0) throw StorageError(NotWritable(path));
}

// Makes no lock file, so that a database can be read where nothing may be written. Without such a
// file, reading goes on unlocked.
DatabaseLock DatabaseLock::ForReading(const std::string& path) {
  const int file = open((path + ".lock").c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0 && errno != ENOENT) throw StorageError(path + ".lock can't be read");
  return DatabaseLock(path, file);
}

// Closing gives up the lock. The lock file itself stays for the next time.
DatabaseLock::~DatabaseLock() {
  if (fFile >= 0) close(fFile);
}

// CheckKind runs before the lock is taken, so no lock file appears beside a file that isn't ours.
// It is skipped when creating, since whatever lies there gets replaced.
Store::Store(const std::string& path, Mode mode)
    : fPlace(PlaceOf(path)),
      fLock(mode == kRead ? DatabaseLock::ForReading(CheckKind(fPlace))
                          : DatabaseLock(mode == kCreate ? fPlace : CheckKind(fPlace))) {
  if (mode == kRead)
    OpenToRead(fPlace);
  else
    OpenToWrite(fPlace, mode == kCreate);
}

Store::~Store() = default;

// A server that was cut off leaves its last changes beside the file. To read those, SQLite makes
// another file there.
void Store::OpenToRead(const std::string& path) {
  fWasCopy = ReadHead(path).isCopy;
  std::error_code error;
  const auto waiting = std::filesystem::file_size(path + "-wal", error);
  // The error is tested first, because the size means nothing without a log. With no log, an empty
  // one or one of another file, the database is complete by itself and can be opened without
  // touching the folder.
  const bool isWhole = error || waiting == 0 || HasForeignLog(path);
  // Noted only if it wasn't there before, so that Leftover removes nothing that somebody else
  // made.
  if (!isWhole && !std::filesystem::exists(path + "-shm", error)) fLeftover.path = path + "-shm";
  OpenFile(path, isWhole ? AsItIs(path) : path, SQLITE_OPEN_READONLY | SQLITE_OPEN_URI);
  CheckFormat(path);
}

void Store::OpenToWrite(const std::string& path, bool isNew) {
  // An old log must go along with the old file, or SQLite could take it for one of the new
  // database.
  if (isNew) {
    unlink(path.c_str());
    for (const char* part : {"-wal", "-shm", "-journal"}) unlink((path + part).c_str());
  }
  if (!isNew && access(path.c_str(), F_OK) == 0 && eaccess(path.c_str(), W_OK) != 0)
    throw StorageError(NotWritable(path));
  // Read before PrepareHead gets at the file.
  fWasCopy = !isNew && ReadHead(path).isCopy;
  std::error_code error;
  // Time and log are noted before SQLite opens the file and makes a log of its own. If none was
  // waiting, the time is put back at the end, so that opening alone doesn't make the file look
  // changed.
  const auto changed = std::filesystem::last_write_time(path, error);
  const bool hasLog = std::filesystem::exists(path + "-wal", error);
  if (!isNew && std::filesystem::exists(path, error) && !PrepareHead(path))
    throw StorageError(NotWritable(path));
  OpenFile(path, path, SQLITE_OPEN_READWRITE | (isNew ? SQLITE_OPEN_CREATE : 0));
  // Done before the log is made, because SQLite gives the files beside the database the same
  // rights.
  chmod(path.c_str(), kOwnerOnly);
  // Before the first read: if set later, every read locks the file until something is written.
  Execute("PRAGMA locking_mode = EXCLUSIVE");
  if (isNew)
    Execute(kTables);
  else
    CheckFormat(path);
  // Comes after CheckFormat, as the journal mode is written into the file and a foreign one must
  // stay as it is.
  Execute(kOpening);
  if (isNew) return;  // equal sources give an equal file
  KnowLog(path);
  if (!hasLog) std::filesystem::last_write_time(path, changed, error);
}

// Without room on the disk any log stays the file's own.
void Store::KnowLog(const std::string& path) {
  const auto write = [&] {
    Execute(("PRAGMA user_version = " + std::to_string(UserVersionForLog(path))).c_str());
  };
  try {
    write();  // there is a log from now on
    // The number depends on the log, which may exist only since the first write, so it is worked
    // out again. The checkpoint then brings it from the log into the file.
    write();
    Execute("PRAGMA wal_checkpoint(FULL)");
  } catch (const StorageError&) {
  }
}

// SQLite may hand out a connection even when opening fails, so it is owned before the result is
// looked at. With NOMUTEX two threads must not use it at once.
void Store::OpenFile(const std::string& path, const std::string& name, int flags) {
  sqlite3* database = nullptr;
  const int result = sqlite3_open_v2(name.c_str(), &database, flags | SQLITE_OPEN_NOMUTEX, nullptr);
  fDatabase.reset(database);
  if (result != SQLITE_OK) throw StorageError(path + ": " + sqlite3_errmsg(database));
}

// The ID comes first, since the version of a foreign file means nothing. FormatOf picks out the
// format because KnowLog stores more than that in the same number.
void Store::CheckFormat(const std::string& path) {
  if (Number("PRAGMA application_id", 0) != kApplicationID)
    throw StorageError(path + ": no database of this server");
  if (FormatOf(Number("PRAGMA user_version", 0)) != kFormat)
    throw StorageError(path + ": another version of the server has made this database");
}

Store::Leftover::~Leftover() {
  if (!path.empty()) unlink(path.c_str());
}

// SQLite refuses to close a connection that still has statements, so all of them must be finalized
// before.
void Store::Close::operator()(sqlite3* database) const { sqlite3_close(database); }
void Store::Close::operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }

// Counts as a change whatever the text is, which also ends the open read that could hold up a
// checkpoint. If one of several statements fails, those before it may have taken effect.
void Store::Execute(const char* sql) {
  NoteChange();
  if (sqlite3_exec(fDatabase.get(), sql, nullptr, nullptr, nullptr) != SQLITE_OK)
    Fail(fDatabase.get());
}

// The same text gives the same statement, so it must not be used anew while somebody still steps
// through it. After a failure the entry is empty and the next call tries again.
sqlite3_stmt* Store::Prepare(const char* sql) {
  auto& kept = fStatements[sql];
  if (kept) return kept.get();
  sqlite3_stmt* statement = nullptr;
  if (sqlite3_prepare_v3(fDatabase.get(), sql, -1, SQLITE_PREPARE_PERSISTENT, &statement,
                         nullptr) != SQLITE_OK)
    Fail(fDatabase.get());
  kept.reset(statement);
  return statement;
}

// Called with the statement that comes next. SQLite calls COMMIT read-only too, so a statement
// must also have columns to count as a query. Inside a transaction nothing needs to be held open.
void Store::KeepLooking(sqlite3_stmt* next) {
  const bool onlyReads = sqlite3_stmt_readonly(next) && sqlite3_column_count(next) > 0;
  if (!onlyReads) return NoteChange();
  if (fLooking || !sqlite3_get_autocommit(fDatabase.get())) return;
  fLooking.emplace(Prepare("SELECT name FROM sqlite_schema"));
  // One step without reaching the end keeps the read transaction open, until NoteChange or
  // HoldFile resets it.
  fLooking->Next();
}

void Store::NoteChange() {
  // When waits aren't shared, each commit reaches the disk by itself; otherwise the changes are
  // pending until PutOnDisk.
  fLooking.reset();
  ++fChanges;
  fIsOnDisk = !fSharesWaits;
}

void Store::Bind(sqlite3_stmt* statement, int index, int64_t value) {
  sqlite3_bind_int64(statement, index, value);
}

void Store::Bind(sqlite3_stmt* statement, int index, std::string_view bytes) {
  // An empty view may have no address, which would bind NULL.
  const char* data = bytes.empty() ? "" : bytes.data();
  // The bytes aren't copied. They must stay where they are until the statement is done with them.
  sqlite3_bind_blob64(statement, index, data, bytes.size(), SQLITE_STATIC);
}

void Store::Bind(sqlite3_stmt* statement, int index, std::nullptr_t) {
  sqlite3_bind_null(statement, index);
}

// Copied, because the bytes in the row are gone once the query ends.
std::string Store::Meta(const char* name, std::string_view otherwise) {
  Rows rows = Query("SELECT v FROM meta WHERE k = ?", std::string_view(name));
  return std::string(rows.Next() ? rows.Bytes(0) : otherwise);
}

void Store::SetMeta(const char* name, std::string_view value) {
  Run("REPLACE INTO meta VALUES(?, ?)", std::string_view(name), value);
}

bool Store::IsTable(std::string_view name) {
  return std::find(std::begin(kTableNames), std::end(kTableNames), name) != std::end(kTableNames);
}

// Goes table by table in the order of kTableNames, with statements of its own that aren't kept.
// Each row lasts only for its visit.
void Store::ForEachStoredRow(const std::function<void(const StoredRow&)>& visit) {
  for (const char* table : kTableNames) {
    sqlite3_stmt* statement = nullptr;
    const std::string sql = std::string("SELECT * FROM ") + table;
    if (sqlite3_prepare_v2(fDatabase.get(), sql.c_str(), -1, &statement, nullptr) != SQLITE_OK)
      Fail(fDatabase.get());
    const std::unique_ptr<sqlite3_stmt, Close> owner(statement);
    int result;
    while ((result = sqlite3_step(statement)) == SQLITE_ROW) {
      StoredRow row{table, {}};
      for (int column = 0; column < sqlite3_column_count(statement); ++column) {
        // Asked before the bytes are fetched, since fetching may convert the value and its type is
        // unreliable afterwards.
        const int type = sqlite3_column_type(statement, column);
        const auto* bytes = static_cast<const char*>(sqlite3_column_blob(statement, column));
        const auto size = size_t(sqlite3_column_bytes(statement, column));
        if (type == SQLITE_NULL)
          row.values.emplace_back(nullptr);
        else if (type == SQLITE_INTEGER)
          row.values.emplace_back(int64_t(sqlite3_column_int64(statement, column)));
        else
          row.values.emplace_back(size > 0 ? std::string(bytes, size) : std::string());
      }
      visit(row);
    }
    if (result != SQLITE_DONE) Fail(fDatabase.get());
  }
}

// A table's name can't be bound as a value, so it is checked against the known ones before SQLite
// sees the text. Two values for rec give "INSERT INTO rec VALUES(?, ?)"; a wrong number of values
// fails to prepare and ends in the same error.
void Store::AddStoredRow(const StoredRow& row) {
  std::string sql = "INSERT INTO " + row.table + " VALUES(";
  for (size_t i = 0; i < row.values.size(); ++i) sql += i == 0 ? "?" : ", ?";
  sqlite3_stmt* statement = nullptr;
  if (!IsTable(row.table) || sqlite3_prepare_v2(fDatabase.get(), (sql + ")").c_str(), -1,
                                                &statement, nullptr) != SQLITE_OK)
    throw StorageError("no row of \"" + row.table + "\"");
  const std::unique_ptr<sqlite3_stmt, Close> owner(statement);
  for (size_t i = 0; i < row.values.size(); ++i)
    std::visit([&](const auto& value) { Bind(statement, int(i) + 1, value); }, row.values[i]);
  if (sqlite3_step(statement) != SQLITE_DONE) Fail(fDatabase.get());
}

void Store::ShareWaits() {
  Execute("PRAGMA synchronous = NORMAL");
  fSharesWaits = true;
}

// SQLite has written each change behind the others into its log, whole or not at all.
void Store::PutOnDisk() {
  if (fIsOnDisk) return;
  sqlite3_file* log = nullptr;
  // Gives SQLite's own handle of the log. It has no methods while the file isn't open, and then
  // there is nothing to sync. After a failed sync the changes stay marked as pending.
  sqlite3_file_control(fDatabase.get(), "main", SQLITE_FCNTL_JOURNAL_POINTER, &log);
  if (log && log->pMethods && log->pMethods->xSync(log, SQLITE_SYNC_NORMAL) != SQLITE_OK)
    throw StorageError("the disk has lost the last changes");
  fIsOnDisk = true;
}

void Store::Checkpoint() {
  // While the file is held, moving the log into it would change it under its reader.
  if (!fIsHeld) Execute("PRAGMA wal_checkpoint(FULL)");
}

void Store::KeepInMemory(int32_t bytes) {
  // A negative cache size counts in kilobytes, not pages: 2097152 bytes become -2048. Anything
  // below 1024 bytes still gets one.
  const std::string kilobytes = std::to_string(std::max(bytes / 1024, 1));
  Execute(("PRAGMA cache_size = -" + kilobytes).c_str());
}

// Brings the log into the file and then stops SQLite from doing so by itself, so that the file
// keeps still while changes gather in the log. False leaves the settings as they were. The open
// read has to end first, as it would stand in the way of emptying the log.
bool Store::HoldFile() {
  fLooking.reset();
  const char* const kIntoFile = "PRAGMA wal_checkpoint(TRUNCATE)";
  if (sqlite3_exec(fDatabase.get(), kIntoFile, nullptr, nullptr, nullptr) != SQLITE_OK)
    return false;
  Execute("PRAGMA wal_autocheckpoint = 0");
  fIsHeld = true;
  return true;
}

void Store::LetFileChange() {
  // Log pages, SQLite's usual setting: a commit that finds the log this long moves it into the
  // file again.
  Execute("PRAGMA wal_autocheckpoint = 1000");
  fIsHeld = false;
}

// Inside a transaction that is already open this one does nothing, and the outer one decides about
// all changes together. IMMEDIATE claims the right to write at the start, not at the first write.
Change::Change(Store& store)
    : fStore(store), fIsOpen(sqlite3_get_autocommit(store.fDatabase.get())) {
  if (fIsOpen) store.Execute("BEGIN IMMEDIATE");
}

// Without a Commit everything is taken back. The result is ignored, since a destructor must not
// throw and SQLite may have rolled back by itself.
Change::~Change() {
  if (!fIsOpen) return;
  fStore.NoteChange();
  sqlite3_exec(fStore.fDatabase.get(), "ROLLBACK", nullptr, nullptr, nullptr);
}

// If COMMIT throws, the change still counts as open and the destructor rolls it back.
void Change::Commit() {
  if (fIsOpen) fStore.Execute("COMMIT");
  fIsOpen = false;
}

}  // namespace zv::server
