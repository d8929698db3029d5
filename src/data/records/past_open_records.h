// Relations leave the record of an open form alone, which belongs only to those that name it. Where
// the record of a form in front names another one, its methods work with that.
#pragma once

#include <cstdint>
#include <optional>

#include "data/records/entered_record.h"
#include "net/protocol/table_set.h"

namespace zv {

// Where the current record of the table, or one to which it leads, names another one than the open
// one, this leads a form's method there. The form has its own one back behind the method, with what
// it relates to.
void FollowPastOpenRecords(int16_t table);
// Whether what a form in front has in hand of the table belongs to the open record of a form behind
// alone: the form's own record, and those to which it leads, name others there. One that is new and
// names none yet may be meant for it.
bool IsOpenRecordOfOthers(int16_t form, int16_t table);

// While methods of such a form run: in the place of the open records they have those in hand that
// its own one names. What lies behind these stays as they have left it, until they follow relations
// themselves. Afterwards the open ones are there again, and behind them what the methods have led
// to, until the form closes or goes to another record.
class RecordsPastOpenOnes {
 public:
  explicit RecordsPastOpenOnes(int16_t table);
  ~RecordsPastOpenOnes();
  RecordsPastOpenOnes(const RecordsPastOpenOnes&) = delete;
  RecordsPastOpenOnes& operator=(const RecordsPastOpenOnes&) = delete;

  // What the methods have changed there is stored with the form's record, or refused at once.
  void KeepChanges();

 private:
  const int16_t fForm;
  TableSet fTables, fEmpty;
  std::optional<EnteredRecords> fBefore;
};
// Open tables behind which the records belong to such a form of the table.
TableSet TablesFollowedPast(int16_t form);
// Its record names others now, maybe the open ones: then these have theirs again.
void GoBackToOpenOnes(int16_t form);
// It is done. Those whose turn it is have theirs again in any case.
void ForgetPassed(int16_t form);

// While records of the table are only looked at, outside the forms that have others open: relations
// lead to all. Who looks sets aside what they reach. Without a table nothing changes.
class OpenRecordsPassed {
 public:
  explicit OpenRecordsPassed(int16_t table);
  ~OpenRecordsPassed();
  OpenRecordsPassed(const OpenRecordsPassed&) = delete;
  OpenRecordsPassed& operator=(const OpenRecordsPassed&) = delete;

 private:
  TableSet fTables;
};

}  // namespace zv
