// Loading the records of a selection one after the other. While the caller works on one, the server
// looks for the next ones. They are locked from then on, so that nobody changes what is on its way.
#pragma once

#include <cstdint>
#include <span>

#include "net/protocol/requests.h"

namespace zv {

// To be called for each record once it is loaded. Nothing where records are only read. A caller who
// takes his time keeps one record ahead, others up to 64.
void AskForRecordsBehind(int32_t position, int16_t table);
// Unloads the current record. Others may work on it when the next ones are asked for.
void UnloadForNext(int16_t table);
void ForgetRecordsAhead();  // at the end; all are free for others

// For those who fetch records: it was asked for here.
bool TakeRecordAhead(int32_t record, int16_t table);

// The process works on it, or a form of it does: its lock isn't to be given back.
bool IsRecordInHand(int32_t record, int16_t table);
// One request for each of them. The answers are there when they are asked for again.
void AskForRecords(RequestCode request, std::span<const int32_t> records, int16_t table);

// Photos and documents would fill the memory.
int32_t MostRecordsTogether(int16_t table);

// How many records to ask for at once. Other requests make the server's work useless: what they
// change must be asked for again.
class AskingPace {
 public:
  int32_t Next(int32_t most);
  void Begin();  // they have been asked for

 private:
  int32_t fCount = 0;
  uint32_t fAskedAt = 0;   // ticks
  uint64_t fRequests = 0;  // of the process until then
};

// The same for records that are only looked at, one after the other, without their relations.
// Nothing is locked: what others change in the next moment may be missed.
class LookingAhead {
 public:
  LookingAhead() = default;
  ~LookingAhead();
  LookingAhead(const LookingAhead&) = delete;
  LookingAhead& operator=(const LookingAhead&) = delete;

  // Once the first of the records is loaded; the others are those behind it.
  void Ask(std::span<const int32_t> records, int16_t table);

 private:
  size_t fLeft = 0;  // that have been asked for
  AskingPace fPace;
};

}  // namespace zv
