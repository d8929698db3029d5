#pragma once

// The database file: SQLite behind statements that are prepared once.

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <variant>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

namespace zv::server {

struct StorageError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// How SQLite is told to read a file alone, without a look at what lies beside it. Nobody may change
// it meanwhile.
std::string AsItIs(const std::string& path);

// The rows of a running query. Finish with it before anything else runs the same query, and before
// the session waits.
class Rows {
 public:
  explicit Rows(sqlite3_stmt* statement) : fStatement(statement) {}
  ~Rows();
  Rows(Rows&& other) noexcept : fStatement(std::exchange(other.fStatement, nullptr)) {}

  bool Next();
  int64_t Int(int column) const;
  // Valid until the next row.
  std::string_view Bytes(int column) const;
  bool IsNull(int column) const;

 private:
  sqlite3_stmt* fStatement;
};

// One server works on a database at a time. Throws when another one does.
class DatabaseLock {
 public:
  explicit DatabaseLock(const std::string& path);
  // For those that only read, and leave nothing beside the file.
  static DatabaseLock ForReading(const std::string& path);
  ~DatabaseLock();
  DatabaseLock(const DatabaseLock&) = delete;
  DatabaseLock& operator=(const DatabaseLock&) = delete;

 private:
  DatabaseLock(const std::string& path, int file);

  int fFile;  // -1: no server has ever worked on the database
};

// A row of the file as it is stored: numbers, bytes and gaps. For copies in another form.
struct StoredRow {
  using Value = std::variant<std::nullptr_t, int64_t, std::string>;
  std::string table;
  std::vector<Value> values;
};

class Store {
 public:
  enum Mode { kOpen, kCreate, kRead };

  // Refuses files of other programs and those that another server has open. kRead changes nothing,
  // and needs no right to.
  Store(const std::string& path, Mode mode);
  ~Store();
  Store(const Store&) = delete;
  Store& operator=(const Store&) = delete;

  // `sql` is a literal: its address stands for the statement that was prepared. Its parameters are
  // numbers, std::string_view (bytes) or nullptr.
  template <size_t N, class... Values>
  Rows Query(const char (&sql)[N], const Values&... values) {
    sqlite3_stmt* statement = Prepare(sql);
    KeepLooking(statement);
    int index = 0;
    (Bind(statement, ++index, values), ...);
    return Rows(statement);
  }
  template <size_t N, class... Values>
  void Run(const char (&sql)[N], const Values&... values) {
    Query(sql, values...).Next();
  }
  // For what counts only together with later changes: nobody waits for the disk because of it.
  template <size_t N, class... Values>
  void RunAhead(const char (&sql)[N], const Values&... values) {
    const bool isOnDisk = fIsOnDisk;
    Run(sql, values...);
    fIsOnDisk = isOnDisk;
  }
  // The first column of the only row.
  template <size_t N, class... Values>
  int64_t Number(const char (&sql)[N], int64_t otherwise, const Values&... values) {
    Rows rows = Query(sql, values...);
    return rows.Next() ? rows.Int(0) : otherwise;
  }

  std::string Meta(const char* name, std::string_view otherwise = {});
  void SetMeta(const char* name, std::string_view value);

  void ForEachStoredRow(const std::function<void(const StoredRow&)>& visit);
  static bool IsTable(std::string_view name);
  void AddStoredRow(const StoredRow& row);  // of such a table, into a new file

  // From now on a change is on disk only after PutOnDisk, so that several share the wait for it.
  // Until then nobody may hear of it.
  void ShareWaits();
  bool IsOnDisk() const { return fIsOnDisk; }
  void PutOnDisk();

  // Everything is in the file itself afterwards. Between requests it is always whole.
  void Checkpoint();
  void KeepInMemory(int32_t bytes);  // of the file, at most
  // While held, the file stays as it is now: changes lie beside it. False: the disk has no room for
  // what lies there already.
  [[nodiscard]] bool HoldFile();
  void LetFileChange();
  bool IsHeld() const { return fIsHeld; }
  // Grows whenever something was written or taken back: what was read before may be different now.
  uint64_t Changes() const { return fChanges; }
  bool WasCopy() const { return fWasCopy; }  // put in the place of a database

 private:
  friend class Change;
  struct Close {
    void operator()(sqlite3* database) const;
    void operator()(sqlite3_stmt* statement) const;
  };
  void OpenToRead(const std::string& path);
  void OpenToWrite(const std::string& path, bool isNew);
  void OpenFile(const std::string& path, const std::string& name, int flags);
  void CheckFormat(const std::string& path);
  void KnowLog(const std::string& path);
  void Execute(const char* sql);
  sqlite3_stmt* Prepare(const char* sql);
  void KeepLooking(sqlite3_stmt* next);
  void NoteChange();
  void Bind(sqlite3_stmt* statement, int index, int64_t value);
  void Bind(sqlite3_stmt* statement, int index, std::string_view bytes);
  void Bind(sqlite3_stmt* statement, int index, std::nullptr_t);

  const std::string fPlace;
  const DatabaseLock fLock;
  bool fIsHeld = false;
  bool fSharesWaits = false, fIsOnDisk = true;
  bool fWasCopy = false;
  struct Leftover {
    ~Leftover();
    std::string path;
  } fLeftover;  // goes when the database is closed
  std::unique_ptr<sqlite3, Close> fDatabase;
  std::unordered_map<const char*, std::unique_ptr<sqlite3_stmt, Close>> fStatements;
  // While one query is under way, SQLite doesn't look anew whether the file has changed for each
  // further one. This one is, until something is written.
  std::optional<Rows> fLooking;
  uint64_t fChanges = 0;
};

// Of a record's row.
constexpr int64_t RecordKey(int table, int32_t record) { return int64_t(table) << 32 | record; }

// What is written while it lives is kept as a whole by Commit, or not at all. Inside another change
// it is a part of that one.
class Change {
 public:
  explicit Change(Store& store);
  ~Change();
  void Commit();

 private:
  Store& fStore;
  bool fIsOpen;
};

}  // namespace zv::server
