#pragma once

// The records as one session sees them: its open transaction lies over what everybody sees.

#include <map>
#include <memory>

#include "server/records_ahead.h"
#include "server/server.h"

namespace zv::server {

class SessionRecords {
 public:
  explicit SessionRecords(Session& session)
      : fServer(session.GetServer()),
        fSession(session),
        fTransaction(session.work.transaction),
        fAhead(fServer.records) {}

  const Schema& GetSchema() const { return fServer.schema; }
  Indexes& GetIndexes() { return fServer.records.GetIndexes(); }

  // Empty when there is no such record.
  std::string Load(int table, int32_t record) { return std::string(View(table, record)); }
  // Good until the next one of its table, or until something is written.
  std::string_view View(int table, int32_t record);
  // To look into: read once for all fields that somebody asks for in turn. Good until the next one
  // of its table.
  const LoadedRecord& Look(int table, int32_t record);
  bool Exists(int table, int32_t record);
  std::vector<int32_t> All(int table);
  // Those of a set that still exist.
  RecordSet Living(int table, RecordSet records);
  // The session's selection, for who answers with the whole of it: what is gone leaves it then, so
  // that the client's places are those of the answer.
  const std::vector<int32_t>& Selected(int table);
  int32_t NewRecordCount(int table) const;  // made in the transaction, deleted ones included
  // Those that the indexes know nothing of, or know as they were before.
  std::vector<int32_t> Changed(int table);
  // False: the indexes know all records as the session sees them.
  bool MayDifferFromIndexes() const { return fTransaction.isOpen; }

  // A negative record is made, and gets its number.
  struct Written {
    int32_t record;
    std::string stream;
  };
  Result Save(int table, int32_t& record, std::string stream);
  // All or nothing. Unique values may go from one of them to another.
  Result Save(int table, std::vector<Written>& records);
  // Others are served meanwhile. Those that they hold stay, and are answered; unknown ones are
  // passed over.
  std::vector<int32_t> Delete(int table, const std::vector<int32_t>& given);

  // What the next record that is made will be called by its number; asked again for the same record
  // it stays.
  int32_t ReserveSequence(int table);

  // Makes the transaction's changes everybody's. `numbers` receives what its new records are called
  // from then on.
  Result Validate(std::map<std::pair<int, int32_t>, int32_t>& numbers);
  void Cancel();

 private:
  std::string* NewRecord(int table, int32_t record);
  Result MayWrite(int table, int32_t record);
  void Write(int table, int32_t& record, std::string stream);
  // In the transaction. No stream: it is deleted.
  void Keep(int table, int32_t record, std::string stream);
  // Whether one has a record with the value, other than its own `except`.
  bool IsInTransaction(const Indexes::UniqueValue& value, int32_t except) const;
  bool IsDuplicate(int table, int32_t record, std::string_view stream);
  Result ApplyChanges(std::map<std::pair<int, int32_t>, int32_t>& numbers);

  Server& fServer;
  Session& fSession;
  Transaction& fTransaction;
  RecordsAhead fAhead;

  struct Seen {
    int32_t record;
    std::unique_ptr<LoadedRecord> loaded;
  };
  std::map<int, Seen> fSeen;  // by table, until something is written
};

}  // namespace zv::server
