/*
 * Cancels a transaction that a failed method has left open, and tells the user if changes are lost
 * by it.
 */
#include "lang/interp/run/method_transaction.h"

#include <utility>

#include "data/records/current_record.h"
#include "data/records/transaction.h"
#include "lang/interp/process/task_user.h"
#include "net/link/process_status.h"
#include "resources/lang/query_commands.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

void TellOfLostChanges(const VFormContext* form) {
  const TaskUser* user = CurrentTaskUser();
  if (!user || user->abortRequested) return;
  if (user->isWeb && form)
    Alert(kTransactionLeftOpenText);
  else if (!user->isWeb && !user->evaluatesQuietly)
    StandardAlertMessage(GetIndexedString(kTransactionLeftOpenText));
}

}  // namespace

void EndForgottenTransaction(const VFormContext* form) {
  // Asked before cancelling, after which there would be no changes left to find.
  const bool isLost = HasTransactionChanges();
  CancelTransaction();
  if (isLost) TellOfLostChanges(form);
}

void MethodTransaction::EndAfterError(const VFormContext* form) const {
  // A transaction that was already a method's before this one began isn't this one's to end.
  if (PendingRuntimeError() == 0 || !fRecords.isMethodTransaction || fWasOfMethod) return;
  if (fWasOpen) {
    fRecords.isMethodTransaction = false;  // that of a form, which ends it again
    return;
  }
  // The error and the abort flag are set aside, so that cancelling and the alert run without a
  // pending error, and both are put back for the callers.
  const int16_t error = std::exchange(PendingRuntimeError(), int16_t{0});
  const bool isOfRecord = RecordAbortFlag();
  EndForgottenTransaction(form);
  PendingRuntimeError() = error;
  RecordAbortFlag() = isOfRecord;
}

}  // namespace zv
