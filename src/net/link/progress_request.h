// Requests whose work takes long in the server: it tells how far it is, and the user can stop it.
// Nobody else uses the connection until the last result has come.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <utility>

#include "net/protocol/requests.h"
#include "platform/base/memory.h"
#include "toolbox/core/dialog_host.h"

namespace zv {

class ProgressRequest {
 public:
  // For req_search, req_sort, req_selret, req_searchinsel, req_join and req_distinct. 0: the work
  // ran to its end. Else GetLastRequestError; after kStoppedByUser StopFlag is set, too.
  [[nodiscard]] int16_t Run(RequestCode request, std::string_view body, const Work& work = {});

  // The numbers that follow the work. Searches give them also after a stop: records found, size of
  // the selection, its position, its stamp. req_join: size of the second table's selection, slots
  // of the table, stamp. req_distinct: length of the values, or an error.
  bool HasResult() const { return fHasResult; }
  int32_t Result(int index) const { return fResult[static_cast<size_t>(index)]; }
  // The values of req_distinct, in the server's byte order.
  OwnedHandle TakeValues() { return std::move(fValues); }

 private:
  bool fHasResult = false;
  std::array<int32_t, 4> fResult{};
  OwnedHandle fValues;
};

}  // namespace zv
