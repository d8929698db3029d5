/*
 * Builds the addresses and record streams that go to the server and turns its replies into
 * buffers. Loading goes through an address that also tells whether the process only reads the
 * table, and a reply is decoded apart from the request. Numbers for new records are reserved at
 * the server and compared with those that waiting records hold already.
 */
#include "data/records/record_request.h"

#include "data/records/kept_records.h"
#include "data/records/record_errors.h"
#include "data/records/record_stream.h"
#include "data/records/records_ahead.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"

namespace zv {
namespace {

// 0 unless the record is new, so a number left in the buffer of a saved record doesn't count.
int32_t ReservedNumber(const CurrentRecord& current) {
  return current.buffer && current.record == kNewRecord ? current.buffer->reservedNumber : 0;
}

// As long as no record is saved with it, the server answers the same one.
int16_t ReserveNumber(int16_t table, int32_t& number) {
  const ServerReply reply = sendxrequest(req_autosequence, BytesOf(be16(table)));
  ByteReader counter = reply.Reader();
  // Set even when the request fails, so callers look at the error first. A reply of 41 gives 42.
  number = counter.S32() + 1;
  return reply.ErrorOf(counter);
}

}  // namespace

RecordAddress AddressOf(int32_t record, int16_t table) { return {be32(record), be16(table)}; }

RecordAddress AddressToLoad(int32_t record, int16_t table) {
  const TableState* state = StateOfTable(table);
  // A table without a state counts as writable.
  const bool isReadOnly = state && state->isReadOnly;
  return AddressOf(record, static_cast<int16_t>(isReadOnly ? -table : table));
}

FetchedRecord ReadFetchedRecord(const ServerReply& reply, size_t streamStart,
                                TableDefinition definition) {
  FetchedRecord fetched;
  fetched.error = reply.Error();
  if (!reply.HasBody()) {
    // Without a body there is no buffer, and the caller must find an error that says so.
    if (fetched.error == 0) fetched.error = kNoReplyError;
    return fetched;
  }
  ByteReader reader = reply.Reader();
  fetched.withoutLock = reader.S16() != 0;
  reader.Seek(streamStart);
  RecordReading reading = ReadRecordStream(definition, reader);
  fetched.buffer = std::move(reading.buffer);
  if (!fetched.buffer) fetched.error = reading.error;
  return fetched;
}

FetchedRecord FetchRecord(RequestCode request, int32_t record, int16_t table,
                          TableDefinition definition) {
  const RecordAddress address = AddressToLoad(record, table);
  const auto fetch = [&] {
    const ServerReply reply = sendxrequest(request, BytesOf(address));
    return ReadFetchedRecord(reply, sizeof(int16_t), definition);
  };
  // Who only reads it doesn't take over its lock.
  const bool wasAskedFor = address.table == table && TakeRecordAhead(record, table);
  FetchedRecord fetched = fetch();
  // Who held it then may have changed it since.
  if (wasAskedFor && fetched.buffer && fetched.withoutLock) fetched = fetch();
  return fetched;
}

int16_t PutRecordToSave(const TableState& state, ByteWriter& body) {
  const TableDefinition definition = GetTable(state.table);
  // A stub has no values to write yet. The state must have a buffer here.
  if (!LoadStubRecordBuffer(definition, *state.buffer)) return kNoReplyError;
  body.Put(AddressOf(state.record, state.table));
  return WriteRecordStream(definition, *state.buffer, body);
}

std::optional<int32_t> NextSequenceNumber(int16_t table) {
  int32_t number = 0;
  int16_t error = ReserveNumber(table, number);
  const TableState* state = StateOfTable(table);
  const bool isNew = state && state->buffer && state->record == kNewRecord;
  // With 41 at the server, a new record that holds 42 gets 42 again, and no second number is
  // reserved.
  const bool isItsOwn = isNew && ReservedNumber(*state) == number;
  if (error == 0 && !isItsOwn && HasWaitingNumber(table, number)) {
    error = sendxrequest(req_cleardejanum, BytesOf(be16(table))).Error();
    if (error == 0) error = ReserveNumber(table, number);
  }
  if (error != 0) {
    FailRecord(kRecordNotCreated, error, table);
    return {};
  }
  // Reached only without an error; after a failure the buffer keeps the number it had.
  if (isNew) state->buffer->reservedNumber = number;
  return number;
}

bool HasWaitingNumber(int16_t table, int32_t number) {
  bool isWaiting = false;
  ForEachWaitingRecord([&](int16_t owner, const CurrentRecord& waiting) {
    const int32_t reserved = owner == table ? ReservedNumber(waiting) : 0;
    // Gathers over all visits, so a later record without a match can't undo an earlier one.
    isWaiting |= reserved != 0 && (number == 0 || reserved == number);
  });
  return isWaiting;
}

}  // namespace zv
