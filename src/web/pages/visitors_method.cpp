/*
 * Notes the transaction, pushed records and earlier changes before a visitor's method runs, and
 * puts them back when it fails. The object must exist before the method starts; TakeError is for
 * afterwards and calls TakeBack on failure. Beside an open form the constructor notes no records,
 * so TakeBack then ends at the transaction.
 */
#include "web/pages/visitors_method.h"

#include <algorithm>

#include "data/records/current_record.h"
#include "data/records/record_host.h"
#include "data/records/transaction.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/method_call.h"
#include "net/link/process_status.h"
#include "web/pages/tag_values.h"
#include "web/pages/web_session.h"
#include "web/server/web_process.h"

namespace zv {

VisitorsMethod::VisitorsMethod()
    : fIsBesideForm(CurrentWebSession() && CurrentWebSession()->hasOpenForm),
      fWasInTransaction(gRecordHost.Current().inTransaction) {
  ForgetMethodErrors();
  if (fIsBesideForm) return;
  fEarlier.Note();
  for (const auto& state : gRecordHost.Current().tables) fPushed.push_back(state->pushed.size());
}

std::string TakeVisitorsError() {
  // Asked first, since TakeLanguageError leaves no error pending.
  const bool isMeant = PendingRuntimeError() == kAbortedByCommand;
  std::string error = TakeLanguageError();
  VWebContext* const request = CurrentWebContext();
  // An answer of which nothing has been sent isn't cut off, nor is one that a command has ended.
  if (request && !error.empty() && !isMeant) request->raw.isCutOff = request->raw.hasBegun;
  return error;
}

std::string VisitorsMethod::TakeError() const {
  std::string error = TakeVisitorsError();
  if (!error.empty() || HasMethodFailed()) TakeBack();
  return error;
}

void VisitorsMethod::TakeBack() const {
  const RecordState& records = gRecordHost.Current();
  if (records.inTransaction && !fWasInTransaction) CancelTransaction();
  if (fIsBesideForm) return;
  // Records pushed before the method stay: with 2 noted and 5 now, 3 are dropped.
  for (size_t i = 0; i < std::min(fPushed.size(), records.tables.size()); ++i)
    while (records.tables[i]->pushed.size() > fPushed[i]) DropPushedRecord(*records.tables[i]);
  for (const auto& state : records.tables) fEarlier.BringBack(state->table);
  TakeLanguageError();  // of the server, which may refuse these, too
}

}  // namespace zv
