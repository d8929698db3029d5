// Where searches leave what they find, and how many records that may be, as methods have set it.
#pragma once

#include "data/records/table_state.h"

namespace zv {

// Around a method that no other one has called. When an error, the user or the error method has
// ended it, it can't set that back any more: the next one would only count, and then delete what
// was selected before. What it has set before its own "Stop method" was meant to stay.
class MethodSearches {
 public:
  MethodSearches();
  ~MethodSearches();
  MethodSearches(const MethodSearches&) = delete;
  MethodSearches& operator=(const MethodSearches&) = delete;

  void PutBackAfterError() const;  // does nothing when there is none

 private:
  const QueryDestination fBefore;
  const bool fWasStopped;
};

// The error method has ended the one that it was called for by "Stop method".
void NoteStopOfErrorMethod();

}  // namespace zv
