#pragma once

// Records as one request reads them. Who goes from record to record gets the next ones with a
// single query, which takes a fraction of what one for each takes.

#include <map>
#include <string_view>

#include "server/records.h"

namespace zv::server {

class RecordsAhead {
 public:
  explicit RecordsAhead(Records& records) : fRecords(records) {}

  // As Records::Load: what anybody has written meanwhile counts. Good until the table's next
  // record.
  std::string_view Load(int table, int32_t record);

 private:
  struct Row {
    uint64_t changes = 0;  // of the database, when it was read
    int32_t last = -1;
    int32_t length = 0;  // that were read one after the other
    RecordRow records;   // that are here already
  };

  Records& fRecords;
  std::map<int, Row> fRows;  // by table
};

}  // namespace zv::server
