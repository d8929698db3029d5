// Asking the server for a record.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "data/records/record_buffer.h"
#include "data/records/table_state.h"
#include "net/link/request_link.h"
#include "net/protocol/record_format.h"

namespace zv {

RecordAddress AddressOf(int32_t record, int16_t table);
// With the table negated when the running process reads its records only.
RecordAddress AddressToLoad(int32_t record, int16_t table);

struct FetchedRecord {
  std::unique_ptr<RecordBuffer> buffer;  // null: see the error
  bool withoutLock = true;
  int16_t error = 0;
};
// With req_accesfiche or req_accesfiche_select.
FetchedRecord FetchRecord(RequestCode request, int32_t record, int16_t table,
                          TableDefinition definition);
// From a reply that came: the flag, then the record.
FetchedRecord ReadFetchedRecord(const ServerReply& reply, size_t streamStart,
                                TableDefinition definition);

// The current record as req_saverec wants it. An error: it can't travel.
[[nodiscard]] int16_t PutRecordToSave(const TableState& state, ByteWriter& body);
// The server changed the record while it saved it, and sends it back.
constexpr int16_t kRecordRewritten = -4444;

// The number that the table's next record gets where it asks for one. Nothing: the server refused,
// which has been reported.
[[nodiscard]] std::optional<int32_t> NextSequenceNumber(int16_t table);
// Whether it is that of a new record that waits to be the current one again. 0: any number.
bool HasWaitingNumber(int16_t table, int32_t number = 0);

}  // namespace zv
