// Where searches leave what they find, and how many records that may be, as methods have set it;
// and searches that methods have begun to put together.
#pragma once

#include <map>
#include <vector>

#include "data/records/table_state.h"
#include "net/protocol/query_records.h"
#include "toolbox/core/run_state.h"

namespace zv {

// Lines that wait for the last one, which starts the search.
struct PendingQuery {
  std::vector<QueryCriterion> criteria;
  bool lacksCriterion = false;  // one was refused: the others alone would find too much
};
using PendingQueries = std::map<int16_t, PendingQuery>;  // by table
inline PerRun<PendingQueries> gPendingQueries;

// Around a method that no other one has called. When an error, the user or the error method has
// ended it, it can't set that back any more: the next one would only count, and then delete what
// was selected before. Nor are its lines a part of the next one's search or sort. What it has set
// before its own "Stop method" was meant to stay.
class MethodSearches {
 public:
  MethodSearches();
  ~MethodSearches();
  MethodSearches(const MethodSearches&) = delete;
  MethodSearches& operator=(const MethodSearches&) = delete;

  void PutBackAfterError() const;  // does nothing when there is none

 private:
  const QueryDestination fBefore;
  const PendingQueries fPending;  // of a method that waits for a form
  const bool fWasStopped;
};

// The error method has ended the one that it was called for by "Stop method".
void NoteStopOfErrorMethod();

}  // namespace zv
