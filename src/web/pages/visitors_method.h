// A method that a visitor has called. One that fails, or ends by "Stop method", leaves the next one
// no transaction that it has begun, and no record that it has changed and not stored: the next one
// would store them with its own work, or lose that with them, and others would find them locked.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "data/records/earlier_changes.h"

namespace zv {

// As TakeLanguageError. What the method has begun to send doesn't count as whole then.
std::string TakeVisitorsError();

class VisitorsMethod {
 public:
  VisitorsMethod();  // before it begins

  std::string TakeError() const;  // when it has ended
  void TakeBack() const;          // for those who have heard that it failed

 private:
  const bool fIsBesideForm;  // whose records are kept by others
  const bool fWasInTransaction;
  EarlierChanges fEarlier;
  std::vector<size_t> fPushed;  // records, by table
};

}  // namespace zv
