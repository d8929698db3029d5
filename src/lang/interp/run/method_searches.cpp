/*
 * Keeps the query destination and the pending queries as they were before a method, and puts them
 * back, with unused sort criteria cleared, when the method has failed.
 */
#include "lang/interp/run/method_searches.h"

#include <tuple>
#include <utility>

#include "data/records/client_sort.h"
#include "data/records/query_run.h"
#include "data/records/record_host.h"
#include "lang/interp/run/interpreter_errors.h"
#include "net/link/process_status.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

PerProcess<bool> gIsStopped;  // by the error method

bool IsUsual(const QueryDestination& destination) {
  return destination.kind == QueryDestination::kCurrentSelection && destination.limit == 0;
}

}  // namespace

MethodSearches::MethodSearches()
    : fBefore(gRecordHost.Current().queryDestination),
      fPending(*gPendingQueries),
      fWasStopped(std::exchange(*gIsStopped, false)) {}
MethodSearches::~MethodSearches() { *gIsStopped = fWasStopped; }

void MethodSearches::PutBackAfterError() const {
  const int16_t error = PendingRuntimeError();
  // A stop by command counts as a failure only if NoteStopOfErrorMethod was called during this
  // run. The constructor clears the flag for that, and the destructor returns the outer value, so
  // that nested runs don't mix.
  const bool hasFailed = error != 0 && (error != kAbortedByCommand || *gIsStopped);
  if (!hasFailed || gProcesses.MustStop()) return;
  *gPendingQueries = fPending;
  for (const auto& state : gRecordHost.Current().tables) ClearUnusedSortCriteria(state->table);
  if (IsUsual(fBefore)) return ResetQueryDestination();
  std::ignore = SetQueryDestination(fBefore);  // who searches next has been told
}

void NoteStopOfErrorMethod() { *gIsStopped = true; }

}  // namespace zv
