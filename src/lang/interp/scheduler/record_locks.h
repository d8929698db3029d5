// Records that another user is working on.
#pragma once

#include <cstdint>
#include <functional>

#include "toolbox/core/pstring.h"

namespace zv {

struct TableState;

// Gives back all locks that the running process has on a table, but for that of its current record.
void UnlockTableRecords(int16_t table);

// The process of the server that holds the record. 0: nobody does.
constexpr int16_t kRecordIsGone = -1;
int16_t WhoLockedRecord(int16_t table, int32_t record);

// `take` takes a record. Visitors hold one for the moment in which their page is made, and others
// of them try again until that is over. People at a screen don't: they would wait where somebody
// works for long.
void TakeFromVisitors(const std::function<bool()>& take);
// The same for `load`, which makes the record the table's current one.
void LoadFromVisitors(const TableState& state, const std::function<void()>& load);

struct RecordLocker {
  PStr<31> user, machine, process;  // all empty: nobody is known
};
RecordLocker DescribeLocker(int16_t locker);
inline PStr<31> NameOfLocker(int16_t locker) { return DescribeLocker(locker).user; }

// Tells the user why the current record of the table can't be changed.
void ShowRecordLockedAlert(int16_t table);
void ShowRecordLockerDialog(PView message, int16_t locker);
// The same in another dialog of the program, for what else can be locked.
void ShowLockerDialog(const char* formName, PView message, int16_t locker);

}  // namespace zv
