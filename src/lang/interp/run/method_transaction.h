// Transactions that methods have begun and don't end. What is saved afterwards would be in them,
// and go when the process ends.
#pragma once

#include "data/records/record_host.h"

namespace zv {

class VFormContext;  // of a running form

// Cancels the open one, if there is one. The user hears of it when something isn't stored; a
// visitor only in a form, which shows its record as it is stored.
void EndForgottenTransaction(const VFormContext* form = nullptr);

// Around a method, or a formula, that no other one has called. When an error has ended it, or
// "Stop method", it can't end its transaction any more. Otherwise that may be for a later one.
class MethodTransaction {
 public:
  void EndAfterError(const VFormContext* form) const;  // does nothing when there is none

 private:
  RecordState& fRecords = gRecordHost.Current();
  const bool fWasOpen = fRecords.inTransaction, fWasOfMethod = fRecords.isMethodTransaction;
};

}  // namespace zv
