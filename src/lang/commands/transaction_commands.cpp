/*
 * Passes the language's transaction commands to the record layer and turns the outcome into OK or
 * a reported error. Start marks in the current record state that a method holds the transaction,
 * and the same state answers whether one is open. Cancel ends a list row under entry before it
 * cancels.
 */
#include "lang/commands/transaction_commands.h"

#include <tuple>
#include "data/records/record_host.h"
#include "data/records/transaction.h"
#include "forms/model/runtime/form_context.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/method_transaction.h"
#include "net/link/language_host.h"
#include "net/link/request_link.h"
#include "resources/lang/transaction_commands.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

constexpr int16_t kNotValidated = 80;

void Start(CommandParams&) {
  RecordState& records = gRecordHost.Current();
  const bool isOpen = records.inTransaction;
  // Registered before StartTransaction runs, and only while no transaction is open, so a second
  // start in the same run doesn't register again.
  if (!isOpen) PutBackAfterRun(&records.inTransaction, [] { EndForgottenTransaction(); });
  const bool isStarted = StartTransaction();
  records.isMethodTransaction = isStarted;  // also when a form has begun it
  SetOK(isStarted);
}

void Validate(CommandParams&) {
  // False until SetOKVariable has run after the validation. The pending error is read last, since
  // it is the validation that may leave one.
  SetOK(false);
  std::ignore = ValidateTransaction();  // OK tells
  gLanguageHost.SetOKVariable();
  if (const int16_t error = PendingRuntimeError()) gLanguageHost.ReportError(kNotValidated, error);
}

// A row that is being entered in a list would otherwise keep a record that is gone.
void LeaveRow(const CommandParams& params) {
  const StatementContext* statement = params.statementContext;
  VFormContext* form = statement ? statement->form : nullptr;
  // A list form is left alone. The row is looked for in the list that the form's top context
  // belongs to, if it has one.
  if (!form || form->IsListForm()) return;
  if (ListHost* list = form->GetTopContext().AsFormListContext())
    std::ignore = list->EndRowEntry(true);
}

void Cancel(CommandParams& params) {
  LeaveRow(params);
  CancelTransaction();
}

void IsInTransaction(CommandParams& params) {
  SetResultBoolean(params, gRecordHost.Current().inTransaction);
}

void FlushCache(CommandParams&) { ReportRefusal(sendxrequest(req_flushcache).Error()); }

}  // namespace

void InstallTransactionCommands() {
  RegisterCommand(kStartTransactionCommand, Start);
  RegisterCommand(kValidateTransactionCommand, Validate);
  RegisterCommand(kCancelTransactionCommand, Cancel);
  RegisterCommand(kFlushCacheCommand, FlushCache);
  RegisterCommand(kInTransactionCommand, IsInTransaction);
}

}  // namespace zv
